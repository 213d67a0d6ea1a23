/*
 * Runs two palettes built from one interface file: a button for each tool and effect, and a button
 * for each lock. A click changes the shared toolbox state through ToolChoice or ToggleLock, and
 * toolboxChanged copies that state back onto the buttons, so the buttons hold no state of their
 * own. Both constructors make the window, hook up events and buttons, place the window and end
 * with a first toolboxChanged. If the window can't be made they stop early and leave the list of
 * buttons empty.
 */
#include "tessavel/tools/toolboxwindows.h"

#include "platform/interfacefile.h"
#include "platform/workspace.h"
#include "tessavel/palettes.h"
#include "tessavel/tools/matte/setmatte.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolcommands.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;

namespace {

struct LockButton {
    int controlId;
    LockBits lock;
    bool forMaterialList;
};
// The constructor makes its buttons in this order and toolboxChanged pairs them with the rows by
// position. MaterialLock has two rows, 10 and 43, of which one is visible at a time.
constexpr LockButton lockButtons[] = {
    {8, PlaneLock, false},    {9, OrientationLock, false}, {10, MaterialLock, false},
    {43, MaterialLock, true}, {11, ColourLock, false},
};
constexpr int LockSettingsButton = 12;

// False while the material lock is off, even if the matte is set to use its list; button 10 then
// shows rather than 43.
bool usesMaterialList() {
    const SetMatte* matte = MattePanel();
    return matte && (Toolbox().lockMask & MaterialLock) && matte->settings.matte.useMaterialList;
}

// At the left edge of the workspace, under the window above it.
template <class Above>
void placeUnder(Window window) {
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window.bounds(WindowPart::Structure), content = window.bounds(WindowPart::Content);
    int top = usable.top;
    // Without a window above, top stays at the upper edge of the workspace. If that window's frame
    // ends at 60, this one starts at 61.
    if (const auto* above = TheApp().ifMade<Above>(); above && above->window().exists())
        top = above->window().bounds(WindowPart::Structure).bottom + 1;
    // Adding the width of the frame's border lets the frame, not the content, meet the edge: with
    // usable.left 0, frame.left 92 and content.left 100, x becomes 8.
    window.move(usable.left + (content.left - frame.left), top + (content.top - frame.top));
}

}  // namespace

// ---- Tools and effects

std::vector<int> CWndToolbox::controlIds() {
    std::vector<int> ids;
    for (const ToolChoice& choice : ToolChoices()) ids.push_back(choice.buttonId);
    return ids;
}

CWndToolbox::CWndToolbox() : DraggableWindow(false) {
    InterfaceFile file;
    Window made;
    if (InterfaceFile::open("toolbox", file) || file.createWindow("Toolbox", made)) return;
    installHandler(made, {Events::WindowClose});
    setWindow(made);
    for (const ToolChoice& choice : ToolChoices()) {
        auto& button = buttons.emplace_back(std::make_unique<CheckControl>());
        button->attach(made, choice.buttonId);
        // Holding the choice by reference works because ToolChoices spans a constant array that
        // lasts as long as the program.
        button->whenChanged([&choice](int clicks) {
            choice.choose(clicks == 2);
            NotifyToolboxWatchers();  // a click on the chosen one doesn't let it go
        });
    }
    PlaceAsStored(*this, GetPrefToolboxPosition);
    toolboxChanged();
}

CWndToolbox::~CWndToolbox() {
    removeHandler();
    window().dispose();
}

// The place of the chosen row is also the place of its button: Fill is row 2, so buttons[2] gives
// the picture. Empty when nothing is chosen or the window wasn't made.
Icon CWndToolbox::iconInUse() const {
    const auto choices = ToolChoices();
    const auto chosen = std::ranges::find_if(choices, &ToolChoice::isChosen);
    if (chosen == choices.end() || buttons.empty()) return {};
    return Icon::numbered(buttons[std::size_t(chosen - choices.begin())]->control().content().resource);
}

Icon PaintingToolIcon() {
    const ToolboxState& toolbox = Toolbox();
    // With an effect in use the tool mode isn't asked. With plain paint, the tool has to paint and
    // must not be one that places cutouts.
    const bool paints = toolbox.effectType != EffectType::Paint ||
                        (IsPaintingTool(toolbox.toolMode) && !PlacesCutouts(toolbox.toolMode));
    const CWndToolbox* window = paints ? TheApp().ifMade<CWndToolbox>() : nullptr;
    return window ? window->iconInUse() : Icon();
}

void CWndToolbox::place() { placeUnder<CToolbarContainer>(window()); }

void CWndToolbox::saveState() {
    // Without a window there is nothing to measure, and the stored preferences stay as they are.
    if (!window().exists()) return;
    SetPrefToolboxVisible(CountsAsVisible(window()));
    SetPrefToolboxPosition(ContentCorner(window()));
}

// Both the check mark and the availability are worked out afresh for each button, so it doesn't
// matter what has changed. Without a window the loop has no turns.
void CWndToolbox::toolboxChanged() {
    for (std::size_t i = 0; i < buttons.size(); ++i) {
        buttons[i]->setChecked(ToolChoices()[i].isChosen());
        buttons[i]->setEnabled(ToolChoices()[i].isAvailable());
    }
}

Status CWndToolbox::handleEvent(HandlerCall&, const Event& event) {
    if (!event.is(Events::WindowClose)) return handleWindowEvent(event);
    // Closing just hides the palette, which keeps its buttons and goes on following the toolbox.
    // NoError marks the event as handled.
    hide();
    return NoError;
}

// ---- Locks

std::vector<int> CWndToolboxLocks::controlIds() {
    std::vector<int> ids{LockSettingsButton};
    for (const LockButton& button : lockButtons) ids.push_back(button.controlId);
    return ids;
}

CWndToolboxLocks::CWndToolboxLocks() : DraggableWindow(false) {
    InterfaceFile file;
    Window made;
    if (InterfaceFile::open("toolbox", file) || file.createWindow("Locks", made)) return;
    // CommandProcess is needed here, unlike in the toolbox, because handleEvent answers the
    // commands to clear the locks and to open their settings.
    installHandler(made, {Events::WindowClose, Events::CommandProcess});
    setWindow(made);
    for (const LockButton& row : lockButtons) {
        auto& button = buttons.emplace_back(std::make_unique<CheckControl>());
        button->attach(made, row.controlId);
        button->whenChanged([lock = row.lock](int clicks) { ToggleLock(lock, clicks == 2); });
    }
    settings.attach(made, LockSettingsButton);
    PlaceAsStored(*this, GetPrefToolboxLocksPosition);
    toolboxChanged();
}

CWndToolboxLocks::~CWndToolboxLocks() {
    removeHandler();
    window().dispose();
}

void CWndToolboxLocks::place() { placeUnder<CWndToolbox>(window()); }

void CWndToolboxLocks::saveState() {
    if (!window().exists()) return;
    SetPrefToolboxLocksVisible(CountsAsVisible(window()));
    SetPrefToolboxLocksPosition(ContentCorner(window()));
}

void CWndToolboxLocks::toolboxChanged() {
    for (std::size_t i = 0; i < buttons.size(); ++i) {
        const LockButton& row = lockButtons[i];
        buttons[i]->setChecked(Toolbox().lockMask & row.lock);
        // When the material lock is on and the list is used, 43 shows and 10 hides; otherwise it
        // is the other way round. The remaining locks keep their visibility.
        if (row.lock == MaterialLock) buttons[i]->setVisible(row.forMaterialList == usesMaterialList());
    }
}

Status CWndToolboxLocks::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::WindowClose)) {
        hide();
        return NoError;
    }
    // Any other event gives 0, which matches neither command below and so reaches
    // handleWindowEvent.
    const Code command = event.is(Events::CommandProcess) ? event.valueOr(Params::Command, {}).id : 0;
    if (command == "lCle"_code) {
        ClearLocks();
        return NoError;
    }
    if (command == "lSet"_code) {
        FindPalette("sLse"_code)->toggle();
        return NoError;
    }
    return handleWindowEvent(event);
}
