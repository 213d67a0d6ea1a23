#include "tessavel/tools/dynamics/brushdynamics.h"

#include <cstdlib>

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "tessavel/palettes.h"
#include "tessavel/tools/toolboxwindows.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/tabwindows.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"

using namespace Platform;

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

void ClearBrushDynamics() {
    for (CToolUI* panel : AllToolPanels()) {
        const auto itsDynamics = panel->dynamics();
        if (itsDynamics && std::exchange(*itsDynamics->useDynamics, false)) panel->apply();
    }
}

void UpdateBrushDynamics() {
    if (auto* made = TheApp().ifMade<CSetBrushDynamics>()) made->updateControls();
}

// ---- Its controls

template <auto Member>
ControlRow<CSetBrushDynamics> CSetBrushDynamics::number(int id, FieldRange range) {
    return ControlRow<CSetBrushDynamics>::integer(
        id, range,
        [](CSetBrushDynamics& window) {
            const int* value = window.dynamics.*Member;
            return value ? *value : 0;
        },
        [range](CSetBrushDynamics& window, int value) {
            if (!(window.dynamics.*Member)) return;
            *(window.dynamics.*Member) = std::clamp(value, int(range.minimum), int(range.maximum));
            window.apply(value != 0);
        });
}

template <auto Member>
ControlRow<CSetBrushDynamics> CSetBrushDynamics::pressure(int id) {
    return ControlRow<CSetBrushDynamics>::check(
        id,
        [](CSetBrushDynamics& window) {
            const bool* on = window.dynamics.*Member;
            return on && *on;
        },
        [](CSetBrushDynamics& window, bool on) {
            if (!(window.dynamics.*Member)) return;
            *(window.dynamics.*Member) = on;
            window.apply(on);
        });
}

std::span<const ControlRow<CSetBrushDynamics>> CSetBrushDynamics::controlRows() {
    using Row = ControlRow<CSetBrushDynamics>;
    using Window = CSetBrushDynamics;
    using Dynamics = StrokeDynamics;
    constexpr int AtRandom = 1, ByLength = 2;  // values of fadeType
    const auto coloursDiffer = [](Window&) { return Toolbox().effectType != EffectType::Water; };
    const auto fades = [](Window& w) { return w.panel && *w.dynamics.fadeType == ByLength; };
    const auto canShrink = [](Window& w) { return w.dynamics.shrink && w.dynamics.canShrink; };
    static const Row rows[] = {
        number<&Dynamics::spreadPercent>(101, {0, 10000, 0, 100}).enabledWhen([](Window& w) {
            return w.dynamics.canSpread;
        }),
        number<&Dynamics::twist>(3, {0, 180}),
        number<&Dynamics::sizeSpread>(201, {0, 1000, 0, 255}).enabledWhen([](Window& w) {
            return w.dynamics.sizeSpread != nullptr;
        }),
        number<&Dynamics::colourSpread>(301, {0, 255}).enabledWhen(coloursDiffer),
        Row::list(
            302, 5, [](Window& w) { return w.panel ? *w.dynamics.colourSpreadType + 1 : 1; },
            [](Window& w, int item) {
                if (!w.panel) return;
                *w.dynamics.colourSpreadType = item - 1;
                w.apply(*w.dynamics.colourSpread != 0);
            })
            .enabledWhen(coloursDiffer),
        Row::radio(
            6, [](Window& w) { return w.panel ? *w.dynamics.fadeType + 1 : 1; },
            [](Window& w, int button) {
                if (!w.panel) return;
                *w.dynamics.fadeType = button - 1;
                w.apply(button != 1);
            }),
        number<&Dynamics::dynamicOpacity>(7, {0, 100}).enabledWhen([](Window& w) {
            return w.panel && *w.dynamics.fadeType == AtRandom;
        }),
        Row::integer(
            8, {1, 10000, 1, 500}, [](Window& w) { return w.panel ? std::abs(*w.dynamics.fade) : 1; },
            [](Window& w, int pixels) {
                if (!w.panel) return;
                *w.dynamics.fade = *w.dynamics.fade < 0 ? -std::max(pixels, 1) : std::max(pixels, 1);
                w.apply(true);
            })
            .enabledWhen(fades),
        Row::list(
            9, 2, [](Window& w) { return w.panel && *w.dynamics.fade < 0 ? 2 : 1; },
            [](Window& w, int item) {
                if (!w.panel) return;
                const int pixels = std::abs(*w.dynamics.fade);
                *w.dynamics.fade = item == 2 ? -pixels : pixels;
                w.apply(true);
            })
            .enabledWhen(fades),
        pressure<&Dynamics::opacity>(10),
        pressure<&Dynamics::shrink>(11).enabledWhen(canShrink),
        pressure<&Dynamics::soften>(12).enabledWhen(canShrink),
    };
    return rows;
}

void CSetBrushDynamics::apply(bool turnOn) {
    if (turnOn) *dynamics.useDynamics = true;
    panel->apply();
}

// ---- The window

CSetBrushDynamics::CSetBrushDynamics() {
    InterfaceFile file;
    Window made;
    if (InterfaceFile::open("dynamicsettings", file) || file.createWindow("DynamicSettings", made)) return;
    installHandler(made, {Events::WindowClose, Events::CommandProcess});
    setWindow(made);
    setTab(BrushDynamicsTab);
    title.attach(made, 1);
    emptyNote.attach(made, 2);
    controls.bind(made, controlRows());
    settings.extract(made, 20);
    fullHeight = made.bounds(WindowPart::Content).height();
    noteHeight = Zuv::RoundToPixel(emptyNote.control().frame().bottom()) + 10;
    toolboxChanged();
    PlaceAsStored(*this, GetPrefDynamicSettingsPosition);
}

CSetBrushDynamics::~CSetBrushDynamics() {
    removeHandler();
    window().dispose();
}

void CSetBrushDynamics::place() {
    if (isCollapsed()) setCollapsed(false, false);
    constexpr int apart = 20;  // so that no tool is hidden
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window().bounds(WindowPart::Structure),
                 content = window().bounds(WindowPart::Content);
    Zuv::IntPoint corner{usable.left, usable.top};
    if (const auto* toolbox = TheApp().ifMade<CWndToolbox>(); toolbox && toolbox->window().exists()) {
        const Bounds its = toolbox->window().bounds(WindowPart::Content);
        corner = {its.right + apart, its.top + apart};
    }
    window().move(corner.x, corner.y + (content.top - frame.top));
    window().constrain();
}

void CSetBrushDynamics::saveState() {
    if (!window().exists()) return;
    SetPrefDynamicSettingsVisible(CountsAsVisible(window()));
    SetPrefDynamicSettingsPosition(ContentCorner(window()));
}

void CSetBrushDynamics::updateControls() {
    panel = ToolPanel(Toolbox().toolMode);
    const auto its = panel ? panel->dynamics() : std::nullopt;
    if (!its) panel = nullptr;
    dynamics = its.value_or(StrokeDynamics{});
    controls.refresh();
}

void CSetBrushDynamics::toolboxChanged() {
    if (!window().exists() || Toolbox().toolMode == ToolMode::ColourPick) return;  // for the moment
    updateControls();
    if (panel) title.setText(Zuv::MessageText(FindTool(Toolbox().toolMode)->name));
    title.setVisible(panel);
    settings.setVisible(panel);
    emptyNote.setVisible(!panel);
    const int height = panel ? fullHeight : noteHeight, width = window().bounds(WindowPart::Content).width();
    if (TabWindows::isDocked(window()))
        TabWindows::sizePalette(window(), width, height);
    else if (isCollapsed())
        SizeDraggableWindow(window(), width, height);
    else if (height != window().bounds(WindowPart::Content).height())
        setHeight(height, true);
}

Status CSetBrushDynamics::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::WindowClose)) {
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
                panel->resetDynamics();
                panel->apply();
                updateControls();
            }
            return NoError;
        }
    }
    return handleWindowEvent(event);
}
