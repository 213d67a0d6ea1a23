#pragma once

#include "zuvcore/extent.h"
#include "zuvcore/transform.h"
#include "zuvtarve/cameras.h"
#include "zuvvumo/viewproj.h"

// Sees a placed model as the document sees its scene: what it draws falls on the document's own pixels and
// has the document's depth codes. It looks at one rectangle of them, which on a cube map lies on one face.
class TessavelCamera final : public Zuv::Camera {
public:
    // The placement takes the model to the world. So many pixels around the rectangle are seen, too, also
    // beyond the face's edges.
    TessavelCamera(const Zuv::NonUniformTransform<3>& placement, const ViewProj& projection,
                   const Zuv::IntExtent& rect, int around = 0);

    Zuv::Point<3> toView(const Zuv::Point<3>& model) const override;
    Zuv::Point<3> toWorld(const Zuv::Point<3>& view) const override;  // of the model
    Zuv::Plane planeToView(const Zuv::Plane& plane) const override;
    bool facesCamera(const Zuv::Plane& plane) const override;
    bool isInFront(const Zuv::Point<3>& model) const override;
    Zuv::CameraViewRecord viewInfo() const override { return {}; }
    std::uint32_t depthCode(double viewDepth) const override;
    int height() const override { return rows; }

private:
    const bool isParallel;
    const double depthOffset;
    const int rows;
    // From the model to (x, y, code), or seen from an eye to (x·z, y·z, z), where z counts code steps from
    // it.
    Zuv::NonUniformTransform<3> toPixels, toModel;
    Zuv::Point<3> eye;  // in the model, as the next
    Zuv::Vector<3> lookingAlong;
};
