/*
 * Draws the outline of a brush, given in millimetres, as 3D lines on the surface under the mouse.
 * draw gets a point and a normal from findSurface, derives the axes through BrushAxes and places
 * the outline's points with them. While brushNormal is set it replaces the surface's own normal,
 * and fixedPlane counts only together with it.
 */
#include "tvlmain/penmask/penmask3dpc.h"

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvvumo/surfaceframe.h"

using Zuv::Point;
using Zuv::Vector;

// Dropping z makes the normal level: (0.6, 0, 0.8) becomes (1, 0, 0) if 0.6 exceeds LevelSlope.
// Below that the level part is too short to give a dependable direction.
Vector<3> UprightNormal(const Vector<3>& surface) {
    const Vector<3> level{surface.x, surface.y, 0};
    return level.length() > LevelSlope ? level.unit() : Vector<3>{0, 1, 0};
}

BrushAxes::BrushAxes(const Vector<3>& normal, bool vertical) {
    const Vector<3> n = vertical ? UprightNormal(normal) : normal;
    right = AcrossSurface(n);
    // Needs right to be set first, and is perpendicular to both it and the normal.
    down = n.cross(right).unit();
}

Zuv::Handle<PenMask3dPC> PenMask3dPC::createBezier(Outline bezier, bool vertical) {
    auto cursor = Zuv::MakeHandle<PenMask3dPC>();
    cursor->bezier_ = std::move(bezier);
    cursor->vertical_ = vertical;
    return cursor;
}

Zuv::Handle<PenMask3dPC> PenMask3dPC::createPolylines(std::vector<Outline> polylines, bool vertical) {
    auto cursor = Zuv::MakeHandle<PenMask3dPC>();
    cursor->polylines_ = std::move(polylines);
    cursor->vertical_ = vertical;
    return cursor;
}

// False where there is nothing to lie on.
bool PenMask3dPC::findSurface(VumoDocument& document, PixelPoint mouse, Point<3>& point,
                              Vector<3>& normal) const {
    const Zuv::Handle<ViewProj> projection = document.projection();
    if (!projection || !document.tiles.contains(mouse.x, mouse.y)) return false;
    if (brushNormal && fixedPlane) {
        bool inFront = false;
        // Written even when the plane is not in front, so point may be used only if the result is
        // true.
        point = projection->pixelToWorld(fixedPlane->pointAt(mouse.x, mouse.y, inFront));
        normal = *brushNormal;
        return inFront;
    }
    // During a stroke this reads the same depth as PenMask3d::surfaceAt, so outline and dab agree.
    const std::uint32_t depth =
        brushNormal ? document.workingDepthAt(mouse.x, mouse.y) : document.compositeDepthAt(mouse.x, mouse.y);
    if (depth == NoDepth && projection->kind() != ViewProj::Kind::Parallel) return false;
    point = projection->pixelToWorld(mouse.x, mouse.y, depth);
    normal = brushNormal ? *brushNormal : document.surfacePlaneAt(mouse.x, mouse.y).normal();
    return true;
}

void PenMask3dPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    VumoDocument& document = view.document();
    Point<3> centre;
    Vector<3> normal;
    if ((polylines_.empty() && bezier_.empty()) || !findSurface(document, mouse, centre, normal)) return;

    const BrushAxes axes(normal, vertical_);
    const double millimetre = 1 / MillimetresPerWorldUnit(document.camera);
    const auto place = [&](const Point<2>& p) {
        return centre + (axes.right * p.x + axes.down * p.y) * millimetre;
    };
    // Neighbouring curves share an end point, so 13 points make four curves. Adding 3 to i, rather
    // than taking it from the unsigned size, keeps an empty outline from wrapping round.
    for (std::size_t i = 0; i + 3 < bezier_.size(); i += 3)
        view.drawBezier3d(context, {place(bezier_[i]), place(bezier_[i + 1]), place(bezier_[i + 2]),
                                    place(bezier_[i + 3])});
    // No line leads back to the start, so a closed outline has to repeat its first point.
    for (const Outline& polyline : polylines_)
        for (std::size_t i = 1; i < polyline.size(); ++i)
            view.drawLine3d(context, place(polyline[i - 1]), place(polyline[i]));
}
