/*
 * Changes several placed cutouts as one: what is done to the cutout with the handles is worked out
 * as a movement and given to the others. apply and nudge only say what each is to become;
 * changeAll settles that, finds where each stroke begins and draws them from the bottom up. Before
 * the first drawing copies take the places of the cutouts, and the originals are kept for undo.
 * Shadows wait during all this, so castShadows has to follow a drag.
 */
#include "tvlmain/tweak/cutouttweak.h"

#include <algorithm>
#include <cmath>

#include "toolkit/progress.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/cutout/withoutcutouts.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/toolskept.h"
#include "zuvcore/rounding.h"

using Zuv::Vector;

namespace {

constexpr std::uint32_t Changing = 10299;
constexpr int UndoName = 10062;

// An infinite or undefined component makes the length so, too, and it isn't lost in the sum. One
// bad number in the origin or an axis is enough for false.
bool isFinite(const SurfaceFrame& frame) {
    return std::isfinite(ToVector(frame.origin).length()) &&
           std::isfinite(frame.u.length() + frame.v.length() + frame.w.length());
}

// The cutout must still have its old settings here, as mirroring is noticed by comparing with
// them. A hook at the bottom left then becomes one at the bottom right; type 0 stays 0.
void settle(CutoutChange& change, const CFloatingCutoutItemImp& cutout) {
    CutoutSettings& settings = change.settings;
    SettleInSettings(change, cutout.source, MillimetresPerWorldUnit(cutout.data().document()->camera));
    const bool isMirrored =
        settings.reflectX != cutout.settings.reflectX || settings.reflectY != cutout.settings.reflectY;
    if (isMirrored && settings.hookType != 0)  // it hangs by the same point, which is elsewhere now
        settings.hookType = MatchHookType(settings, cutout.source, cutout.isText);
}

}  // namespace

CutoutTweak::CutoutTweak(const CutoutSet& cutouts, const CFloatingCutoutItem* withHandles) {
    for (const auto& cutout : cutouts) {
        auto* item = PlacedItem(cutout.get());
        if (!item || !item->source || !item->isVisible()) continue;
        // Before the push the size is the index that this cutout is about to get. If the given one
        // is left out, the handles stay with index 0.
        if (item == withHandles) current_ = cutouts_.size();
        cutouts_.push_back(item);
    }
}

bool CutoutTweak::contains(const CFloatingCutoutItem& cutout) const {
    return std::ranges::any_of(cutouts_, [&](const Item& item) { return item.get() == &cutout; });
}

bool CutoutTweak::isSameAs(const CutoutTweak& other) const {
    return count() == other.count() &&
           std::ranges::all_of(other.cutouts_, [&](const Item& item) { return contains(*item); });
}

bool CutoutTweak::isPlaced() const {
    return std::ranges::all_of(cutouts_, [](const Item& item) { return item->parentGroup(); });
}

CTweakCursor& CutoutTweak::showHandles() {
    std::vector<Item> others;
    // Goes round from the one with the handles: of three with current_ 1, the others are 2 and 0.
    // chooseOther counts alike: its 1 gives (1 + 2) % 3 = 0.
    for (std::size_t i = 1; i < cutouts_.size(); ++i) others.push_back(cutouts_[placeOf(i)]);
    cursor_ = CTweakCursor::create(cutouts_[current_], others);
    return *cursor_;
}

void CutoutTweak::chooseOther(int which) { current_ = placeOf(std::size_t(which) + 1); }

void CutoutTweak::apply(const CutoutChange& change, VumoViewBase& view) {
    const CFloatingCutoutItemImp& first = *cutouts_[current_];
    // Leads from the world into the own space of the handled cutout, by its present placement, and
    // out again by the new one. If that one only shifts by 10, this shifts the others by 10.
    Zuv::NonUniformTransform<3> move =
        first.source.placement(document(), first.data().frame, first.settings).inverse();
    move.postMultiply(first.source.placement(document(), change.frame, change.settings));
    changeAll(
        [&](const CFloatingCutoutItemImp& cutout, std::size_t index) {
            if (index == 0) return change;
            return CutoutChange{TransformCutoutPlacement(cutout.data().frame, move), cutout.settings};
        },
        view);
}

void CutoutTweak::nudge(Axis axis, double millimetres, VumoViewBase& view) {
    // The axis of the one with the handles serves for all, so they keep their distances even when
    // they face different ways. At 10 millimetres per world unit, 100 millimetres are 10 units.
    const Vector<3> way = TweakedCutout(cutouts_[current_]).axes[std::size_t(axis)];
    const Vector<3> move = way * (millimetres / MillimetresPerWorldUnit(document().camera));
    changeAll(
        [&](const CFloatingCutoutItemImp& cutout, std::size_t) {
            CutoutChange change{cutout.data().frame, cutout.settings};
            change.frame.origin += move;
            return change;
        },
        view);
}

struct CutoutTweak::Step {
    std::size_t which;
    CutoutChange change;
    PixelPoint start;  // where its stroke begins then
};

// The stroke of a cutout, whose start its locks go by, may have begun on another one that changes, too: then
// that place goes along.
PixelPoint CutoutTweak::startAfter(const std::vector<Step>& steps,
                                   const CFloatingCutoutItemImp& cutout) const {
    const PixelPoint start = cutout.data().startPixel();
    const auto projection = document().projection();
    if (!cutout.data().goesByPicture || !projection) return start;
    // The place is looked up without the cutouts that came since the stroke, as they may cover
    // what it began on. The lookup has to stay within the life of this object.
    const WithoutCutouts before(document(), CutoutsSinceStrokeOf(cutout, start), start);
    Zuv::Handle<CFloatingCutoutItem> found;
    PlacedCutouts(document())->cutoutAt(found, start, 0, true);
    const auto step = std::ranges::find_if(
        steps, [&](const Step& other) { return found && cutouts_[other.which] == found; });
    if (step == steps.end()) return start;

    const CFloatingCutoutItemImp& ground = *cutouts_[step->which];
    const auto placement = [&](const SurfaceFrame& frame, const CutoutSettings& settings) {
        return ground.source.placement(document(), frame, settings);
    };
    const Zuv::Point<3> place =
        document().pixelToWorld(start.x, start.y, ground.data().depthAt(start.x, start.y));
    const Zuv::Point<3> moved =
        placement(step->change.frame, step->change.settings)
            .preMultiply(placement(ground.data().frame, ground.settings).preDivide(place));
    Zuv::Point<3> seen, same;
    if (projection->projectSegment(seen, same, moved, moved, false) != SegmentClip::Whole) return start;
    // The result must be a pixel of the picture: 640 becomes 639 where the width is 640.
    return {std::clamp(Zuv::RoundToPixel(seen.x), 0, document().width() - 1),
            std::clamp(Zuv::RoundToPixel(seen.y), 0, document().height() - 1)};
}

void CutoutTweak::changeAll(const ChangeOf& change, VumoViewBase& view) {
    std::vector<Step> steps;
    for (std::size_t i = 0; i < cutouts_.size(); ++i) {
        const CFloatingCutoutItemImp& cutout = *cutouts_[placeOf(i)];
        Step step{placeOf(i), change(cutout, i), {}};
        // Leaves before the document is touched: one frame that isn't finite means that no cutout
        // changes and no undo step begins.
        if (!isFinite(step.change.frame)) return;
        settle(step.change, cutout);
        steps.push_back(std::move(step));
    }
    // Needs the finished list, as the stroke of one may have begun on any other in it.
    for (Step& step : steps) step.start = startAfter(steps, *cutouts_[step.which]);
    // From the bottom up: the locks of one may let it show only on another.
    std::ranges::sort(steps, {}, [&](const Step& step) { return cutouts_[step.which]->order(); });

    const ProgressLevel level(Changing);
    ProgressRange range;
    const ToolsKept tools;
    const ShadowsWait untilTheEnd;  // they would be cast anew with every drag
    // Has to be asked before beginStep, which makes the answer true.
    const bool isFirst = !canUndo();
    bool isChanged = false;
    beginStep();
    for (std::size_t i = 0; i < steps.size() && !UserCancelled(); ++i) {
        range.step(double(i + 1) / double(steps.size()));
        const auto& [which, now, start] = steps[i];
        Item& cutout = cutouts_[which];
        // When drawing gives another item, the list has to follow it, or the next change would
        // start from one that has been replaced.
        const auto drawn = RenderCutoutAgain(cutout, now.settings, now.frame, view, start);
        isChanged |= drawn != cutout;
        if (auto* item = PlacedItem(drawn.get())) cutout = item;
    }
    if (isFirst && !isChanged) return undo();  // the user has cancelled before anything was done
    document().setModified(true);
}

// From here on copies stand for the cutouts, so that undo finds those as they were.
void CutoutTweak::beginStep() {
    if (canUndo()) return;
    CFloatingCutoutImp* const placed = PlacedCutouts(document());
    originals_ = cutouts_;
    for (Item& cutout : cutouts_) cutout = placed->putCopyInPlaceOf(cutout);
    if (const auto undo = document().paintingState.undoBuffer()) undo->record(UndoName);
}

bool CutoutTweak::canUndo() const {
    const auto undo = document().paintingState.undoBuffer();
    // Another label on top means that something else was done since; an undo from here would take
    // back that instead.
    return !originals_.empty() && undo && undo->undoLabel() == UndoName;
}

void CutoutTweak::undo() {
    if (!canUndo()) return;
    DoDocumentOperation(document().paintingState, DocumentOperation::Undo);
    cutouts_ = std::exchange(originals_, {});
}

void CutoutTweak::castShadows() { PlacedCutouts(document())->renewShadows(); }

void CutoutTweak::recordStyles() {
    if (!canUndo() || !IsStyleRecording()) return;
    // Has to stand before the loop, which loads the tools of each cutout over the current ones.
    const ToolsKept tools;
    for (const Item& cutout : cutouts_) {
        SettingsStore(&cutout->style()).loadTools();
        StyleRecorder::current().record(document());  // although the tools are borrowed
    }
}
