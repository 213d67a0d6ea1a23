/*
 * Lets the user change placed cutouts by a chain of point picks. start makes a CutoutTweak of them
 * and goOn begins a pick; pressed notes what was grabbed, moved gives feedback, and ended applies
 * the result and calls goOn again, until something leads to finish. While the cutouts are being
 * redrawn, changing keeps selection, toolbox and pick events from ending the tweak. Shadows and
 * styles wait for finish; forget drops the tweak without them.
 */
#include "tessavel/tweak/cutouttweaker.h"

#include "platform/input.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;

namespace {

constexpr int BesideHandles = 523;

// Meta belongs to most desktops' window managers: Ctrl does the same.
TweakKeys keysOf(std::uint32_t modifiers) {
    return {bool(modifiers & (OptionKey | RightOptionKey)),
            bool(modifiers & (CommandKey | ControlKey | RightControlKey)),
            bool(modifiers & (ShiftKey | RightShiftKey))};
}

// For as long as it lives.
class Holds {
public:
    // The flag falls on each way out of the block, by an exception too. It becomes false and not
    // what it was before, so two of these mustn't overlap on one flag.
    explicit Holds(bool& itsFlag) : flag(itsFlag) { flag = true; }
    ~Holds() { flag = false; }
    Holds(const Holds&) = delete;
    Holds& operator=(const Holds&) = delete;

private:
    bool& flag;
};

}  // namespace

CutoutTweaker& TheCutoutTweaker() { return TheApp().lasting<CutoutTweaker>(); }

// ---- Beginning and ending

void CutoutTweaker::start(const CutoutSet& cutouts) {
    // What was under way has to end first: its shadows and styles are still due, and emplace would
    // destroy it.
    finish();
    EndPointPick(0);
    if (!FrontDocumentView()) return;
    tweak.emplace(cutouts);
    if (tweak->isEmpty()) return tweak.reset();
    CFloatingCutoutItemImp& cutout = tweak->withHandles();
    const bool isEdited = tweak->count() == 1 && IsCurrentCutoutItem(cutout);
    shownInTool = isEdited && TheCutoutManager().isShownInTool(cutout) ? &cutout : nullptr;
    // Kept for toolboxChanged, which ends the tweak only when one of the three differs.
    tool = Toolbox().toolMode;
    effect = Toolbox().effectType;
    placesTexts = IsTextCutout();
    goOn();
    RefreshCutoutManager();
}

void CutoutTweaker::startSelected() { start(SelectedCutouts()); }

void CutoutTweaker::startWith(CFloatingCutoutItem& cutout) {
    CFloatingCutoutImp* const placed = FrontCutouts();
    if (!placed || (tweak && tweak->count() == 1 && tweak->contains(cutout))) return;
    finish();
    placed->deselectAll();
    cutout.setSelected(true);
    DocumentChanged(placed->document(), Changed::Cutouts);
    start({&cutout});
}

void CutoutTweaker::followSelection() {
    if (!tweak || changing) return;
    const CutoutTweak now(SelectedCutouts());
    // The same cutouts leave the running tweak and its undo alone. With nothing selected, start
    // finds the new one empty, and the tweak is over.
    if (!tweak->isSameAs(now)) startSelected();
}

void CutoutTweaker::goOn() {
    grabbed = TweakHandle::None;
    if (!begin(BesideHandles)) return finish();
    showHandles();
}

void CutoutTweaker::showHandles() {
    cursor = &tweak->showHandles();
    cursor->setKeys(keysOf(currentModifiers()));
}

void CutoutTweaker::finish() {
    if (!tweak) return;
    if (isPicking()) return cancel();  // and comes back
    if (cursor) cursor->putBack();
    // Once the member is reset, calls that come back during the work below find nothing to end.
    // The reset is needed because an optional that was moved from still has a value.
    auto ending = std::move(tweak);
    tweak.reset();
    cursor = nullptr;
    ending->castShadows();
    ending->recordStyles();
    // The tool takes over the result only if it still shows the cutout as it was; settings changed
    // in the meantime stay.
    if (const auto before = std::exchange(shownInTool, {});
        before && TheCutoutManager().isShownInTool(*before))
        TheCutoutManager().showInTool(ending->withHandles());
    HideProgressWindow();
    ShowCurrentApplicator();
    RefreshCutoutManager();
    NotifyToolboxWatchers();  // colours can be picked again
}

void CutoutTweaker::forget(const VumoDocument& document) {
    if (!tweak || &tweak->document() != &document) return;
    // Goes before cancel, so that ended finds no tweak and returns at once.
    tweak.reset();
    shownInTool = nullptr;
    cursor = nullptr;
    cancel();
    NotifyToolboxWatchers();
}

void CutoutTweaker::toolboxChanged() {
    const bool another =
        Toolbox().toolMode != tool || Toolbox().effectType != effect || IsTextCutout() != placesTexts;
    if (tweak && !changing && another) finish();
}

bool CutoutTweaker::isGone() const { return !tweak || !tweak->isPlaced(); }

// ---- The mouse

void CutoutTweaker::pressed(const PickPlace& place) {
    if (isGone()) return finish();
    VumoView* const view = Views().pick.view;
    if (!view) return;
    cursor->setKeys(keysOf(currentModifiers()));
    grabbed = cursor->grab(*view, place.pixel);
}

void CutoutTweaker::moved(const PickPlace& place) {
    VumoView* const view = Views().pick.view;
    if (!tweak || !view || !place.document) return;
    cursor->setKeys(keysOf(currentModifiers()));
    cursor->setIsClick(!isDragging());
    cursor->feedback(*view, place.pixel);
}

void CutoutTweaker::ended(const PickPlace& place, Pick how) {
    if (!tweak || changing) return;
    // A number below None stands for another cutout, as a complement: -3 chooses number 2, since
    // ~(-3) is 2. None itself, or a number above Inside, is neither handle nor cutout and ends the
    // tweak.
    const bool isHandle = grabbed > TweakHandle::None && grabbed <= TweakHandle::Inside;
    VumoView* const view = Views().pick.view;
    const bool isHere = view && place.document == &tweak->document();
    if (how == Pick::Cancelled || !isHere || isGone() || (!isHandle && grabbed >= TweakHandle::None))
        return finish();
    cursor->setIsClick(how == Pick::Click);
    // A release on the pixel of the press applies nothing, but the next pick begins all the same.
    if (!isHandle) {
        tweak->chooseOther(~grabbed);
    } else if (!cursor->staysInPlace() && !(place.pixel == pressedAt().pixel)) {
        const Holds now(changing);
        cursor->putBack();
        tweak->apply(cursor->placementAt(place.pixel), *view);
    }
    goOn();
}

// ---- Keys

bool CutoutTweaker::arrowKey(char32_t key, std::uint32_t modifiers) {
    VumoViewBase* const view = FrontDocumentView();
    if (isGone() || !view || &view->document() != &tweak->document() || cursor->isDragging()) return false;
    const TweakKeys keys = keysOf(modifiers);
    double millimetres = 0;
    keys.shift ? GetPrefTweakShiftDistance(millimetres) : GetPrefTweakNormalDistance(millimetres);
    if (key == KeyChar::Left || key == KeyChar::Down) millimetres = -millimetres;
    const bool isAcross = key == KeyChar::Left || key == KeyChar::Right;
    using Axis = CutoutTweak::Axis;
    // Control matters for the up and down keys alone: with it they move along Away, without it
    // along Up. Down with a distance of 100 is a nudge of -100.
    const Axis axis = isAcross ? Axis::Across : keys.control ? Axis::Away : Axis::Up;
    {
        const Holds now(changing);
        tweak->nudge(axis, millimetres, *view);
    }
    // The nudge may have ended the pick. If it goes on, only the handles are shown anew; else a
    // new pick begins.
    isPicking() ? showHandles() : goOn();
    return true;
}

void CutoutTweaker::undo() {
    if (!canUndo()) return;
    {
        const Holds now(changing);
        tweak->undo();  // like everything done to a document, it ends the pick
    }
    goOn();
}
