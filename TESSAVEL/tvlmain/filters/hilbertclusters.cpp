#include "tvlmain/filters/hilbertclusters.h"

#include <bit>

#include "tvlmain/document/document.h"

namespace {

// Visits all places of a square, whose side is a power of two, each beside the one before: from one corner
// along an edge to the next corner. `along` is the way of that edge, `into` the way into the square.
template <class Visit>
void walkHilbertCurve(int side, PixelPoint at, PixelPoint along, PixelPoint into, const Visit& visit) {
    if (side == 1) {
        visit(at.x, at.y);
        return;
    }
    const int half = side / 2;
    const auto from = [&](int a, int b) {
        return PixelPoint{at.x + a * along.x + b * into.x, at.y + a * along.y + b * into.y};
    };
    walkHilbertCurve(half, at, into, along, visit);
    walkHilbertCurve(half, from(0, half), along, into, visit);
    walkHilbertCurve(half, from(half, half), along, into, visit);
    walkHilbertCurve(half, from(side - 1, half - 1), {-into.x, -into.y}, {-along.x, -along.y}, visit);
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
    walkHilbertCurve(blockSize, {0, 0}, {1, 0}, {0, 1}, [&](int column, int row) {
        if (++position >= clusterLength) {
            carry = error / float(clusterLength);
            error = 0;
            position = 0;
        }
        const RgbaPixel p = source.read(corner.x + column, corner.y + row);
        if (p.alpha == 0) return;  // also beyond the picture
        const float wanted = tone.unlimited(p) + carry;
        const int papers = int(float(clusterLength) * std::clamp(wanted, 0.0f, 1.0f));
        const int level = position < papers ? 1 : 0;
        error += wanted - float(level);
        block.levels[std::size_t(row) * blockSize + column] = std::int16_t(level * 255);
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
