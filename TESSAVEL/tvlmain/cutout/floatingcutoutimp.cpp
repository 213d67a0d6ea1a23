/*
 * Keeps a document's placed cutouts in a tree of groups and notes what the present operation adds
 * and removes, for undo to take over. Cutouts enter through attach and leave singly through
 * detach, which also keep the document's count of material uses in step. Changes show in two
 * steps: the touched tiles are marked, then DocumentChanged tells which planes differ. addCutout
 * and removeCutout do neither and leave that to their callers. Shadows follow last, in
 * renewShadows, which compares the times at which tiles changed with the time each shadow was
 * cast.
 */
#include "tvlmain/cutout/floatingcutoutimp.h"

#include <algorithm>
#include <optional>

#include "toolkit/progress.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/cutout/cutoutshadow.h"
#include "tvlmain/cutout/litsurfaces.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/toolskept.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvvumo/channel.h"

namespace {

constexpr std::uint32_t NewGroupName = 10056, Refreshing = 10240;
constexpr int CutoutTool = 523;  // the cursor while cutouts are drawn
constexpr int CutoutPixels =
    Changed::Picture | CutoutColour | CutoutDepth | CutoutMaterial | CutoutCoverage | CutoutShadow;

bool hasPaint(const Zuv::Handle<AlphaBitmap>& plane, int tile) { return plane && !plane->isEmptyTile(tile); }

bool touches(const CFloatingCutoutItem& cutout, int tile) {
    const FloatingCutoutData& data = cutout.data();
    // A shadow plane may still exist when the cutout no longer casts a shadow, so the plane alone
    // doesn't count.
    return hasPaint(data.coverage(), tile) || (cutout.castsShadow() && hasPaint(data.shadow(), tile));
}

}  // namespace

CFloatingCutoutImp::CFloatingCutoutImp(VumoDocument& document)
    : document_(document), root_(Zuv::MakeHandle<CutoutGroup>()), surfaceChanges_(document) {}

CFloatingCutoutImp::~CFloatingCutoutImp() { ForgetCurrentCutoutItem(document_); }

// Null when the document has no such object or one of another class.
CFloatingCutoutImp* PlacedCutouts(const VumoDocument& document) {
    return dynamic_cast<CFloatingCutoutImp*>(document.floatingCutouts.get());
}

int CFloatingCutoutImp::cutoutCount() const {
    int count = 0;
    root_->forEachCutout([&](CFloatingCutoutItem&) { ++count; });
    return count;
}

// ---- Adding and removing

// Into its group, with the materials that the document lacks.
void CFloatingCutoutImp::attach(const Zuv::Handle<CFloatingCutoutItem>& cutout) {
    // A cutout that is already in a group has its materials counted; going on would count them
    // twice.
    if (cutout->parentGroup()) return;
    if (auto* const item = PlacedItem(cutout.get())) item->followWorldUnit();  // undo may bring it back
    root_->findOrCreateGroup(cutout->path()).insertCutout(cutout);
    for (const CutoutMaterialEntry& material : cutout->data().materials) {
        // A material that is gone has to be made again before its use can be counted. Each call
        // counts one use per entry, which detach takes back.
        if (!document_.hasMaterial(material.id)) {
            document_.addMaterial(material.id, material.name, material.colour, true, material.displayName);
            document_.setMaterialTexts(material.id, material.link);
        }
        document_.retainMaterial(material.id);
    }
}

// The counterpart of attach: for each entry it gives back one use, either by releasing it or by
// dropping it. Only in the second case are name, colour and link noted, from which attach can make
// the material again.
void CFloatingCutoutImp::detach(CFloatingCutoutItem& cutout, CutoutGroup& group, bool keepMaterials) {
    for (CutoutMaterialEntry& material : cutout.data().materials) {
        if (keepMaterials) {
            document_.releaseMaterial(material.id);
            continue;
        }
        if (document_.hasMaterial(material.id)) {  // so that it comes back as it is now
            material.name = document_.materialNameCopy(material.id);
            material.colour = document_.materialColour(material.id);
            material.link = document_.materialLink(material.id);
        }
        document_.dropMaterialUse(material.id);
    }
    group.eraseCutout(cutout);
}

void CFloatingCutoutImp::addCutout(const Zuv::Handle<CFloatingCutoutItem>& cutout) {
    // Adding the same cutout twice in one operation does nothing the second time.
    if (!added_.insert(cutout).second) return;
    attach(cutout);
    cutout->setSelected(true);
}

void CFloatingCutoutImp::removeCutout(const Zuv::Handle<CFloatingCutoutItem>& which, bool keepMaterials) {
    // `which` may refer to the very handle inside added_ that is erased next, so a handle of its
    // own keeps the cutout alive.
    const Zuv::Handle<CFloatingCutoutItem> cutout = which;
    // A cutout that was added in this operation just leaves added_, since for undo it never
    // existed. An older one goes into removed_, and if it is there already nothing more is done.
    if (added_.erase(cutout) == 0 && !removed_.insert(cutout).second) return;
    if (CutoutGroup* group = cutout->parentGroup()) detach(*cutout, *group, keepMaterials);
}

// The old cutout and its copy go through the pending sets, so undo can swap them back. If the old
// one was itself added in this operation, only the copy stays noted.
Zuv::Handle<CFloatingCutoutItemImp> CFloatingCutoutImp::putCopyInPlaceOf(
    const Zuv::Handle<CFloatingCutoutItemImp>& cutout) {
    removeCutout(cutout, false);
    const Zuv::Handle<CFloatingCutoutItemImp> copy = cutout->clone();
    addCutout(copy);
    return copy;
}

// Swaps the two as though `now` had been there from the start: it also takes the other's place in
// the undo buffer and the pending sets, so this is no step of its own for undo. Does nothing when
// `before` is in no group.
void CFloatingCutoutImp::replaceCutout(const Zuv::Handle<CFloatingCutoutItem>& now,
                                       CFloatingCutoutItem& before) {
    CutoutGroup* const group = before.parentGroup();
    if (!group) return;
    // Keeps `before` alive after its group has let go of it, as its planes are still needed to
    // mark tiles.
    const Zuv::Handle<CFloatingCutoutItem> kept = &before;
    // Order and path must be set before `now` enters a set or a group: sets sort by the order, and
    // attach finds the group by the path.
    now->setOrder(before.order());
    now->setPath(before.path());
    if (const auto undo = document_.paintingState.undoBuffer()) undo->replaceCutout(now, &before);
    for (CutoutSet* pending : {&added_, &removed_})
        if (pending->erase(kept)) pending->insert(now);
    // Attached before the other is detached, so that the use count of a material they share
    // doesn't drop to zero in between.
    attach(now);
    now->setSelected(before.isSelected());
    detach(before, *group, false);
    OutdateCutouts(document_, {kept, now});
    DocumentChanged(document_, CutoutPixels | Changed::Cutouts);
}

// Leaves added_ and removed_ alone, since undo and redo bring sets of their own. Adding comes
// first for the sake of shared materials, as in replaceCutout. Cutouts that are in no group any
// more are passed over when removing.
void CFloatingCutoutImp::applyChange(const CutoutSet* toAdd, const CutoutSet* toRemove) {
    const bool adds = toAdd && !toAdd->empty(), removes = toRemove && !toRemove->empty();
    if (adds)
        for (const auto& cutout : *toAdd) attach(cutout);
    if (removes)
        for (const auto& cutout : *toRemove)
            if (CutoutGroup* group = cutout->parentGroup()) detach(*cutout, *group, false);
    if (!adds && !removes) return;
    if (adds) OutdateCutouts(document_, *toAdd);
    if (removes) OutdateCutouts(document_, *toRemove);
    DocumentChanged(document_, CutoutPixels | Changed::Cutouts | Changed::Materials);
}

void CFloatingCutoutImp::removeAll() {
    // Gathered before the tree is cleared: the handles keep the cutouts alive until their tiles
    // are marked.
    CutoutSet all;
    root_->forEachCutout([&](CFloatingCutoutItem& cutout) { all.insert(&cutout); });
    root_->clear();
    OutdateCutouts(document_, all);
    DocumentChanged(document_, CutoutPixels | Changed::Cutouts);
    clearOutlines();
}

void CFloatingCutoutImp::deleteMarked(bool keepMaterials) {
    CutoutSet marked;
    markedCutouts(0, marked);
    // Has to be asked while the marked cutouts are still in the tree. It may be null, when nothing
    // is selected afterwards.
    const Zuv::Handle<CutoutListItem> next = root_->chooseNextSelection();
    for (const auto& cutout : marked) {
        // Marks and selection are cleared first, so that a cutout which undo brings back doesn't
        // return marked.
        cutout->setMarked(false);
        cutout->setSelected(false);
        removeCutout(cutout, keepMaterials);
    }
    if (next) next->setSelected(true);
}

void CFloatingCutoutImp::followWorldUnit() {
    root_->forEachCutout([](CFloatingCutoutItem& cutout) {
        if (auto* const item = PlacedItem(&cutout)) item->followWorldUnit();
    });
    DocumentChanged(document_, Changed::Cutouts);  // the list shows their places in that unit
}

void CFloatingCutoutImp::clearPendingChanges() {
    added_.clear();
    removed_.clear();
}

// ---- Selection, marks and groups

void CFloatingCutoutImp::selectedCutouts(CutoutSet& set) const {
    set.clear();
    root_->forEachSelected([&](CFloatingCutoutItem& cutout) { set.insert(&cutout); });
}

CFloatingCutoutItemImp* CFloatingCutoutImp::singleSelectedCutout() const {
    CutoutSet selected;
    selectedCutouts(selected);
    // Null when none or several are selected.
    return selected.size() == 1 ? PlacedItem(selected.begin()->get()) : nullptr;
}

void CFloatingCutoutImp::deselectAll() {
    root_->deselectAll();
    CutoutLists::current().selectionChanged(&document_);
}

void CFloatingCutoutImp::syncSelectionFromList(
    const std::function<bool(const CutoutListItem&)>& isRowSelected) {
    std::vector<CutoutListItem*> rows;
    root_->appendRows(rows);
    for (CutoutListItem* row : rows)
        if (const bool selected = isRowSelected(*row); selected != row->isSelected())
            row->setSelected(selected, true);
}

void CFloatingCutoutImp::groupSelection() {
    CutoutSet selected;
    selectedCutouts(selected);
    if (selected.empty()) return;
    // The handles in `selected` keep the cutouts alive between leaving the old groups and entering
    // the new one.
    for (const auto& cutout : selected) cutout->parentGroup()->eraseCutout(*cutout);

    std::wstring format, name;
    if (!Zuv::GetResourceString(NewGroupName, format)) format = L"New group %d";
    int number = 0;
    // Takes the first free number: if 1 and 2 are in use, the group gets 3. The format must
    // contain the number, or the loop would not end once that name is taken.
    do name = Zuv::FormatWideString(format, ++number);
    while (root_->childGroupNamed(name));
    CutoutGroup& group = root_->findOrCreateGroup(name);
    for (const auto& cutout : selected) {
        cutout->setPath(name);
        group.insertCutout(cutout);
    }
    DocumentChanged(document_, Changed::Cutouts);
}

void CFloatingCutoutImp::ungroupSelection() {
    std::vector<CutoutListItem*> rows;
    root_->appendRows(rows);
    // A group goes with its name: what it holds comes into the next one above that stays.
    std::vector<std::pair<Zuv::Handle<CFloatingCutoutItem>, std::wstring>> moves;
    std::vector<const CutoutListItem*> dissolved;
    for (const CutoutListItem* row : rows)
        if (!row->isItem() && row->isSelected()) dissolved.push_back(row);
    const auto goes = [&](const CutoutGroup* group) {
        return std::ranges::find(dissolved, static_cast<const CutoutListItem*>(group)) != dissolved.end();
    };
    // Only collects the moves, because moving cutouts here would change the tree during the walk.
    // The plain pointers in `dissolved` are likewise compared before anything moves.
    root_->forEachCutout([&](CFloatingCutoutItem& cutout) {
        std::wstring path;
        bool moved = false;
        // Climbs from the innermost group to just below the root and puts each name that stays in
        // front of the path. A cutout in C within B within A, with B selected, ends up in C within
        // A. If no group stays, the path is empty.
        for (const CutoutGroup* group = cutout.parentGroup(); group->parentGroup();
             group = group->parentGroup()) {
            if (goes(group))
                moved = true;
            else
                path = path.empty() ? group->name() : group->name() + L"\\\\" + path;
        }
        if (moved) moves.emplace_back(&cutout, path);
    });
    if (moves.empty()) return;
    for (const auto& [cutout, path] : moves) {
        cutout->parentGroup()->eraseCutout(*cutout);
        cutout->setPath(path);
        root_->findOrCreateGroup(path).insertCutout(cutout);
        cutout->setSelected(true);
    }
    DocumentChanged(document_, Changed::Cutouts);
}

void CFloatingCutoutImp::markedCutouts(int which, CutoutSet& set) const {
    set.clear();
    root_->forEachCutout([&](CFloatingCutoutItem& cutout) {
        // With `which` 0 this takes the marked cutouts, with another number the unmarked ones.
        if (cutout.isMarked() == (which == 0)) set.insert(&cutout);
    });
}

void CFloatingCutoutImp::setVisibilityByMark(int which, bool visible) {
    root_->forEachCutout([&](CFloatingCutoutItem& cutout) {
        if (cutout.isMarked() != (which == 0)) return;
        // Overwrites what was saved before: a second call without a restore in between saves what
        // the first one has set.
        cutout.saveVisible();
        cutout.setVisible(visible);
    });
}

void CFloatingCutoutImp::restoreMarkedVisibility() {
    root_->forEachCutout([](CFloatingCutoutItem& cutout) {
        if (cutout.isMarked()) cutout.restoreVisible();
    });
}

void CFloatingCutoutImp::visibleCutouts(CutoutSet& set) const {
    set.clear();
    root_->forEachCutout([&](CFloatingCutoutItem& cutout) {
        if (cutout.isVisible()) set.insert(&cutout);
    });
}

// ---- Showing

void CFloatingCutoutImp::refreshIfChanged() {
    // Goes by the pending sets, so it must be called before clearPendingChanges.
    if (added_.empty() && removed_.empty()) return;
    DocumentChanged(document_, Changed::Cutouts | Changed::Materials);
}

void OutdateCutouts(VumoDocument& document, const CutoutSet& set) {
    // Goes tile by tile, so a tile under several cutouts is marked once. The cutouts needn't be in
    // the tree any more; their planes suffice.
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile)
        if (std::ranges::any_of(set, [&](const auto& cutout) { return touches(*cutout, tile); }))
            document.markTileDirty(tile);
}

void CFloatingCutoutImp::invalidateCutouts(const CutoutSet& set) {
    OutdateCutouts(document_, set);
    DocumentChanged(document_, CutoutPixels);
}

void CFloatingCutoutImp::invalidateAllCutouts() {
    CutoutSet all;
    root_->forEachCutout([&](CFloatingCutoutItem& cutout) { all.insert(&cutout); });
    invalidateCutouts(all);
}

void CFloatingCutoutImp::invalidateShadows() {
    root_->forEachCutout([&](CFloatingCutoutItem& cutout) {
        const auto shadow = cutout.data().shadow();
        if (!cutout.isVisible() || !cutout.castsShadow() || !shadow) return;
        // Marks only the tiles with shadow in them, and only their colour, so depths and materials
        // aren't composed again.
        for (int tile = 0; tile < shadow->slotCount(); ++tile)
            if (!shadow->isEmptyTile(tile)) OutdateShadow(document_, tile);
    });
    DocumentChanged(document_, CompositeColour | CutoutShadow);
}

bool CFloatingCutoutImp::hasStaleCutouts() const {
    bool stale = false;
    root_->forEachCutout([&](CFloatingCutoutItem& cutout) {
        stale |= cutout.shadingStatus() != CFloatingCutoutItem::Shading::UpToDate;
    });
    return stale;
}

// Cutouts that need only a shadow take over the present light at once. The others are rendered
// again one by one, and then renewShadows casts what is due for both kinds.
void CFloatingCutoutImp::refreshStaleCutouts(VumoViewBase& view, const CutoutSet& among) {
    using Shading = CFloatingCutoutItem::Shading;
    std::vector<Zuv::Handle<CFloatingCutoutItemImp>> toRender;
    bool isAnyStale = false;
    for (const auto& cutout : among) {
        const Shading status = cutout->shadingStatus();
        const Zuv::Handle<CFloatingCutoutItemImp> item = PlacedItem(cutout.get());
        if (!item || status == Shading::UpToDate) continue;
        isAnyStale = true;
        status == Shading::RenderAgain ? toRender.push_back(item) : item->takePresentLight();
    }
    if (!isAnyStale) return;

    SetToolCursor(CutoutTool);
    {
        const ProgressLevel level(Refreshing);
        ProgressRange range;
        const ToolsKept tools;
        {
            // The inner block ends the waiting before renewShadows is called, which returns at
            // once while shadows are deferred. Casting after each cutout would be wasted, as the
            // next one may change what the shadow falls on.
            const ShadowsWait untilAllStand;
            // After cancelling, the cutouts not yet reached stay stale and can be refreshed later.
            for (std::size_t i = 0; i < toRender.size() && !UserCancelled(); ++i) {
                // One part more than there are cutouts is reckoned, for the shadows: three cutouts
                // end at 1/4, 2/4 and 3/4.
                range.step(double(i + 1) / double(toRender.size() + 1));
                RenderCutoutAgain(toRender[i], toRender[i]->settings, toRender[i]->data().frame, view);
            }
        }
        range.step(1);
        renewShadows();
    }
    HideProgressWindow();
}

namespace {

// For shadows of a document that isn't in front.
class Unseen final : public VumoViewBase {
public:
    explicit Unseen(VumoDocument& itsDocument) : document_(itsDocument) {}
    VumoDocument& document() const override { return document_; }

private:
    VumoDocument& document_;
};

}  // namespace

// Finds the casters whose shadow is missing or falls on changed tiles, then recasts those. Each
// shadow carries the time of its casting and the region where it can fall, and both must be right
// for the next call to decide correctly.
void CFloatingCutoutImp::renewShadows() {
    if (CurrentShadowCasting().shadowDeferral > 0 || !document_.showsCutouts || !document_.compositeDepth)
        return;
    std::vector<Zuv::Handle<CFloatingCutoutItemImp>> casters;
    root_->forEachCutout([&](CFloatingCutoutItem& cutout) {
        auto* const item = PlacedItem(&cutout);
        if (item && item->isVisible() && item->castsShadow() && item->source &&
            item->data().light.castsShadows)
            casters.emplace_back(item);
    });
    if (casters.empty()) return;

    // Must come before the comparisons below, which rely on up-to-date times for the tiles.
    surfaceChanges_.look();
    const auto hasChangedSince = [this](std::uint64_t then) -> TileChoice {
        return [this, then](int tile) { return surfaceChanges_.of(tile) > then; };
    };
    std::erase_if(casters, [&](const auto& caster) {
        FloatingCutoutDataImp& data = caster->data();
        // The later of the two times counts, so a shadow that was left undone isn't tried again
        // until something new changes. Cast at 5 and left at 8, it ignores a tile changed at 7 but
        // not one changed at 9. Zero means that it was neither cast nor left, so it stays in the
        // list.
        const std::uint64_t then = std::max(data.shadowCast, data.shadowLeftUndone);
        if (then == 0 || MeetsTiles(data.shadowRegion, document_.tiles, hasChangedSince(then))) return false;
        if (data.shadowLeftUndone) return true;
        // Nothing within its region has changed, so the shadow is still right and its time can
        // move up to now. One that was left undone keeps its old time, since the changes after
        // that are still to be dealt with.
        data.shadowCast = surfaceChanges_.now();
        return true;
    });
    if (casters.empty()) return;

    const WaitCursorShown waiting;
    // Noted before the casting, so that the list is also told when the last stale cutout has just
    // become current.
    const bool wasStale = hasStaleCutouts();
    {
        const ProgressLevel level(Refreshing);
        ProgressRange range;
        VumoViewBase* const front = FrontDocumentView();
        Unseen unseen(document_);
        // The view in front serves only if it shows this document; otherwise the casting gets one
        // that merely names the document.
        VumoViewBase& view = front && &front->document() == &document_ ? *front : unseen;
        std::optional<LitSurfaces> surfaces;
        Zuv::Vector<3> light;
        for (std::size_t i = 0; i < casters.size(); ++i) {
            FloatingCutoutDataImp& data = casters[i]->data();
            // Cancelling doesn't leave the loop: each remaining caster still has to note that it
            // was left undone.
            if (UserCancelled()) {
                data.shadowLeftUndone = surfaceChanges_.now();
                // A shadow that was cast before has its region already.
                if (data.shadowCast != 0) continue;
                // It was never cast, but has to follow what comes to where it would fall.
                const CFloatingCutoutItemImp& item = *casters[i];
                const auto placement = item.source.placement(document_, data.frame, item.settings);
                data.shadowRegion = ShadowCaster(data, placement, item.settings, item.source).region();
                continue;
            }
            range.step(double(i + 1) / double(casters.size()));
            // The surfaces depend on the direction of the light and are kept while successive
            // casters share it. Directions A, A, B build them twice, A, B, A three times.
            if (!surfaces || !(light == data.light.direction))
                surfaces.emplace(document_, light = data.light.direction);
            // An empty choice stands for all tiles, for a first casting. Otherwise the tiles
            // changed since shadowCast are done, not since shadowLeftUndone, because the changes
            // before the user cancelled are still missing from the shadow.
            RecastCutoutShadow(casters[i], view, *surfaces,
                               data.shadowCast == 0 ? TileChoice() : hasChangedSince(data.shadowCast));
        }
    }
    // The palette offers to do the rest.
    DocumentChanged(document_,
                    CompositeColour | CutoutShadow | (wasStale || hasStaleCutouts() ? Changed::Cutouts : 0));
    // Within a larger operation the window still belongs to that one and stays open.
    if (!IsProgressActive()) HideProgressWindow();
}

template <class Plane>
Zuv::Handle<TileBitmap> CFloatingCutoutImp::selectedPlane(Zuv::Handle<Plane> (FloatingCutoutData::*plane)()
                                                              const) const {
    // Falls back to a new, empty plane when there isn't exactly one selected cutout or when it
    // lacks this plane, as a picture lacks depths. Callers therefore needn't test for null.
    if (const CFloatingCutoutItem* cutout = singleSelectedCutout())
        if (const auto own = (cutout->data().*plane)()) return own;
    return Zuv::MakeHandle<Plane>(document_);
}

Zuv::Handle<TileBitmap> CFloatingCutoutImp::selectedColourPlane() const {
    return selectedPlane(&FloatingCutoutData::colour);
}
Zuv::Handle<TileBitmap> CFloatingCutoutImp::selectedDepthPlane() const {
    return selectedPlane(&FloatingCutoutData::depth);
}
Zuv::Handle<TileBitmap> CFloatingCutoutImp::selectedMaterialPlane() const {
    return selectedPlane(&FloatingCutoutData::material);
}
Zuv::Handle<TileBitmap> CFloatingCutoutImp::selectedCoveragePlane() const {
    return selectedPlane(&FloatingCutoutData::coverage);
}
Zuv::Handle<TileBitmap> CFloatingCutoutImp::selectedShadowPlane() const {
    return selectedPlane(&FloatingCutoutData::shadow);
}
