/*
 * Sorts cutouts by their order number, adds up the memory that a set of them takes, and makes the
 * object that holds a document's cutouts.
 */
#include "tvlmain/cutout/floatingcutout.h"

#include <functional>

#include "tvlmain/cutout/floatingcutoutimp.h"

bool cutoutsetless::operator()(const Zuv::Handle<CFloatingCutoutItem>& a,
                               const Zuv::Handle<CFloatingCutoutItem>& b) const {
    if (a->order() != b->order()) return a->order() < b->order();
    // Without this, two cutouts of equal order would count as the same one, and a set would drop
    // the second.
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

Zuv::Handle<CFloatingCutout> NewFloatingCutout(VumoDocument& document) {
    return Zuv::MakeHandle<CFloatingCutoutImp>(document);
}
