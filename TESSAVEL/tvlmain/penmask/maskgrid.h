#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <functional>
#include <vector>

#include "zuvvumo/pixel.h"

// The cells of a flat mask: how much each covers and, for coloured images, its colour. Marks may be many
// times as large as the picture, so a large grid isn't kept: what a dab needs of it is drawn each time.
class MaskGrid {
public:
    // Draws some cells of a row, from a column on. The colours are null for a mark without them.
    using Draw = std::function<void(int column, int row, int count, float* coverage, RgbPixel* colours)>;

    MaskGrid() = default;
    MaskGrid(int columns, int rows, bool coloured, Draw draw);

    int columns() const { return columns_; }
    int rows() const { return rows_; }
    bool isColoured() const { return coloured_; }

    // Hands out the cells from a column to another in one or several parts: use(column, count, coverage,
    // colours).
    template <class Use>
    void read(int row, int first, int end, const Use& use) const {
        if (first >= end) return;
        if (!draw_) {
            const std::size_t cell = std::size_t(row) * columns_ + first;
            use(first, end - first, &coverage_[cell], coloured_ ? &colours_[cell] : nullptr);
            return;
        }
        std::array<float, 1024> coverage;
        std::array<RgbPixel, 1024> colours;
        for (int count = 0; first < end; first += count) {
            count = std::min(end - first, int(coverage.size()));
            RgbPixel* const drawn = coloured_ ? colours.data() : nullptr;
            draw_(first, row, count, coverage.data(), drawn);
            use(first, count, coverage.data(), drawn);
        }
    }

private:
    int columns_ = 0, rows_ = 0;
    bool coloured_ = false;
    std::vector<float> coverage_;  // row by row
    std::vector<RgbPixel> colours_;
    Draw draw_;  // null when all cells are kept
};
