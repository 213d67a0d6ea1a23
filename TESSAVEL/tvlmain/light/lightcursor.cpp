/*
 * Draws what the tool would set at the mouse. A lamp with a place is shown by its outline; a light
 * without one gets a ball on the surface under the stroke's first point, with an arrow coming from
 * the light.
 */
#include "tvlmain/light/lightcursor.h"

#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/light/lightoutline.h"
#include "tvlmain/light/lightplacing.h"
#include "tvlmain/program.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/rounding.h"

using Platform::Context;
using Zuv::Point;
using Zuv::Vector;

namespace {

// The head of an arrow that comes from there.
void drawArrowhead(Context& context, VumoViewBase& view, PixelPoint tip, PixelPoint from) {
    constexpr double length = 10, width = 5;  // points of the view
    // The corners are worked out in view coordinates and turned back to pixels, which keeps the
    // head the same size at any zoom. For a way of 1, 0 they lie at 10, -5 and 10, 5 from the tip.
    const Point<2> end = view.pixelToView({double(tip.x), double(tip.y)});
    const Vector<2> way = (view.pixelToView({double(from.x), double(from.y)}) - end).unit();
    // When both pixels fall on one spot there is no direction, and the unit vector is no number.
    if (!std::isfinite(way.x + way.y)) return;
    for (const double side : {width, -width}) {
        const Point<2> corner = view.viewToPixel(end + way * length + Vector<2>{way.y, -way.x} * side);
        view.drawLine(context, tip, {Zuv::RoundToPixel(corner.x), Zuv::RoundToPixel(corner.y)});
    }
}

// A ball at the place, turned to where the light comes from, and an arrow from there.
void drawSunlight(Context& context, VumoViewBase& view, PixelPoint pixel, const Vector<3>& towardsLight) {
    constexpr double radius = 200;  // pixels
    const auto place = PickSurfacePoint(view, pixel);
    if (!place) return;
    const VumoDocument& document = view.document();
    // The picked surface is in millimetres, the drawing in units of the world.
    const Point<3> middle = ToPoint(ToVector(place->surface) / MillimetresPerWorldUnit(document.camera));
    const double size = WorldLength(document, middle, radius);
    const HandleSpace space(document, HandleSpace::World);
    const Vector<3> sight = space.sightTo(middle);
    DrawFacingCircle(context, view, middle, sight, size);
    DrawRim(context, view, middle, FacingAxes(towardsLight, sight), size);
    view.drawLine3d(context, middle, middle + towardsLight * EndlessLength(document, middle));
    // The ball's edge towards the light gives the arrowhead its direction; without a pixel for it,
    // the head is left out.
    if (const auto from = space.pixelOf(middle + towardsLight * size))
        drawArrowhead(context, view, pixel, *from);
}

}  // namespace

void LightCursor::draw(Context& context, PixelPoint mouse, VumoViewBase& view) {
    const auto preview = tool->previewAt(view, mouse);
    if (!preview || !view.document().projection()) return;
    view.drawInColour(context, Toolbox().recolourColour, [&] {
        // LightOutline keeps a reference to the light, so preview has to outlive it.
        if (preview->light.hasPlace())
            LightOutline(preview->light, view.document()).drawPreview(context, view);
        else
            drawSunlight(context, view, preview->first, preview->light.normal);
    });
}
