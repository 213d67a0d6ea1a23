/*
 * Replaces the ids of one tile through the table, after a first pass that leaves the tile alone
 * when they would all stay the same.
 */
#include "zuvvumo/materialremap.h"

#include <algorithm>

bool MaterialRemap::applyToTile(TileBitmap& plane, int tile) const {
    TileHandle holder;
    const auto* old = static_cast<const std::uint16_t*>(plane.tileForRead(tile, holder));
    if (!old) return false;
    const TileArea area = plane.geometry().area(tile);
    const std::size_t count = std::size_t(area.width) * std::size_t(area.height);
    if (std::none_of(old, old + count, [this](std::uint16_t id) { return targets_[id] != id; })) return false;

    // Gives up the reading hold, so that it doesn't count as another user of the tile. From here
    // on old must not be used.
    holder = nullptr;
    auto* ids = static_cast<std::uint16_t*>(plane.tileForWrite(tile, holder));
    std::transform(ids, ids + count, ids, [this](std::uint16_t id) { return targets_[id]; });
    return true;
}
