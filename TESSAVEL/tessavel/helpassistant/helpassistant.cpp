/*
 * Shows the help page for the tool or effect in use in a window of its own. Changes of the toolbox
 * reach toolboxChanged, which asks HelpPageNumber for a number and loads the page named after it
 * unless it is shown already. The constructor gives the window its stored frame or, failing that,
 * the one from place; saveState stores the frame for the next time.
 */
#include "tessavel/helpassistant/helpassistant.h"

#include <algorithm>

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "tessavel/palettes.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolboxwindows.h"
#include "toolkit/webpages.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/format.h"

using namespace Platform;

int HelpPageNumber() {
    const ToolboxState& toolbox = Toolbox();
    // An effect other than Paint decides before the tool does; it has to have a row that
    // FindEffect finds.
    if (toolbox.effectType != EffectType::Paint) return FindEffect(toolbox.effectType)->page;
    return toolbox.toolMode == ToolMode::Cutout && IsTextCutout() ? TextsNumber : int(toolbox.toolMode);
}

HelpAssistant::HelpAssistant() {
    InterfaceFile file;
    Window made;
    // Without a window the object stays, but empty: place and saveState ask whether the window
    // exists, toolboxChanged whether there is a page.
    if (InterfaceFile::open("helpassistant", file) || file.createWindow("HelpAssistant", made)) return;
    installHandler(made, {Events::WindowClose, Events::CommandProcess});
    setWindow(made);
    const Bounds designed = made.bounds(WindowPart::Structure);
    usualWidth = designed.width();
    usualHeight = designed.height();
    page.attach(made, 1);

    Zuv::IntExtent stored;
    if (GetPrefHelpRect(stored) && !stored.isEmpty()) {
        made.setBounds(WindowPart::Structure, {stored.min.x, stored.min.y, stored.max.x, stored.max.y});
        made.constrain(Window::Fit::Partial);
    } else {
        place();
    }
    toolboxChanged();
}

HelpAssistant::~HelpAssistant() {
    // The handler goes first, so that no event of the disposal reaches an object that is being
    // destroyed.
    removeHandler();
    window().dispose();
}

void HelpAssistant::place() {
    if (!window().exists()) return;
    setCollapsed(false, false);
    const Bounds usable = Workspace::usableBounds();
    Bounds frame{usable.left, usable.top, usable.left + usualWidth, 0};
    const auto frameOf = [](const auto* palette) { return palette->window().bounds(WindowPart::Structure); };
    if (const auto* toolbar = TheApp().ifMade<CToolbarContainer>()) frame.top = frameOf(toolbar).bottom + 1;
    frame.bottom = frame.top + usualHeight;
    const auto* tools = TheApp().ifMade<CWndToolbox>();
    const auto* locks = TheApp().ifMade<CWndToolboxLocks>();
    if (tools && locks) {
        // With tools ending at 70 and locks at 72, the frame begins at 73. Here its height follows
        // the lower of the two windows instead of usualHeight.
        frame.left = std::max(frameOf(tools).right, frameOf(locks).right) + 1;
        frame.right = frame.left + usualWidth;
        frame.bottom = std::max(frameOf(tools).bottom, frameOf(locks).bottom);
    }
    window().setBounds(WindowPart::Structure, frame);
}

void HelpAssistant::saveState() {
    if (!window().exists()) return;
    SetPrefHelpVisible(CountsAsVisible(window()));
    // Its content keeps its size while it is collapsed.
    const Bounds frame = window().bounds(WindowPart::Structure),
                 content = window().bounds(WindowPart::Content);
    SetPrefHelpRect(
        Zuv::IntExtent({frame.left, frame.top}, {frame.right, std::max(frame.bottom, content.bottom)}));
}

void HelpAssistant::toolboxChanged() {
    if (!page || Toolbox().toolMode == ToolMode::ColourPick) return;  // for the moment
    const int number = HelpPageNumber();
    if (number == std::exchange(shownPage, number)) return;
    page.loadPage(resource("help") / "Help Assistant" / Zuv::FormatString("applicator_%d.htm", number));
}

Status HelpAssistant::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::WindowClose)) {
        // Hidden, not disposed of: the window and its page are there for the next show.
        hide();
        return NoError;
    }
    if (event.is(Events::CommandProcess) && event.valueOr(Params::Command, {}).id == "hSta"_code) {
        ShowHelpBook("Tessavel Help", "tools.html");
        return NoError;
    }
    return handleWindowEvent(event);
}
