#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "solids/surface.h"
#include "zuvtarve/3ds/records.h"
#include "zuvtarve/smoothmodel.h"

namespace Zuv {

// What a mesh says of each of its faces. A face's tag is its number here.
class TextureTagMap final : public TextureHelper {
public:
    struct Entry {
        std::uint32_t smoothing;  // a bit for each of its groups; without one the face is flat
        NonUniformTransform<3> transform;
    };

    void reserve(std::size_t count) { entries.reserve(count); }
    std::uint32_t add(std::uint32_t smoothing, const NonUniformTransform<3>& transform) {
        entries.push_back({smoothing, transform});
        return static_cast<std::uint32_t>(entries.size() - 1);
    }
    bool match(std::uint32_t tag, std::uint32_t other) const override {
        const std::uint32_t smoothing = entries[tag].smoothing;
        return smoothing != 0 && smoothing == entries[other].smoothing;
    }
    NonUniformTransform<3> transform(std::uint32_t tag) const override { return entries[tag].transform; }

private:
    std::vector<Entry> entries;
};

// A mesh on its way into the model: first its vertices, in order, then its faces.
class MeshSurface {
public:
    MeshSurface(const Studio::Mesh& mesh, const NonUniformTransform<3>& placement, bool withTextures);

    void addVertex(const Studio::Triple& vertex);
    // False when it names a vertex that isn't there. One that lies nowhere leaves the face empty.
    bool addFace(const Studio::Face& face, Quark material);
    bool setMaterial(std::size_t face, Quark material);  // false when there is no such face

    // Calls the checkpoint now and then, which may throw.
    void addTo(SmoothModel& model, std::function<void()> checkpoint);

private:
    const Studio::Mesh& mesh_;
    const bool textured, mirrored;
    NonUniformTransform<3> toSurface;
    std::vector<Point<3>> positions;
    std::vector<Clump::PointRef> points;  // of the surface, for each vertex that a face has used
    std::vector<Clump::FaceRef> faces;
    Handle<KSTNSurface> surface = KSTNSurface::create();
    PointLocator locator;
    TextureTagMap tags;
};

}  // namespace Zuv
