/*
 * Samples a cube map along straight lines in homogeneous coordinates, taking the pixels from
 * square tiles that are filled from the source when first touched. prepare lays out the empty tile
 * table and must come before read, which turns each place into a tile and a pixel in it. A missing
 * tile is copied from the source, or averaged when the faces are seen shrunk. forget drops the
 * tiles that a change touches, so that the next read fetches them again. Tiles stay until then, or
 * until prepare starts a new table.
 */
#include "zuvvumo/cubetiles.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

#include "zuvvumo/drawable.h"
#include "zuvvumo/facerects.h"

using Zuv::IntExtent;

namespace {

// More than any picture needs. When there are more, the user has looked around in a large panorama.
constexpr int MostTiles = 8192;

// Places between pixels count in these parts, and so do the pixels' shares in what is seen there.
constexpr unsigned Parts = 256;

// The channels of two neighbouring pixels, each with room for its multiple. The compiler has instructions for
// all of them at once.
using Bytes = std::uint8_t __attribute__((vector_size(8)));
using Channels = std::uint16_t __attribute__((vector_size(16)));

// Widened to 16 bits, each channel can be multiplied by up to 256, as 255 * 256 = 65280 still
// fits.
Channels twoPixels(const RgbaPixel* pixels) {
    Bytes bytes;
    std::memcpy(&bytes, pixels, sizeof bytes);
    return __builtin_convertvector(bytes, Channels);
}

// What can't be seen has no colour to give.
RgbaPixel blendTransparent(const RgbaPixel* upper, const RgbaPixel* lower, unsigned right, unsigned down) {
    // The four shares add up to Parts * Parts = 65536, which is why the final alpha is divided by
    // that.
    const unsigned shares[] = {(Parts - right) * (Parts - down), right * (Parts - down),
                               (Parts - right) * down, right * down};
    const RgbaPixel pixels[] = {upper[0], upper[1], lower[0], lower[1]};
    std::uint64_t red = 0, green = 0, blue = 0, alpha = 0;
    for (int i = 0; i < 4; ++i) {
        // Colours count by share and alpha together. Halfway between an opaque red pixel and a
        // transparent one, alpha adds up to 32768 * 255, so red stays 255 and alpha becomes 128.
        const unsigned weight = shares[i] * pixels[i].alpha;
        red += std::uint64_t(weight) * pixels[i].red;
        green += std::uint64_t(weight) * pixels[i].green;
        blue += std::uint64_t(weight) * pixels[i].blue;
        alpha += weight;
    }
    if (alpha == 0) return {};
    const auto mean = [alpha](std::uint64_t sum) { return std::uint8_t((sum + alpha / 2) / alpha); };
    return {mean(red), mean(green), mean(blue), std::uint8_t((alpha + Parts * Parts / 2) / (Parts * Parts))};
}

// Between four pixels, so many parts right of and below the first.
void blend(const RgbaPixel* upper, const RgbaPixel* lower, unsigned right, unsigned down, RgbaPixel* to) {
    // Added before each division by Parts so that it rounds to nearest. The largest sum, 255 * 256
    // + 128 = 65408, still fits in 16 bits.
    constexpr std::uint16_t half = Parts / 2;
    const auto toRight = std::uint16_t(right), toLeft = std::uint16_t(Parts - right);
    const Channels across = {toLeft, toLeft, toLeft, toLeft, toRight, toRight, toRight, toRight};
    // First mixes upper and lower row, for the left and the right column at once.
    const Channels columns =
        (twoPixels(upper) * std::uint16_t(Parts - down) + twoPixels(lower) * std::uint16_t(down) + half) /
        Parts;
    const Channels weighted = columns * across;
    // The shuffle swaps the two columns, so each half of the sum holds left plus right. The halves
    // are equal and the first is enough.
    const Channels sum =
        (weighted + __builtin_shuffle(weighted, Channels{4, 5, 6, 7, 0, 1, 2, 3}) + half) / Parts;
    using Words = std::uint32_t __attribute__((vector_size(8)));
    const std::uint32_t word = Words(__builtin_convertvector(sum, Bytes))[0];
    // The quick mean ignores alpha in the colours, which is right only where the pixels are
    // opaque. With any other alpha the result is worked out again with weights.
    if (std::bit_cast<RgbaPixel>(word).alpha == 255)
        std::memcpy(static_cast<void*>(to), &word, sizeof word);
    else
        *to = blendTransparent(upper, lower, right, down);
}

}  // namespace

// Blending is applied while reading, so changing it keeps the tiles. Another face size or number
// of halvings makes them useless. The limit on held tiles is checked only here, so the number can
// pass it between two calls.
void CubeTiles::prepare(int faceSize, int halvings, bool blended) {
    blended_ = blended;
    if (faceSize == faceSize_ && halvings == halvings_ && held_ <= MostTiles) return;
    faceSize_ = faceSize;
    halvings_ = halvings;
    // Rounds up, so that a last incomplete group of pixels gets its own. With 1001 pixels and 2
    // halvings a side is 1004 >> 2 = 251, and 4 tiles go across.
    side_ = (faceSize + (1 << halvings) - 1) >> halvings;
    tilesAcross_ = (side_ + Length - 1) >> Shift;
    held_ = 0;
    // Resizing alone would keep the old tiles in their places; after clearing, all entries are
    // null.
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
        // Without halvings, a change at pixel 64 drops tile 0, which repeats it as its last
        // column, and tile 1, which begins with it. The lower bound of 0 keeps a change at pixel 0
        // from giving tile -1.
        const auto last = [&](int pixel) { return pixel >> (halvings_ + Shift); };
        for (int down = first(region[face].min.y); down <= last(region[face].max.y); ++down)
            for (int across = first(region[face].min.x - start); across <= last(region[face].max.x - start);
                 ++across) {
                auto& tile = tiles_[std::size_t((face * tilesAcross_ + down) * tilesAcross_ + across)];
                // Must come before the reset, as it counts the tile only if there was one.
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
    // Blending counts from the middle of the first kept pixel, picking from its outer edge. With
    // one halving, position 0.5 lies in the middle of the first two pixels: blended it gives 64 -
    // 64 = 0 parts, picked 0.25 + 0.25 = 0.5, which truncates to pixel 0.
    const double toMiddle = (0.5 * shrunk - (blended_ ? 0.5 : 0)) * parts;
    const auto placed = [&](double along, double z, int offset) {
        return (along - offset * z) * shrunk * parts + toMiddle * z;
    };
    // The offsets are multiplied by z, so they survive the later division by it. That lets start
    // and step be converted once instead of every position.
    Zuv::Point<3> at{placed(start.x, start.z, face * faceSize_), placed(start.y, start.z, 0), start.z};
    const Zuv::Vector<3> next{placed(step.x, step.z, face * faceSize_), placed(step.y, step.z, 0), step.z};
    // The last place still in the last pixel. When blending, its neighbour is then the repeated
    // edge that tile adds.
    const auto most = float(side_ * parts - 1);

    constexpr int AtOnce = 128;
    std::array<unsigned, AtOnce> columns, rows;
    // No tile has this index, so the first pixel always looks its tile up.
    unsigned acrossKnown = ~0u, downKnown = ~0u;
    const RgbaPixel* tile = nullptr;
    // The start of each group is kept in double, so float errors in the steps grow over at most
    // 128 pixels.
    for (; count > 0; count -= AtOnce, at += next * AtOnce) {
        const int now = std::min(count, AtOnce);
        const auto startX = float(at.x), startY = float(at.y), startZ = float(at.z);
        const auto stepX = float(next.x), stepY = float(next.y), stepZ = float(next.z);
        const auto inside = [most](float place) {
            // Written so that NaN also becomes 0, since it fails the comparison.
            place = place > 0 ? place : 0;
            return int(place < most ? place : most);
        };
        for (int i = 0; i < now; ++i) {
            const float whole = 1 / (startZ + float(i) * stepZ);
            columns[std::size_t(i)] = unsigned(inside((startX + float(i) * stepX) * whole));
            rows[std::size_t(i)] = unsigned(inside((startY + float(i) * stepY) * whole));
        }
        for (int i = 0; i < now; ++i) {
            const unsigned x = columns[i], y = rows[i], column = blended_ ? x / Parts : x,
                           row = blended_ ? y / Parts : y;
            const unsigned across = column >> Shift, down = row >> Shift;
            if (across != acrossKnown || down != downKnown) {
                acrossKnown = across;
                downKnown = down;
                tile = this->tile(source, face, int(across), int(down));
            }
            // The remainders are at most 63, so the pixels to the right and below, at most 64, are
            // still within the tile's 65 columns and rows.
            const RgbaPixel* pixel = tile + (row % Length) * Stride + column % Length;
            if (blended_)
                blend(pixel, pixel + Stride, x % Parts, y % Parts, pixels++);
            else
                *pixels++ = *pixel;
        }
    }
}

// ---- Reading them

const RgbaPixel* CubeTiles::tile(const Source& source, int face, int across, int down) {
    auto& held = tiles_[std::size_t((face * tilesAcross_ + down) * tilesAcross_ + across)];
    if (!held) {
        auto fresh = std::make_unique<Tile>();
        const int x = across << Shift, y = down << Shift;
        // Less than Stride at the face's right and lower ends, where no further pixels exist to
        // repeat.
        const int width = std::min(Stride, side_ - x), height = std::min(Stride, side_ - y);
        const IntExtent all({face * faceSize_, 0}, {(face + 1) * faceSize_ - 1, faceSize_ - 1});
        // The intersection cuts off what rounding up has added. With 1001 pixels and 2 halvings,
        // the last kept column would cover 1000 to 1003 and gets only column 1000.
        const IntExtent area =
            all & IntExtent({all.min.x + (x << halvings_), y << halvings_},
                            {all.min.x + ((x + width) << halvings_) - 1, ((y + height) << halvings_) - 1});
        halvings_ == 0 ? copy(source, area, *fresh) : shrink(source, area, *fresh);
        // Beyond the face's edge all is as on it.
        if (width < Stride)
            for (int row = 0; row < height; ++row)
                (*fresh)[row * Stride + width] = (*fresh)[row * Stride + width - 1];
        // Comes after the columns, so that the copied row includes the repeated pixel in the
        // corner.
        if (height < Stride)
            std::copy_n(&(*fresh)[(height - 1) * Stride], Stride, &(*fresh)[height * Stride]);
        held = std::move(fresh);
        ++held_;
    }
    return held->data();
}

void CubeTiles::copy(const Source& source, const IntExtent& area, Tile& to) const {
    ForEachBlock(source.grid, area, [&](const TileArea& part, int rowLength) {
        TileHandle holder;
        const RgbaPixel* pixels = source.block(part.x, part.y, part.width, part.height, holder);
        // A block without pixels leaves its part of the new tile as it was created.
        for (int row = 0; pixels && row < part.height; ++row)
            std::copy_n(pixels + std::ptrdiff_t(row) * rowLength, part.width,
                        &to[(part.y - area.min.y + row) * Stride + part.x - area.min.x]);
        return true;
    });
}

void CubeTiles::shrink(const Source& source, const IntExtent& area, Tile& to) const {
    struct Sum {
        std::uint32_t red = 0, green = 0, blue = 0, alpha = 0, count = 0;
    };
    // Laid out like the tile, with the same Stride, so that the sums can be turned into pixels one
    // for one.
    std::vector<Sum> sums(to.size());
    ForEachBlock(source.grid, area, [&](const TileArea& part, int rowLength) {
        TileHandle holder;
        const RgbaPixel* pixels = source.block(part.x, part.y, part.width, part.height, holder);
        for (int row = 0; pixels && row < part.height; ++row) {
            const RgbaPixel* from = pixels + std::ptrdiff_t(row) * rowLength;
            // Counted from the area's start, which is a multiple of the group size within the
            // face, so groups that span several blocks still meet in one sum.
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
        // Also covers groups that received no pixels, whose count of 0 would otherwise be a
        // divisor.
        if (sum.alpha == 0) return RgbaPixel();
        const auto mean = [&](std::uint32_t colour) {
            return std::uint8_t((colour + sum.alpha / 2) / sum.alpha);
        };
        // Alpha is averaged over the pixels that came, which are fewer in a cut-off group. One
        // opaque red pixel among four with alpha 0 gives red 255 and alpha (255 + 2) / 4 = 64.
        return RgbaPixel{mean(sum.red), mean(sum.green), mean(sum.blue),
                         std::uint8_t((sum.alpha + sum.count / 2) / sum.count)};
    });
}
