#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "zuvcore/random.h"
#include "zuvvumo/pixel.h"

class VumoDocument;

// The cells of a grid over a whole picture, each once: in an order that looks random and ends with the cell
// of the given pixel, or from far to near.
class SplatterCells {
public:
    struct Grid {
        int cellWidth, cellHeight;
        int jitterPercent;  // of a cell, by which positions stray to the right and down
        bool farToNear;
    };
    SplatterCells(VumoDocument& document, PixelPoint last, const Grid& grid);

    std::uint32_t count() const { return count_; }
    PixelPoint next();  // may lie outside the picture when it strays

private:
    PixelPoint nextScattered();

    const Grid grid_;
    const std::uint32_t columns_, count_;
    Zuv::ScatteredOrder order_;
    std::vector<PixelPoint> sorted_;  // when they go from far to near
    std::size_t nextSorted_ = 0;
};
