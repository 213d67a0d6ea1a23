#include "tvlmain/cutout/floatingcutout.h"

#include <functional>

#include "tvlmain/document/document.h"

bool cutoutsetless::operator()(const Zuv::Handle<CFloatingCutoutItem>& a,
                               const Zuv::Handle<CFloatingCutoutItem>& b) const {
    if (a->order() != b->order()) return a->order() < b->order();
    return std::less<>()(a.get(), b.get());
}

std::size_t CutoutSetTally(const CutoutSet& set, MemoryTally& tally) {
    std::size_t bytes = 4;
    for (const auto& item : set) bytes += 4 + item->data().tallyMemory(tally);
    return bytes;
}

std::size_t CutoutSetMemory(const CutoutSet& set) {
    MemoryTally nothingCounted;
    return CutoutSetTally(set, nothingCounted);
}

namespace {

// Placing cutouts isn't possible yet, so a document's layer of them stays as empty as it starts.
class NoCutouts : public CFloatingCutout {
public:
    explicit NoCutouts(VumoDocument& document) : document_(document) {}

    bool isEmpty() const override { return true; }
    void removeAll() override {}
    void deleteMarked(bool) override {}
    CutoutSet& addedCutouts() override { return added_; }
    CutoutSet& removedCutouts() override { return removed_; }
    void clearPendingChanges() override {
        added_.clear();
        removed_.clear();
    }
    void refreshIfChanged() override {}
    void applyChange(const CutoutSet*, const CutoutSet*) override {}
    void markAll() override {}
    void markedCutouts(int, CutoutSet& set) const override { set.clear(); }
    void visibleCutouts(CutoutSet& set) const override { set.clear(); }
    void cutoutAt(Zuv::Handle<CFloatingCutoutItem>& item, PixelPoint, unsigned, bool) const override {
        item = nullptr;
    }
    Zuv::Handle<TileBitmap> selectedColourPlane() const override {
        return Zuv::MakeHandle<RgbBitmap>(document_);
    }
    Zuv::Handle<TileBitmap> selectedDepthPlane() const override {
        return Zuv::MakeHandle<ZBitmap>(document_);
    }
    Zuv::Handle<TileBitmap> selectedMaterialPlane() const override {
        return Zuv::MakeHandle<MatBitmap>(document_);
    }
    Zuv::Handle<TileBitmap> selectedCoveragePlane() const override {
        return Zuv::MakeHandle<AlphaBitmap>(document_);
    }
    Zuv::Handle<TileBitmap> selectedShadowPlane() const override {
        return Zuv::MakeHandle<AlphaBitmap>(document_);
    }

private:
    VumoDocument& document_;
    CutoutSet added_, removed_;
};

}  // namespace

Zuv::Handle<CFloatingCutout> NewFloatingCutout(VumoDocument& document) {
    return Zuv::MakeHandle<NoCutouts>(document);
}
