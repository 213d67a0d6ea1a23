/*
 * Builds circles in the world from four quarter curves, each spanned by two half axes at right
 * angles. FacingAxes supplies the axes, and the drawing functions scale them by the radius.
 */
#include "tvlmain/pseudocursor/worldoutline.h"

#include <cmath>
#include <utility>

#include "tvlmain/program.h"

using Zuv::Point;
using Zuv::Vector;

FacingAxes::FacingAxes(const Vector<3>& along, const Vector<3>& sight) {
    // A hint parallel to the line gives a zero product and no finite unit vector, so the next is
    // tried. For a vertical line seen from above, only (0, 1, 0) works, giving (-1, 0, 0).
    for (const Vector<3>& hint : {sight, Vector<3>{0, 0, 1}, Vector<3>{0, 1, 0}}) {
        across = along.cross(hint).unit();
        if (std::isfinite(across.x + across.y + across.z)) break;
    }
    nearer = along.cross(across).unit();
}

void DrawFacingCircle(Platform::Context& context, VumoViewBase& view, const Point<3>& centre,
                      const Vector<3>& sight, double radius) {
    const FacingAxes axes(sight, {0, 0, 1});
    Vector<3> from = axes.across * radius, to = axes.nearer * radius;
    // Turns both axes by a quarter: across and nearer become nearer and -across, so each curve
    // starts where the last ended.
    for (int i = 0; i < 4; ++i, to = -std::exchange(from, to))
        view.drawBezier3d(context, QuarterEllipse(centre, from, to));
}

void DrawRim(Platform::Context& context, VumoViewBase& view, const Point<3>& centre, const FacingAxes& axes,
             double radius) {
    const Vector<3> across = axes.across * radius, nearer = axes.nearer * radius;
    view.drawBezier3d(context, QuarterEllipse(centre, across, nearer));
    view.drawBezier3d(context, QuarterEllipse(centre, nearer, -across));
    view.drawDashedBezier3d(context, QuarterEllipse(centre, -across, -nearer));
    view.drawDashedBezier3d(context, QuarterEllipse(centre, -nearer, across));
}
