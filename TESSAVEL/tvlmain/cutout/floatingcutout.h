#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "tvlmain/cutout/cutoutlistitem.h"
#include "tvlmain/cutout/cutoutset.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvvumo/material.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/pixelkinds.h"

namespace Platform {
class Context;
}
class StyleLib;
class VumoDocument;
class VumoViewBase;

// A material that a cutout brings into its document, as it was there last.
struct CutoutMaterialEntry {
    std::uint16_t id = 0;
    std::wstring name, displayName;
    RgbPixel colour;
    MaterialLink link;
};

// What a placed cutout was rendered into, as the document asks for it. Several threads may ask at once, as
// long as nothing changes.
class FloatingCutoutData : public Zuv::Handlable {
public:
    virtual std::uint32_t depthAt(int x, int y) const = 0;  // NoDepth where the cutout isn't
    virtual Zuv::Plane planeAt(int x, int y) const = 0;
    virtual std::uint16_t materialAt(int x, int y) const = 0;

    // On the document's grid; any may be null. The shadow is the coverage of what the cutout casts.
    virtual Zuv::Handle<RgbBitmap> colour() const = 0;
    virtual Zuv::Handle<AlphaBitmap> coverage() const = 0;
    virtual Zuv::Handle<AlphaBitmap> shadow() const = 0;
    virtual Zuv::Handle<ZBitmap> depth() const { return {}; }  // of a model; codes are one higher, 0 is none
    virtual Zuv::Handle<MatBitmap> material() const { return {}; }
    virtual const VumoDocument* document() const = 0;
    virtual std::size_t tallyMemory(MemoryTally& tally) const = 0;  // what the tally hasn't counted yet

    std::vector<CutoutMaterialEntry> materials;
};

// A cutout that was placed into a document and can still be moved, changed and taken out.
class CFloatingCutoutItem : public CutoutListItem {
public:
    virtual FloatingCutoutData& data() const = 0;
    virtual bool castsShadow() const = 0;
    virtual float fade() const = 0;  // its own opacity, 0 to 1

    // What must be done for it to look as the light and the shadows are set now.
    enum class Shading { UpToDate, RenderAgain, CastShadow };
    virtual Shading shadingStatus() const { return Shading::UpToDate; }

    int order() const { return order_; }         // later ones have higher numbers
    void setOrder(int order);                    // and its group sorts it anew
    std::wstring path() const { return path_; }  // of the group that holds it
    void setPath(const std::wstring& path) { path_ = path; }

    bool isVisible() const { return visible_; }
    void setVisible(bool visible) { visible_ = visible; }
    void saveVisible() { savedVisible_ = visible_; }
    void restoreVisible() { visible_ = savedVisible_; }

    bool isItem() const override { return true; }
    std::wstring displayName() const override { return {}; }
    void setName(const std::wstring&) override {}
    bool showsAnything() const override { return visible_; }

private:
    friend class CutoutGroup;
    std::wstring path_;
    int order_ = 0;
    bool visible_ = true, savedVisible_ = true;
};

// A document's placed cutouts, which lie between two of its layers. The document and its undo buffer see them
// through this.
class CFloatingCutout : public Zuv::Handlable {
public:
    virtual bool isEmpty() const = 0;
    virtual void removeAll() = 0;
    virtual void deleteMarked(bool keepMaterials) = 0;

    // Stores them in an empty library, as files of cutouts hold them. False when that can't be done.
    virtual bool WriteCutoutsFile(StyleLib&, bool /*showAlerts*/, bool /*selectedOnly*/) { return false; }

    // What the present operation has added and removed. Undo takes it over when it records the operation.
    virtual CutoutSet& addedCutouts() = 0;
    virtual CutoutSet& removedCutouts() = 0;
    virtual void clearPendingChanges() = 0;
    virtual void refreshIfChanged() = 0;  // the windows that list them
    // For undo and redo. Each may be null.
    virtual void applyChange(const CutoutSet* toAdd, const CutoutSet* toRemove) = 0;

    // These clear the set first.
    virtual void markAll() = 0;
    virtual void markedCutouts(int which, CutoutSet& set) const = 0;  // 0 the marked ones, 1 the others
    virtual void visibleCutouts(CutoutSet& set) const = 0;

    // Casts shadows anew where they fall on something else than before. Call it after each step that changes
    // depths, materials or cutouts: undo does. What the user doesn't wait for is left to his asking for it.
    virtual void renewShadows() {}

    // What it holds beside the cutouts, as far as the tally hasn't counted it yet.
    virtual std::size_t tallyMemory(MemoryTally&) const { return 0; }

    // The one under the pixel; `cycle` skips that many on top of it. Null when there is none.
    virtual void cutoutAt(Zuv::Handle<CFloatingCutoutItem>& item, PixelPoint pixel, unsigned cycle,
                          bool opaqueOnly) const = 0;

    // Of the selected ones, in the view's overlay. Adds to the context's path.
    virtual void drawOutlines(Platform::Context&, VumoViewBase&) const {}

    // The planes of the selected cutout, empty ones when none or several are selected.
    virtual Zuv::Handle<TileBitmap> selectedColourPlane() const = 0;
    virtual Zuv::Handle<TileBitmap> selectedDepthPlane() const = 0;
    virtual Zuv::Handle<TileBitmap> selectedMaterialPlane() const = 0;
    virtual Zuv::Handle<TileBitmap> selectedCoveragePlane() const = 0;
    virtual Zuv::Handle<TileBitmap> selectedShadowPlane() const = 0;
};

// For a new document; it has no cutouts yet.
Zuv::Handle<CFloatingCutout> NewFloatingCutout(VumoDocument& document);
