/*
 * Shows the shades of a picture with a line over them and sets contrast and brightness by dragging
 * the line's ends, by the two number fields or by a command that fits the line to the shades. The
 * dialog's own line, now, is what counts: every change is written to it, and refresh() then brings
 * all the controls in step. The view drags a copy of the line and reports each move, upon which
 * the dialog fetches the copy. The view's class must be registered before the window is made.
 */
#include "tessavel/tools/filter/histogramdialog.h"

#include "platform/context.h"
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "toolkit/zuvhiobject.h"
#include "zuvcore/messages.h"

using namespace Platform;

// ---- The view that shows the shades and the line over them, whose ends can be dragged

class HistogramView final : public ZuvHIObject {
public:
    static constexpr const char* ClassId = "tessavel.histogram";

    explicit HistogramView(Object made) : ZuvHIObject(made) {
        const EventKind kinds[] = {Events::ControlDraw, Events::ControlTrack, Events::ControlHitTest};
        addEventTypes(kinds);
    }

    void show(const Histogram& itsHistogram, const TransferLine& itsLine) {
        // Only the address is kept, so the histogram must live as long as the view may draw it;
        // the dialog passes its own member. The line is copied, as dragging changes it.
        histogram = &itsHistogram;
        line = itsLine;
        view().invalidate();
    }

    TransferLine line;

private:
    enum Part : int { Nowhere = 0, LowEnd = 1, HighEnd = 2 };
    // A handle at the edge of the plot sticks out by half its size, 3, for which the margin of 4
    // has room.
    static constexpr double Margin = 4, Handle = 6;

    Rect plot() const { return view().bounds().inset(Margin, Margin); }
    // In the square y grows upwards, in the view downwards. In a plot 100 wide and 50 high at (4,
    // 4), the point (0.5, 1) comes to x = 4 + 50 = 54 and y = 54 - 50 = 4.
    Point inView(const Zuv::Point<2>& p) const {
        const Rect r = plot();
        return {r.x + r.width * p.x, r.bottom() - r.height * p.y};
    }
    // The inverse of inView(). Nothing is clamped: a mouse outside the plot gives numbers below 0
    // or above 1, which go to the line as they are.
    Zuv::Point<2> inSquare(Point p) const {
        const Rect r = plot();
        return {(p.x - r.x) / r.width, (r.bottom() - p.y) / r.height};
    }
    static Rect around(Point p) { return {p.x - Handle / 2, p.y - Handle / 2, Handle, Handle}; }

    // A handle can be caught 1 further out than it is drawn, so over 8 by 8. Where the two
    // overlap, the low end is taken.
    Part partAt(Point p) const {
        if (around(inView(line.lowEnd())).inset(-1, -1).contains(p)) return LowEnd;
        return around(inView(line.highEnd())).inset(-1, -1).contains(p) ? HighEnd : Nowhere;
    }

    Status handleEvent(HandlerCall&, const Event& event) override {
        if (event.is(Events::ControlDraw)) {
            if (Context* context = event.valueOr(Params::DrawContext, nullptr)) draw(*context);
            return NoError;
        }
        const Point where = event.valueOr(Params::ViewPoint, {});
        const Part part = partAt(where);
        // Hit tests and tracking both get the part under the mouse; Nowhere is 0, so a press
        // beside the handles starts no drag.
        event.set(Params::Part, part);
        if (event.is(Events::ControlTrack) && part) track(part, where);
        return NoError;
    }

    void drag(Part part, Point to) {
        part == LowEnd ? line.dragLowEnd(inSquare(to)) : line.dragHighEnd(inSquare(to));
        report();
    }
    void track(Part part, Point where) {
        // Kept for a cancelled drag. The dialog has followed each move by then, so the old line
        // has to be reported as well as put back.
        const TransferLine before = line;
        drag(part, where);
        for (TrackedMouse mouse = trackMouse(); mouse.step != MouseStep::Up; mouse = trackMouse()) {
            if (mouse.step == MouseStep::Cancelled) {
                line = before;
                report();
                return;
            }
            drag(part, View::convert(mouse.where, {}, view()));
        }
    }
    // Makes the dialog's handler run, which reads the line from this view and hands it back
    // through show() while the drag goes on.
    void report() const {
        if (AnyControl* control = GetControlObject(view())) control->notifyChanged();
    }

    void draw(Context& context) const {
        const Rect r = plot();
        context.setFillColour(Colour(1, 1, 1));
        context.fillRect(r);
        context.setFillColour(Colour(0.5, 0.38, 0));
        // There is no histogram before the first show(), and one without any counts has 0 as its
        // largest bin, which must not be divided by.
        if (histogram && histogram->largestBin > 0) {
            const double width = r.width / double(histogram->bins.size());
            for (std::size_t i = 0; i < histogram->bins.size(); ++i) {
                // The largest bin ends 1 below the top. In a plot 101 high, a bin of 50 with a
                // largest of 200 is 100 * 50 / 200 = 25 high.
                const double height = (r.height - 1) * histogram->bins[i] / histogram->largestBin;
                if (height > 0)
                    context.fillRect({r.x + width * double(i), r.bottom() - height, width, height});
            }
        }
        context.setStrokeColour(Colour(0, 0, 0));
        context.strokeRect(r);
        context.beginPath();
        context.moveTo(inView(line.lowEnd()));
        context.lineTo(inView(line.highEnd()));
        context.strokePath();
        context.setFillColour(Colour(0, 0, 0));
        for (const auto& end : {line.lowEnd(), line.highEnd()}) context.fillRect(around(inView(end)));
    }

    const Histogram* histogram = nullptr;
};

// ---- The dialog

void HistogramDialog::registerViews() {
    ZuvHIObject::registerSubclass<HistogramView>(HistogramView::ClassId);
}

namespace {

// Before the window is made.
const char* withViews(const char* name) {
    // Called within the argument for the base class, the only place that runs before the
    // ModalDialog constructor.
    HistogramDialog::registerViews();
    return name;
}

}  // namespace

HistogramDialog::HistogramDialog(const Histogram& itsHistogram, bool ofBasePicture, const TransferLine& line)
    : ModalDialog("filtersettings", withViews("Histogram")),
      histogram(itsHistogram),
      now(line),
      brightness(SliderScale::Linear, -100, 100, -100, 100, 0),
      contrast(SliderScale::Linear, -100, 100, -100, 100, 0) {
    AnyControl* const controls[] = {&plot, &ramp, &brightness, &contrast, &caption};
    // Pairs controls and numbers by position, so the order above must be that of controlIds.
    for (std::size_t i = 0; i < std::size(controls); ++i) controls[i]->attach(window, controlIds[i]);
    for (DoubleControl* field : {&brightness, &contrast}) field->setDecimals(0);
    caption.setText(Zuv::MessageText(ofBasePicture ? 10013 : 10010));
    plot.whenChanged([this](int) {
        now = ZuvHIObject::of<HistogramView>(plot.control(), HistogramView::ClassId)->line;
        refresh();
    });
    contrast.whenChanged([this](int) {
        now.contrast = float(contrast.getValue());
        refresh();
    });
    brightness.whenChanged([this](int) {
        now.brightness = float(brightness.getValue());
        refresh();
    });
    // Puts the line that was passed in into the controls for the first time.
    refresh();
}

void HistogramDialog::refresh() {
    if (auto* view = ZuvHIObject::of<HistogramView>(plot.control(), HistogramView::ClassId))
        view->show(histogram, now);
    contrast.setValue(now.contrast);
    brightness.setValue(now.brightness);
    ramp.setContrast(now.contrast, now.brightness);
}

Status HistogramDialog::handleEvent(HandlerCall& call, const Event& event) {
    if (event.valueOr(Params::Command, {}).id != "hFit"_code) return ModalDialog::handleEvent(call, event);
    // Ends any typing first, so that a number still being entered can't replace the fitted line
    // afterwards.
    window.clearFocus();
    now = TransferLine::fitted(histogram);
    refresh();
    return NoError;
}
