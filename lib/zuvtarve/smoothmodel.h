#pragma once

#include <string>

#include "solids/clump.h"
#include "zuvtarve/model.h"
#include "zuvtarve/triangle.h"

namespace Zuv {

// Whether it can be counted with. Others belong to damaged files.
bool IsPlace(const Point<3>& point);

// A model while a reader builds it: units, materials, views and lights, then the geometry, then finishModel.
class SmoothModel : public Model {
public:
    // Adds the faces of a clump, which changes. Its points become (point + offset) * scale. Light runs on
    // across smooth edges between faces of one material or, with useTextureMatch, where the helper matches
    // their tags. The helper also says how textures lie on the faces.
    virtual void addClump(Clump& clump, bool useTextureMatch, const Vector<3>& offset, double scale,
                          const TextureHelper& helper) = 0;

    // Adds a single triangle. Each normal may be null: then that of the triangle holds.
    virtual void addTriangle(const std::array<Point<3>, 3>& corners,
                             const std::array<const Vector<3>*, 3>& normals, const std::wstring& material,
                             Handle<TextureReference> texture = {}) = 0;

    // How long one unit of a clump is in the model. The smallest counts: it is how exact the model is.
    virtual void noteScale(double scale) = 0;

    virtual void finishModel() = 0;

    // A level rectangle that the user puts under the finished model. It counts for no extent.
    virtual void addGroundRectangle(const Point<3>& corner, const Point<3>& opposite,
                                    const std::wstring& material) = 0;
    virtual void removeGroundRectangle() = 0;

    // Changes all triangles that share the face record of this one, and answers that.
    virtual TriFace& setTriangleMaterial(Material& material, const Triangle& triangle) = 0;
};

Handle<SmoothModel> NewSmoothModel();

}  // namespace Zuv
