/*
 * Lays out two embedded views with a bar between them and lets the user drag that bar. What lasts
 * is ratio, the first pane's share of the room; layOut turns it into the bar's rectangle and the
 * frames of both panes. New data, new bounds and each move of a drag go through layOut, and
 * drawing, hit testing and cursor tracking then use the rectangle it left in bar.
 */
#include "toolkit/splitter.h"

#include <algorithm>
#include <cmath>

#include "platform/context.h"
#include "platform/control.h"
#include "platform/cursor.h"
#include "platform/input.h"
#include "toolkit/viewcontrols.h"
#include "toolkit/zuvhiobject.h"

using namespace Platform;

namespace {

constexpr double barSize = 7;
// What partAt returns; 0 stands for a point outside the view.
constexpr int firstPart = 1, barPart = 2, secondPart = 3;

class Splitter final : public ZuvHIObject {
public:
    explicit Splitter(Object made) : ZuvHIObject(made) {
        const EventKind kinds[] = {Events::ControlInitialize,
                                   Events::ControlDraw,
                                   Events::ControlBoundsChanged,
                                   Events::ControlGetData,
                                   Events::ControlSetData,
                                   Events::ControlHitTest,
                                   Events::ControlTrack,
                                   Events::ControlTrackingAreaEntered,
                                   Events::ControlTrackingAreaExited};
        addEventTypes(kinds);
    }

private:
    using Keeps = SplitterControl::Keeps;

    Status handleEvent(HandlerCall& call, const Event& event) override {
        if (event.is(Events::ControlInitialize)) {
            // The next handler goes first, so that the feature is added to those it has set.
            const Status status = call.callNext(event);
            event.set(Params::Features,
                      event.valueOr(Params::Features, 0) | ControlFeature::SupportsEmbedding);
            return status;
        }
        if (event.is(Events::ControlDraw)) return draw(event);
        if (event.is(Events::ControlSetData)) return setData(event);
        if (event.is(Events::ControlHitTest)) {
            event.set(Params::Part, partAt(event.valueOr(Params::ViewPoint, {})));
            return NoError;
        }
        if (event.is(Events::ControlTrack)) return track(event);
        if (event.is(Events::ControlTrackingAreaEntered) || event.is(Events::ControlTrackingAreaExited)) {
            const bool entered = event.is(Events::ControlTrackingAreaEntered);
            showThemeCursor(!entered ? 0 : sideBySide ? 17 : 21);
            return NoError;
        }
        if (event.is(Events::ControlGetData)) {
            if (event.valueOr(Params::DataTag, 0) != SplitterControl::Ratio) return EventNotHandled;
            event.set(Params::Data, std::any(ratio));
            return NoError;
        }
        // Of the kinds asked for above only a change of bounds gets here. It is the one case in
        // which keeps counts: a pane can then hold its length instead of its share.
        layOut(keeps);
        return EventNotHandled;
    }

    // A value of the wrong type changes nothing. After a good one the layout goes by ratio alone,
    // else a pane's old length would override a ratio just set.
    Status setData(const Event& event) {
        const Code tag = event.valueOr(Params::DataTag, 0);
        const std::any data = event.valueOr(Params::Data, {});
        // The old pane is taken out only if it is still in this view: it may have been put
        // elsewhere since. An empty view leaves the place empty.
        const auto pane = [&](View& place) {
            const View* given = std::any_cast<View>(&data);
            if (!given) return WrongDataSize;
            if (place && place != *given && place.parent() == view()) place.removeFromParent();
            place = *given;
            if (place && place.parent() != view()) view().addSubview(place);
            return NoError;
        };
        // The cast wants the exact type: ratio takes a float, secondNeeds a double, and one given
        // for the other is refused.
        const auto value = [&]<class T>(T& place) {
            const T* given = std::any_cast<T>(&data);
            if (!given) return WrongDataSize;
            place = *given;
            return NoError;
        };
        Status status = NoError;
        if (tag == SplitterControl::Type) {
            int type = 0;
            if ((status = value(type))) return status;
            // Checked before the cast, so that keeps stays one of its three values. Nothing is
            // laid out, since it matters only when the bounds next change.
            if (type < 0 || type > 2) return DataNotSupported;
            keeps = static_cast<Keeps>(type);
            return NoError;
        }
        if (tag == SplitterControl::FirstPane)
            status = pane(first);
        else if (tag == SplitterControl::SecondPane)
            status = pane(second);
        else if (tag == SplitterControl::Ratio)
            status = value(ratio);
        else if (tag == SplitterSideBySide)
            status = value(sideBySide);
        else if (tag == SplitterSecondNeeds)
            status = value(secondNeeds);
        else
            return EventNotHandled;
        if (status == NoError) layOut(Keeps::Neither);
        return status;
    }

    double lengthOf(const Rect& rect) const { return sideBySide ? rect.width : rect.height; }
    double roomForPanes() const { return std::max(0.0, lengthOf(view().bounds()) - barSize); }
    // In a length of 207 the panes have 200; if the second needs 60, the bar gets no farther than
    // 140. With less room than it needs, the bar goes to 0 and the second pane takes it all.
    double farthestBar() const { return std::max(0.0, roomForPanes() - secondNeeds); }

    void layOut(Keeps kept) {
        const double room = roomForPanes();
        // Where the bar begins. When the room grows from 200 to 300 with a first pane of 60, a
        // ratio of 0.3 moves the bar to 90, while Keeps::First leaves it at 60 and makes the ratio
        // 0.2. The kept length is read from the pane's present frame, so this comes before
        // setFrame.
        double at = std::trunc(room * std::clamp(ratio, 0.0f, 1.0f));
        if (kept == Keeps::First && first) at = lengthOf(first.frame());
        if (kept == Keeps::Second && second) at = std::max(0.0, room - lengthOf(second.frame()));
        at = std::min(at, farthestBar());
        // Under Neither the ratio stays even if farthestBar held the bar back, so the pane regains
        // its share once there is room. Without room there is nothing to divide by, and the ratio
        // survives.
        if (kept != Keeps::Neither && room > 0) ratio = float(at / room);
        const Rect all = view().bounds();
        const auto part = [&](double from, double length) {
            return sideBySide ? Rect{from, 0, length, all.height} : Rect{0, from, all.width, length};
        };
        bar = part(at, barSize);
        first.setFrame(part(0, at));
        second.setFrame(part(at + barSize, room - at));
        view().invalidate();
        trackBar();
    }

    // The mouse counts as outside until it next moves.
    void trackBar() {
        // The tracking area doesn't move with the bar, so each layout replaces it.
        if (area) view().removeTrackingArea(area);
        area = view().addTrackingArea(bar);
    }

    int partAt(Point where) const {
        if (bar.contains(where)) return barPart;
        if (!view().bounds().contains(where)) return 0;
        return (sideBySide ? where.x < bar.x : where.y < bar.y) ? firstPart : secondPart;
    }

    // Keeps the bar under the mouse, and where both panes can do with it.
    Status track(const Event& event) {
        const auto along = [this](Point p) { return sideBySide ? p.x : p.y; };
        const Point start = event.valueOr(Params::ViewPoint, {});
        if (partAt(start) != barPart) return EventNotHandled;
        // The view may go while trackMouse waits, so this local handle is asked before any member
        // is used again.
        const View self = view();
        // Pressed at 103 on a bar at 100 this is 3; with the mouse at 150 the bar then goes to
        // 147, without a jump at the start.
        const double grabbed = along(start) - (sideBySide ? bar.x : bar.y);
        for (;;) {
            const TrackedMouse mouse = trackMouse();
            if (!self.exists()) return NoError;
            if (mouse.step == MouseStep::Up || mouse.step == MouseStep::Cancelled) {
                trackBar();
                showThemeCursor(0);  // the mouse may have left the bar long ago
                return NoError;
            }
            const Point here = self.convert(mouse.where, Coordinates::Workspace, Coordinates::View);
            const double room = roomForPanes(), at = std::clamp(along(here) - grabbed, 0.0, farthestBar());
            if (room <= 0 || at == (sideBySide ? bar.x : bar.y)) continue;
            // For 147 of 200 this gives 0.7375, which layOut cuts from 147.5 to 147. Without the
            // half, rounding to float could end just below and put the bar at 146.
            ratio = float((at + 0.5) / room);  // the layout cuts off the fraction
            layOut(Keeps::Neither);
            self.draw();
        }
    }

    Status draw(const Event& event) {
        Context* context = nullptr;
        if (const Status status = event.get(Params::DrawContext, context)) return status;
        const bool lively = view().isEnabled() && view().isActive();
        context->setFillColour(Colour::fromBGR(0xEE, 0xEC, 0xEB));
        context->fillRect(bar);
        context->setStrokeColour(Colour::fromBGR(0xB0, 0xA8, 0xA4));
        context->setLineWidth(0.5);
        // A line of 0.5 centred 0.25 inside the edge fills just the outermost half point of the
        // bar.
        const double right = bar.right() - 0.25, bottom = bar.bottom() - 0.25;
        context->beginPath();
        context->moveTo({bar.x + 0.25, bar.y + 0.25});
        context->lineTo(sideBySide ? Point{bar.x + 0.25, bottom} : Point{right, bar.y + 0.25});
        context->moveTo(sideBySide ? Point{right, bar.y + 0.25} : Point{bar.x + 0.25, bottom});
        context->lineTo({right, bottom});
        context->strokePath();
        // Three dots to take hold of.
        context->setFillColour(lively ? Colour::fromBGR(0x88, 0x7A, 0x72)
                                      : Colour::fromBGR(0xC8, 0xC3, 0xBF));
        const Point middle{std::floor(bar.x + bar.width / 2), std::floor(bar.y + bar.height / 2)};
        for (const int step : {-4, 0, 4})
            context->fillRect(
                {middle.x - 0.5 + (sideBySide ? 0 : step), middle.y - 0.5 + (sideBySide ? step : 0), 2, 2});
        return NoError;
    }

    Keeps keeps = Keeps::Neither;
    // Kept between 0 and 1 only where layOut uses it: what was set is stored and given back as it
    // came.
    float ratio = 0.5f;
    double secondNeeds = 0;
    bool sideBySide = true;
    View first, second;
    // In the view's coordinates; only layOut sets it.
    Rect bar;
    std::uint64_t area = 0;
};

}  // namespace

Status RegisterSplitter() { return ZuvHIObject::registerSubclass<Splitter>("toolkit.splitter"); }
