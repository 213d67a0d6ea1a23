/*
 * Simple cutouts for tests, built in memory. FlatData fills a rectangle of a document with one
 * colour, full coverage and one material, and answers depth by a formula. FlatCutout wraps such
 * data as an item with a number and an opacity, and Cutouts is the collection that hands the items
 * out. Tests put items straight into its public set; marking and change tracking do nothing there.
 */
#pragma once

#include <utility>

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"

// A cutout that covers a rectangle, at one depth unless it slants.
class FlatData final : public FloatingCutoutData {
public:
    FlatData(VumoDocument& in, const Zuv::IntExtent& rect, RgbPixel paint, std::uint32_t atDepth,
             std::uint16_t of)
        : document_(in), depth_(atDepth), material_(of) {
        // Both corners belong to the rectangle: from 2, 2 to 4, 4 it paints nine pixels. If max is
        // below min, nothing is painted.
        for (int y = rect.min.y; y <= rect.max.y; ++y)
            for (int x = rect.min.x; x <= rect.max.x; ++x) {
                TileHandle holder;
                *colour_->pixelForWrite(x, y, holder) = paint;
                *coverage_->pixelForWrite(x, y, holder) = 1;
            }
    }
    void castShadow(int x, int y, float strength) {
        // The shadow plane is made with the first shadow pixel; until then shadow() is null and
        // FlatCutout::castsShadow is false.
        if (!shadow_) shadow_ = Zuv::MakeHandle<AlphaBitmap>(document_);
        TileHandle holder;
        *shadow_->pixelForWrite(x, y, holder) = strength;
    }

    // Each column to the right lowers the depth by nearerByColumn, counted from the document's x =
    // 0 and not from the rectangle. Unsigned wrapping makes negative steps work: depth 1000 with
    // step -5 gives 1015 at x = 3.
    std::uint32_t depthAt(int x, int) const override { return depth_ - std::uint32_t(nearerByColumn * x); }
    Zuv::Plane planeAt(int, int) const override { return {}; }
    std::uint16_t materialAt(int, int) const override { return material_; }
    Zuv::Handle<RgbBitmap> colour() const override { return colour_; }
    Zuv::Handle<AlphaBitmap> coverage() const override { return coverage_; }
    Zuv::Handle<AlphaBitmap> shadow() const override { return shadow_; }
    const VumoDocument* document() const override { return &document_; }
    std::size_t tallyMemory(MemoryTally&) const override { return 0; }

    int nearerByColumn = 0;

private:
    // Must stay declared before the planes, whose initializers use it. It is a reference, so the
    // document has to outlive this data.
    VumoDocument& document_;
    std::uint32_t depth_;
    std::uint16_t material_;
    Zuv::Handle<RgbBitmap> colour_ = Zuv::MakeHandle<RgbBitmap>(document_);
    Zuv::Handle<AlphaBitmap> coverage_ = Zuv::MakeHandle<AlphaBitmap>(document_), shadow_;
};

class FlatCutout final : public CFloatingCutoutItem {
public:
    FlatCutout(int number, Zuv::Handle<FlatData> ofData, float opacity = 1)
        : data_(std::move(ofData)), opacity_(opacity) {
        setOrder(number);
    }
    FloatingCutoutData& data() const override { return *data_; }
    bool castsShadow() const override { return bool(data_->shadow()); }
    float fade() const override { return opacity_; }

private:
    Zuv::Handle<FlatData> data_;
    float opacity_;
};

class Cutouts final : public CFloatingCutout {
public:
    bool isEmpty() const override { return all.empty(); }
    void removeAll() override { all.clear(); }
    // Every cutout counts as marked, so this empties the set just as removeAll does.
    void deleteMarked(bool) override { all.clear(); }
    CutoutSet& addedCutouts() override { return none; }
    CutoutSet& removedCutouts() override { return none; }
    void clearPendingChanges() override {}
    void refreshIfChanged() override {}
    void applyChange(const CutoutSet*, const CutoutSet*) override {}
    void markAll() override {}
    // Gives all cutouts whatever the number passed, and replaces what the caller's set held.
    void markedCutouts(int, CutoutSet& set) const override { set = all; }
    void visibleCutouts(CutoutSet& set) const override { set = all; }
    void cutoutAt(Zuv::Handle<CFloatingCutoutItem>&, PixelPoint, unsigned, bool) const override {}
    Zuv::Handle<TileBitmap> selectedColourPlane() const override { return {}; }
    Zuv::Handle<TileBitmap> selectedDepthPlane() const override { return {}; }
    Zuv::Handle<TileBitmap> selectedMaterialPlane() const override { return {}; }
    Zuv::Handle<TileBitmap> selectedCoveragePlane() const override { return {}; }
    Zuv::Handle<TileBitmap> selectedShadowPlane() const override { return {}; }

    CutoutSet all;

private:
    // Returned for both added and removed cutouts, so an entry put into one would show up in the
    // other.
    CutoutSet none;
};
