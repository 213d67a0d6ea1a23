#pragma once

#include <optional>
#include <vector>

#include "tvlmain/pseudocursor/pseudocursor.h"
#include "zuvcore/geometry.h"
#include "zuvvumo/worldplane.h"

class VumoDocument;

// The outline of a brush on the surface under the mouse, as it will lie there. The mask tells it what the
// stroke works on; between strokes it follows the surface.
class PenMask3dPC final : public PseudoCursor {
public:
    using Outline = std::vector<Zuv::Point<2>>;  // in millimetres, along the brush's axes

    // Bézier curves through points 0 to 3, 3 to 6 and so on.
    static Zuv::Handle<PenMask3dPC> createBezier(Outline bezier, bool vertical);
    static Zuv::Handle<PenMask3dPC> createPolylines(std::vector<Outline> polylines, bool vertical);

    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

    std::optional<Zuv::Vector<3>> brushNormal;  // of the stroke under way
    std::optional<WorldPlane> fixedPlane;       // to which that is confined

private:
    bool findSurface(VumoDocument& document, PixelPoint mouse, Zuv::Point<3>& point,
                     Zuv::Vector<3>& normal) const;

    std::vector<Outline> polylines_;
    Outline bezier_;
    bool vertical_ = false;
};

// The axes of a brush that lies on a surface with this normal: to the right and down for whoever looks along
// it. A vertical brush stands upright on the surface.
struct BrushAxes {
    Zuv::Vector<3> right, down;

    BrushAxes(const Zuv::Vector<3>& normal, bool vertical);
};

// The normal of an upright plane on a surface: its level part, or (0, 1, 0) on a floor.
Zuv::Vector<3> UprightNormal(const Zuv::Vector<3>& surface);
