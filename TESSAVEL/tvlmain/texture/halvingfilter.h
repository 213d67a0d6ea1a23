#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "zuvvumo/pixel.h"

// Halves an image, row by row: each texel is made of four by four, weighted (1, 7, 7, 1) × (1, 7, 7, 1), and
// colours also by how much they cover.
class HalvingFilter {
public:
    HalvingFilter(int width, bool hasColour, bool hasAlpha)
        : hasColour_(hasColour), hasAlpha_(hasAlpha), columns_(std::size_t(width)) {}

    void clear() { std::fill(columns_.begin(), columns_.end(), Sum{}); }

    // The row for one of the four taps. Planes that the image lacks are null.
    void addRow(int tap, const RgbPixel* colour, const std::uint8_t* alpha) {
        for (std::size_t x = 0; x < columns_.size(); ++x)
            columns_[x].add(term(colour ? colour + x : nullptr, alpha ? alpha[x] : 255), Weights[tap]);
    }

    // The texel that these columns give; negative ones are clear.
    void put(const std::array<int, 4>& columns, RgbPixel* colour, std::uint8_t* alpha) const {
        Sum sum;
        for (std::size_t tap = 0; tap < 4; ++tap)
            if (columns[tap] >= 0) sum.add(columns_[std::size_t(columns[tap])], Weights[tap]);
        finish(sum, colour, alpha);
    }

    struct Sum {
        std::uint32_t alpha = 0, red = 0, green = 0, blue = 0;

        void add(const Sum& other, std::uint32_t weight) {
            alpha += other.alpha * weight;
            red += other.red * weight;
            green += other.green * weight;
            blue += other.blue * weight;
        }
    };
    static constexpr std::uint32_t Weights[4] = {1, 7, 7, 1};

    // One texel's share; the colour may be null.
    static Sum term(const RgbPixel* colour, std::uint32_t alpha) {
        if (!colour) return {alpha, 0, 0, 0};
        return {alpha, alpha * colour->red, alpha * colour->green, alpha * colour->blue};
    }

    void finish(const Sum& sum, RgbPixel* colour, std::uint8_t* alpha) const {
        if (hasAlpha_ && alpha) *alpha = std::uint8_t((sum.alpha + 128) / 256);
        if (!hasColour_ || !colour || sum.alpha == 0) return;
        const auto channel = [&](std::uint32_t c) { return std::uint8_t((c + sum.alpha / 2) / sum.alpha); };
        *colour = {channel(sum.red), channel(sum.green), channel(sum.blue)};
    }

private:
    bool hasColour_, hasAlpha_;
    std::vector<Sum> columns_;
};
