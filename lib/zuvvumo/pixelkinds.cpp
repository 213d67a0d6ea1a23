/*
 * Shows planes of the various pixel kinds as RGB or RGBA, and measures what undo snapshots hold.
 * The block methods differ only in the type of their scratch room and in how they convert one
 * pixel; ConvertPixels makes a loop of that, and ConvertBlock finds the tile and runs the loop
 * over its rows. The result lies in room obtained through the caller's handle, with rows as far
 * apart as the tile is wide.
 */
#include "zuvvumo/pixelkinds.h"

#include <algorithm>
#include <cmath>

#include "zuvvumo/documentframe.h"

namespace {

// Converts the block's pixels with convert(const Pixel*, Out*, count) into room that is as wide as the tile,
// in as few runs as there are.
template <class Plane, class Out, class Convert>
const Out* ConvertBlock(const Plane& plane, int x, int y, int width, int height, Out* out, Convert convert) {
    const TileGeometry& geometry = plane.geometry();
    const int slot = geometry.tileAt(x, y);
    // Null tells the caller that no tile lies at this position.
    if (slot < 0) return nullptr;
    const TileArea area = geometry.area(slot);
    // A block never goes beyond its tile: from column 60 of a tile that ends with column 63, a
    // width of 20 shrinks to 4.
    width = std::min(width, area.x + area.width - x);
    height = std::min(height, area.y + area.height - y);

    // Keeps the source tile until the conversion is done; the result doesn't refer to it.
    TileHandle source;
    const auto* in = plane.tileForRead(slot, source) + (y - area.y) * area.width + (x - area.x);
    // Full rows follow each other without gaps on both sides, so one run does for them all.
    // Narrower ones leave the rest of each output row unwritten.
    if (width == area.width) {
        convert(in, out, width * height);
    } else {
        for (int row = 0; row < height; ++row) convert(in + row * area.width, out + row * area.width, width);
    }
    return out;
}

// The same for a conversion of single pixels.
template <class Plane, class Out, class Pixel>
const Out* ConvertPixels(const Plane& plane, int x, int y, int width, int height, Out* out, Pixel pixel) {
    // The conversion is captured by reference, so that one with a memory, like MaterialColours,
    // keeps it from row to row.
    return ConvertBlock(plane, x, y, width, height, out,
                        [&](const typename Plane::Pixel* from, Out* to, int count) {
                            for (int i = 0; i < count; ++i) to[i] = pixel(from[i]);
                        });
}

RgbaPixel Opaque(RgbPixel p) { return {p.red, p.green, p.blue, 255}; }
RgbPixel Grey(std::uint8_t g) { return {g, g, g}; }

// Depths come out grey, so this dark red can't be mistaken for one.
constexpr RgbPixel NoDepthColour{0x60, 0, 0};

// The square root spreads the near range.
RgbPixel DepthColour(std::uint32_t code) { return Grey(std::uint8_t(255 * std::sqrt(code / 4294967295.0))); }

RgbPixel CoverageColour(Alpha a) {
    // Values outside 0 to 1 are limited before they become whole numbers. Coverage 0.5 gives 128,
    // and so the grey 127.
    return Grey(std::uint8_t(255 - (a > 0 ? a < 1 ? int(255 * a + 0.5f) : 255 : 0)));
}
RgbPixel ByteCoverageColour(std::uint8_t a) { return Grey(std::uint8_t(255 - a)); }

// Neighbouring pixels mostly have the same material: asks the document only when it changes.
class MaterialColours {
public:
    explicit MaterialColours(const DocumentFrame& document) : document_(document) {}

    RgbPixel operator()(std::uint16_t id) {
        if (id != id_) {
            id_ = id;
            colour_ = document_.materialColour(id);
        }
        return colour_;
    }

private:
    const DocumentFrame& document_;
    // No 16-bit id equals -1, so the first pixel always asks the document.
    int id_ = -1;
    RgbPixel colour_;
};

}  // namespace

const RgbPixel* RgbaBitmap::rgbBlock(int x, int y, int width, int height, TileHandle& tile) const {
    return ConvertPixels(*this, x, y, width, height, scratch<RgbPixel>(tile), OverWhite);
}

const RgbaPixel* RgbBitmap::rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const {
    return ConvertPixels(*this, x, y, width, height, scratch<RgbaPixel>(tile), Opaque);
}

const RgbPixel* ZBitmap::rgbBlock(int x, int y, int width, int height, TileHandle& tile) const {
    return ConvertPixels(*this, x, y, width, height, scratch<RgbPixel>(tile), [this](std::uint32_t code) {
        // The fill value must be caught first: as a depth, NoDepth would come out white. A code a
        // quarter of the way up gives 255 · 0.5, grey 127.
        return code == fillValue_ ? NoDepthColour : DepthColour(code);
    });
}

const RgbaPixel* ZBitmap::rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const {
    return ConvertPixels(*this, x, y, width, height, scratch<RgbaPixel>(tile), [this](std::uint32_t code) {
        return code == fillValue_ ? RgbaPixel() : Opaque(DepthColour(code));
    });
}

const RgbPixel* MatBitmap::rgbBlock(int x, int y, int width, int height, TileHandle& tile) const {
    return ConvertPixels(*this, x, y, width, height, scratch<RgbPixel>(tile), MaterialColours(document_));
}

const RgbaPixel* MatBitmap::rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const {
    return ConvertPixels(*this, x, y, width, height, scratch<RgbaPixel>(tile),
                         [colours = MaterialColours(document_)](std::uint16_t id) mutable {
                             // No material is transparent here, and the document isn't asked about
                             // it.
                             return id == 0 ? RgbaPixel() : Opaque(colours(id));
                         });
}

const RgbPixel* AlphaBitmap::rgbBlock(int x, int y, int width, int height, TileHandle& tile) const {
    return ConvertPixels(*this, x, y, width, height, scratch<RgbPixel>(tile), CoverageColour);
}

const RgbaPixel* AlphaBitmap::rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const {
    // Coverage becomes a shade, not transparency: where there is none, the pixel is opaque white.
    return ConvertPixels(*this, x, y, width, height, scratch<RgbaPixel>(tile),
                         [](Alpha a) { return Opaque(CoverageColour(a)); });
}

const RgbPixel* ByteAlphaBitmap::rgbBlock(int x, int y, int width, int height, TileHandle& tile) const {
    return ConvertPixels(*this, x, y, width, height, scratch<RgbPixel>(tile), ByteCoverageColour);
}

const RgbaPixel* ByteAlphaBitmap::rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const {
    return ConvertPixels(*this, x, y, width, height, scratch<RgbaPixel>(tile),
                         [](std::uint8_t a) { return Opaque(ByteCoverageColour(a)); });
}

// Compares the tiles themselves, not their pixels, and only in the same slot. If of 10 tiles 7 are
// also in the previous snapshot and 2 others in the next, one tile and the overhead remain.
std::size_t UndoBitmap::uniqueMemory(const TileBitmap* previous, const TileBitmap* next) const {
    const auto holds = [](const TileBitmap* other, int slot, const TileHandle& tile) {
        return other && slot < other->slotCount() && other->tileAt(slot) == tile;
    };
    std::size_t own = 0;
    for (int slot = 0; slot < slotCount(); ++slot) {
        const TileHandle& tile = tileAt(slot);
        own += !holds(previous, slot, tile) && !holds(next, slot, tile);
    }
    return overheadBytes() + own * fullTileBytes();
}

std::size_t UndoBitmap::ownedMemory() const {
    std::size_t own = 0;
    // A count of 1 means that this snapshot is the tile's only holder. A tile that the live plane
    // still shares is left out here, though uniqueMemory may count it.
    for (int slot = 0; slot < slotCount(); ++slot) own += tileAt(slot)->refCount() == 1;
    return overheadBytes() + own * fullTileBytes();
}
