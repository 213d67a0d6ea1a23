/*
 * Keeps the faces of a cube map as square tiles, shrunk by some halvings, and looks up the colours
 * along a line across a face in them. prepare comes first, as it lays out the grid of tiles that
 * the other methods index. read then has tile make whatever it reaches and doesn't find, by
 * copying or averaging the document's pixels. forget drops the tiles over a changed region, so
 * that the next read makes them again. Neighbouring tiles share a column and a row, which lets
 * read blend four pixels within one tile.
 */
#include "tvlmain/document/cubetiles.h"

#include <algorithm>
#include <bit>
#include <cstdint>

#include "tvlmain/document/drawable.h"
#include "tvlmain/document/facerects.h"

using Zuv::IntExtent;

namespace {

// More than any picture needs. When there are more, the user has looked around in a large panorama.
constexpr int MostTiles = 8192;

// Places between pixels count in these parts, and so do the pixels' shares in what is seen there.
constexpr int Parts = 256;

// The channels, each with room for its multiple.
std::uint64_t spread(RgbaPixel pixel) {
    // Each channel gets 16 bits of its own. Times 256 it is at most 65280, so one multiplication
    // or addition serves all four without a carry into the next.
    const auto bytes = std::bit_cast<std::uint32_t>(pixel);
    return (bytes & 0x00FF00FF) | std::uint64_t(bytes & 0xFF00FF00) << 24;
}
RgbaPixel gathered(std::uint64_t channels) {  // 256 times as much
    // Adds a half to each channel before the division by 256. Even 65280 + 128 stays within 16
    // bits.
    const std::uint64_t rounded = channels + 0x0080008000800080;
    return std::bit_cast<RgbaPixel>(std::uint32_t(rounded >> 8 & 0x00FF00FF) |
                                    std::uint32_t(rounded >> 32 & 0xFF00FF00));
}

// Between four pixels, so many parts right of and below the first.
RgbaPixel blend(const RgbaPixel* upper, const RgbaPixel* lower, unsigned right, unsigned down) {
    // The shares add up to 256 however this is rounded, since it enters twice with each sign. 128
    // parts right and 64 down give 32 here and shares of 96, 96, 32 and 32.
    const unsigned both = right * down / Parts;
    const unsigned shares[] = {Parts - right - down + both, right - both, down - both, both};
    const RgbaPixel pixels[] = {upper[0], upper[1], lower[0], lower[1]};
    unsigned alpha = 0;
    bool opaque = true;
    for (int i = 0; i < 4; ++i) opaque &= pixels[i].alpha == 255;
    if (opaque)
        return gathered(spread(pixels[0]) * shares[0] + spread(pixels[1]) * shares[1] +
                        spread(pixels[2]) * shares[2] + spread(pixels[3]) * shares[3]);

    // What can't be seen has no colour to give.
    unsigned red = 0, green = 0, blue = 0;
    for (int i = 0; i < 4; ++i) {
        // Colours count by share and alpha. Halfway between an opaque pixel with red 200 and a
        // clear one, red stays 200 and alpha becomes 128.
        const unsigned weight = shares[i] * pixels[i].alpha;
        alpha += weight;
        red += weight * pixels[i].red;
        green += weight * pixels[i].green;
        blue += weight * pixels[i].blue;
    }
    if (alpha == 0) return {};
    return {std::uint8_t((red + alpha / 2) / alpha), std::uint8_t((green + alpha / 2) / alpha),
            std::uint8_t((blue + alpha / 2) / alpha), std::uint8_t((alpha + Parts / 2) / Parts)};
}

}  // namespace

void CubeTiles::prepare(int faceSize, int halvings, bool blended) {
    blended_ = blended;
    // Blending only changes how tiles are read, so switching it keeps them. The limit is checked
    // here alone; a read may go beyond it, and the next prepare then starts afresh.
    if (faceSize == faceSize_ && halvings == halvings_ && held_ <= MostTiles) return;
    faceSize_ = faceSize;
    halvings_ = halvings;
    // Rounded up, so that a rest at the edge gets a pixel too: 1001 with 3 halvings becomes 126.
    side_ = (faceSize + (1 << halvings) - 1) >> halvings;
    tilesAcross_ = (side_ + Length - 1) >> Shift;
    held_ = 0;
    tiles_.clear();
    tiles_.resize(std::size_t(6) * tilesAcross_ * tilesAcross_);
}

void CubeTiles::forget(const FaceRects& region) {
    if (tiles_.empty()) return;
    for (int face = 0; face < region.count(); ++face) {
        if (region[face].isEmpty()) continue;
        const int start = face * faceSize_;
        // A tile's last column and row are the next one's first.
        const auto first = [&](int pixel) { return std::max(0, (pixel >> halvings_) - 1) >> Shift; };
        // A change at the kept pixel Length concerns tiles 0 and 1: first gives (Length - 1) >>
        // Shift, which is 0, and last gives 1.
        const auto last = [&](int pixel) { return pixel >> (halvings_ + Shift); };
        for (int down = first(region[face].min.y); down <= last(region[face].max.y); ++down)
            for (int across = first(region[face].min.x - start); across <= last(region[face].max.x - start);
                 ++across) {
                auto& tile = tiles_[std::size_t((face * tilesAcross_ + down) * tilesAcross_ + across)];
                // Only a tile that is there lowers the count.
                held_ -= bool(tile);
                tile.reset();
            }
    }
}

// ---- Looking at them

void CubeTiles::read(const Source& source, int face, const Zuv::Point<3>& start, const Zuv::Vector<3>& step,
                     int count, RgbaPixel* pixels) {
    // From the document's pixels to those kept here, in parts of them. Whole positions are middles, also of
    // what several pixels have become.
    const double shrunk = 1.0 / (1 << halvings_), parts = blended_ ? Parts : 1;
    // With one halving and blending this is -64. The document's position 0.5, the middle of its
    // pixels 0 and 1, becomes 64 parts, and 64 - 64 is the kept pixel 0.
    const double toMiddle = (0.5 * shrunk - (blended_ ? 0.5 : 0)) * parts;
    // Works on coordinates not yet divided by z, so the offsets are multiplied by z. That keeps it
    // linear, and the step can go through it just like the start.
    const auto placed = [&](double along, double z, int offset) {
        return (along - offset * z) * shrunk * parts + toMiddle * z;
    };
    double x = placed(start.x, start.z, face * faceSize_), y = placed(start.y, start.z, 0), z = start.z;
    const double stepX = placed(step.x, step.z, face * faceSize_), stepY = placed(step.y, step.z, 0);
    // The last position may lie up to 255 parts beyond the last pixel's middle. Blending then
    // reaches the column or row that tile repeats past the edge.
    const int most = side_ * (blended_ ? Parts : 1) - 1;

    constexpr int AtOnce = 128;
    std::array<int, AtOnce> columns, rows;
    int known = -1;
    const RgbaPixel* tile = nullptr;
    for (; count > 0; count -= AtOnce) {
        const int now = std::min(count, AtOnce);
        for (int i = 0; i < now; ++i) {
            // Steps are even before this division, not after it. z must not become 0 on the way.
            const double whole = 1 / (z + i * step.z);
            columns[i] = std::clamp(int((x + i * stepX) * whole), 0, most);
            rows[i] = std::clamp(int((y + i * stepY) * whole), 0, most);
        }
        for (int i = 0; i < now; ++i) {
            const int column = blended_ ? columns[i] / Parts : columns[i],
                      row = blended_ ? rows[i] / Parts : rows[i];
            const int across = column >> Shift, down = row >> Shift, number = down * tilesAcross_ + across;
            // Neighbouring positions mostly share a tile, so it is looked up only when the number
            // changes. The pointer holds throughout, as nothing here drops tiles.
            if (number != known) {
                known = number;
                tile = this->tile(source, face, across, down);
            }
            const RgbaPixel* pixel = tile + (row & (Length - 1)) * Stride + (column & (Length - 1));
            *pixels++ = blended_ ? blend(pixel, pixel + Stride, unsigned(columns[i]) % Parts,
                                         unsigned(rows[i]) % Parts)
                                 : *pixel;
        }
        x += AtOnce * stepX;
        y += AtOnce * stepY;
        z += AtOnce * step.z;
    }
}

// ---- Reading them

const RgbaPixel* CubeTiles::tile(const Source& source, int face, int across, int down) {
    auto& held = tiles_[std::size_t((face * tilesAcross_ + down) * tilesAcross_ + across)];
    if (!held) {
        auto fresh = std::make_unique<Tile>();
        const int x = across << Shift, y = down << Shift;
        const int width = std::min(Stride, side_ - x), height = std::min(Stride, side_ - y);
        const IntExtent all({face * faceSize_, 0}, {(face + 1) * faceSize_ - 1, faceSize_ - 1});
        // The face cuts off what rounding up added. With 1001 pixels and 3 halvings, the last kept
        // pixel stands for column 1000 alone, not for 1000 to 1007.
        const IntExtent area =
            all & IntExtent({all.min.x + (x << halvings_), y << halvings_},
                            {all.min.x + ((x + width) << halvings_) - 1, ((y + height) << halvings_) - 1});
        halvings_ == 0 ? copy(source, area, *fresh) : shrink(source, area, *fresh);
        // Beyond the face's edge all is as on it.
        if (width < Stride)
            for (int row = 0; row < height; ++row)
                (*fresh)[row * Stride + width] = (*fresh)[row * Stride + width - 1];
        // Comes after the columns, so that the copied row brings its repeated last pixel along and
        // the corner is filled.
        if (height < Stride)
            std::copy_n(&(*fresh)[(height - 1) * Stride], Stride, &(*fresh)[height * Stride]);
        // Kept only when complete: if reading the source throws, the place stays empty and the
        // next read tries again.
        held = std::move(fresh);
        ++held_;
    }
    return held->data();
}

void CubeTiles::copy(const Source& source, const IntExtent& area, Tile& to) const {
    ForEachBlock(source.grid, area, [&](const TileArea& part, int rowLength) {
        TileHandle holder;
        const RgbaPixel* pixels = source.block(part.x, part.y, part.width, part.height, holder);
        // Where the source has no pixels for a block, the fresh tile stays as it was made.
        for (int row = 0; pixels && row < part.height; ++row)
            std::copy_n(pixels + std::ptrdiff_t(row) * rowLength, part.width,
                        &to[(part.y - area.min.y + row) * Stride + part.x - area.min.x]);
        return true;
    });
}

// Averages squares of 1 << halvings_ pixels, with colours weighted by alpha. One opaque pixel with
// red 200 among three clear ones gives red 200 and alpha 64. The 32-bit sums suffice for up to 8
// halvings: 65536 pixels of 255 * 255 come to 4261478400.
void CubeTiles::shrink(const Source& source, const IntExtent& area, Tile& to) const {
    struct Sum {
        std::uint32_t red = 0, green = 0, blue = 0, alpha = 0, count = 0;
    };
    // The sums outlive the single blocks, because the pixels that make up one kept pixel may lie
    // in several.
    std::vector<Sum> sums(to.size());
    ForEachBlock(source.grid, area, [&](const TileArea& part, int rowLength) {
        TileHandle holder;
        const RgbaPixel* pixels = source.block(part.x, part.y, part.width, part.height, holder);
        for (int row = 0; pixels && row < part.height; ++row) {
            const RgbaPixel* from = pixels + std::ptrdiff_t(row) * rowLength;
            Sum* const into = &sums[((part.y - area.min.y + row) >> halvings_) * Stride];
            for (int x = part.x - area.min.x; x < part.x - area.min.x + part.width; ++x, ++from) {
                Sum& sum = into[x >> halvings_];
                sum.red += from->red * from->alpha;
                sum.green += from->green * from->alpha;
                sum.blue += from->blue * from->alpha;
                sum.alpha += from->alpha;
                ++sum.count;
            }
        }
        return true;
    });
    std::transform(sums.begin(), sums.end(), to.begin(), [](const Sum& sum) {
        // Also catches sums to which no pixel came, whose count of 0 would be a divisor below.
        if (sum.alpha == 0) return RgbaPixel();
        const auto mean = [&](std::uint32_t colour) {
            return std::uint8_t((colour + sum.alpha / 2) / sum.alpha);
        };
        return RgbaPixel{mean(sum.red), mean(sum.green), mean(sum.blue),
                         std::uint8_t((sum.alpha + sum.count / 2) / sum.count)};
    });
}
