/*
 * Runs the palette: a window with a stack of sections, each a title strip that opens or closes the
 * pane below it. The constructor loads the window, embeds the contents of the sections and puts
 * the window in its place. A change of what is open goes through expand to relayout, which fits
 * the window to its contents and the screen, sets the scroll bar and has placeSections move the
 * views. Scrolling moves the views alone. The position is kept in scrollPosition, and the bar is
 * set to match it.
 */
#include "tarvek/palette/rollupwindow.h"

#include <algorithm>
#include <cmath>

#include "platform/text.h"
#include "platform/workspace.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/palette/sections.h"
#include "toolkit/anycontrol.h"
#include "toolkit/draggablewindow.h"

using namespace Platform;

namespace {

// A row's place in this table is the index into sections and is also cast to PaletteSection, so
// the orders must agree. It is the order on the palette too; the title ids need not follow it.
constexpr struct {
    int titleId;  // in the interface file
    bool ViewerPreferences::*expanded;
    std::unique_ptr<SettingsSection> (*make)();
} rows[] = {
    {1, &ViewerPreferences::expandInfo, MakeInfoSection},
    {2, &ViewerPreferences::expandViewParams, MakeViewParamsSection},
    {5, &ViewerPreferences::expandThumbnails, MakeThumbnailsSection},
    {3, &ViewerPreferences::expandStereogram, MakeStereogramSection},
    {4, &ViewerPreferences::expandLights, MakeLightsSection},
};
constexpr int scrollBarId = 7;

int heightOf(View view) { return int(std::lround(view.bounds().height)); }

}  // namespace

RollupWindowImp::RollupWindowImp() {
    InterfaceFile file;
    // Either call gives a true value on failure. The window is then unset, which expand, refresh
    // and saveState test before they touch the sections.
    if (InterfaceFile::open("tarvek", file) || file.createWindow("RollupSettings", window)) return;
    scrollBar = Control(window.findControl({program().signature, scrollBarId}));
    scrollBar.setVisible(false);
    scrollBar.setAction([this](Control, int part) { scroll(part); });
    for (std::size_t i = 0; i < sections.size(); ++i) {
        Section& section = sections[i];
        section.title = window.findControl({program().signature, rows[i].titleId});
        // The handler captures the index and looks the section up when an event comes, so it sees
        // the present state of expanded.
        Handler::install(section.title, {Events::ControlDraw, Events::ControlClick},
                         [this, i](HandlerCall&, const Event& event) {
                             if (event.is(Events::ControlClick))
                                 expand(PaletteSection(i), !sections[i].expanded);
                             else if (Context* context = event.valueOr(Params::DrawContext, nullptr))
                                 drawTitle(sections[i], *context);
                             return NoError;
                         });
        section.contents = rows[i].make();
        section.text = section.contents->window.title();
        section.pane = EmbedWindowContent(section.contents->window, window.contentView());
        // Panes start hidden; restoreState opens those that the preferences name.
        section.pane.setVisible(false);
        section.contents->installHandler(section.pane, {Events::CommandProcess});
        section.contents->refresh();
    }
    installHandler(window, {Events::WindowClose, Events::WindowConstrain, Events::MouseWheelMoved});

    Zuv::IntExtent last;
    // Only the corner of the saved extent is used. The size follows from the contents, so relayout
    // sets it before the window is moved.
    if (GetSettingsExtent(last) && !last.isEmpty()) {
        relayout();
        RestorePalettePlace(window, last.min.x, last.min.y);
    } else {
        placeAtScreenEdge();
    }
}

RollupWindowImp::~RollupWindowImp() {
    // The handler goes first, so that disposing of the window sends no events to an object being
    // destroyed.
    removeHandler();
    window.dispose();
}

Status RollupWindowImp::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::WindowClose)) {
        window.hide();
        return NoError;
    }
    if (event.is(Events::WindowConstrain)) {
        const Bounds room = event.valueOr(Params::AvailableBounds, Workspace::usableBounds());
        const Bounds frame = window.bounds(WindowPart::Structure);
        // A frame that already lies within the room isn't moved; the layout is redone in both
        // cases, as the room may have changed.
        if (!room.rect().contains(frame.rect())) window.constrain(Window::Fit::Partial);
        relayout();
        return NoError;
    }
    // The wheel is offered to the other handlers first. What they leave scrolls the palette if the
    // bar is visible, and otherwise passes on as unhandled.
    if (const Status status = call.callNext(event); status != EventNotHandled) return status;
    if (!scrollBar.isVisible()) return EventNotHandled;
    scroll(event.valueOr(Params::WheelDelta, 0) > 0 ? ControlPart::UpArrow : ControlPart::DownArrow);
    return NoError;
}

void RollupWindowImp::drawTitle(const Section& section, Context& context) const {
    const Rect strip = section.title.bounds();
    context.fillAxialShading({0, 0}, {0, strip.height}, [](double t) {
        // A band that is grey at both edges and white in the middle: 0.5 at t = 0, 0.77 at 0.1,
        // and 1.25 cut to 1 at 0.5.
        const auto level = float(std::min(3 * t * (1 - t) + 0.5, 1.0));
        return Colour(level, level, level);
    });
    context.setFillColour(Colour(0.25, 0.25, 0.3));
    const Point middle{11, std::floor(strip.height / 2)};
    // Offsets from the middle of the arrow: it points right while the section is closed and down
    // while it is open.
    const Point pointing[] = {{-3, -5}, {4, 0}, {-3, 5}}, open[] = {{-5, -3}, {5, -3}, {0, 4}};
    for (const Point& corner : section.expanded ? open : pointing)
        context.lineTo({middle.x + corner.x, middle.y + corner.y});
    context.fillPath();
    context.setFillColour(Colour());
    drawText(context, section.text, SystemFont::SmallSystem, {20, 3, strip.width - 24, strip.height - 4});
}

// ---- Sections

void RollupWindowImp::expand(PaletteSection which, bool expanded) {
    Section& section = sections[std::size_t(which)];
    // Stopping when nothing changes spares the layout, which matters to restoreState, as it calls
    // this for each section.
    if (!window || section.expanded == expanded) return;
    section.expanded = expanded;
    // Brought up to date before relayout makes the pane visible.
    if (expanded) section.contents->refresh();
    relayout();
    section.title.invalidate();
    if (which == PaletteSection::Stereogram) refresh(PaletteSection::Lights);  // it shows the chart's colours
}

void RollupWindowImp::refresh(PaletteSection section) {
    if (window) of(section).contents->refresh();
}

int RollupWindowImp::contentHeight() const {
    int height = 0;
    for (const Section& section : sections)
        height += heightOf(section.title) + (section.expanded ? heightOf(section.pane) : 0);
    return height;
}

void RollupWindowImp::relayout() {
    const int height = contentHeight();
    const Bounds content = window.bounds(WindowPart::Content), room = Workspace::usableBounds();
    Bounds frame = window.bounds(WindowPart::Structure);
    // Adding the difference in content height leaves the window's borders as they are.
    frame.bottom += height - content.height();
    // A frame that is too low moves up, but not past the top of the room. With a frame from 100 to
    // 900 and a room from 20 to 800, it is 100 too low; the top stops at 20 and the frame shrinks
    // from 800 to 780. The inner min lets a window that already begins above the room keep its
    // top.
    if (const int below = frame.bottom - room.bottom; below > 0) {
        frame.bottom = room.bottom;
        frame.top = std::max(frame.top - below, std::min(frame.top, room.top));
    }
    // The new frame less the borders. It must be worked out before setBounds, since the borders
    // are the difference of the old frame and the old content.
    const int visible = frame.height() - (window.bounds(WindowPart::Structure).height() - content.height());
    const bool scrolls = visible < height;
    window.setBounds(WindowPart::Structure, frame);

    const Rect bar = scrollBar.frame();
    scrollBar.setFrame({bar.x, 0, bar.width, double(visible)});
    scrollBar.setRange(0, std::max(height - visible, 0));
    scrollBar.setViewSize(visible);
    scrollBar.setVisible(scrolls);
    // Closing a section can leave the position beyond the new end, so it is clamped once the range
    // is set. If everything fits, the range is 0 and the position returns to 0.
    scrollPosition = std::clamp(scrollPosition, 0, scrollBar.maximum());
    scrollBar.setValue(scrollPosition);
    // Comes last, because it reads the position and whether the bar is visible.
    placeSections();
}

void RollupWindowImp::placeSections() {
    // Scrolled views begin above the window's top: at position 40 the first title, if 20 high,
    // lies from -40 to -20.
    double y = -scrollPosition;
    const auto place = [&](View view, double width) {
        const double height = view.frame().height;
        view.setFrame({0, y, width, height});
        y += height;
    };
    // There is always room for the scroll bar: a window that fills the screen beside the palette stays whole.
    const Rect bar = scrollBar.frame();
    for (const Section& section : sections) {
        // A title ends at the bar if that is visible and otherwise runs on over its place. Panes
        // keep their own width.
        place(section.title, scrollBar.isVisible() ? bar.x : bar.right());
        if (section.expanded) place(section.pane, section.pane.frame().width);
        section.pane.setVisible(section.expanded);
    }
}

void RollupWindowImp::scroll(int part) {
    // An arrow or a turn of the wheel moves a tenth of the visible height: 50 for a page of 500.
    const int page = scrollBar.viewSize();
    switch (part) {
        case ControlPart::UpArrow:
            return scrollTo(scrollPosition - page / 10);
        case ControlPart::DownArrow:
            return scrollTo(scrollPosition + page / 10);
        case ControlPart::PageUp:
            return scrollTo(scrollPosition - page);
        case ControlPart::PageDown:
            return scrollTo(scrollPosition + page);
        default:
            // For the remaining parts the bar's own value is taken as the new position.
            return scrollTo(scrollBar.value());
    }
}

void RollupWindowImp::scrollTo(int position) {
    // Callers may overshoot either end. If the clamped position is the present one, nothing is
    // laid out again.
    position = std::clamp(position, 0, scrollBar.maximum());
    if (position == scrollPosition) return;
    scrollPosition = position;
    scrollBar.setValue(position);
    placeSections();
}

// ---- Its place

void RollupWindowImp::placeAtScreenEdge() {
    const Bounds room = Workspace::usableBounds();
    Bounds frame = window.bounds(WindowPart::Structure);
    // The window first takes the full height at the right edge; relayout then cuts it to its
    // contents from the bottom, so the top stays.
    window.setBounds(WindowPart::Structure, {room.right - frame.width(), room.top, room.right, room.bottom});
    relayout();
}

void RollupWindowImp::restoreState() {
    // Goes through expand, so a section is refreshed and laid out only if its state differs from
    // the saved one.
    for (std::size_t i = 0; i < sections.size(); ++i)
        expand(PaletteSection(i), Preferences().*rows[i].expanded);
}

void RollupWindowImp::saveState() const {
    ViewerPreferences& preferences = Preferences();
    preferences.showSettings = window.isVisible() || window.isLatentlyVisible();
    // Without a window there is nothing to measure, and the saved extent and open sections stay as
    // they were.
    if (!window) return;
    const Bounds content = window.bounds(WindowPart::Content);
    SetSettingsExtent({{content.left, content.top}, {content.right, content.bottom}});
    for (std::size_t i = 0; i < sections.size(); ++i) preferences.*rows[i].expanded = sections[i].expanded;
}
