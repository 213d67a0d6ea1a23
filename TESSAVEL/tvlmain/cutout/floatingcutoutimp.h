#pragma once

#include <filesystem>
#include <vector>

#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/cutout/cutoutgroup.h"
#include "tvlmain/cutout/floatingcutoutitem.h"
#include "tvlmain/cutout/surfacechanges.h"
#include "tvlmain/pseudocursor/pseudocursor.h"

// The placed cutouts of a document in their groups.
class CFloatingCutoutImp final : public CFloatingCutout {
public:
    explicit CFloatingCutoutImp(VumoDocument& document);
    ~CFloatingCutoutImp() override;

    VumoDocument& document() const { return document_; }
    CutoutGroup& root() const { return *root_; }
    bool isEmpty() const override { return root_->isEmpty(); }
    int cutoutCount() const;

    // ---- Adding and removing. What they do can be undone once the operation is recorded.

    void addCutout(const Zuv::Handle<CFloatingCutoutItem>& cutout);  // to the group of its path
    // Its materials go with it, or become the document's. One that has just come leaves no trace.
    void removeCutout(const Zuv::Handle<CFloatingCutoutItem>& cutout, bool keepMaterials);
    // From now on a copy stands for it, so that undo finds it as it was.
    Zuv::Handle<CFloatingCutoutItemImp> putCopyInPlaceOf(const Zuv::Handle<CFloatingCutoutItemImp>& cutout);
    // In all steps of undo, too.
    void replaceCutout(const Zuv::Handle<CFloatingCutoutItem>& now, CFloatingCutoutItem& before);
    void deleteMarked(bool keepMaterials) override;
    void removeAll() override;

    CutoutSet& addedCutouts() override { return added_; }
    CutoutSet& removedCutouts() override { return removed_; }
    void clearPendingChanges() override;
    std::size_t tallyMemory(MemoryTally& tally) const override { return surfaceChanges_.tallyMemory(tally); }
    void applyChange(const CutoutSet* toAdd, const CutoutSet* toRemove) override;

    // The document's unit of length has changed: they stay as they stand.
    void followWorldUnit();

    // ---- Selection, marks and groups

    void selectedCutouts(CutoutSet& set) const;
    int countSelection(int& groups) const { return root_->countSelection(groups); }
    CFloatingCutoutItemImp* singleSelectedCutout() const;
    void deselectAll();
    // Takes over what the list says of each of its rows.
    void syncSelectionFromList(const std::function<bool(const CutoutListItem&)>& isRowSelected);
    void groupSelection();
    void ungroupSelection();

    void markAll() override { root_->markAll(true); }
    void unmarkAll() { root_->markAll(false); }
    void markSelection() { root_->markSelection(); }
    void markedCutouts(int which, CutoutSet& set) const override;
    void setVisibilityByMark(int which, bool visible);  // which as above; remembers how it was
    void restoreMarkedVisibility();
    void visibleCutouts(CutoutSet& set) const override;

    // ---- Showing

    void refreshIfChanged() override;
    void invalidateCutouts(const CutoutSet& set);
    void invalidateAllCutouts();
    void invalidateShadows();
    void renewShadows() override;
    SurfaceChanges& surfaceChanges() { return surfaceChanges_; }
    // Draws those anew that the light or the shadows' settings have changed for, or whose shadows the user
    // didn't wait for. Ends when he cancels.
    void refreshStaleCutouts(VumoViewBase& view, const CutoutSet& among);
    bool hasStaleCutouts() const;

    void showOutlines(const CutoutSet& set);  // over the front view
    void clearOutlines();
    void drawOutlines(Platform::Context& context, VumoViewBase& view) const override;

    // ---- Finding

    void cutoutAt(Zuv::Handle<CFloatingCutoutItem>& item, PixelPoint pixel, unsigned cycle,
                  bool opaqueOnly) const override;
    // The visible ones that cover some of it, the farthest first.
    std::vector<Zuv::Handle<CFloatingCutoutItem>> cutoutsInRect(const Zuv::IntExtent& rect) const;
    // One that was made from the same file already.
    const CFloatingCutoutItemImp* findSharedSource(const std::wstring& fileName, float alphaThreshold) const;

    Zuv::Handle<TileBitmap> selectedColourPlane() const override;
    Zuv::Handle<TileBitmap> selectedDepthPlane() const override;
    Zuv::Handle<TileBitmap> selectedMaterialPlane() const override;
    Zuv::Handle<TileBitmap> selectedCoveragePlane() const override;
    Zuv::Handle<TileBitmap> selectedShadowPlane() const override;

    // ---- Files of cutouts. They tell the user what went wrong.

    bool WriteCutoutsFile(StyleLib& library, bool showAlerts, bool selectedOnly) override;
    void importCutoutsFile(const std::filesystem::path& file);
    void exportCutoutsFile(const std::filesystem::path& file, bool selectedOnly);

private:
    void attach(const Zuv::Handle<CFloatingCutoutItem>& cutout);
    void detach(CFloatingCutoutItem& cutout, CutoutGroup& group, bool keepMaterials);
    template <class Plane>
    Zuv::Handle<TileBitmap> selectedPlane(Zuv::Handle<Plane> (FloatingCutoutData::*plane)() const) const;

    VumoDocument& document_;
    const Zuv::Handle<CutoutGroup> root_;
    CutoutSet added_, removed_;
    std::vector<Zuv::Handle<PseudoCursor>> outlines_;
    SurfaceChanges surfaceChanges_;
};

struct CutoutAtDepth {
    CFloatingCutoutItem* cutout;
    std::uint32_t depth;
};

// Some cutouts where they cover a tile, for who looks at many of its pixels.
class CutoutsOverTile {
public:
    CutoutsOverTile(const VumoDocument& document, const CutoutSet& cutouts, int tile);
    // As CFloatingCutout::cutoutAt finds it. Null where there is none.
    CFloatingCutoutItem* at(PixelPoint pixel, unsigned cycle, bool opaqueOnly);

private:
    const VumoDocument& document;
    const DepthTolerance tolerance;
    const std::vector<CutoutTileEntry> entries;
    std::vector<CutoutAtDepth> hits;  // kept from pixel to pixel
};

// A text for the user when nothing shows of cutouts that a stroke has placed by that pixel; else 0.
std::uint32_t WhyCutoutsAreUnseen(VumoDocument& document, const CutoutSet& cutouts, PixelPoint placedBy,
                                  bool hasLocks);

// Those of a document; null while it has no picture.
CFloatingCutoutImp* PlacedCutouts(const VumoDocument& document);

// Has what they and their shadows cover composed anew, once something redraws it.
void OutdateCutouts(VumoDocument& document, const CutoutSet& set);
