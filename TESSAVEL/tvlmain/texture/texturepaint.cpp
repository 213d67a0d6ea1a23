/*
 * Turns texture samples into the coverage and colour of stroke pixels, and previews the same
 * result in swatches and thumbs. A threshold, when on, compares the picture's brightness with the
 * sample's strength; otherwise the sample's alpha alone scales the coverage. Previews have no
 * picture beneath them, so they let the brightness rise from left to right. Strokes and previews
 * share one threshold function, so a change there shows in both.
 */
#include "tvlmain/texture/texturepaint.h"

#include <algorithm>
#include <cstring>

#include "tvlmain/toolboxstate.h"
#include "zuvcore/rounding.h"

namespace {

constexpr RgbPixel White{255, 255, 255};

template <class Pixel>
float brightnessOf(const Pixel& p) {
    return float(p.red + p.green + p.blue) / 765;
}

// With an amount from 0 to 1 the result stays between both colours, so the cast can't wrap. From
// 200 to 100 by 0.25 gives 175.
RgbPixel mixed(RgbPixel from, RgbPixel to, float amount) {
    const auto channel = [amount](int a, int b) {
        return std::uint8_t(a + Zuv::RoundToPixel(double(float(b - a) * amount)));
    };
    return {channel(from.red, to.red), channel(from.green, to.green), channel(from.blue, to.blue)};
}

}  // namespace

float ApplyTextureThreshold(const TextureThreshold& threshold, float coverage, const TextureSample& sample,
                            float brightness, unsigned channels) {
    const bool coloured = channels & TextureChannels::HasColour,
               covers = channels & TextureChannels::HasCoverage;
    if (!coloured && !covers) return coverage;
    // A negative range, with light below dark, turns the comparison round. A range of zero would
    // divide by zero, so it becomes a hard step at dark.
    const float range = threshold.light - threshold.dark;
    const float level = range != 0                    ? (brightness - threshold.dark) / range
                        : brightness > threshold.dark ? 1.0f
                                                      : 0.0f;
    // A coloured texture whose coverage isn't from an alpha channel is as strong as its colour is
    // bright.
    const bool byAlpha = covers && (!coloured || channels & TextureChannels::HasAlpha);
    const float strength = byAlpha ? sample.alpha : brightnessOf(sample.colour);
    const float excess = level - (1 - threshold.softness) * strength;
    if (excess > threshold.softness) return 0;
    // Softness is above zero here, since excess is positive and no greater than it. With softness
    // 0.2 and strength and level both 0.5, excess is 0.1 and rest 0.5, which halves the coverage.
    if (excess > 0) {
        const float rest = 1 - excess / threshold.softness;
        coverage *= rest * rest * (3 - 2 * rest);
    }
    // Without colour, alpha has already counted as the strength, so it isn't applied twice.
    return coloured && covers ? coverage * sample.alpha : coverage;
}

void TexturePaint::lay(StageRow& row, int pixel, const TextureSample& sample) const {
    float& coverage = row.coverage[pixel];
    if (threshold.on) {
        const RgbaPixel seen = (threshold.current ? row.composite : row.base)[pixel];
        // Where the picture is fully transparent there is no brightness to compare, so nothing is
        // laid.
        coverage = seen.alpha == 0
                       ? 0
                       : ApplyTextureThreshold(threshold, coverage, sample, brightnessOf(seen), channels);
    } else if (channels & TextureChannels::HasCoverage) {
        coverage *= sample.alpha;
    }
    const float amount = Toolbox().textureOpacityFactor();
    // The negated comparisons also stop at NaN. By now the coverage is written, so a texture
    // without colour still shapes the stroke.
    if (!(channels & TextureChannels::HasColour) || !(amount > 0) || !(coverage > 0)) return;
    row.colour[pixel] = amount >= 1 ? sample.colour : mixed(row.colour[pixel], sample.colour, amount);
}

float TexturePaint::weight(const TextureSample& sample, float brightness) const {
    return threshold.on ? ApplyTextureThreshold(threshold, 1, sample, brightness, channels) : sample.alpha;
}

void TexturePaint::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b,
                              const Sampler& sample) const {
    // Pixels are written without gaps between rows. The ramp starts at 0 and stays below 1: for a
    // width of 4 it is 0, 0.25, 0.5 and 0.75.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x, ++pixels) {
            const TextureSample seen = sample(x, y);
            const RgbPixel full = channels & TextureChannels::HasColour ? seen.colour : b;
            *pixels = isPlainColour() ? full : mixed(a, full, weight(seen, float(x) / float(width)));
        }
}

Zuv::Handle<Thumb> TexturePaint::thumbnail(ThumbInfo& info, const Sampler& sample) const {
    const int width = std::max(info.width, 1), height = std::max(info.height, 1);
    const auto make = [&]<class Pixel>(int type, auto pixelOf) -> Zuv::Handle<Thumb> {
        info.colourType = type;
        info.size = 0;
        auto thumb = Zuv::MakeHandle<VectorThumb<Pixel>>(width, height);
        std::size_t i = 0;
        // The thumb's rows are stored from the bottom up, while the sampler counts from the top.
        for (int y = height - 1; y >= 0; --y)
            for (int x = 0; x < width; ++x, ++i)
                thumb->pixels[i] = pixelOf(sample(x, y), float(x) / float(width));
        return thumb;
    };
    if (!(channels & TextureChannels::HasColour))
        return make.operator()<std::uint8_t>(ThumbInfo::Grey, [&](const TextureSample& seen, float ramp) {
            return Zuv::RoundToByte(double(weight(seen, ramp) * 255));
        });
    return make.operator()<std::uint16_t>(ThumbInfo::Colour, [&](const TextureSample& seen, float ramp) {
        const RgbPixel c = isPlainColour() ? seen.colour : mixed(White, seen.colour, weight(seen, ramp));
        // Five bits of red, six of green and five of blue, high byte first. Copying the bytes
        // keeps that order on any machine: 255, 128, 8 becomes FC 01.
        const std::uint8_t bytes[] = {std::uint8_t((c.red & 0xF8) | c.green >> 5),
                                      std::uint8_t((c.green << 3 & 0xE0) | c.blue >> 3)};
        std::uint16_t packed;
        std::memcpy(&packed, bytes, sizeof packed);
        return packed;
    });
}
