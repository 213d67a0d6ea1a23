/*
 * Runs the window that edits how marks vary along a stroke: spread, fading and pen pressure. It
 * works on the record that the current tool's panel hands out, so what is set here belongs to that
 * tool. A change of tool comes in through toolboxChanged, which has updateControls find the panel
 * and its record, then shows either the controls or a note. A change by the user goes from a
 * control row through use into the record and on to the tool's panel.
 */
#include "tessavel/tools/dynamics/brushdynamics.h"

#include <cstdlib>

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "tessavel/palettes.h"
#include "tessavel/tools/matte/lockpalette.h"
#include "tessavel/tools/recordrows.h"
#include "tessavel/tools/toolboxwindows.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/tabwindows.h"
#include "tvlmain/brush/markdynamicstable.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"

using namespace Platform;

// Showing makes the window on first use; hiding looks for one already made and never makes one
// just to hide it.
void ShowBrushDynamics(bool show) {
    if (show)
        TheApp().lasting<CSetBrushDynamics>().show();
    else if (auto* made = TheApp().ifMade<CSetBrushDynamics>())
        made->hide();
}

bool IsBrushDynamicsVisible() {
    const auto* made = TheApp().ifMade<CSetBrushDynamics>();
    return made && made->isVisible();
}

// Goes through the panels of all tools, not just the current one. exchange returns the old value,
// so only panels whose dynamics were on are applied again.
void ClearBrushDynamics() {
    for (CToolUI* panel : AllToolPanels()) {
        const auto itsDynamics = panel->dynamics();
        if (itsDynamics && std::exchange(itsDynamics->marks->useDynamics, false)) panel->apply();
    }
}

void UpdateBrushDynamics() {
    if (auto* made = TheApp().ifMade<CSetBrushDynamics>()) made->updateControls();
}

// ---- Its controls

namespace {

using Dynamics = MarkDynamics;
using Panel = CSetBrushDynamics;
using Row = ControlRow<Panel>;

// Who sets something wants it used, but no pressure with it whose tick didn't show.
template <auto Member>
constexpr auto use = [](Panel& panel, auto value) {
    Dynamics& marks = panel.record();
    // Clearing comes before the change. With dynamics off and a stored opacity tick, setting twist
    // to 40 turns them on and drops that hidden tick; ticking opacity itself clears all three and
    // then sets it again. A value of 0 or false turns nothing on.
    if (value && !std::exchange(marks.useDynamics, true)) marks.opacity = marks.shrink = marks.soften = false;
    change<Member>(panel, value);
};
template <auto Member>
Row number(int id, LimitsInTable<Member> range) {
    return Row::integer(id, range, valueOf<Member>, use<Member>);
}
// Ticked only while it counts.
template <auto Member>
Row pressure(int id) {
    return Row::check(
        id, [](Panel& panel) { return panel.record().useDynamics && valueOf<Member>(panel); }, use<Member>);
}

// Enables a row only for its own way of fading, so that the length can't be set while the fade is
// random.
template <int Type>
bool fades(Panel& panel) {
    return panel.record().fadeType == Type;
}
bool coloursDiffer(Panel&) { return Toolbox().effectType != EffectType::Water; }

}  // namespace

std::span<const Row> CSetBrushDynamics::controlRows() {
    const auto canShrink = [](Panel& p) { return p.dynamics.canShrink; };
    constexpr double longestFade = LimitsOf<&Dynamics::fade>(MarkDynamicsTable).maximum;
    // Built once and kept, so the returned span stays valid. The rows hold no panel; each function
    // is given one when it is called.
    static const Row rows[] = {
        number<&Dynamics::spreadPercent>(101, {MarkDynamicsTable, 0, 100}).enabledWhen([](Panel& p) {
            return p.dynamics.canSpread;
        }),
        number<&Dynamics::twist>(3, MarkDynamicsTable),
        number<&Dynamics::sizeSpread>(201, {BrushDynamicsTable, 0, 255}).enabledWhen([](Panel& p) {
            return p.dynamics.canVarySize;
        }),
        number<&Dynamics::colourSpread>(301, MarkDynamicsTable).enabledWhen(coloursDiffer),
        Row::list(
            302, [](Panel& p) { return p.record().colourSpreadType + 1; },
            [](Panel& p, int item) {
                // The list counts from 1, the record from 0: item 3 is stored as 2. Passing the
                // unchanged spread to use then turns dynamics on, but only if that spread isn't 0.
                p.record().colourSpreadType = item - 1;
                use<&Dynamics::colourSpread>(p, p.record().colourSpread);
            })
            .enabledWhen(coloursDiffer),
        Row::radio(
            6, [](Panel& p) { return p.record().fadeType + 1; },
            [](Panel& p, int button) { use<&Dynamics::fadeType>(p, button - 1); }),
        number<&Dynamics::dynamicOpacity>(7, MarkDynamicsTable).enabledWhen(fades<Dynamics::FadeAtRandom>),
        Row::integer(
            8, {1, longestFade, 1, 500}, [](Panel& p) { return std::abs(p.record().fade); },
            [](Panel& p, int pixels) { use<&Dynamics::fade>(p, p.record().fade < 0 ? -pixels : pixels); })
            .enabledWhen(fades<Dynamics::FadeByLength>),
        Row::list(
            9, [](Panel& p) { return p.record().fade < 0 ? 2 : 1; },
            [](Panel& p, int item) {
                // One number holds both length and direction: -120 shows as 120 with item 2, and
                // choosing item 1 makes it 120. At 0 there is no sign to keep, so the list shows
                // item 1.
                const int pixels = std::abs(p.record().fade);
                use<&Dynamics::fade>(p, item == 2 ? -pixels : pixels);
            })
            .enabledWhen(fades<Dynamics::FadeByLength>),
        pressure<&Dynamics::opacity>(10),
        pressure<&Dynamics::shrink>(11).enabledWhen(canShrink),
        pressure<&Dynamics::soften>(12).enabledWhen(canShrink),
    };
    return rows;
}

void CSetBrushDynamics::apply() {
    // Without a tool that has dynamics there is nobody to tell.
    if (panel) panel->apply();
}

// ---- The window

CSetBrushDynamics::CSetBrushDynamics() {
    InterfaceFile file;
    Window made;
    // Either call returns something other than 0 on failure. The object then lives on without a
    // window, which is why other methods ask window().exists() first.
    if (InterfaceFile::open("dynamicsettings", file) || file.createWindow("DynamicSettings", made)) return;
    installHandler(made, {Events::WindowClose, Events::CommandProcess});
    setWindow(made);
    setTab(BrushDynamicsTab);
    title.attach(made, 1);
    emptyNote.attach(made, 2);
    controls.bind(made, controlRows());
    settings.extract(made, 20);
    // Both heights are measured before toolboxChanged, which may already shrink the window to the
    // note.
    fullHeight = made.bounds(WindowPart::Content).height();
    noteHeight = Zuv::RoundToPixel(emptyNote.control().frame().bottom()) + 10;
    toolboxChanged();
    PlaceAsStored(*this, GetPrefDynamicSettingsPosition);
}

CSetBrushDynamics::~CSetBrushDynamics() {
    // The handler goes first, so that disposing of the window sends no events to an object that is
    // being destroyed.
    removeHandler();
    window().dispose();
}

void CSetBrushDynamics::place() {
    // Opened before measuring, or the test for overlap would use the height of a collapsed window.
    if (isCollapsed()) setCollapsed(false, false);
    constexpr int apart = 20;  // so that no tool is hidden
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window().bounds(WindowPart::Structure),
                 content = window().bounds(WindowPart::Content);
    Zuv::IntPoint corner{usable.left, usable.top};
    if (const auto* toolbox = TheApp().ifMade<CWndToolbox>(); toolbox && toolbox->window().exists()) {
        corner = {toolbox->window().bounds(WindowPart::Content).right + apart,
                  toolbox->window().bounds(WindowPart::Structure).top};  // above the settings of locks
    }
    // On low screens these reach up to there: then beside them.
    if (const auto* locks = TheApp().ifMade<LockPalette>(); locks && locks->window().exists()) {
        // The palette may be shown inside another window, whose frame is the one that counts. Ours
        // is tested as if it already stood at the corner; if they meet, it moves to the other's
        // right edge.
        const Bounds other = TabWindows::shownWindow(locks->window()).bounds(WindowPart::Structure);
        if (other.rect().intersects(frame.offset(corner.x - frame.left, corner.y - frame.top).rect()))
            corner.x = other.right;
    }
    // The corner is meant for the outer frame, but move places the content. With the frame at 100
    // and the content at 122, 22 are added.
    window().move(corner.x, corner.y + (content.top - frame.top));
    window().constrain();
}

void CSetBrushDynamics::saveState() {
    // With no window the stored place and visibility stay as they are.
    if (!window().exists()) return;
    SetPrefDynamicSettingsVisible(CountsAsVisible(window()));
    SetPrefDynamicSettingsPosition(ContentCorner(window()));
}

// Afterwards panel is set only if the current tool has dynamics. Otherwise marks points to none,
// so the rows can still read a record while they are hidden.
void CSetBrushDynamics::updateControls() {
    panel = ToolPanel(Toolbox().toolMode);
    const auto its = panel ? panel->dynamics() : std::nullopt;
    if (!its) panel = nullptr;
    dynamics = its.value_or(StrokeDynamics{.marks = &none});
    controls.refresh();
}

void CSetBrushDynamics::toolboxChanged() {
    // Picking a colour leaves the previous tool's settings on show, so the window doesn't change
    // back and forth.
    if (!window().exists() || Toolbox().toolMode == ToolMode::ColourPick) return;  // for the moment
    updateControls();
    if (panel) title.setText(Zuv::MessageText(FindTool(Toolbox().toolMode)->name));
    title.setVisible(panel);
    settings.setVisible(panel);
    emptyNote.setVisible(!panel);
    const int height = panel ? fullHeight : noteHeight, width = window().bounds(WindowPart::Content).width();
    // A docked palette and a collapsed window have their own ways of taking a size. An open window
    // is touched only if its height differs, so it keeps still between two tools that both have
    // dynamics.
    if (TabWindows::isDocked(window()))
        TabWindows::sizePalette(window(), width, height);
    else if (isCollapsed())
        SizeDraggableWindow(window(), width, height);
    else if (height != window().bounds(WindowPart::Content).height())
        setHeight(height, true);
}

Status CSetBrushDynamics::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::WindowClose)) {
        // While docked, the event is taken as handled but hides nothing; the close command below
        // hides in either case.
        if (!TabWindows::isDocked(window())) hide();
        return NoError;
    }
    if (event.is(Events::CommandProcess)) {
        const Code command = event.valueOr(Params::Command, {}).id;
        if (command == "clos"_code) {
            hide();
            return NoError;
        }
        if (command == "RSet"_code) {
            if (panel) {
                // The record is reset first, then put in force, then shown. Without a panel the
                // command does nothing, yet counts as handled.
                panel->resetDynamics();
                panel->apply();
                updateControls();
            }
            return NoError;
        }
    }
    return handleWindowEvent(event);
}
