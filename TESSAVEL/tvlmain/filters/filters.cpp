/*
 * Turns the settings of the filter tool into the stage that paints that filter. MakeFilter picks
 * by kind, limits many of the values on the way, and leaves the sums for kernels and slopes to the
 * helpers at the top. Posterising branches once more, and for palettes and regions the wishes are
 * first gathered by PaletteWantedBy and RegionsWantedBy, which callers can also use on their own.
 * KeepsPicture answers from the same settings without making a stage. Nothing is remembered
 * between calls.
 */
#include "tvlmain/filters/filters.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tvlmain/edges/edges.h"
#include "tvlmain/filters/filtereffect.h"
#include "tvlmain/filters/halftonefilter.h"
#include "tvlmain/filters/kuwaharafilter.h"
#include "tvlmain/filters/majorityfilter.h"
#include "tvlmain/filters/pointfilters.h"
#include "tvlmain/filters/randomfilter.h"
#include "tvlmain/segment/classifytool.h"
#include "tvlmain/segment/segmentationfilter.h"

using Zuv::MakeHandle;

namespace {

using Weights = FilterSettings::Weights;

// Around the pixel, light falls in from one of eight directions.
constexpr std::array<std::array<int, 9>, 8> embossWeights = {{
    {1, 1, 0, 1, 0, -1, 0, -1, -1},
    {1, 1, 1, 0, 0, 0, -1, -1, -1},
    {0, 1, 1, -1, 0, 1, -1, -1, 0},
    {1, 0, -1, 1, 0, -1, 1, 0, -1},
    {-1, 0, 1, -1, 0, 1, -1, 0, 1},
    {0, -1, -1, 1, 0, -1, 1, 1, 0},
    {-1, -1, -1, 0, 0, 0, 1, 1, 1},
    {-1, -1, 0, -1, 0, 1, 0, 1, 1},
}};

// The weights of each direction add up to 0, so an even area comes out as the middle grey that is
// added, and only differences between neighbours make it lighter or darker.
Zuv::Handle<EffectTool> makeEmboss(int direction, bool restore) {
    constexpr int MiddleGrey = 128;
    Weights weights{};
    const auto& around = embossWeights[std::clamp(direction, 0, 7)];
    // Fills the inner 3 by 3 of the 5 by 5 table and leaves the outer ring 0. For example, i = 5
    // goes to row 2, column 3, just right of the centre.
    for (int i = 0; i < 9; ++i) weights[1 + i / 3][1 + i % 3] = around[i];
    return MakeHandle<FilterEffect>(Kernel::fromTable(weights, 1), MiddleGrey, restore);
}

// Strengths 0 to 2 look at the 8 pixels around, 3 to 5 at 24. Within each, a higher one is gentler.
Zuv::Handle<EffectTool> makeSharpen(int sharpness, bool restore) {
    sharpness = std::clamp(sharpness, 0, 5);
    // A sharpness of 4 gives reach 2 and divisor 2, one of 2 gives reach 1 and divisor 3.
    const int reach = sharpness < 3 ? 1 : 2, divisor = sharpness % 3 + 1;
    Weights weights{};
    for (int y = 2 - reach; y <= 2 + reach; ++y)
        for (int x = 2 - reach; x <= 2 + reach; ++x) weights[y][x] = -1;
    // Overwrites the -1 that the loop put in the centre. All weights must add up to the divisor,
    // or even areas would change their brightness: at sharpness 4 the centre is 24 + 2 = 26, less
    // 24 neighbours leaves 2, and 2 / 2 is 1.
    weights[2][2] = (2 * reach + 1) * (2 * reach + 1) - 1 + divisor;
    return MakeHandle<FilterEffect>(Kernel::fromTable(weights, divisor), 0, restore);
}

Zuv::Handle<EffectTool> makeSmoothing(const FilterSettings& s) {
    if (s.keepEdge) return MakeHandle<KuwaharaFilter>(std::clamp(s.kOrder, 3, 9), s.restore);
    const int radius = std::clamp(s.range, 0, 100);
    // Small discs go through a table of weights, larger ones have a stage of their own.
    if (radius < SoftDiscFilter::SmallestRadius)
        return MakeHandle<FilterEffect>(Kernel::softDisc(radius), 0, s.restore);
    return MakeHandle<SoftDiscFilter>(radius, s.restore);
}

// From a percentage to the slope of a line: -100 level, 0 as it is, 100 upright.
double slopeOf(float percent) {
    // The percentage becomes an angle from 0 to 90 degrees: 0 gives 45 degrees and slope 1, 50
    // gives 67.5 degrees and about 2.41. At 100 the slope is huge but still finite, since pi / 2
    // isn't exact in a double.
    return std::tan((std::clamp(percent, -100.0f, 100.0f) / 100 + 1) * std::numbers::pi / 4);
}

}  // namespace

Zuv::Handle<EffectTool> MakePosteriseFilter(const FilterSettings& s) {
    switch (s.posteriseType) {
        case FilterSettings::Channels:
        case FilterSettings::HueLightnessSaturation:
            return MakeHandle<PosteriseFilter>(std::clamp(s.levels, 2, 30),
                                               s.posteriseType == FilterSettings::HueLightnessSaturation,
                                               s.restore);
        case FilterSettings::PickerPalette:
            return MakeUserPaletteFilter(s.restore);
        case FilterSettings::PaletteOfSize:
        case FilterSettings::PaletteOfError:
            return MakePicturePaletteFilter(PaletteWantedBy(s));
        default:
            return nullptr;
    }
}

// Sets either the size or the error and leaves the other at its default. Any type but
// PaletteOfSize is taken to go by error.
PaletteWanted PaletteWantedBy(const FilterSettings& s) {
    if (s.posteriseType == FilterSettings::PaletteOfSize)
        return {.size = std::clamp(s.paletteSize, 2, 1024), .restore = s.restore};
    return {.error = std::max(s.paletteError, 0.02f), .restore = s.restore};
}

ClassifySettings RegionsWantedBy(const FilterSettings& s) {
    ClassifySettings wanted = s.classify;
    // The filter's own restore wins over the one stored among the classify settings.
    wanted.restore = s.restore;
    return wanted;
}

Zuv::Handle<EffectTool> MakeFilter(const FilterSettings& s) {
    switch (s.kind) {
        case FilterSettings::Smooth:
            return makeSmoothing(s);
        case FilterSettings::Emboss:
            return makeEmboss(s.emboss, s.restore);
        case FilterSettings::Noise:
            // Put this way round, the test also turns away a NaN.
            if (!(s.noise > 0)) return nullptr;
            return MakeHandle<RandomFilter>(s.noise, s.dist, std::max(s.size, 0.0f), s.restore);
        case FilterSettings::Custom:
            // A scale of 0 counts as 1, so that the weights are never divided by 0.
            return MakeHandle<FilterEffect>(Kernel::fromTable(s.weights, s.scale == 0 ? 1 : s.scale),
                                            s.offset, s.restore);
        case FilterSettings::Halftone:
            return MakeHandle<HalftoneFilter>(s);
        case FilterSettings::Brightness:
            // The second value runs from -1 at brightness -100 over 1 at 0 to 3 at 100.
            return MakeHandle<BrightnessFilter>(
                slopeOf(s.contrast), 1 + std::clamp(s.brightness, -100.0f, 100.0f) / 50, s.restore);
        case FilterSettings::Hue:
            return MakeHandle<HueFilter>(slopeOf(s.saturation), s.hue, s.restore);
        case FilterSettings::Posterise:
            return MakePosteriseFilter(s);
        case FilterSettings::Majority: {
            const int radius = std::clamp(s.kernel, 1, 12);
            if (s.majorityType == FilterSettings::OneColour)
                return MakeHandle<MajorityFilter>(radius, s.restore);
            if (s.majorityType == FilterSettings::OneBrightness)
                return MakeHandle<IMajorityFilter>(radius, s.restore);
            return nullptr;
        }
        case FilterSettings::Sharpen:
            return makeSharpen(s.sharpness, s.restore);
        case FilterSettings::Classify:
            return MakeClassifyTool(RegionsWantedBy(s), s.classification);
        case FilterSettings::Edges: {
            // What isn't set below keeps the default of EdgeSettings.
            EdgeSettings edges;
            edges.type = s.edgeType;
            edges.order = s.edgeOrder, edges.k = s.edgeK, edges.kg = s.edgeKg, edges.kl = s.edgeKl;
            edges.colourStep = s.rgbStep, edges.contours = s.contours;
            edges.useRestore = s.restore;
            return MakeEdgeSmoothing(edges, s.edgeDirection);
        }
        default:
            return nullptr;
    }
}

bool KeepsPicture(const FilterSettings& s) {
    // The picture as it was loaded may differ from the one there now, so even a filter that
    // changes no colour can paint something.
    if (s.restore) return false;
    switch (s.kind) {
        case FilterSettings::Custom: {
            // A lone centre weight equal to the scale comes to 1 after the division, which gives
            // back the pixel itself.
            FilterSettings::Weights only{};
            only[2][2] = s.scale;
            return s.weights == only && s.offset == 0;
        }
        case FilterSettings::Brightness:
            return s.contrast == 0 && s.brightness == 0;
        case FilterSettings::Hue:
            return s.saturation == 0 && s.hue == 0;
        default:
            return false;
    }
}
