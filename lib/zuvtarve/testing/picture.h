/*
 * Stores each line handed to it, so that a test can look up depth, material, triangle and colour
 * by pixel afterwards. The constructor sizes four arrays alike, putLine fills one row in each of
 * them, and at and colour find a pixel there. Whether a colour takes three or four bytes is
 * settled at construction, and the caller learns it from takesPackedColour.
 */
#pragma once

#include <vector>

#include "zuvtarve/buffer.h"

namespace Zuv {

// Keeps what is drawn into it, row by row.
class Picture : public Buffer {
public:
    Picture(int itsWidth, int itsHeight, bool isPacked = false)
        : Buffer(itsWidth), height(itsHeight), bytes(isPacked ? 4 : 3) {
        // Widened before multiplying, so that the product isn't worked out in int.
        const std::size_t pixels = static_cast<std::size_t>(width) * height;
        depths.resize(pixels);
        materials.resize(pixels);
        hits.resize(pixels);
        colours.resize(pixels * bytes);
    }

    const int height;
    const int bytes;  // of a pixel's colour
    int rows = 0;     // that have come
    std::vector<double> depths;
    std::vector<const Material*> materials;
    std::vector<const Triangle*> hits;
    std::vector<std::uint8_t> colours;

    std::size_t at(int x, int y) const { return static_cast<std::size_t>(y) * width + x; }
    const std::uint8_t* colour(int x, int y) const { return &colours[at(x, y) * bytes]; }

    void putLine(int row, const Line& line) override {
        // Row 0 makes it 1; a row skipped or sent again is stored but doesn't count.
        if (row == rows) ++rows;  // only those that come in order count
        std::copy(line.depths.begin(), line.depths.end(), &depths[at(0, row)]);
        std::copy(line.materials.begin(), line.materials.end(), &materials[at(0, row)]);
        std::copy(line.hits.begin(), line.hits.end(), &hits[at(0, row)]);
        std::copy(line.colours.begin(), line.colours.end(), &colours[at(0, row) * bytes]);
    }
    bool takesPackedColour() const override { return bytes == 4; }
};

}  // namespace Zuv
