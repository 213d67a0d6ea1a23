/*
 * Lets the user take the colour under the cursor and afterwards hands the toolbox back to the tool
 * that was in use. One lasting picker object holds the state: start() remembers tool and effect
 * and captures the mouse, follow() feeds each mouse step to the pick, and ended() uses the result
 * and restores the toolbox. The functions at the end start or stop it, tell which tool counts as
 * in use meanwhile, and end a pick that hangs on a held Option key.
 */
#include <optional>

#include "platform/input.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolboxstages.h"
#include "toolkit/cursors.h"
#include "toolkit/swatchbuttons.h"
#include "tvlmain/brush/applicator.h"
#include "tvlmain/document/enginecontext.h"

// The tool that takes a colour from the picture or from anywhere else on the screen, and then makes way for
// the tool before it.

namespace {

constexpr int PickCursor = 519;
constexpr std::uint32_t AnyOption = Platform::OptionKey | Platform::RightOptionKey;

class ColourPicker final : public PointPicker {
public:
    void start(bool show) {
        // Both must be read before they are overwritten below, as giveBack() restores from them.
        toolBefore = Toolbox().toolMode;
        effectBefore = Toolbox().effectType;
        EndPointPick(0);
        Toolbox().toolMode = ToolMode::ColourPick;
        Toolbox().effectType = EffectType::Paint;
        SetToolboxMode(show);
        if (const auto applicator = GetActiveApplicator()) applicator->stop();
        if (!begin(PickCursor)) return giveBack(false);
        // A pick that starts with Option down ends when the key is let go. One started without it
        // runs on until a click or a cancel.
        heldKey = Platform::currentModifiers() & AnyOption;
        mouse.emplace([this](const Platform::TrackedMouse& step) { follow(step); });
    }
    void keyIsUp() {
        if (heldKey) cancel();
    }
    ToolMode toolAfterwards() const { return toolBefore; }
    // The tool before it is in use again.
    void giveBack(bool show) {
        // This makes a second call harmless and keeps a tool that was chosen in the meantime.
        if (Toolbox().toolMode != ToolMode::ColourPick) return;
        Toolbox().toolMode = toolBefore;
        Toolbox().effectType = effectBefore;
        SetToolboxMode(show);
    }

private:
    // Over all that the screen shows.
    void follow(const Platform::TrackedMouse& step) {
        if (heldKey && !(step.modifiers & AnyOption)) return cancel();
        LoadCursorTable(std::uint32_t(PickCursor));
        Views().pick.pickFromScreenPoint(step.where);
        if (step.step == Platform::MouseStep::Down) Views().pick.end(true);
    }
    void moved(const PickPlace&) override {
        ShowStatusMessage(10162);
        ShowToolboxColour(SampleColourUnderCursor());
    }
    void ended(const PickPlace&, Pick how) override {
        mouse.reset();
        if (how == Pick::Cancelled) {
            // moved() has been showing sampled colours in the toolbox, so a cancel puts back the
            // one in use.
            ShowToolboxColour(Toolbox().recolourColour);
        } else {
            const RgbPixel colour = SampleColourUnderCursor();
            const bool keeps = Platform::currentModifiers() & (Platform::ShiftKey | Platform::RightShiftKey);
            // With Shift the colour also goes to the user's palette, if that has an add function.
            if (keeps && userPalette().add) userPalette().add(colour.red, colour.green, colour.blue);
            SetRecolourColour(colour);
        }
        giveBack(false);
        HideProgressWindow();
    }

    ToolMode toolBefore = ToolMode::Brush;
    EffectType effectBefore = EffectType::Paint;
    bool heldKey = false;  // it lasts as long as Option is held
    std::optional<Platform::MouseCapture> mouse;
};

ColourPicker& picker() { return TheApp().lasting<ColourPicker>(); }

}  // namespace

void ToggleColourPick(bool show) {
    if (Toolbox().toolMode != ToolMode::ColourPick) return picker().start(show);
    picker().cancel();
    picker().giveBack(show);
}

ToolMode ToolInUse() {
    // Looks for the picker without making one. While it runs, the tool that will come back counts
    // as the one in use.
    const ColourPicker* const made = TheApp().ifMade<ColourPicker>();
    const bool isPicking = made && Toolbox().toolMode == ToolMode::ColourPick;
    return isPicking ? made->toolAfterwards() : Toolbox().toolMode;
}

void EndHeldColourPick() {
    if (ColourPicker* const made = TheApp().ifMade<ColourPicker>()) made->keyIsUp();
}
