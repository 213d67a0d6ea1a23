#pragma once

#include <functional>

#include "zuvcore/collection.h"
#include "zuvtarve/samevalues.h"
#include "zuvtarve/smoothmodel.h"

namespace Zuv {

class ModelShadows;

// The scene model. Its parts are in several files: this one's builds it, addclump.cpp takes clumps apart,
// drawing/ draws it and knows what lies in whose shadow.
class SmoothModelImp final : public SmoothModel {
public:
    SmoothModelImp();
    ~SmoothModelImp() override;

    void addClump(Clump& clump, bool useTextureMatch, const Vector<3>& offset, double scale,
                  const TextureHelper& helper) override;
    void addTriangle(const std::array<Point<3>, 3>& corners, const std::array<const Vector<3>*, 3>& normals,
                     const std::wstring& material, Handle<TextureReference> texture = {}) override;
    void noteScale(double scale) override;
    void finishModel() override;
    void addGroundRectangle(const Point<3>& corner, const Point<3>& opposite,
                            const std::wstring& material) override;
    void removeGroundRectangle() override;
    TriFace& setTriangleMaterial(Material& material, const Triangle& triangle) override;

    void render(const Camera& camera, const Lighting& lighting, Buffer& buffer, Reporter& reporter,
                const RenderOptions& options) override;
    void boundingSphere(Point<3>& centre, double& radius) const override;
    Extent<3> extent() const override { return extent_; }
    ModelStatistics statistics() const override;
    void mergeMaterials(Material& target, std::span<Material* const> others) override;
    void buildShadows(const Lighting& lighting, Reporter& reporter, const Extent<3>& section,
                      bool white = false) override;
    bool shadowed(const Point<3>& point, int light) const override;
    bool exportFaces(std::span<const Material* const> materials,
                     const std::filesystem::path& file) const override;
    std::unique_ptr<DirectXModel> DxModel() const override;

    const Collection<Triangle>& triangles() const { return triangles_; }
    const Collection<TriVertex>& vertices() const { return vertices_; }

private:
    // Null for a place that no number of a picture could tell: not finite, or absurdly far away.
    TriVertex* addVertex(const Point<3>& position, TriVertex::Origin origin);
    const Vector<3>* addNormal(const Vector<3>& normal);
    TriFace& addFace(Material& material, bool extra = false) { return faces_.append(&material, extra); }
    // Leaves out what has no area.
    void addTriangleRecord(TriFace& face, const std::array<TriVertex*, 3>& corners,
                           const std::array<const Vector<3>*, 3>& normals,
                           const std::array<EdgeKind, 3>& edges, Handle<TextureReference> texture = {});

    // Keeps what there is when it is right for these lights. progress hears the fraction done.
    void prepareShadows(const Lighting& lighting, const std::vector<Plane>& sections, bool white,
                        const std::function<void(double)>& progress);

    Collection<TriFace> faces_;
    Collection<Triangle> triangles_;
    Collection<TriVertex> vertices_;
    Collection<Vector<3>> normals_;
    // Those of the same place and direction are one, while the model is being built.
    SameValues<TriVertex> places;
    SameValues<const Vector<3>> directions;
    std::size_t materialsThen = 0;  // how many there had ever been when addTriangle last looked for one

    Extent<3> extent_;
    Point<3> centre;
    double radius_ = 0;
    double smallestScale = 0;

    std::shared_ptr<ModelShadows> shadows;
};

}  // namespace Zuv
