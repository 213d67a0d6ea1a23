/*
 * Shows a lamp as lines, circles and markers in the picture. The constructor turns the light's
 * millimetres into world units and finds the axes that face the viewer; the draw functions then
 * choose a circle, a cone or a tube by the light's mode. WorldLength ties sizes in pixels to
 * lengths in the world, and EndlessLength builds on it for lines that should leave the picture.
 */
#include "tvlmain/light/lightoutline.h"

#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"

using Light = LightParameters;
using Platform::Context;
using Zuv::Point;
using Zuv::Vector;

double WorldLength(const VumoDocument& document, const Point<3>& place, double pixels) {
    const auto view = document.projection();
    if (!view) return 0;
    const double distance = place.distance(document.camera.eye);
    // A face of the cube spans 90 degrees and so is twice the distance wide. At distance 50 with
    // faces of 1000 pixels, 10 pixels are 1 unit long.
    if (view->isCubeMap()) return pixels * 2 * distance / view->faceSize();
    // In a parallel view a pixel is equally large at every distance, so the place doesn't matter.
    if (view->kind() == ViewProj::Kind::Parallel)
        return pixels * view->pixelToWorld(0, 0, 0).distance(view->pixelToWorld(1, 0, 0));
    // In perspective, two neighbouring rays are followed as far as the place is from the eye. They
    // are those of the picture's corner, so only the distance of the place counts, not its
    // direction.
    const Point<3> one = document.camera.eye + view->viewingRay(0, 0).unit() * distance;
    const Point<3> other = document.camera.eye + view->viewingRay(1, 0).unit() * distance;
    return pixels * one.distance(other);
}

double EndlessLength(const VumoDocument& document, const Point<3>& from) {
    constexpr double pixels = 1e6;
    // Close to the eye even a million pixels can be short; the far depth is added for that.
    return WorldLength(document, from, pixels) + document.camera.farDepth;
}

// The members are set in the order in which the class declares them: unit before the points, axis
// and points before sight, and axes last. The light is held by reference and must outlive the
// outline.
LightOutline::LightOutline(const Light& itsLight, const VumoDocument& document)
    : light(itsLight),
      space(document, HandleSpace::World),
      unit(MillimetresPerWorldUnit(document.camera)),
      centre(ToPoint(ToVector(light.dirCentre) / unit)),
      full(ToPoint(ToVector(light.fullPoint) / unit)),
      none(ToPoint(ToVector(light.nonePoint) / unit)),
      range(light.dirRange / unit),
      axis(light.dirMode == Light::Line ? light.alongLine() : light.normal),
      sight(space.sightTo(light.dirMode == Light::Line ? Point<3>::midPoint(full, none) : centre)),
      axes(axis, sight) {}

Zuv::Plane LightOutline::facingPlane() const {
    // A point lamp has no axis that the plane would have to hold, so the line of sight is its
    // normal.
    if (light.dirMode == Light::Point) return {sight, centre};
    return {axes.nearer, light.dirMode == Light::Line ? none : centre};
}

void LightOutline::draw(Context& context, VumoViewBase& view) const {
    switch (light.dirMode) {
        case Light::Point:
            if (range > 0) DrawFacingCircle(context, view, centre, sight, range);
            return drawMarker(context, view, centre);
        case Light::Cone:
            return drawCone(context, view, 0);
        case Light::Line:
            return drawTube(context, view, 0);
    }
}

// Passes a length for the lines that have no end; draw passes 0, which keeps them at their own.
void LightOutline::drawPreview(Context& context, VumoViewBase& view) const {
    if (light.dirMode == Light::Cone)
        drawCone(context, view, EndlessLength(view.document(), centre));
    else if (light.dirMode == Light::Line && light.infiniteLine)
        drawTube(context, view, EndlessLength(view.document(), none));
    else
        draw(context, view);
}

void LightOutline::drawMarker(Context& context, VumoViewBase& view, const Point<3>& place) const {
    if (const auto pixel = space.pixelOf(place)) view.drawSquareMarker(context, *pixel);
}

// The cone is as large in the picture wherever it stands; only its axis tells the range. Its sides end a
// little beyond the rim, or have a length of their own.
void LightOutline::drawCone(Context& context, VumoViewBase& view, double sides) const {
    constexpr double pixels = 290;
    const double size = WorldLength(view.document(), centre, pixels);
    const double cos = light.coneAngle.cos(), sin = light.coneAngle.sin();
    // Without a length for the sides, the axis ends at the range.
    view.drawLine3d(context, centre, sides > 0 ? centre + axis * sides : coneEnd());
    for (const double side : {1.0, -1.0})
        view.drawLine3d(context, centre,
                        centre + (axis * cos + axes.across * (side * sin)) * std::max(size * 1.5, sides));
    // Both rims lie on the sides, at half and full size from the tip. For 60 degrees and a size of
    // 100, the outer one is 50 along the axis with a radius of 86.6. Beyond 90 degrees the cosine
    // is negative and the rims lie behind the lamp.
    for (const double distance : {size / 2, size})
        DrawRim(context, view, centre + axis * (distance * cos), axes, distance * sin);
    drawMarker(context, view, centre);
    // With a range of 0 the end would fall on the centre, which has its marker already.
    if (range > 0) drawMarker(context, view, coneEnd());
}

void LightOutline::drawTube(Context& context, VumoViewBase& view, double beyond) const {
    const Vector<3> further = axis * beyond;
    // The line itself, then the two edges of the tube at the distance of the range.
    for (const double side : {0.0, range, -range}) {
        const Vector<3> aside = axes.across * side;
        view.drawLine3d(context, none + aside - further, full + aside + further);
    }
    // Rims and markers stay at the real ends, even where the lines go on beyond them.
    for (const Point<3>& end : {none, full}) DrawRim(context, view, end, axes, range);
    for (const Point<3>& end : {none, full}) drawMarker(context, view, end);
}
