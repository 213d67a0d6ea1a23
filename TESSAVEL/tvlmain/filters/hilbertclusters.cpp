#include "tvlmain/filters/hilbertclusters.h"

#include <array>
#include <bit>
#include <limits>

#include "tvlmain/document/document.h"

namespace {

constexpr int CellSide = 8;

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
    walkHilbertCurve<PartSide>(half, at, into, along, visit);
    walkHilbertCurve<PartSide>(half, from(0, half), along, into, visit);
    walkHilbertCurve<PartSide>(half, from(half, half), along, into, visit);
    walkHilbertCurve<PartSide>(half, from(side - 1, half - 1), {-into.x, -into.y}, {-along.x, -along.y},
                               visit);
}

}  // namespace

HilbertClusters::HilbertClusters(const ToneCurve& itsTone, int interval, VumoDocument& document, bool restore)
    : tone(itsTone),
      clusterLength(2 * interval * interval + 9),
      blockSize(int(std::bit_ceil(unsigned(2 * clusterLength)))),
      blocksAcross((document.width() + blockSize - 1) / blockSize),
      blocks(std::size_t(blocksAcross) * ((document.height() + blockSize - 1) / blockSize)),
      source(FilterSource(document, restore)) {}

HilbertClusters::Block* HilbertClusters::blockAt(int x, int y) {
    if (!source.bitmap()->geometry().contains(x, y)) return nullptr;
    return &blocks[std::size_t(y / blockSize) * blocksAcross + x / blockSize];
}

void HilbertClusters::work(Block& block, int x, int y) {
    const PixelPoint corner{x / blockSize * blockSize, y / blockSize * blockSize};
    block.levels.resize(std::size_t(blockSize) * blockSize);
    float error = block.error, carry = block.carry;
    int position = block.position;
    walkHilbertCurve<CellSide>(
        blockSize, {0, 0}, {1, 0}, {0, 1}, [&](PixelPoint at, PixelPoint along, PixelPoint into) {
            constexpr float nothing = std::numeric_limits<float>::infinity();
            const int left = at.x / CellSide * CellSide, top = at.y / CellSide * CellSide;
            std::array<float, CellSide * CellSide> tones;
            for (int row = 0; row < CellSide; ++row) {
                const auto pixels = source.run(corner.x + left, corner.y + top + row);
                for (int i = 0; i < CellSide; ++i) {
                    const RgbaPixel p = i < int(pixels.size())
                                            ? pixels[i]
                                            : source.read(corner.x + left + i, corner.y + top + row);
                    tones[row * CellSide + i] = p.alpha == 0 ? nothing : tone.unlimited(p);
                }
            }
            std::array<std::uint8_t, CellSide * CellSide> levels{};
            const PixelPoint first{at.x - left, at.y - top};
            walkHilbertCurve<1>(CellSide, first, along, into, [&](PixelPoint p, PixelPoint, PixelPoint) {
                const int place = p.y * CellSide + p.x;
                if (++position >= clusterLength) {
                    carry = error / float(clusterLength);
                    error = 0;
                    position = 0;
                }
                if (tones[place] == nothing) return;  // also beyond the picture
                const float wanted = tones[place] + carry;
                const int papers = int(float(clusterLength) * std::clamp(wanted, 0.0f, 1.0f));
                const int level = position < papers ? 1 : 0;
                error += wanted - float(level);
                levels[place] = std::uint8_t(level * 255);
            });
            for (int row = 0; row < CellSide; ++row)
                std::copy_n(&levels[row * CellSide], CellSide,
                            &block.levels[std::size_t(top + row) * blockSize + left]);
        });

    constexpr int Step = 16;
    const auto spread = [&](int toX, int toY, float share) {
        if (Block* const next = blockAt(toX, toY)) next->error += error * share;
    };
    spread(x + Step, y, 7.0f / 16);
    spread(x - Step, y + Step, 3.0f / 16);
    spread(x, y + Step, 5.0f / 16);
    spread(x + Step, y + Step, 1.0f / 16);
    if (Block* const next = blockAt(x + Step, y)) next->position = position, next->carry = carry;
}

void HilbertClusters::screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t*,
                             std::int16_t* levels) {
    for (std::size_t i = 0; i < colours.size(); ++i, ++x) {
        Block& block = *blockAt(x, y);
        if (block.levels.empty()) work(block, x, y);
        levels[i] = block.levels[std::size_t(y % blockSize) * blockSize + x % blockSize];
    }
}
