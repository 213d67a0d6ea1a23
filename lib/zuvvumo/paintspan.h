#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "zuvvumo/pixel.h"
#include "zuvvumo/tilebitmap.h"

// The pixels that a mark reads and writes along one tile row. Valid while the span lives.
struct PaintSpan {
    const RgbaPixel* base = nullptr;
    const RgbaPixel* composite = nullptr;  // this and the next two: as they were when the stroke began
    const RgbaPixel* layer = nullptr;
    const std::uint32_t* depth = nullptr;
    float* coverage = nullptr;  // of the run so far

    float* cacheAlpha = nullptr;  // these two only on request
    RgbPixel* colourCache = nullptr;
    std::uint8_t* colourAlpha = nullptr;  // how opaque those colours are; also only on request

    std::array<TileHandle, 8> tiles;  // behind the pointers, in their order

    // Goes on to other pixels of the same tile.
    void advance(std::ptrdiff_t pixels) {
        base += pixels, composite += pixels, layer += pixels, depth += pixels, coverage += pixels;
        if (cacheAlpha) cacheAlpha += pixels, colourCache += pixels;
        if (colourAlpha) colourAlpha += pixels;
    }
};
