/*
 * Halftones a picture in square blocks, along a Hilbert curve through each. When screen meets a
 * pixel of a block that isn't done, work does all of it: it reads the tones cell by cell in the
 * order of the curve, lays runs of paper and ink along it, and puts the levels back in rows. The
 * error left at the end goes to blocks nearby, so the outcome depends on the order in which blocks
 * are reached. The blocks are changed without a lock, so screen must not run on several threads at
 * once.
 */
#include "tvlmain/filters/hilbertclusters.h"

#include <array>
#include <bit>
#include <limits>
#include <optional>

#include "tvlmain/document/document.h"
#include "zuvcore/parallel.h"

namespace {

constexpr int CellSide = 32;  // that of the smallest block
constexpr int CellPixels = CellSide * CellSide;
// Infinity stays infinite whatever finite carry is added, so such a pixel always becomes paper.
constexpr float Nothing = std::numeric_limits<float>::infinity();  // the tone of what is transparent

// Visits all parts of a square, whose side is a power of two, each beside the one before: from one corner
// along an edge to the next corner. `along` is the way of that edge, `into` the way into the square; visit
// gets them for each part of the given side, and its own first corner.
template <int PartSide, class Visit>
void walkHilbertCurve(int side, PixelPoint at, PixelPoint along, PixelPoint into, const Visit& visit) {
    if (side == PartSide) {
        visit(at, along, into);
        return;
    }
    const int half = side / 2;
    const auto from = [&](int a, int b) {
        return PixelPoint{at.x + a * along.x + b * into.x, at.y + a * along.y + b * into.y};
    };
    // The first quarter swaps the two ways, so that it ends right beside the start of the second.
    // The last one turns both round and ends in the far corner of the first edge. With side 2 and
    // parts of 1 the order is (0, 0), (0, 1), (1, 1), (1, 0), counted along and into.
    walkHilbertCurve<PartSide>(half, at, into, along, visit);
    walkHilbertCurve<PartSide>(half, from(0, half), along, into, visit);
    walkHilbertCurve<PartSide>(half, from(half, half), along, into, visit);
    walkHilbertCurve<PartSide>(half, from(side - 1, half - 1), {-into.x, -into.y}, {-along.x, -along.y},
                               visit);
}

}  // namespace

// A part of a block, with its pixels in the order in which the curve visits them.
class HilbertClusters::Cell {
public:
    // The curve may enter a cell at any of its corners. Dividing and multiplying finds the upper
    // left one: from (63, 31) it is (32, 0).
    Cell(PixelPoint first, PixelPoint along, PixelPoint into)
        : corner{first.x / CellSide * CellSide, first.y / CellSide * CellSide}, way(wayFor(along, into)) {}

    template <class Visit>
    void forEachPixel(const Visit& visit) const {
        for (int i = 0; i < CellPixels; ++i) visit(i, int(way[i]));
    }

    PixelPoint corner;  // in the block

private:
    using Way = std::array<std::uint16_t, CellPixels>;  // x + y · CellSide

    static const Way& wayFor(PixelPoint along, PixelPoint into) {
        // It begins in the corner from which both lead into the cell.
        const PixelPoint inwards{along.x + into.x, along.y + into.y};
        // Two directions for the first edge and four corners to start from make eight ways. Each
        // is worked out once and never replaced, so cells may keep references to it. There is no
        // lock around this, which is why work makes its cells before it shares anything among the
        // cores.
        static std::array<std::optional<Way>, 8> ways;
        std::optional<Way>& way = ways[(along.x != 0) + 2 * (inwards.x > 0) + 4 * (inwards.y > 0)];
        if (way) return *way;
        std::uint16_t* next = way.emplace().data();
        const PixelPoint first{inwards.x > 0 ? 0 : CellSide - 1, inwards.y > 0 ? 0 : CellSide - 1};
        walkHilbertCurve<1>(CellSide, first, along, into, [&](PixelPoint p, PixelPoint, PixelPoint) {
            *next++ = std::uint16_t(p.x + p.y * CellSide);
        });
        return *way;
    }

    const Way& way;
};

// An interval of 11 gives clusters of 2 · 121 + 9 = 251 pixels and blocks of 512, the next power
// of two from 502. The 9 keeps a block from being smaller than a cell. The members build on each
// other, so their order in the class matters.
HilbertClusters::HilbertClusters(const ToneCurve& itsTone, int interval, VumoDocument& document, bool restore)
    : tone(itsTone),
      clusterLength(2 * interval * interval + 9),
      blockSize(int(std::bit_ceil(unsigned(2 * clusterLength)))),
      blocksAcross((document.width() + blockSize - 1) / blockSize),
      blocks(std::size_t(blocksAcross) * ((document.height() + blockSize - 1) / blockSize)),
      source(FilterSource(document, restore)),
      inFull(document, restore) {}

HilbertClusters::Block* HilbertClusters::blockAt(int x, int y) {
    if (!source->geometry().contains(x, y)) return nullptr;
    return &blocks[std::size_t(y / blockSize) * blocksAcross + x / blockSize];
}

// In the order of the curve.
void HilbertClusters::readTones(const Cell& cell, PixelPoint block, float* tones) const {
    TileBitmapAccess<RgbaPixel> pixels(source);
    std::array<float, CellPixels> rows;
    for (int row = 0; row < CellSide; ++row) {
        const int x = block.x + cell.corner.x, y = block.y + cell.corner.y + row;
        // The run can end before the cell's row does. The rest is then read pixel by pixel.
        const auto run = pixels.run(x, y);
        for (int i = 0; i < CellSide; ++i) {
            const RgbaPixel p = inFull(i < int(run.size()) ? run[i] : pixels.read(x + i, y));
            // The tone isn't limited here, so that what lies beyond 0 to 1 still counts in the
            // error.
            rows[row * CellSide + i] = p.alpha == 0 ? Nothing : tone.unlimited(p);
        }
    }
    cell.forEachPixel([&](int i, int place) { tones[i] = rows[place]; });
}

// Turns tones into levels, along the curve.
void HilbertClusters::layClusters(Block& block, std::span<float> tones, std::uint8_t* levels) const {
    const int count = int(tones.size());
    for (int from = 0, end; from < count; from = end) {
        // The position is that of the last pixel done, so it moves on first. It persists in the
        // block, which lets a cluster go on from one call to the next.
        if (++block.position >= clusterLength) {
            // The error of the finished cluster is spread evenly over the pixels of the next.
            block.carry = block.error / float(clusterLength);
            block.error = 0;
            block.position = 0;
        }
        end = std::min(from + clusterLength - block.position, count);
        const float carry = block.carry, length = float(clusterLength);
        const int first = block.position - from;
        for (int i = from; i < end; ++i) {
            const float wanted = tones[i] + carry;
            // How many pixels at the start of the cluster are paper if all had this tone. Of 251
            // at a tone of 0.5 these are the first 125. It is asked anew for each pixel, so a
            // cluster still follows changes of tone within it.
            const int papers = int(length * std::min(std::max(wanted, 0.0f), 1.0f));
            const int paper = first + i < papers ? 1 : 0;
            levels[i] = std::uint8_t(paper * 255);
            // The tone gives way to the pixel's error. In that example 125 times -0.5 and 126
            // times 0.5 leave 0.5 for the cluster, a carry of about 0.002.
            tones[i] = tones[i] == Nothing ? 0 : wanted - float(paper);
        }
        float error = block.error;  // the order of the sum counts
        for (int i = from; i < end; ++i) error += tones[i];
        block.error = error;
        block.position += end - from - 1;
    }
}

void HilbertClusters::work(Block& block, int x, int y) {
    const PixelPoint corner{x / blockSize * blockSize, y / blockSize * blockSize};
    // From here on the block counts as done, since screen goes by whether this is empty.
    block.levels.resize(std::size_t(blockSize) * blockSize);
    std::vector<Cell> cells;
    walkHilbertCurve<CellSide>(blockSize, {0, 0}, {1, 0}, {0, 1},
                               [&](auto... place) { cells.emplace_back(place...); });

    // Only the errors go from one pixel to the next. All else is shared among the cores.
    constexpr std::size_t CellsAtOnce = 512;
    std::vector<float> tones(std::min(cells.size(), CellsAtOnce) * CellPixels);
    std::vector<std::uint8_t> levels(tones.size());
    for (std::span<const Cell> rest = cells; !rest.empty();) {
        const std::span<const Cell> now = rest.first(std::min(rest.size(), CellsAtOnce));
        const std::size_t pixels = now.size() * CellPixels;
        SharePixelsAmongCores(std::int64_t(pixels), int(now.size()),
                              [&](int i) { readTones(now[i], corner, &tones[std::size_t(i) * CellPixels]); });
        layClusters(block, std::span(tones).first(pixels), levels.data());
        SharePixelsAmongCores(std::int64_t(pixels), int(now.size()), [&](int i) {
            // Each cell writes only to its own square of the block, so the cores don't get in each
            // other's way.
            std::uint8_t* const to =
                &block.levels[std::size_t(now[i].corner.y) * blockSize + now[i].corner.x];
            const std::uint8_t* const from = &levels[std::size_t(i) * CellPixels];
            now[i].forEachPixel([&](int k, int place) {
                to[std::ptrdiff_t(place / CellSide) * blockSize + place % CellSide] = from[k];
            });
        });
        rest = rest.subspan(now.size());
    }
    // A copy, because a point that is looked up below can lie in this same block, whose error
    // would then change between the shares.
    const float error = block.error;

    constexpr int Step = 16;
    const auto spread = [&](int toX, int toY, float share) {
        if (Block* const next = blockAt(toX, toY)) next->error += error * share;
    };
    // The shares are those of Floyd-Steinberg dithering and add up to 1. What falls outside the
    // picture is lost.
    spread(x + Step, y, 7.0f / 16);
    spread(x - Step, y + Step, 3.0f / 16);
    spread(x, y + Step, 5.0f / 16);
    spread(x + Step, y + Step, 1.0f / 16);
    if (Block* const next = blockAt(x + Step, y)) next->position = block.position, next->carry = block.carry;
}

void HilbertClusters::screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t*,
                             std::int16_t* levels) {
    for (std::size_t i = 0; i < colours.size(); ++i, ++x) {
        // The pixels must lie within the picture, as there is no block elsewhere. Of the colours
        // only the number counts here; the tones come from the source.
        Block& block = *blockAt(x, y);
        if (block.levels.empty()) work(block, x, y);
        levels[i] = block.levels[std::size_t(y % blockSize) * blockSize + x % blockSize];
    }
}
