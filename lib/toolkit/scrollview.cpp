/*
 * Joins a scroll bar to a content view that keeps its own length and position. Changes of size,
 * subviews or content lead to refresh(), which lays out both views, asks the content for its
 * measures and sets the bar from them. The bar and the wheel lead to scrollTo(), which sends the
 * content its new origin. FollowScrollView() is the content's half of this exchange: it answers
 * the question and passes the origin on.
 */
#include "toolkit/scrollview.h"

#include <algorithm>

#include "platform/control.h"
#include "toolkit/zuvhiobject.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr const char* ClassId = "toolkit.scrollview";
constexpr double WheelStep = 60;  // for each notch, in whole lines but at least one

class ScrollView final : public ZuvHIObject {
public:
    explicit ScrollView(Object made) : ZuvHIObject(made), self(made) {
        const EventKind kinds[] = {Events::ControlInitialize,   Events::ControlBoundsChanged,
                                   Events::ControlSubviewAdded, Events::ControlSubviewRemoved,
                                   Events::ControlSetData,      Events::ScrollableInfoChanged,
                                   Events::MouseWheelMoved};
        addEventTypes(kinds);
    }

    Status initialise(const Event&) override {
        // Has to be set before it is added, since the handler for added subviews tells the content
        // from the bar by it.
        bar = Control::create(ControlKind::ScrollBar, {0, 0, ScrollBarWidth, 50});
        bar.setAction([this](Control, int part) { move(part); });
        self.addSubview(bar);
        refresh();
        return NoError;
    }

private:
    Status handleEvent(HandlerCall& call, const Event& event) override {
        if (event.is(Events::ControlInitialize)) {
            // The next handler goes first, so that embedding is added to the features it has set
            // instead of being overwritten.
            const Status status = call.callNext(event);
            event.set(Params::Features,
                      event.valueOr(Params::Features, 0) | ControlFeature::SupportsEmbedding);
            return status;
        }
        if (event.is(Events::ControlSetData)) return setData(event);
        if (event.is(Events::MouseWheelMoved)) {
            // Lines of 16 give ceil(60 / 16) = 4 lines, or 64 a notch; a line of 100 gives 100. If
            // the content names no line, the step is 0 and the wheel moves nothing.
            const double step = std::max(line, line * std::ceil(WheelStep / std::max(line, 1.0)));
            scrollTo(bar.value() - event.valueOr(Params::WheelDelta, 0) * step);
            return NoError;
        }
        if (event.is(Events::ControlSubviewAdded)) {
            const View added = event.valueOr(Params::Subview, {});
            // Later subviews don't replace the content while it is there.
            if (!content && added != bar) content = added;
        }
        if (event.is(Events::ControlSubviewRemoved) && event.valueOr(Params::Subview, {}) == content)
            content = {};
        // The other events all change what the bar has to show. They go on to further handlers
        // afterwards.
        refresh();
        return EventNotHandled;
    }

    Status setData(const Event& event) {
        const Code tag = event.valueOr(Params::DataTag, 0);
        const std::any data = event.valueOr(Params::Data, {});
        // The type has to match exactly: an AutoHide given as an int is refused with
        // WrongDataSize, and the old value stays.
        const auto take = [&]<class T>(T& value) {
            const T* given = std::any_cast<T>(&data);
            if (!given) return WrongDataSize;
            value = *given;
            refresh();
            return NoError;
        };
        if (tag == ScrollViewData::TopInset) return take(topInset);
        if (tag == ScrollViewData::AutoHide) return take(autoHides);
        return EventNotHandled;
    }

    void refresh() {
        if (!bar || refreshing) return;
        // Laying out and setting the bar can send events that lead back here; the flag ends such
        // inner calls at once.
        refreshing = true;
        // The length may follow from the width, and the width from whether there is a bar.
        layOut(bar.isLatentlyVisible());
        readInfo();
        // Another layout follows only if the bar has to come or go. Its outcome isn't questioned
        // again, or a length that crosses the limit with each change of width could switch the bar
        // forever.
        const bool shows = !autoHides || length > height;
        if (shows != bar.isLatentlyVisible()) {
            layOut(shows);
            readInfo();
        }
        // A length of 1000 in a height of 300 gives 0 to 700; content that fits gives 0 to 0.
        bar.setRange(0, std::max(0, Zuv::RoundToPixel(length - height)));
        bar.setViewSize(Zuv::RoundToPixel(height));
        bar.setValue(Zuv::RoundToPixel(origin));
        refreshing = false;
        // When the content has shrunk, its origin can lie beyond the bar's end; it is then told to
        // go where the bar stands. This comes after the flag is cleared, so that its answer can
        // refresh again.
        if (content && bar.value() != Zuv::RoundToPixel(origin)) scrollTo(bar.value());
    }

    // The content gives up the bar's width only while the bar shows: 200 becomes 188. The top
    // inset shortens the bar alone.
    void layOut(bool withBar) {
        const Rect all = self.bounds();
        const double width = withBar ? ScrollBarWidth : 0;
        bar.setVisible(withBar);
        bar.setFrame({all.width - ScrollBarWidth, double(topInset), ScrollBarWidth,
                      std::max(0.0, all.height - topInset)});
        if (content) content.setFrame({0, 0, std::max(0.0, all.width - width), all.height});
    }

    void readInfo() {
        // Cleared first, so that missing content or an unanswered question leaves an empty range
        // instead of old numbers.
        length = height = origin = line = 0;
        if (!content) return;
        const Event ask(Events::ScrollableGetInfo);
        if (send(ask, content) != NoError) return;
        length = ask.valueOr(Params::ImageSize, {}).height;
        height = ask.valueOr(Params::ViewSize, {}).height;
        line = ask.valueOr(Params::LineSize, {}).height;
        origin = ask.valueOr(Params::Origin, {}).y;
    }

    void move(int part) {
        // Any other part, such as the dragged thumb, keeps the value that the bar has already.
        // Steps may overshoot, as scrollTo() limits them.
        double to = bar.value();
        if (part == ControlPart::UpArrow) to = origin - line;
        if (part == ControlPart::DownArrow) to = origin + line;
        if (part == ControlPart::PageUp) to = origin - height;
        if (part == ControlPart::PageDown) to = origin + height;
        scrollTo(to);
    }

    void scrollTo(double to) {
        bar.setValue(Zuv::RoundToPixel(std::clamp(to, 0.0, double(bar.maximum()))));
        // Read back from the bar, so that both hold the same whole pixel.
        origin = bar.value();
        send(Event(Events::ScrollableScrollTo).set(Params::Origin, {0, origin}), content);
    }

    const View self;
    View content;
    Control bar;
    int topInset = 0;
    bool autoHides = false, refreshing = false;
    double length = 0, height = 0, line = 0, origin = 0;  // as the content last said
};

}  // namespace

View CreateScrollView() {
    ZuvHIObject::registerSubclass<ScrollView>(ClassId);
    View view;
    View::create(ClassId, view);
    return view;
}

Status FollowScrollView(const Event& event, View content, const ScrolledLength& now,
                        const std::function<void(double y)>& scrollTo) {
    if (event.is(Events::ScrollableGetInfo)) {
        const Rect bounds = content.bounds();
        event.set(Params::ImageSize, {bounds.width, now.length})
            .set(Params::ViewSize, {bounds.width, bounds.height})
            .set(Params::LineSize, {bounds.width, now.line})
            .set(Params::Origin, {0, now.origin});
        return NoError;
    }
    if (event.is(Events::ScrollableScrollTo)) {
        scrollTo(event.valueOr(Params::Origin, {}).y);
        return NoError;
    }
    // The caller gets its own origin back and can limit it to the new size. The event still goes
    // on below.
    if (event.is(Events::ControlBoundsChanged)) scrollTo(now.origin);
    if (!event.is(Events::ControlGetPartRegion) || event.valueOr(Params::Part, 0) != View::OpaquePart)
        return EventNotHandled;
    event.set(Params::DrawArea, content.bounds());
    return NoError;
}
