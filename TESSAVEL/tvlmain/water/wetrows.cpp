/*
 * Does the arithmetic of wet paint on rows of pixels and cells, with no state of its own between
 * calls. MixWetRow turns the colours under a mark, the cells dragged there and the pigment into
 * new colours, seen on white. PaintCells takes colours of that kind into the running means that
 * cells keep for later marks to drag along. WetCells raises the wetness, which lowers the share of
 * pigment in MixWetRow; its sum and count give a mean on the same scale, where 1 is the wettest.
 */
#include "tvlmain/water/wetrows.h"

#include <bit>
#include <cstring>

#include "zuvcore/newerprocessors.h"

// All of it works on whole pixels and cells in one number each, so that the compiler makes vector code of it.
namespace {

// Copying the bytes keeps to the aliasing rules, which a cast of the pointer would break.
template <class Number, class From>
Number load(const From* from) {
    static_assert(sizeof(Number) == sizeof(From));
    Number bits;
    std::memcpy(&bits, from, sizeof bits);
    return bits;
}
std::uint32_t colourIn(std::uint64_t cell) { return std::uint32_t(cell >> 32); }
std::uint32_t samplesIn(std::uint64_t cell) { return std::uint32_t(cell) >> 24; }
float channel(std::uint32_t pixel, int shift) { return float(int(pixel >> shift & 255)); }
// Rounds to the nearest. Nothing is masked, so a value above 255 would spill into the next
// channel; callers keep it from 0 to 255.
std::uint32_t toChannel(float value, int shift) { return std::uint32_t(int(value + 0.5f)) << shift; }
float within(float value, float most) {
    value = value > 0 ? value : 0;
    return value < most ? value : most;
}

// The shifts above rely on this order: wetness in the lowest 24 bits, then samples, then the
// colour in the upper half.
static_assert(sizeof(WaterCell) == sizeof(std::uint64_t) && std::endian::native == std::endian::little);

}  // namespace

// The result must not overlap the row's colours or cells, as __restrict promises. An empty row
// writes nothing and counts as opaque.
FOR_NEWER_PROCESSORS bool MixWetRow(const WetMix& mix, const WetRow& row, RgbaPixel* __restrict result) {
    const RgbaPixel* const under = row.under.data();
    const WaterCell* const dragged = row.dragged;
    const WaterCell* const wet = row.wet;
    const RgbaPixel pigmentPixel{mix.pigment.red, mix.pigment.green, mix.pigment.blue, 255};
    const std::uint32_t pigment = load<std::uint32_t>(&pigmentPixel);
    // A pixel's share is share * (1 + dryness * (mean - wetness)), split so that the loop has one
    // product left. With share 0.2, dryness 0.5 and mean 0.6, base is 0.26: a dry pixel takes 0.26
    // of the pigment, one at the mean 0.2, the wettest 0.16.
    const float smear = mix.smear, base = mix.share * (1 + mix.dryness * mix.mean),
                perWetness = mix.share * mix.dryness / WaterCell::Wettest;
    const int count = int(row.under.size());

    // Most pictures are, and then there is much less to do.
    std::uint32_t clear = 0;
    for (int i = 0; i < count; ++i) {
        const std::uint64_t cell = load<std::uint64_t>(dragged + i);
        const std::uint32_t isSmeared = smear > 0 && samplesIn(cell) > 0;
        // Gathers the inverted bits, so the top byte stays 0 if every alpha is 255. Negating 1
        // gives a mask of ones, negating 0 drops a dragged colour that won't be used.
        clear |= ~load<std::uint32_t>(under + i) | (~colourIn(cell) & -isSmeared);
    }
    const bool isOpaque = clear >> 24 == 0;

    const auto mixAll = [&](auto onWhite, auto alphaOf) __attribute__((always_inline)) {
        for (int i = 0; i < count; ++i) {
            const std::uint32_t pixel = load<std::uint32_t>(under + i);
            const std::uint64_t cell = load<std::uint64_t>(dragged + i);
            const std::uint32_t left = colourIn(cell);
            const float towards = samplesIn(cell) ? smear : 0;
            const int wetness = int(load<std::uint64_t>(wet + i) & WaterCell::Wettest);
            const float share = within(base - perWetness * float(wetness), 1);
            const auto mixed = [&](int shift, float colour) {
                const float smeared = within(colour + (channel(left, shift) - colour) * towards, 255);
                return toChannel(smeared + (channel(pigment, shift) - smeared) * share, shift);
            };
            const std::uint32_t bits = mixed(0, onWhite(pixel, 0)) | mixed(8, onWhite(pixel, 8)) |
                                       mixed(16, onWhite(pixel, 16)) | alphaOf(pixel, mixed);
            std::memcpy(static_cast<void*>(result + i), &bits, sizeof bits);
        }
    };
    if (isOpaque)
        mixAll(channel, [](std::uint32_t, const auto&) { return 0xFF000000u; });
    else
        mixAll(
            [](std::uint32_t pixel, int shift) {
                // Colour 100 with alpha 128 becomes 50 + 127 = 177; with alpha 0 it is white,
                // whatever its colour. At alpha 255 nothing changes, which is why the opaque way
                // can leave this out.
                const int alpha = int(pixel >> 24);
                return float(int(pixel >> shift & 255) * alpha / 255 + 255 - alpha);
            },
            [](std::uint32_t pixel, const auto& mixed) { return mixed(24, float(int(pixel >> 24))); });
    return isOpaque;
}

FOR_NEWER_PROCESSORS WetSum WetCells(std::span<WaterCell> cells, const float* __restrict coverage) {
    std::int64_t sum = 0;  // whole numbers can be summed in any order
    int covered = 0;
    WaterCell* const cell = cells.data();
    const int count = int(cells.size());
    for (int i = 0; i < count; ++i) {
        const std::uint64_t before = load<std::uint64_t>(cell + i);
        // Coverage has to stay within 0 and 1, or the number would run into the sample count. A
        // cell never dries here: 0.2 on one that has 0.8 leaves 0.8, and that is what is summed.
        const int old = int(before & WaterCell::Wettest), now = int(coverage[i] * WaterCell::Wettest),
                  wetness = old > now ? old : now;
        const std::uint64_t after = (before & ~std::uint64_t(WaterCell::Wettest)) | std::uint64_t(wetness);
        std::memcpy(static_cast<void*>(cell + i), &after, sizeof after);
        const int counts = coverage[i] > 0;
        sum += wetness * counts;
        covered += counts;
    }
    return {double(sum) / WaterCell::Wettest, covered};
}

FOR_NEWER_PROCESSORS void PaintCells(std::span<WaterCell> cells, const RgbaPixel* __restrict colours) {
    WaterCell* const to = cells.data();
    const int count = int(cells.size());
    for (int i = 0; i < count; ++i) {
        std::uint64_t cell = load<std::uint64_t>(to + i);
        const std::uint32_t colour = load<std::uint32_t>(colours + i), before = colourIn(cell),
                            samples = samplesIn(cell);
        // The first colour has share 1 and replaces whatever was there. After three samples, 200
        // on a mean of 100 gives 100 + 100 / 4 = 125. From 255 samples on, the share stays 1/256.
        const float share = 1 / float(int(samples + 1));
        const auto mean = [&](int shift) {
            const float old = channel(before, shift);
            return toChannel(old + (channel(colour, shift) - old) * share, shift);
        };
        const std::uint32_t after = mean(0) | mean(8) | mean(16) | mean(24);
        cell = (cell & WaterCell::Wettest) | (samples < 255 ? samples + 1 : samples) << 24 |
               std::uint64_t(after) << 32;
        std::memcpy(static_cast<void*>(to + i), &cell, sizeof cell);
    }
}
