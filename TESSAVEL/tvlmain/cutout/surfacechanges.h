#pragma once

#include <cstdint>
#include <vector>

#include "tvlmain/cutout/floatingcutout.h"

// Where a document shows other surfaces than it did when a shadow was cast on them: only there does it fall
// otherwise now.
class SurfaceChanges {
public:
    explicit SurfaceChanges(VumoDocument& itsDocument) : document(itsDocument) {}

    // Compares with what it saw last. Composes what is outdated, and costs little beyond that.
    void look();
    // A shadow that is cast now holds in each tile whose number doesn't get higher.
    std::uint64_t now();
    std::uint64_t of(int tile) const { return changed[std::size_t(tile)]; }  // after one of the above

    std::size_t tallyMemory(MemoryTally& tally) const;

private:
    void noteAround(int tile);

    VumoDocument& document;
    // What it saw: planes that share their tiles with the composite, and the visible cutouts. Null at first.
    Zuv::Handle<ZBitmap> depths;
    Zuv::Handle<MatBitmap> materials;
    std::vector<Zuv::Handle<FloatingCutoutData>> cutouts;  // by address

    std::uint64_t looks = 0;
    std::vector<std::uint64_t> changed;  // by tile: the look that found it changed
};
