/*
 * Keeps the cells of a flat mask in one of two ways. Up to 4194304 of them, say 2048 by 2048, are
 * drawn at once by several cores; a larger grid keeps just the draw function and draws the asked
 * part of a row into one buffer. The next request may overwrite that buffer, so a large grid
 * serves one thread at a time.
 */
#include "tvlmain/penmask/maskgrid.h"

#include "zuvcore/parallel.h"

namespace {

constexpr std::size_t MostKept = 1 << 22;  // cells

}  // namespace

MaskGrid::MaskGrid(int columns, int rows, bool coloured, Draw draw)
    : columns_(columns), rows_(rows), coloured_(coloured) {
    const std::size_t count = std::size_t(columns) * rows;
    if (count > MostKept) {
        draw_ = std::move(draw);
        return;
    }
    coverage_.resize(count);
    if (coloured) colours_.resize(count);
    SharePixelsAmongCores(std::int64_t(count), rows, [&](int row) {
        const std::size_t cell = std::size_t(row) * columns;
        draw(0, row, columns, &coverage_[cell], coloured ? &colours_[cell] : nullptr);
    });
}

MaskGrid::Cells MaskGrid::cells(int row, int first, int end) const {
    std::size_t cell = std::size_t(row) * columns_ + first;
    if (draw_) {
        // A part of the span drawn last is reused: after 10 up to 50, a request for 20 up to 30
        // starts at index 10.
        if (row != drawnRow_ || first < drawnFirst_ || end > drawnEnd_) {
            const std::size_t count = std::size_t(end) - first;
            coverage_.resize(count);
            if (coloured_) colours_.resize(count);
            draw_(first, row, int(count), coverage_.data(), coloured_ ? colours_.data() : nullptr);
            drawnRow_ = row, drawnFirst_ = first, drawnEnd_ = end;
        }
        cell = std::size_t(first) - drawnFirst_;
    }
    return {coverage_.data() + cell, coloured_ ? colours_.data() + cell : nullptr};
}
