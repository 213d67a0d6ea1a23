#pragma once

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
    bool isKept() const { return !draw_; }

    struct Cells {
        const float* coverage;
        const RgbPixel* colours;  // null for a mark without them
    };
    // Those of a row from a column up to another. Good until others are asked for.
    Cells cells(int row, int first, int end) const;

private:
    int columns_ = 0, rows_ = 0;
    bool coloured_ = false;
    Draw draw_;  // null when all cells are kept

    // Row by row. Of a large grid what was drawn last: first the coverage is asked for, then the colours.
    mutable std::vector<float> coverage_;
    mutable std::vector<RgbPixel> colours_;
    mutable int drawnRow_ = -1, drawnFirst_ = 0, drawnEnd_ = 0;
};
