/*
 * Works out which figure a drag from one pixel to another stands for. There are three cases: flat
 * in the picture, on the surface under the first pixel, or on a plane facing the eye in a cube
 * map. The place holds what stays the same during a drag, so the figure can be computed again for
 * each end point, angle or state of Shift. All cases end in a corner and two sides, with the rim
 * as a fraction of each side.
 */
#include "tvlmain/shape/shapefigure.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "zuvcore/transform.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/surfaceframe.h"

using Zuv::Point;
using Zuv::Vector;

// ---- The figure

bool ShapeFigure::isEmpty() const {
    constexpr double thinnest = 1e-6;  // for one that is turned, which is never exactly without height
    const double width = across.length(), height = down.length();
    // The negated comparison also catches sides that are both 0 and lengths that are not numbers.
    return !(std::min(width, height) > thinnest * std::max(width, height)) || !std::isfinite(width + height);
}

std::optional<ShapeFigure> ShapeFigure::hole() const {
    // A rim of half a side or more leaves no room for a hole, so the shape comes out filled, as it
    // does with no rim at all.
    if (!(rim.x > 0 && rim.x < 0.5 && rim.y > 0 && rim.y < 0.5)) return {};
    ShapeFigure inside = *this;
    inside.corner = at(rim.x, rim.y);
    // The rim is taken off at both ends: with 0.1 the hole begins at 0.1 and keeps 0.8 of the
    // side.
    inside.across = across * (1 - 2 * rim.x);
    inside.down = down * (1 - 2 * rim.y);
    inside.rim = {};
    return inside;
}

// ---- Its place

ShapePlace::Axes ShapePlace::axesInPlane(const Point<3>& origin, const Vector<3>& normal) {
    const Vector<3> towards = normal.unit(), level = AcrossSurface(towards);
    return {origin, level, towards.cross(level)};
}

ShapePlace::ShapePlace(VumoDocument& document, const ShapeSettings& settings, PixelPoint start)
    : start_(start),
      isOnSurface_(settings.threed && document.projection()),
      projection_(isOnSurface_ || document.isCubeMap() ? document.projection() : nullptr) {
    if (!isOnSurface_) return;
    surface_ = WorldPlane(document.surfacePlaneAt(start.x, start.y), document, 0);
    axes_ = axesInPlane(onSurface(start), surface_.plane().normal());
    millimetres_ = MillimetresPerWorldUnit(document.camera);
}

// Beyond the surface's horizon: on the way there.
Point<3> ShapePlace::onSurface(PixelPoint pixel) const {
    PixelPoint shown = pixel;
    // Has to come before the next line, which needs the pixel that belongs to this depth and not
    // the one asked for.
    const double depth = surface_.clippedDepthAt(start_, shown);
    return projection_->pixelToWorld(shown.x, shown.y, depth);
}

// On a sphere around the eye.
Point<3> ShapePlace::around(PixelPoint pixel) const {
    const Vector<3> direction = CubePixelToDirection(projection_->faceSize(), pixel).unit();
    return projection_->toWorld().preMultiply(ToPoint(direction));
}

ShapeFigure ShapePlace::figureTo(PixelPoint end, const ShapeSettings& settings, bool hasEqualSides) const {
    Axes axes{.origin = {double(start_.x), double(start_.y), 0}};
    Point<3> corner{double(end.x), double(end.y), 0};
    double rim = settings.thickness;
    if (isOnSurface_) {
        axes = axes_;
        corner = onSurface(end);
        rim = settings.width / millimetres_;
    } else if (projection_) {
        const Point<3> eye = projection_->toWorld().preMultiply(Point<3>()), start = around(start_);
        corner = around(end);
        // Start and end are equally far from the eye, so the way from the eye to their middle is
        // at right angles to the drag. Both therefore lie in this plane.
        axes = axesInPlane(start, Point<3>::midPoint(start, corner) - eye);
        // A cube face is twice as wide as its distance from the eye. With 1000 pixels to a face
        // and a distance of 1, a thickness of 5 becomes 0.01.
        rim = settings.thickness * 2 * start.distance(eye) / projection_->faceSize();
    }

    // The drag along the shape's own sides.
    const Vector<3> drag = corner - axes.origin;
    const double c = settings.angle.cos(), s = settings.angle.sin();
    const Vector<3> across = axes.x * c + axes.y * s, down = axes.y * c - axes.x * s;
    Vector<2> sides{dot(drag, across), dot(drag, down)};
    if (hasEqualSides) {
        const double longer = std::max(std::abs(sides.x), std::abs(sides.y));
        // Each side keeps its own direction: 30 and -12 become 30 and -30. Adding 0.0 turns a
        // negative zero into a positive one, so that a side of 0 always grows the same way.
        sides = {std::copysign(longer, sides.x + 0.0), std::copysign(longer, sides.y + 0.0)};
    }

    ShapeFigure figure{
        settings.kind, projection_.get() != nullptr, axes.origin, across * sides.x, down * sides.y, {}};
    if (!figure.isInWorld && !figure.isEmpty()) {
        // It takes in the pixels at which it begins and ends, not only their middles.
        const Vector<2> half{std::copysign(0.5, sides.x), std::copysign(0.5, sides.y)};
        // From pixel 10 to 14 the side grows from 4 to 5 and begins at 9.5; dragged the other way,
        // it begins at 14.5 and is -5 long.
        sides = sides + half * 2;
        figure.corner = figure.corner - across * half.x - down * half.y;
        figure.across = across * sides.x;
        figure.down = down * sides.y;
    }
    if (settings.filled) return figure;
    // For an ellipse of 200 by 100 with a rim of 10, the fractions are 0.05 and 0.1. The larger is
    // used for both, which makes the rim 10 wide above and below and 20 at the sides.
    figure.rim = {rim / std::abs(sides.x), rim / std::abs(sides.y)};
    // That of an ellipse is as wide as this only where it is narrowest.
    if (settings.kind == ShapeSettings::Ellipse)
        figure.rim.x = figure.rim.y = std::max(figure.rim.x, figure.rim.y);
    return figure;
}
