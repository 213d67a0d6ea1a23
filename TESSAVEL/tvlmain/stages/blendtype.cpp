/*
 * Blends rows of pixels in the ways that layers, marks and effects ask for. The row functions turn
 * the number of the blend type into a template argument once for the row, so that the loops over
 * its pixels needn't choose. Most types then go through laid, which blends with the colour below
 * and allows for its transparency. Normal has vector loops of its own that must give the same
 * results, and Dissolve swaps whole pixels by a fixed noise. MixMarkRow instead gathers the paint
 * of overlapping marks, weighted by their coverage.
 */
#include "tvlmain/stages/blendtype.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <numbers>
#include <vector>

#include "tvlmain/stages/meanbrightness.h"
#include "tvlmain/texture/noisetexture.h"
#include "zuvcore/colour.h"
#include "zuvcore/newerprocessors.h"
#include "zuvvumo/cubemap.h"

using Zuv::Colour;

namespace {

// The cast cuts off towards zero, so the half has to carry the sign of the value: 2.5 becomes 3
// and -2.5 becomes -3.
int roundAway(float v) { return static_cast<int>(v + std::copysign(0.5f, v)); }

RgbPixel colourOf(RgbaPixel p) { return {p.red, p.green, p.blue}; }
RgbaPixel withAlpha(RgbPixel p, std::uint8_t alpha) { return {p.red, p.green, p.blue, alpha}; }

// A bit that is missing in one alpha is missing in the result, so 255 is left just when all are
// 255. An empty row counts as opaque.
bool isOpaque(const std::uint8_t* alpha, int count) {
    std::uint8_t all = 255;
    for (int i = 0; i < count; ++i) all &= alpha[i];
    return all == 255;
}

// The mix of a blend: f is the source's share of the result.
std::uint8_t mixed(int under, int target, float f) {
    // The step is rounded, not the sum: from 100 towards 50 with a share of 0.25 it is -12.5, so
    // -13, which gives 87. With f from 0 to 1 the result stays between the two colours and fits a
    // byte.
    return static_cast<std::uint8_t>(under + roundAway(static_cast<float>(target - under) * f));
}

// d scaled by a share f of the factor s / full.
std::uint8_t darkened(int d, int s, float full, float f) {
    // With d = 200, s = 51, full = 255 and f = 0.5 the factor 0.2 counts by half and becomes 0.6,
    // which gives 120.
    return static_cast<std::uint8_t>(
        roundAway(static_cast<float>(d) * (1 + (static_cast<float>(s) / full - 1) * f)));
}
std::uint8_t lightened(int d, int s, float full, float f) {
    // Darkening seen from white: d = 55 and s = 204 turn into 200 and 51, which darken to 120 at f
    // = 0.5, so the result is 135.
    return static_cast<std::uint8_t>(255 - darkened(255 - d, 255 - s, full, f));
}

// Blend types that work on one channel at a time: d is the colour under the source s.
template <BlendType type>
std::uint8_t blendChannel(int d, int s, float f) {
    using enum BlendType;
    if constexpr (type == Normal) return mixed(d, s, f);
    if constexpr (type == Multiply) return darkened(d, s, 255, f);
    if constexpr (type == Screen) return lightened(d, s, 255, f);
    if constexpr (type == Difference) return mixed(d, std::abs(s - d), f);
    // The target is s + d - 2sd / 255: black below gives the source, white below gives its
    // inverse.
    if constexpr (type == Exclusion)
        return mixed(d, static_cast<int>(std::lround(s * (255 - 2 * d) / 255.0 + d)), f);
    // With 127 as the full value both halves meet in the middle: s = 127 darkens by a factor of 1,
    // and s = 128 lightens by 127 / 127, so neither changes d.
    if constexpr (type == HardLight) return s >= 128 ? lightened(d, s, 127, f) : darkened(d, s, 127, f);
    // The formulas of HardLight, but d chooses. Here the factor can reach 255 / 127, and the
    // choice keeps the result in a byte: d is at most 127 when darkened, and so is 255 - d when
    // lightened.
    if constexpr (type == Overlay) return d >= 128 ? lightened(d, s, 127, f) : darkened(d, s, 127, f);
    // A source of 255 is caught before it makes the divisor zero, and black stays black even then.
    // With d = 50 and s = 155 the target is 50 * 255 / 100, cut to 127.
    if constexpr (type == ColourDodge)
        return mixed(d, d == 0 ? 0 : s == 255 ? 255 : std::min(255, d * 255 / (255 - s)), f);
    // ColourDodge mirrored: white stays white, and a source of 0 is caught before the division.
    // With d = 205 and s = 100 the target is 255 - 127 = 128.
    if constexpr (type == ColourBurn)
        return mixed(d, d == 255 ? 255 : s == 0 ? 0 : std::max(0, 255 - (255 - d) * 255 / s), f);
    if constexpr (type == SoftLight) {
        // Dodge and burn at half their reach. The divisor is 255 for s = 128 and for s = 127,
        // which leaves d alone, and falls to 128 at either end, which nearly doubles d or its
        // distance from white. So it can't become zero.
        const int target = s >= 128 ? (d == 0 ? 0 : std::min(255, d * 255 / (383 - s)))
                                    : (d == 255 ? 255 : std::max(0, 255 - (255 - d) * 255 / (s + 128)));
        return mixed(d, target, f);
    }
}

// Blend types that mix hue, lightness and saturation.
template <BlendType type>
RgbPixel blendHls(RgbPixel under, RgbPixel source, float f) {
    constexpr double pi = std::numbers::pi;
    const auto toColour = [](RgbPixel p) {
        return Colour::fromRGB(p.red / 255.0, p.green / 255.0, p.blue / 255.0);
    };
    const Colour s = toColour(source), d = toColour(under);
    const double hs = s.hlsHue().radians();
    double hue = d.hlsHue().radians(), lightness = d.lightness(), saturation = d.hlsSaturation();
    if constexpr (type == BlendType::Hue) {
        // From 10° to 350° the plain difference is 340°. Adding a turn makes the start 370°, so
        // that a share of 0.5 ends at 360° and not at 180° on the far side.
        if (std::abs(hs - hue) > pi) hue += hs < hue ? -2 * pi : 2 * pi;  // the shorter way round
        hue += f * (hs - hue);
    } else if constexpr (type == BlendType::Luminosity) {
        lightness += f * (s.lightness() - lightness);
    } else if constexpr (type == BlendType::Saturation) {
        saturation += f * (s.hlsSaturation() - saturation);
    } else {
        // Hue and saturation are mixed together as a point in a plane, with hue as the angle and
        // saturation as the distance from grey. Opposite hues of equal saturation thus meet in
        // grey halfway instead of passing through the hues between. The lightness stays that of
        // the colour below.
        const double x0 = saturation * std::cos(hue), y0 = saturation * std::sin(hue);
        const double x = x0 + f * (s.hlsSaturation() * std::cos(hs) - x0);
        const double y = y0 + f * (s.hlsSaturation() * std::sin(hs) - y0);
        saturation = std::hypot(x, y);
        hue = saturation == 0 ? 0 : std::atan2(y, x);
    }
    const Colour mix = Colour::fromHLS(Zuv::Angle::fromRadians(hue), lightness, saturation);
    const auto toByte = [](double v) { return static_cast<std::uint8_t>(std::lround(v * 255)); };
    return {toByte(mix.red()), toByte(mix.green()), toByte(mix.blue())};
}

template <BlendType type>
RgbPixel blendColour(RgbPixel under, RgbPixel source, float f) {
    using enum BlendType;
    if constexpr (type == Hue || type == Luminosity || type == Saturation || type == Chroma) {
        return blendHls<type>(under, source, f);
    } else if constexpr (type == Tint) {
        // The source is a copy, so it can be brought to the brightness of the colour below before
        // the plain mix.
        SetMeanBrightness(source, MeanBrightness(under));
        return blendColour<Normal>(under, source, f);
    } else if constexpr (type == Lighten || type == Darken) {
        return blendColour<Normal>(under, source, f);  // which of the two is chosen before
    } else {
        return {blendChannel<type>(under.red, source.red, f),
                blendChannel<type>(under.green, source.green, f),
                blendChannel<type>(under.blue, source.blue, f)};
    }
}

// Lighten and Darken choose by the whole pixel's brightness.
template <BlendType type>
bool isChosen(RgbPixel under, RgbPixel source) {
    // The unweighted sum of the channels decides. At equal sums neither type takes the source, and
    // laid keeps the colour below.
    const int u = under.red + under.green + under.blue, s = source.red + source.green + source.blue;
    if constexpr (type == BlendType::Lighten) return s > u;
    if constexpr (type == BlendType::Darken) return u > s;
    return true;
}

// What the alpha becomes when something of the given strength (0 to 1) lies on it; an exact half rounds down.
std::uint8_t raisedAlpha(int alpha, float rise) {
    // The rise comes in steps of alpha, already scaled by what is missing to 255: 2.5 raises by 2,
    // anything above it by 3.
    return static_cast<std::uint8_t>(std::min(255, alpha + static_cast<int>(std::ceil(rise - 0.5f))));
}

// The source laid on a pixel with a strength from 0 to 1. It meets the colour there only as far as there is
// one: over the rest it shows as it is.
template <BlendType type>
RgbaPixel laid(RgbaPixel under, RgbPixel source, float strength) {
    RgbPixel mix = source;
    // Below a wholly transparent pixel there is no colour to blend with, so the source goes in
    // unchanged and the strength shows in the alpha alone.
    if (under.alpha != 0) {
        const RgbPixel ground = colourOf(under);
        mix = isChosen<type>(ground, source) ? blendColour<type>(ground, source, strength) : ground;
        if (under.alpha != 255) {
            // The part of the source that lies over the pixel's transparent share. With an alpha
            // of 100 and a strength of 0.5 it is 77.5, so the plain source gets 77.5 / 177.5,
            // about 0.44, of the colour. The alpha rises by the same 77.5, rounded down to 177.
            const float alone = strength * static_cast<float>(255 - under.alpha);
            mix = blendColour<BlendType::Normal>(mix, source,
                                                 alone / (alone + static_cast<float>(under.alpha)));
        }
    }
    return {mix.red, mix.green, mix.blue,
            raisedAlpha(under.alpha, strength * static_cast<float>(255 - under.alpha))};
}

template <BlendType type>
void blendRgba(RgbaPixel* destination, const RgbaPixel* source, float opacity, int first, int end) {
    for (int i = first; i < end; ++i) {
        const RgbaPixel s = source[i];
        // Compares the whole pixel, not just its alpha: a source with alpha 0 but a colour still
        // hands that colour to a pixel that is itself transparent. The loops for Normal keep to
        // the same rule.
        if (s == RgbaPixel{}) continue;
        destination[i] = laid<type>(destination[i], colourOf(s), static_cast<float>(s.alpha) * opacity / 255);
    }
}

// What most layers and marks ask for has loops of its own: the same as blendRgba<Normal> and
// blendPaint<Normal>, without a branch, and with whole pixels in each number, so that the compiler makes
// vector code of them.

// All three colours of a pixel, each by blendChannel<Normal>.
inline std::uint32_t mixedColours(std::uint32_t underPixel, std::uint32_t targetPixel, float f) {
    const auto channel = [&](int shift) {
        const int under = static_cast<int>(underPixel >> shift & 255),
                  target = static_cast<int>(targetPixel >> shift & 255);
        return static_cast<std::uint32_t>(under + roundAway(static_cast<float>(target - under) * f)) << shift;
    };
    // The top byte stays zero, so that callers can put the alpha there.
    return channel(0) | channel(8) | channel(16);
}

// raisedAlpha, with a ceiling that old processors have, too.
inline int raisedAlphaPlainly(int alpha, float rise) {
    // The cast cuts off, and the comparison adds one if a fraction was left: a rise of 2.7 gives
    // 2.2, cut to 2, then 3. A rise of 0 gives -0.5, which is cut to 0 and adds nothing.
    const int whole = static_cast<int>(rise - 0.5f);
    return std::min(255, alpha + whole + (rise - 0.5f > static_cast<float>(whole)));
}

FOR_NEWER_PROCESSORS void blendNormal(RgbaPixel* __restrict destination, const RgbaPixel* __restrict source,
                                      float opacity, int count) {
    for (int i = 0; i < count; ++i) {
        std::uint32_t s, d;
        std::memcpy(&s, source + i, sizeof s);
        std::memcpy(&d, destination + i, sizeof d);
        const int alpha = static_cast<int>(s >> 24), underAlpha = static_cast<int>(d >> 24);
        // The strength is on a scale to 255 here, unlike in laid.
        const float strength = static_cast<float>(alpha) * opacity,
                    rest = static_cast<float>(255 - underAlpha);
        // Both mixing steps of laid in one share. With underAlpha = 100 and a strength of 127.5 it
        // is 255 / (155 + 200), about 0.72. A strength of 0 makes the divisor infinite and the
        // share 0, so the colour stays. A transparent pixel takes the source's colour whole,
        // unless the source is all zero.
        const float f = underAlpha == 0 ? static_cast<float>(s != 0)
                                        : 255 / (rest + 255 * static_cast<float>(underAlpha) / strength);
        const float rise = opacity * static_cast<float>(alpha * (255 - underAlpha)) / 255;
        const std::uint32_t mix =
            mixedColours(d, s, f) | static_cast<std::uint32_t>(raisedAlphaPlainly(underAlpha, rise)) << 24;
        std::memcpy(static_cast<void*>(destination + i), &mix, sizeof mix);
    }
}

enum class Stretch { Empty, Opaque, Mixed };

// What a layer brings there: nothing, only its own pixels, or a mix with what lies below.
FOR_NEWER_PROCESSORS Stretch stretchOf(const RgbaPixel* __restrict layer, float opacity, int count) {
    // One gathers the bits set in some pixel, the other those set in all of them, so both
    // questions are answered by a loop without branches.
    std::uint32_t any = 0, all = ~any;
    for (int i = 0; i < count; ++i) {
        std::uint32_t s;
        std::memcpy(&s, layer + i, sizeof s);
        any |= s, all &= s;
    }
    if (any == 0) return Stretch::Empty;
    // An opaque source counts as such at full opacity alone; anything less lets the colour below
    // through.
    return all >> 24 == 255 && opacity == 1 ? Stretch::Opaque : Stretch::Mixed;
}

// The same as blendNormal. Most of most layers is empty or opaque, which is quickly found out.
void layNormal(RgbaPixel* destination, const RgbaPixel* source, float opacity, int count) {
    constexpr int Length = 64;
    int mixed = 0;  // from here on it waits to be blended
    for (int at = 0; at < count; at += Length) {
        const int length = std::min(Length, count - at);
        const Stretch kind = stretchOf(source + at, opacity, length);
        if (kind == Stretch::Mixed) continue;
        // Neighbouring mixed stretches go out in one call. If the first three are mixed and the
        // fourth is empty, the 192 pixels before it are blended here, and the next batch starts at
        // 256.
        blendNormal(destination + mixed, source + mixed, opacity, at - mixed);
        // At full strength over any alpha the share in blendNormal is 1 and the alpha becomes 255,
        // so a plain copy gives the same.
        if (kind == Stretch::Opaque) std::copy_n(source + at, length, destination + at);
        mixed = at + length;
    }
    // Blends what is still waiting at the end. If the last stretch was empty or opaque, mixed
    // equals count and nothing is left to do.
    blendNormal(destination + mixed, source + mixed, opacity, count - mixed);
}

FOR_NEWER_PROCESSORS void blendPaintNormal(RgbaPixel* destination, const RgbPixel* paint,
                                           const RgbaPixel* underRow, float opacity, const float* coverage,
                                           int count) {
    constexpr int Block = 64;
    std::uint32_t colours[Block];
    for (int first = 0; first < count; first += Block) {
        const int size = std::min(Block, count - first);
        for (int i = 0; i < size; ++i) {
            const RgbPixel colour = paint[first + i];
            // Packs the three bytes into one number in the order that mixedColours takes apart,
            // red lowest. With the packing in a loop of its own, the next one handles numbers of
            // one size.
            colours[i] = colour.red | colour.green << 8 | colour.blue << 16;
        }
        for (int i = 0; i < size; ++i) {
            std::uint32_t u, d;
            std::memcpy(&u, underRow + first + i, sizeof u);
            std::memcpy(&d, destination + first + i, sizeof d);
            const int underAlpha = static_cast<int>(u >> 24);
            const float strength = coverage[first + i] * opacity, rest = static_cast<float>(255 - underAlpha);
            // The share of blendNormal for a strength from 0 to 1: an alpha of 100 and a strength
            // of 0.5 again give 255 / (155 + 200). A strength of 0 over a visible pixel gives 0.
            const float f = underAlpha == 0 ? 1.0f : 255 / (rest + static_cast<float>(underAlpha) / strength);
            // Where nothing is laid the alpha stays.
            const int raised = raisedAlphaPlainly(underAlpha, strength * rest), kept = -int(strength == 0);
            // As a mask, kept has either all bits or none, and so takes the alpha from the
            // destination or from the raised value without a branch.
            const std::uint32_t mix = mixedColours(u, colours[i], f) |
                                      static_cast<std::uint32_t>(raised & ~kept) << 24 |
                                      (d & static_cast<std::uint32_t>(kept) << 24);
            std::memcpy(static_cast<void*>(destination + first + i), &mix, sizeof mix);
        }
    }
}

// Below which the noise of this share of all pixels lies. Its values aren't spread evenly; they come again
// every 256 pixels.
float noiseOfShare(float share) {
    static const std::vector<float> sorted = [] {
        constexpr int period = 256;
        std::vector<float> all;
        all.reserve(period * period);
        for (int y = 0; y < period; ++y)
            for (int x = 0; x < period; ++x) all.push_back(DissolveNoise::shared().alpha(x, y, 0, 0));
        std::ranges::sort(all);
        return all;
    }();
    // In the sorted values a share of 0.25 points to entry 16384 of 65536, below which a quarter
    // of them lies. A full share would point past the end and gets a bound of 2 instead. The share
    // mustn't be negative; dissolves sees to that.
    return share >= 1 ? 2 : sorted[static_cast<std::size_t>(share * static_cast<float>(sorted.size()))];
}

// The dissolve blend takes whole pixels, as many as the strength says, by a noise that is fixed to the
// document.
bool dissolves(float strength, int x, int y, int cubeFace) {
    // Written this way round, the test also turns away a strength that is not a number, which
    // would otherwise become an index.
    if (!(strength > 0)) return false;
    const auto isBorder = [=](int at) { return at % cubeFace == 0 || at % cubeFace == cubeFace - 1; };
    PixelPoint place{x, y};
    // Pixels on the border of a cube face have copies on other faces. All of them look up the
    // noise at one agreed place, so that they dissolve together. Without a cube cubeFace is 0, and
    // the remainder mustn't be taken.
    if (cubeFace > 0 && (isBorder(x) || isBorder(y))) place = CanonicalCubePixel(cubeFace, place);
    return noiseOfShare(strength) > DissolveNoise::shared().alpha(place.x, place.y, 0, 0);
}

// Calls work.operator()<type>() for the type of that number; a number that is none does nothing.
template <int type = 0, typename Work>
void withBlendType(int number, const Work& work) {
    if constexpr (type < BlendTypeCount) {
        if (number == type)
            work.template operator()<static_cast<BlendType>(type)>();
        else
            withBlendType<type + 1>(number, work);
    }
}

// Whether a mark leaves all opaque. The first one takes nothing of what was there.
FOR_NEWER_PROCESSORS bool staysOpaque(const std::uint8_t* alpha, const std::uint8_t* mixedAlpha,
                                      const float* mark, const float* covered, int count) {
    int clear = 0;
    for (int i = 0; i < count; ++i) {
        // Where the mark is all that covers the pixel, its share is 1 and the old alpha doesn't
        // count: isFirst - 1 is then 0 and masks it out. Otherwise it is -1, with all bits set,
        // and the old alpha has to be 255, too.
        const int isFirst = mark[i] == covered[i];
        clear |= (255 - alpha[i]) | ((255 - mixedAlpha[i]) & (isFirst - 1));
    }
    return clear == 0;
}

}  // namespace

int BlendModeMessage(int type) {
    constexpr int Unknown = 10034;
    constexpr int names[] = {10169, 10170, 10171, 10172, 10177, 10178, 10179, 10180, 10181,
                             10182, 10183, 10184, 10185, 10186, 10187, 10188, 10189, 10190};
    // The table is read by the number of the type, so its entries must stand in the order of
    // BlendType. A type added without a name stops the build here.
    static_assert(std::size(names) == BlendTypeCount);
    return type >= 0 && type < BlendTypeCount ? names[type] : Unknown;
}

void BlendRgbaRow(RgbaPixel* destination, const RgbaPixel* source, int type, float opacity, int first,
                  int end, int x, int y, int cubeFace) {
    withBlendType(type, [&]<BlendType known>() {
        if constexpr (known == BlendType::Dissolve) {
            for (int i = first; i < end; ++i) {
                const RgbaPixel s = source[i];
                // x is the place of index 0 of the row, not of first, so i is added whole. A pixel
                // that is taken becomes opaque; its own alpha has already counted in the odds.
                if (dissolves(static_cast<float>(s.alpha) * opacity / 255, x + i, y, cubeFace))
                    destination[i] = {s.red, s.green, s.blue, 255};
            }
        } else if constexpr (known == BlendType::Normal) {
            layNormal(destination + first, source + first, opacity, end - first);
        } else {
            blendRgba<known>(destination, source, opacity, first, end);
        }
    });
}

void BlendPaintRow(RgbaPixel* destination, const RgbPixel* paint, const RgbaPixel* under, int type,
                   float opacity, const float* coverage, int first, int end, int x, int y, int cubeFace,
                   const std::uint8_t* alpha) {
    // Paint that is opaque throughout is treated as paint without alphas, which lets Normal take
    // its faster loop.
    if (alpha && isOpaque(alpha + first, end - first)) alpha = nullptr;
    withBlendType(type, [&]<BlendType known>() {
        if constexpr (known == BlendType::Dissolve) {
            // Each pixel of the range is written: where the paint isn't taken, the pixel of the
            // row below is copied.
            for (int i = first; i < end; ++i)
                destination[i] = dissolves(coverage[i] * opacity, x + i, y, cubeFace)
                                     ? withAlpha(paint[i], alpha ? alpha[i] : 255)
                                     : under[i];
        } else if constexpr (known == BlendType::Normal) {
            if (!alpha)
                return blendPaintNormal(destination + first, paint + first, under + first, opacity,
                                        coverage + first, end - first);
            // Here the paint's alpha is part of the target that the pixel moves towards. The other
            // types count it as strength instead: an alpha of 51 with a strength of 0.5 lays the
            // paint on with 0.1.
            for (int i = first; i < end; ++i)
                destination[i] = PixelTowards(under[i], withAlpha(paint[i], alpha[i]), coverage[i] * opacity);
        } else {
            for (int i = first; i < end; ++i) {
                const float strength = coverage[i] * opacity;
                destination[i] = laid<known>(
                    under[i], paint[i], alpha ? strength * static_cast<float>(alpha[i]) / 255 : strength);
            }
        }
    });
}

FOR_NEWER_PROCESSORS void MixMarkRow(RgbPixel* __restrict mixed, const RgbPixel* __restrict paint,
                                     const float* __restrict mark, const float* __restrict covered,
                                     int count) {
    for (int i = 0; i < count; ++i) {
        // What this mark adds, as a share of all that covers the pixel so far. A mark of 0.25 in a
        // cover of 0.5 gets half, so 100 below a paint of 200 becomes 150. The first mark has a
        // share of 1 and replaces what was there.
        const float share = mark[i] / covered[i];
        const auto channel = [share](int from, int to) {
            // Rounds halves away from zero with the largest float below 0.5. With 0.5 itself, a
            // way of 0.49999997 would be rounded up to 1 by the addition, before the cast.
            const float way = static_cast<float>(to - from) * share;
            return static_cast<std::uint8_t>(from +
                                             static_cast<int>(way + std::copysign(0x1.fffffep-2f, way)));
        };
        const RgbPixel from = mixed[i], to = paint[i];
        mixed[i].red = channel(from.red, to.red);
        mixed[i].green = channel(from.green, to.green);
        mixed[i].blue = channel(from.blue, to.blue);
    }
}

void MixMarkRow(RgbPixel* mixed, std::uint8_t* mixedAlpha, const RgbPixel* paint, const std::uint8_t* alpha,
                const float* mark, const float* covered, int count) {
    // If the result is opaque throughout, the colours can be mixed without regard to alpha. The
    // alphas are then set outright, since below a first mark mixedAlpha may hold something else.
    if (staysOpaque(alpha, mixedAlpha, mark, covered, count)) {
        MixMarkRow(mixed, paint, mark, covered, count);
        std::fill_n(mixedAlpha, count, std::uint8_t(255));
        return;
    }
    for (int i = 0; i < count; ++i) {
        // Colour and alpha move together, by the same share as in the loop without alphas.
        const RgbaPixel mix = PixelTowards(withAlpha(mixed[i], mixedAlpha[i]), withAlpha(paint[i], alpha[i]),
                                           mark[i] / covered[i]);
        mixed[i] = colourOf(mix);
        mixedAlpha[i] = mix.alpha;
    }
}
