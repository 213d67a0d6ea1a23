/*
 * Turns command codes and keys into changes of the toolbox: choosing a tool or effect, stepping
 * the size or angle, and switching locks. Constant tables tie each code to what it does, and the
 * functions below look codes up in them. Keys for steps are first matched to a row of steps and
 * then take the same path through DoToolCommand as any other command. The table of choices also
 * supplies the toolbox palette with its buttons, in the same order.
 */
#include "tessavel/tools/toolcommands.h"

#include <algorithm>

#include "platform/input.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolpanels.h"

using namespace Platform;

namespace {

// EffectType::Paint marks a row as a tool; the methods of ToolChoice test for it to tell tools
// from effects.
constexpr ToolChoice tool(int id, Code command, ToolMode mode, bool isText = false) {
    return {id, command, mode, EffectType::Paint, isText};
}
constexpr ToolChoice effect(int id, Code command, EffectType type) {
    return {id, command, ToolMode::None, type};
}

// Cutout stands here twice, as 106 and 107, and isText tells the two apart. Codes must differ
// across all the tables, since DoToolCommand tries each table in turn.
constexpr ToolChoice choices[] = {
    tool(101, "aBru"_code, ToolMode::Brush),         tool(102, "aPen"_code, ToolMode::Pen),
    tool(103, "aFil"_code, ToolMode::Fill),          tool(104, "aPai"_code, ToolMode::Painter),
    tool(105, "aSta"_code, ToolMode::Stamp),         tool(106, "aCut"_code, ToolMode::Cutout),
    tool(107, "aTex"_code, ToolMode::Cutout, true),  tool(108, "aMcu"_code, ToolMode::MultiCutout),
    tool(109, "aMfi"_code, ToolMode::MultiFill),     effect(110, "aFlt"_code, EffectType::Filter),
    effect(111, "aRes"_code, EffectType::Restore),   effect(112, "aEdg"_code, EffectType::Edge),
    effect(113, "aCon"_code, EffectType::Construct), effect(114, "aSmu"_code, EffectType::Water),
    tool(115, "aLit"_code, ToolMode::Light),         tool(116, "aPan"_code, ToolMode::Pan),
    tool(117, "aZoo"_code, ToolMode::Zoom),
};

// Steps of what the tool in use has: its size, or its angle.
struct Step {
    Code command;
    // Called on the panel of the tool in use, so one row serves whatever tool that is.
    void (CToolUI::*take)();
    CTessavelApp::Key key;
};
constexpr Step steps[] = {
    {"aInc"_code, &CToolUI::sizeUp, CTessavelApp::IncreaseKey},
    {"aDec"_code, &CToolUI::sizeDown, CTessavelApp::DecreaseKey},
    {"aAin"_code, &CToolUI::rotateUp, CTessavelApp::AlternateIncreaseKey},
    {"aAdc"_code, &CToolUI::rotateDown, CTessavelApp::AlternateDecreaseKey},
};

struct LockRow {
    Code command;
    LockBits lock;
};
constexpr LockRow locks[] = {{"lPla"_code, PlaneLock},
                             {"lMat"_code, MaterialLock},
                             {"lCol"_code, ColourLock},
                             {"lOri"_code, OrientationLock}};

constexpr Code clearLocks = "lCle"_code;

// Callers name Row because it can't be deduced from an array passed as a span. The result points
// into a constant table and stays valid.
template <class Row>
const Row* find(std::span<const Row> rows, Code command) {
    const auto found = std::ranges::find(rows, command, &Row::command);
    return found == rows.end() ? nullptr : &*found;
}

const Step* stepWithKey(char32_t character, std::uint32_t modifiers) {
    const auto found = std::ranges::find_if(
        steps, [&](const Step& step) { return TheApp().matchesShortcut(character, modifiers, step.key); });
    return found == std::end(steps) ? nullptr : &*found;
}

// The tool that makes the marks, also while it lays an effect. Many keyboards have the keys of its steps only
// with AltGr, which begins to pick a colour.
CToolUI* markMaker() { return ToolPanel(ToolInUse()); }

}  // namespace

std::span<const ToolChoice> ToolChoices() { return choices; }

bool ToolChoice::isAvailable() const {
    return effect == EffectType::Paint ? IsAvailable(tool) : IsAvailable(effect);
}

// While an effect is in use no tool counts as chosen, though toolMode still names one: with Brush
// and Filter, 110 is chosen and 101 is not. For a text cutout 107 is chosen and 106 is not.
bool ToolChoice::isChosen() const {
    const ToolboxState& toolbox = Toolbox();
    if (effect != EffectType::Paint) return toolbox.effectType == effect;
    return toolbox.effectType == EffectType::Paint && toolbox.toolMode == tool &&
           (tool != ToolMode::Cutout || IsTextCutout() == isText);
}

void ToolChoice::choose(bool show) const {
    if (effect != EffectType::Paint) return ChooseEffect(effect, show);
    ChooseTool(tool, show);
    // Both cutout rows choose the same tool, so the kind has to be set as well.
    if (tool == ToolMode::Cutout) SetCutoutKind(isText);
}

// The text row needs a number of its own, as its tool is Cutout, just like that of row 106.
int ToolChoice::styleFilter() const {
    return effect != EffectType::Paint ? int(effect) : isText ? TextsNumber : int(tool);
}

bool IsToolCommand(Code command) {
    return command == clearLocks || find<ToolChoice>(choices, command) || find<Step>(steps, command) ||
           find<LockRow>(locks, command);
}

// A step needs a panel to act on. Locks and clearing them can be done at any time; an unknown code
// gives false.
bool CanDoToolCommand(Code command) {
    if (const ToolChoice* choice = find<ToolChoice>(choices, command)) return choice->isAvailable();
    if (find<Step>(steps, command)) return markMaker();
    return IsToolCommand(command);
}

void DoToolCommand(Code command) {
    // Passing false means that a command, unlike a double click in the toolbox, doesn't ask for
    // the settings window.
    if (const ToolChoice* choice = find<ToolChoice>(choices, command)) choice->choose(false);
    if (const LockRow* row = find<LockRow>(locks, command)) ToggleLock(row->lock);
    if (command == clearLocks) ClearLocks();
    if (const Step* step = find<Step>(steps, command))
        if (CToolUI* panel = markMaker()) (panel->*step->take)();
}

bool StepByKeyWithoutShift(std::uint32_t keyCode) {
    // The key is translated as if Shift were held, then matched with Shift as its modifier: on a
    // US keyboard, comma becomes < and is looked up as that.
    const Step* const step = stepWithKey(translateKey(keyCode, ShiftKey), ShiftKey);
    // False also when the tool in use has no panel, so such a key isn't reported as used.
    if (!step || !CanDoToolCommand(step->command)) return false;
    DoToolCommand(step->command);
    return true;
}

std::function<void()> ToolKeyInField(char32_t character, std::uint32_t modifiers) {
    const ToolMode tool = Toolbox().toolMode;
    // A palette that hasn't been made can't have the focus, hence the test for null.
    const auto hasKeys = [focus = Window::userFocus()](const DraggableWindow* palette) {
        return palette && palette->window() == focus;
    };
    if ((tool != ToolMode::Brush && tool != ToolMode::Pen) ||
        (!hasKeys(TheApp().ifMade<AdvancedSettings>()) && !hasKeys(TheApp().ifMade<CToolbarContainer>())))
        return {};
    const Step* const step = stepWithKey(character, modifiers);
    if (!step) return {};
    // Nothing happens until the caller runs the result. It keeps the command alone, so the panel
    // is looked up at that moment and may be missing by then, which DoToolCommand allows for.
    return [command = step->command] { DoToolCommand(command); };
}
