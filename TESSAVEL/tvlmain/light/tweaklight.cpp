/*
 * Lets the user drag the parts of a light's outline and says on the status line what a drag does.
 * hitTest finds the part under the mouse and, when pressed, remembers it; dragUpdate then moves
 * it, either to the picked surface through movePoint or on a plane facing the viewer through
 * moveOnPlane. draw does the same move silently before it paints the outline. hitTest and draw do
 * nothing in a document other than that of the last light. The outline is in world units but
 * light_ in millimetres, so points taken from the outline are multiplied by its unit.
 */
#include "tvlmain/light/tweaklight.h"

#include <cmath>

#include "toolkit/numbertext.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/light/lastlight.h"
#include "tvlmain/program.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

using Light = LightParameters;
using Platform::Context;
using Zuv::Point;
using Zuv::Vector;

struct TweakLightPC::Texts {
    int cursor;
    std::uint32_t hint, failed, moved;
};

const TweakLightPC::Texts& TweakLightPC::textsOf(Part part) {
    // The part is the index, so the rows must keep the order of the enum. Nothing needs no message
    // for a move, since dragUpdate returns before it could be shown.
    static constexpr Texts texts[] = {
        {522, 90082, 90082, 0},      // Nothing
        {768, 10450, 10437, 10438},  // Centre
        {771, 10450, 10437, 10438},  // Apex
        {769, 10454, 10457, 10456},  // FullEnd
        {769, 10454, 10457, 10456},  // NoneEnd
        {770, 10455, 10459, 10458},  // WholeLine
        {774, 10451, 10442, 10441},  // Axis
        {772, 10452, 10439, 10440},  // Range
        {773, 10453, 10448, 10449},  // Angle
    };
    return texts[part];
}

Zuv::Handle<TweakLightPC> CreateLightTweakCursor(const Light& light) {
    return light.hasPlace() ? Zuv::MakeHandle<TweakLightPC>(light) : Zuv::Handle<TweakLightPC>();
}

// ---- Taking hold of it

void TweakLightPC::hitTest(bool pressed, PixelPoint mouse, const VumoViewBase& view) {
    if (&view.document() != GetLastLightDocument()) return;
    const auto part = partAt(view, mouse);
    // No part at all keeps even what was grabbed before. The part Nothing is different: it shows
    // its hint and, when pressed, lets go of the former part.
    if (!part) return;
    SetToolCursor(textsOf(*part).cursor);
    constexpr std::uint32_t howItEnds = 90071;
    UserDialogue::current().showStatusText(
        Zuv::FormatWideString(Zuv::MessageText(howItEnds), Zuv::MessageText(textsOf(*part).hint)));
    if (!pressed) return;
    grabbed = *part;
    pressedAt = mouse;
    if (grabbed != WholeLine) return;
    const LightOutline outline(light_, view.document());
    // The line is held at its point nearest to the sight through the mouse. Grabbed 100 mm from
    // the full end of a 400 mm line, the offsets are 100 mm one way and 300 mm the other;
    // movePoint adds them again, so length and direction stay.
    const Point<3> at = NearestBetween(outline.full, outline.none, outline.space.sight(mouse));
    grabOffsets = {(outline.full - at) * outline.unit, (outline.none - at) * outline.unit};
}

std::optional<TweakLightPC::Part> TweakLightPC::partAt(const VumoViewBase& view, PixelPoint mouse) const {
    const LightOutline outline(light_, view.document());
    if (light_.dirMode == Light::Cone) return conePartAt(outline, view, mouse);
    if (light_.dirMode == Light::Line) return linePartAt(outline, view, mouse);
    // Everywhere but on the centre's handle the mouse takes the range, also when the centre has no
    // pixel.
    const auto centre = outline.space.pixelOf(outline.centre);
    return centre && IsAtHandle(view, mouse, *centre) ? Centre : Range;
}

TweakLightPC::Part TweakLightPC::conePartAt(const LightOutline& outline, const VumoViewBase& view,
                                            PixelPoint mouse) const {
    const auto isAt = [&](const Point<3>& place) {
        const auto pixel = outline.space.pixelOf(place);
        return pixel && IsAtHandle(view, mouse, *pixel);
    };
    // The apex and the end lie on the axis themselves, so they must be asked first, or Axis would
    // take their place.
    if (isAt(outline.centre)) return Apex;
    if (isAt(outline.coneEnd())) return Range;
    if (isAt(NearestBetween(outline.centre, outline.coneEnd(), outline.space.sight(mouse)))) return Axis;
    // Anywhere else sets the angle, provided the mouse meets the plane on which moveOnPlane will
    // measure it.
    return outline.space.pointOn(outline.facingPlane(), mouse) ? Angle : Nothing;
}

std::optional<TweakLightPC::Part> TweakLightPC::linePartAt(const LightOutline& outline,
                                                           const VumoViewBase& view, PixelPoint mouse) const {
    const auto isAt = [&](const Point<3>& place) {
        const auto pixel = outline.space.pixelOf(place);
        return pixel && IsAtHandle(view, mouse, *pixel);
    };
    // Ends before the line, for they are points of it, too.
    if (isAt(outline.full)) return FullEnd;
    if (isAt(outline.none)) return NoneEnd;
    const Point<3> nearest = NearestBetween(outline.full, outline.none, outline.space.sight(mouse));
    if (isAt(nearest)) return WholeLine;
    // A range needs a visible side of the line to measure from. Seen end-on, both ends fall on one
    // pixel and there is none; two ends without a pixel compare equal as well.
    const auto full = outline.space.pixelOf(outline.full), none = outline.space.pixelOf(outline.none);
    if (!outline.space.pixelOf(nearest) || full == none) return {};
    return Range;
}

// ---- Moving it

bool TweakLightPC::dragUpdate(const VumoViewBase& view, bool showReadout) {
    if (grabbed == Nothing) return false;
    const VumoDocument& document = view.document();
    const PickedPoint picked = GetPickedPoint();
    const bool isOnPlane = grabbed == Range || grabbed == Angle;
    // Without this a mere press would throw the lamp onto the surface behind its handle. Range and
    // Angle follow the mouse from the first pixel on.
    if (!isOnPlane && picked.pixel == pressedAt) return false;

    bool hasMoved;
    if (isOnPlane) {
        hasMoved = moveOnPlane(document, picked.pixel);
    } else {
        const bool needsSurface = grabbed == Apex || grabbed == Axis;
        // The conditions stand before movePoint because that changes the light at once. A cone's
        // apex and axis need a real surface; the other points may go where the picture has no
        // depth.
        hasMoved = document.tiles.contains(picked.pixel.x, picked.pixel.y) &&
                   (picked.depth != NoDepth || !needsSurface) && movePoint(PickedLitPlace(document));
    }
    if (showReadout) {
        if (hasMoved)
            UserDialogue::current().showStatusText(readOut(document));
        else
            ShowStatusMessage(textsOf(grabbed).failed);
    }
    return hasMoved;
}

bool TweakLightPC::movePoint(const LitPlace& to) {
    const Point<3> place = to.before(light_.centrePickOffset);
    switch (grabbed) {
        case Centre:
        case Apex:
            light_.dirCentre = place;
            return true;
        case FullEnd:
            light_.fullPoint = place;
            return true;
        case NoneEnd:
            light_.nonePoint = place;
            return true;
        case WholeLine:
            light_.fullPoint = place + grabOffsets[0];
            light_.nonePoint = place + grabOffsets[1];
            return true;
        case Axis:
            // From the centre to itself there is no direction to make a unit vector of. The axis
            // aims at the surface, not at the offset place.
            if (to.surface == light_.dirCentre) return false;
            light_.normal = (to.surface - light_.dirCentre).unit();
            return true;
        default:
            return false;
    }
}

// What shows no surface of its own moves on a plane that faces the viewer.
bool TweakLightPC::moveOnPlane(const VumoDocument& document, PixelPoint mouse) {
    const LightOutline outline(light_, document);
    const auto reached = outline.space.pointOn(outline.facingPlane(), mouse);
    if (!reached) return false;
    const Point<3> place = ToPoint(ToVector(*reached) * outline.unit);
    if (grabbed == Angle) {
        const Vector<3> way = place - light_.dirCentre;
        // The normal has unit length, so these are the two legs of the angle. A way of (30, 0, 40)
        // with the normal (0, 0, 1) gives 40 along and 30 aside, about 37 degrees.
        const double along = dot(way, light_.normal), aside = way.cross(light_.normal).length();
        if (along == 0 && aside == 0) return false;
        light_.coneAngle = Zuv::Angle::fromXY(along, aside);
        return true;
    }
    // A cone's range is measured along its axis: moving the mouse sideways from it changes
    // nothing, and behind the apex the move is refused.
    const double range = light_.dirMode == Light::Cone ? dot(place - light_.dirCentre, light_.normal)
                                                       : DistanceFromLight(light_, place);
    if (range <= 0 && light_.dirMode == Light::Cone) return false;
    light_.dirRange = std::min(range, Light::Farthest);
    return true;
}

std::wstring TweakLightPC::readOut(const VumoDocument& document) const {
    const std::wstring text = Zuv::MessageText(textsOf(grabbed).moved);
    const auto filled = [&](const std::wstring& value) { return Zuv::FormatWideString(text, value); };
    switch (grabbed) {
        case Range:
            return filled(LengthsText(std::array{light_.dirRange}, &document));
        case Angle:
            return filled(NumberToText(Zuv::RoundToPixel(light_.coneAngle.degrees()), 0));
        case Axis:
            return filled(NumbersToText(std::array{light_.normal.x, light_.normal.y, light_.normal.z}, 3));
        // A line moved as a whole is reported by its full end.
        default: {
            const Point<3>& p = grabbed == Centre || grabbed == Apex ? light_.dirCentre
                                : grabbed == NoneEnd                 ? light_.nonePoint
                                                                     : light_.fullPoint;
            return filled(LengthsText(std::array{p.x, p.y, p.z}, &document));
        }
    }
}

void TweakLightPC::draw(Context& context, PixelPoint, VumoViewBase& view) {
    if (&view.document() != GetLastLightDocument() || !view.document().projection()) return;
    // Without the readout, so that painting doesn't write over the status line.
    dragUpdate(view, false);
    LightOutline(light_, view.document()).draw(context, view);
}
