#pragma once

#include <array>
#include <vector>

#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/filters/filtersettings.h"
#include "tvlmain/filters/fourfloats.h"

// The weights of the pixels around one, row by row.
struct Kernel {
    int width = 1, height = 1;
    int centreX = 0, centreY = 0;  // the place of the pixel itself
    std::vector<float> weights = {1};

    // All that isn't 0 in the table, whose middle is the pixel itself.
    static Kernel fromTable(const FilterSettings::Weights& table, double divisor);
    // A disc that fades to its edge. Its weights add up to 1.
    static Kernel softDisc(int radius);

    int reach() const;
};

// The weighted sum of the colours around each pixel, plus an offset. Each counts as much as it shows.
class FilterEffect final : public BlockFilter {
public:
    FilterEffect(const Kernel& kernel, int offset, bool restore);

protected:
    void filter(const Area& area, RgbaPixel* to) const override;

private:
    struct Tap {
        int x, y;  // from the first pixel within reach
        float weight;
    };
    RgbaPixel pixelOf(FourFloats opaquePart, std::uint8_t ownAlpha) const;

    std::vector<Tap> taps;
    float sum = 0;          // of their weights
    bool compares = false;  // some of them are negative
    const float offset;
};

// The soft disc for large radii, in a time that doesn't depend on the radius.
class SoftDiscFilter final : public BlockFilter {
public:
    static constexpr int SmallestRadius = 4;

    SoftDiscFilter(int radius, bool restore);

protected:
    void filter(const Area& area, RgbaPixel* to) const override;

private:
    // Over its square, the disc is a sum of products of few cosines, exact to a few hundredths of a level:
    //     weight(x, y) = Σ factors[m][n] · cos(m·step·x) · cos(n·step·y)
    // And a sum with cosine weights slides on by adding one pixel and taking one away.
    static constexpr int Terms = 4;
    using Factors = std::array<std::array<float, Terms>, Terms>;
    struct Phases {  // cosines and sines of step, 2·step and 3·step at one place
        float cosine[Terms - 1], sine[Terms - 1];
    };
    struct Sliding;

    Factors factors;
    std::vector<Phases> phases;  // of each place, counted from the first pixel within reach
};
