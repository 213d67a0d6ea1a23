/*
 * Lets the user choose a colour on a hue ring and in a triangle, and draws both with their
 * markers. A mouse event is first given a part by partAt; pickAt turns the place into a colour,
 * setColour stores it and asks for redrawing, and report tells the control. Hits, markers and
 * picture all use the same side(), so that they agree. The picture is made at the first drawing
 * and again when the size changes; in between it is only recoloured.
 */
#include "tessavel/colourpicker/pickerview.h"

#include <algorithm>
#include <numbers>

#include "platform/context.h"
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "toolkit/anycontrol.h"
#include "toolkit/colourmanagement.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

Zuv::Point<2> plain(Point p) { return {p.x, p.y}; }

// Adds to the path and leaves the stroking to the caller, so that a circle and a cross take one
// stroke. The four curves end where they began.
void addCircle(Context& context, const Zuv::Point<2>& centre, double radius) {
    const double k = 0.5523 * radius;  // of the curves that make a quarter each
    const auto at = [&](double dx, double dy) { return Point{centre.x + dx, centre.y + dy}; };
    context.moveTo(at(radius, 0));
    context.curveTo(at(radius, k), at(k, radius), at(0, radius));
    context.curveTo(at(-k, radius), at(-radius, k), at(-radius, 0));
    context.curveTo(at(-radius, -k), at(-k, -radius), at(0, -radius));
    context.curveTo(at(k, -radius), at(radius, -k), at(radius, 0));
}

}  // namespace

ColourPickerObject::ColourPickerObject(Object made) : ZuvHIObject(made) {
    const EventKind kinds[] = {Events::ControlDraw, Events::ControlTrack, Events::ControlClick,
                               Events::ControlHitTest, Events::ControlBoundsChanged};
    addEventTypes(kinds);
}

// The picture is a square at the view's origin: in a view of 300 by 200 it has a side of 200, and
// the rest belongs to no part.
int ColourPickerObject::side() const {
    const Rect bounds = view().bounds();
    return Zuv::RoundToPixel(std::min(bounds.width, bounds.height));
}

void ColourPickerObject::setColour(const ColourEx& colour) {
    current = colour;
    // Before the first drawing there is no picture; draw then makes it with the present hue.
    if (picture) picture->setHue(current.hlsHue());
    view().invalidate();
}

Status ColourPickerObject::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::ControlDraw)) {
        if (Context* context = event.valueOr(Params::DrawContext, nullptr)) draw(*context);
        return NoError;
    }
    if (event.is(Events::ControlBoundsChanged)) {
        view().invalidate();
        return EventNotHandled;
    }
    const Point where = event.valueOr(Params::ViewPoint, {});
    const Part part = partAt(where);
    if (event.is(Events::ControlHitTest)) {
        event.set(Params::Part, part);
        return NoError;
    }
    if (event.is(Events::ControlTrack)) {
        event.set(Params::Part, part);
        // Nowhere is 0: a press beside both parts is answered, but starts no drag.
        if (part) track(part, where);
        return NoError;
    }
    // A double click on the ring takes the pure hue.
    if (event.valueOr(Params::ClickCount, 1) != 2 || part != OnRing) return EventNotHandled;
    // Lightness 0.5 with full saturation is the pure hue. A single click keeps both as they were,
    // so black would stay black at each hue.
    setColour(ColourEx::fromHls(HueRingHit(plain(where), side()).hue, 0.5, 1));
    report();
    return NoError;
}

ColourPickerObject::Part ColourPickerObject::partAt(Point p) const {
    const double size = side();
    if (p.x < 0 || p.y < 0 || p.x > size || p.y > size) return Nowhere;
    if (HueRingHit(plain(p), size).isOnRing) return OnRing;
    return TriangleHitAt(plain(p), size).isInside ? InTriangle : Nowhere;
}

// The point may lie outside the part, as the nearest place counts: the ring gives only a hue, the
// triangle only lightness and saturation, and the rest stays. When nothing changes, it neither
// redraws nor reports.
void ColourPickerObject::pickAt(Part part, Point p) {
    const double size = side();
    const Zuv::Angle hue = current.hlsHue();
    const double lightness = current.lightness(), saturation = current.hlsSaturation();
    if (part == OnRing) {
        const Zuv::Angle picked = HueRingHit(plain(p), size).hue;
        if (picked.degrees() == hue.degrees()) return;
        setColour(ColourEx::fromHls(picked, lightness, saturation));
    } else {
        const TriangleHit picked = TriangleHitAt(plain(p), size);
        if (picked.lightness == lightness && picked.saturation == saturation) return;
        setColour(ColourEx::fromHls(hue, picked.lightness, picked.saturation));
    }
    report();
}

// What the drag began on decides what it changes, wherever the mouse goes.
void ColourPickerObject::track(Part part, Point p) {
    // Kept for a cancelled drag. setColour doesn't report, so the control hears of the restored
    // colour from the report after the loop.
    const ColourEx before = current;
    pickAt(part, p);
    for (TrackedMouse mouse = trackMouse(); mouse.step != MouseStep::Up; mouse = trackMouse()) {
        if (mouse.step == MouseStep::Cancelled) {
            setColour(before);
            break;
        }
        // The mouse is told on the workspace, while pickAt wants a point of the view.
        pickAt(part, View::convert(mouse.where, {}, view()));
    }
    report();
}

void ColourPickerObject::report() const {
    if (AnyControl* control = GetControlObject(view())) control->notifyChanged();
}

void ColourPickerObject::draw(Context& context) {
    const int size = side();
    if (size < 1) return;
    // The hue needs no check here, as setColour has already given it to the picture.
    if (!picture || size != pictureSize) {
        picture = Zuv::MakeHandle<ColourPickerImage>(size, current.hlsHue());
        pictureSize = size;
    }
    context.drawImage({0, 0, double(size), double(size)},
                      ColourManagement::instance().convertImage(picture->image()));

    const double radius = 0.05 * size;
    const Zuv::Point<2> at = TriangleMarker(current.lightness(), current.hlsSaturation(), size);
    // Called twice, as the path is built anew for each stroke. A white line of 3 under a black one
    // of 1 leaves 1 of white on either side.
    const auto markers = [&] {
        addCircle(context, HueMarker(current.hlsHue(), size), radius);
        context.moveTo({at.x, at.y + radius});
        context.lineTo({at.x, at.y - radius});
        context.moveTo({at.x - radius, at.y});
        context.lineTo({at.x + radius, at.y});
        context.strokePath();
    };
    // Black on white, to be seen on every colour.
    context.setLineWidth(3);
    context.setStrokeColour(Colour(1, 1, 1));
    markers();
    context.setLineWidth(1);
    context.setStrokeColour(Colour(0, 0, 0));
    markers();
}
