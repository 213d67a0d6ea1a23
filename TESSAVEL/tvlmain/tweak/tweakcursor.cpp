/*
 * Follows the mouse over one placed cutout, first to find a handle and then to drag it. Hovering
 * asks the pseudo cursor that is set, so the handles must be showing before one can be hit. A
 * press on a handle fixes a TweakDrag, and from then on that drag turns the mouse's pixel into a
 * placement. The cutout's frame and settings are only read here; what changes during a drag is
 * whether it is visible.
 */
#include "tvlmain/tweak/tweakcursor.h"

#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/cutoutscene/imagecutoutcursor.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/tweak/tweakhandles.h"
#include "tvlmain/tweak/tweakoutline.h"

namespace {

enum Cursor : int { NoEntry = 18, Nothing = 523, MoveAway = 735, Move = 757, MoveInPlane = 764 };

// What the keys do to a handle.
enum Message : std::uint32_t {
    BesideHandles = 10244,
    MovingHandle = 10245,
    CornerHandle = 10246,
    SideHandle = 10247,
    AxisHandle = 10248,
    OtherCutout = 10255,
};

int moveCursor(const TweakKeys& keys) { return keys.option ? MoveInPlane : keys.control ? MoveAway : Move; }

std::uint32_t messageFor(int handle) {
    if (handle < 0) return OtherCutout;
    if (TweakHandle::moves(handle)) return MovingHandle;
    if (TweakHandle::isAxis(handle)) return AxisHandle;
    if (TweakHandle::isCorner(handle)) return CornerHandle;
    return TweakHandle::isSide(handle) ? SideHandle : BesideHandles;
}

// Hides the cutout for as long as the object lives, so that the cursor's own destruction shows it
// again too. A copy would show the cutout at its end while the first still hides it, hence no
// copying.
class OutOfPicture {
public:
    explicit OutOfPicture(const Zuv::Handle<CFloatingCutoutItemImp>& which) : item(which) { show(false); }
    ~OutOfPicture() { show(true); }
    OutOfPicture(const OutOfPicture&) = delete;
    OutOfPicture& operator=(const OutOfPicture&) = delete;

private:
    void show(bool visible) {
        item->setVisible(visible);
        if (item->parentGroup()) PlacedCutouts(item->data().mutableDocument())->invalidateCutouts({item});
    }
    const Zuv::Handle<CFloatingCutoutItemImp> item;
};

class CTweakCursorImp final : public CTweakCursor {
public:
    CTweakCursorImp(const Zuv::Handle<CFloatingCutoutItemImp>& cutout,
                    const std::vector<Zuv::Handle<CFloatingCutoutItemImp>>& others)
        : cutout_(cutout), others_(others.begin(), others.end()) {
        // The marks keep the order of the list, because a hit is reported by its place there: the
        // second of the others is -2.
        for (const auto& other : others) marks_.push_back(other->data().frame.origin);
    }

    void setKeys(const TweakKeys& keys) override {
        keys_ = keys;
        // The drag has its own copy of the keys, and placements are solved from that one; keys_
        // serves the cursors and the next press.
        if (drag_) drag_->keys = keys;
    }
    void feedback(VumoViewBase& view, PixelPoint pixel) override;
    int grab(VumoViewBase& view, PixelPoint pixel) override;
    bool isDragging() const override { return drag_.has_value(); }
    void setIsClick(bool isClick) override {
        if (drag_) drag_->isClick = isClick;
    }
    bool staysInPlace() const override { return drag_ && drag_->staysInPlace(); }
    void putBack() override { taken_.reset(); }
    CutoutChange placementAt(PixelPoint pixel) override {
        bool crops = false;
        return drag_ ? SolveTweakTransform(*drag_, pixel, crops) : cutout_.before;
    }

    void showHandles() const {
        SetPseudoCursor(Zuv::MakeHandle<CutoutAxesPC>(cutout_, marks_));
        SetToolCursor(Nothing);
        ShowStatusMessage(BesideHandles);
    }

private:
    int updateHover(const VumoViewBase& view, PixelPoint& pixel) const;

    const TweakedCutout cutout_;
    const CutoutSet others_;
    std::vector<Zuv::Point<3>> marks_;  // where those stand
    TweakKeys keys_;
    std::optional<TweakDrag> drag_;
    std::optional<OutOfPicture> taken_;
};

int CTweakCursorImp::updateHover(const VumoViewBase& view, PixelPoint& pixel) const {
    const auto shown = GetPseudoCursor();
    const auto* handles = dynamic_cast<const CutoutAxesPC*>(shown.get());
    int cursor = NoEntry, handle = TweakHandle::Elsewhere;
    if (handles) handle = handles->hitTest(pixel, view, cursor);
    if (handle == TweakHandle::None && cutout_.pointUnder(pixel)) handle = TweakHandle::Inside;
    // hitTest isn't told which keys are held, so its cursor for these handles is replaced here.
    if (TweakHandle::moves(handle)) cursor = moveCursor(keys_);
    if (TweakHandle::isAxis(handle)) cursor = TweakAxisCursor(handle, keys_);
    SetToolCursor(cursor);
    ShowStatusMessage(messageFor(handle));
    return handle;
}

void CTweakCursorImp::feedback(VumoViewBase& view, PixelPoint pixel) {
    // The cutout leaves the picture only once the pixel differs from the start of the drag.
    if (drag_ && !taken_ && !(pixel == drag_->start) && ImageCutoutCursor(cutout_.item->source).isShown())
        taken_.emplace(cutout_.item);
    if (!drag_) {
        updateHover(view, pixel);
    } else if (&view.document() != &cutout_.document()) {
        SetToolCursor(NoEntry);
    } else if (TweakHandle::isAxis(drag_->handle)) {
        SetToolCursor(TweakAxisCursor(drag_->handle, keys_));
    } else if (TweakHandle::moves(drag_->handle)) {
        SetToolCursor(moveCursor(keys_));
        const CutoutChange change = placementAt(pixel);
        ShowCutoutPosition(cutout_.document(), change.frame, change.settings);
    }
}

int CTweakCursorImp::grab(VumoViewBase& view, PixelPoint pixel) {
    // A press that starts no drag must not leave the last one behind.
    drag_.reset();
    const int handle = updateHover(view, pixel);
    // Only 1 to 19 can be dragged: 0 is beside the handles, negative numbers are the others, and
    // 21 means that no handles show here.
    if (handle <= TweakHandle::None || handle > TweakHandle::Inside) return handle;
    // updateHover may have moved the pixel onto the handle's own, so a near miss starts the drag
    // as an exact hit would. The drag refers to cutout_ and so must not outlive this cursor.
    drag_.emplace(cutout_, handle, pixel, keys_, others_);
    SetPseudoCursor(Zuv::MakeHandle<TweakCutoutPC>(this, *drag_, marks_));
    return handle;
}

}  // namespace

Zuv::Handle<CTweakCursor> CTweakCursor::create(
    const Zuv::Handle<CFloatingCutoutItemImp>& cutout,
    const std::vector<Zuv::Handle<CFloatingCutoutItemImp>>& others) {
    const auto cursor = Zuv::MakeHandle<CTweakCursorImp>(cutout, others);
    cursor->showHandles();
    return cursor;
}
