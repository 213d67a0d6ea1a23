#pragma once

#include <cstdint>
#include <numeric>
#include <vector>

#include "zuvvumo/tilebitmap.h"

// Gives the pixels of material planes other ids.
class MaterialRemap {
public:
    MaterialRemap() : targets_(65536) { std::iota(targets_.begin(), targets_.end(), std::uint16_t(0)); }

    void set(std::uint16_t from, std::uint16_t to) { targets_[from] = to; }

    // Copies only tiles in which something changes, and calls changed(tile) for each of them.
    template <class Function>
    void apply(TileBitmap& plane, Function changed) const {
        for (int tile = 0; tile < plane.slotCount(); ++tile)
            if (!plane.isEmptyTile(tile) && applyToTile(plane, tile)) changed(tile);
    }

    bool applyToTile(TileBitmap& plane, int tile) const;  // whether something has changed

private:
    std::vector<std::uint16_t> targets_;
};
