#pragma once

#include <optional>

#include "tessavel/documentwindow/pointpick.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/tweak/cutouttweak.h"

// The user changes placed cutouts with mouse and keys: by the handles of one of them, which he drags as often
// as he likes, and by the arrow keys. It lasts until he clicks beside the handles, presses Escape or chooses
// a tool.
class CutoutTweaker final : private PointPicker, private ToolboxWatcher, private CutoutHost {
public:
    CutoutTweaker() { install(); }

    // Ends what is under way, and begins with those of the cutouts that can be changed: visible ones whose
    // picture or model is there. They belong to the front document.
    void start(const CutoutSet& cutouts);
    void startSelected();
    void startWith(CFloatingCutoutItem& cutout);  // selects it alone
    void followSelection();                       // when the user has changed it: goes on with those
    void finish();
    void toolboxChanged() override;  // ends it when another tool was chosen
    bool isActive() const { return tweak.has_value(); }

    bool canUndo() override { return tweak && tweak->canUndo(); }
    void undo() override;  // all since the start

    void forget(const VumoDocument& document);  // it is closing

private:
    void pressed(const PickPlace& place) override;
    void moved(const PickPlace& place) override;
    void ended(const PickPlace& place, Pick how) override;
    bool arrowKey(char32_t key, std::uint32_t modifiers) override;
    bool isBusy() override { return isActive(); }

    void goOn();
    void showHandles();
    bool isGone() const;  // something else has taken the cutouts away

    std::optional<CutoutTweak> tweak;
    CTweakCursor* cursor = nullptr;  // while the pick lasts
    int grabbed = 0;                 // a TweakHandle, or another cutout
    // The one that is changed alone, as it was, when the user has just placed or edited it: the tool goes on
    // showing it.
    Zuv::Handle<CFloatingCutoutItemImp> shownInTool;
    bool changing = false;  // the cutouts are drawn, with their own tools
    ToolMode tool = ToolMode::Brush;
    EffectType effect = EffectType::Paint;
    bool placesTexts = false;  // as the cutout tool did at the start, like these two
};

CutoutTweaker& TheCutoutTweaker();
