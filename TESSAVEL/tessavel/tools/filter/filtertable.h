/*
 * Lists for each setting the key it is stored under, the member that holds it, its limits if it
 * has any, and a test for the filter it belongs to. CSetFilter loads and saves by these tables,
 * and the rows of the panel take the limits of their fields from them, so a limit changed here
 * changes both. The edges have a second table because most of its tests need the type of edges,
 * which load() sets between the two. The classifying settings are a struct of their own and have a
 * third.
 */
#pragma once

#include "tvlmain/filters/filtersettings.h"
#include "tvlmain/styles/settingstable.h"

// How preferences and styles hold the filters, and the limits. A style has the values of its own filter
// alone.

template <int kind>
bool IsFilter(const FilterSettings& filter) {
    // Being a template, it gives a plain function for each kind, whose address can stand in a
    // constexpr table.
    return filter.kind == kind;
}
template <int type>
bool FiltersEdges(const FilterSettings& filter) {
    // For settings that belong to one type of edges only. The answer is right only once both the
    // kind and the type have been loaded.
    return filter.kind == FilterSettings::Edges && filter.edgeType == type;
}

// LeastFactor keeps settings that are divided by above 0. FarthestValue bounds what has no natural
// limit; readWeights() holds the weights to it too, and the buffer in textOf() is large enough for
// numbers up to it.
inline constexpr double LeastFactor = 1e-6, FarthestValue = 1e6;

// These are the outer limits, and a slider may cover less: cluster goes up to 255 here but to 20
// on its slider. The amount has no test because it applies to every filter. The scale's limits
// take in 0, which load() and the setter in the panel refuse separately. The kind, the type of
// edges and the weights aren't here, as CSetFilter::load() and save() convert them by hand. A
// changed key would no longer find the values stored under the old one.
inline constexpr Setting<FilterSettings> FilterTable[] = {
    Setting<FilterSettings>(L"Amount", &FilterSettings::amount, 0, 100).ifMissing(100),
    {L"Scale", &FilterSettings::scale, -FarthestValue, FarthestValue, IsFilter<FilterSettings::Custom>},
    {L"Offset", &FilterSettings::offset, -FarthestValue, FarthestValue, IsFilter<FilterSettings::Custom>},
    {L"Noise", &FilterSettings::noise, LeastFactor, FarthestValue, IsFilter<FilterSettings::Noise>},
    {L"Dist", &FilterSettings::dist, LeastFactor, FarthestValue, IsFilter<FilterSettings::Noise>},
    {L"Size", &FilterSettings::size, 0, FarthestValue, IsFilter<FilterSettings::Noise>},
    {L"KeepEdge", &FilterSettings::keepEdge, IsFilter<FilterSettings::Smooth>},
    {L"KOrder", &FilterSettings::kOrder, 3, 9, IsFilter<FilterSettings::Smooth>},
    {L"Range", &FilterSettings::range, 0, 100, IsFilter<FilterSettings::Smooth>},
    Setting<FilterSettings>(L"Emboss", &FilterSettings::emboss, 0, 7, IsFilter<FilterSettings::Emboss>)
        .orIgnored(),
    Setting<FilterSettings>(L"HalfType", &FilterSettings::halfType, IsFilter<FilterSettings::Halftone>)
        .oneOf(FilterSettings::HalftoneCount),
    Setting<FilterSettings>(L"ColourType", &FilterSettings::colourType, IsFilter<FilterSettings::Halftone>)
        .oneOf(FilterSettings::InkCount),
    {L"RandomDither", &FilterSettings::randomDither, IsFilter<FilterSettings::Halftone>},
    {L"ErrorDiffusion", &FilterSettings::errorDiffusion, IsFilter<FilterSettings::Halftone>},
    {L"Bias", &FilterSettings::bias, 0, 1, IsFilter<FilterSettings::Halftone>},
    {L"Cluster", &FilterSettings::cluster, 4, 255, IsFilter<FilterSettings::Halftone>},
    {L"Interval", &FilterSettings::interval, 1, 20, IsFilter<FilterSettings::Halftone>},
    {L"PlaneScale", &FilterSettings::planeScale, 0, FarthestValue, IsFilter<FilterSettings::Halftone>},
    {L"Smudge", &FilterSettings::smudge, 0, 100, IsFilter<FilterSettings::Halftone>},
    {L"Freq", &FilterSettings::freq, 0, FarthestValue, IsFilter<FilterSettings::Halftone>},
    {L"Angle", &FilterSettings::angle, -FarthestValue, FarthestValue, IsFilter<FilterSettings::Halftone>},
    {L"Align", &FilterSettings::align, IsFilter<FilterSettings::Halftone>},
    {L"Crosshatch", &FilterSettings::crosshatch, IsFilter<FilterSettings::Halftone>},
    {L"Contrast", &FilterSettings::contrast, -100, 100, IsFilter<FilterSettings::Brightness>},
    {L"Brightness", &FilterSettings::brightness, -100, 100, IsFilter<FilterSettings::Brightness>},
    {L"Saturation", &FilterSettings::saturation, -100, 100, IsFilter<FilterSettings::Hue>},
    {L"Hue", &FilterSettings::hue, -FarthestValue, FarthestValue, IsFilter<FilterSettings::Hue>},
    {L"Levels", &FilterSettings::levels, 2, 30, IsFilter<FilterSettings::Posterise>},
    {L"PaletteSize", &FilterSettings::paletteSize, 2, 1024, IsFilter<FilterSettings::Posterise>},
    {L"PaletteError", &FilterSettings::paletteError, 0.02, 300, IsFilter<FilterSettings::Posterise>},
    Setting<FilterSettings>(L"PosteriseType", &FilterSettings::posteriseType,
                            IsFilter<FilterSettings::Posterise>)
        .oneOf(FilterSettings::PosteriseCount),
    {L"Kernel", &FilterSettings::kernel, 1, 12, IsFilter<FilterSettings::Majority>},
    Setting<FilterSettings>(L"MajorityType", &FilterSettings::majorityType,
                            IsFilter<FilterSettings::Majority>)
        .oneOf(FilterSettings::WinnerCount),
    {L"Sharpness", &FilterSettings::sharpness, 0, 5, IsFilter<FilterSettings::Sharpen>},
};
// After the sort of edges.
inline constexpr Setting<FilterSettings> FilterEdgeTable[] = {
    {L"EdgeDirection", &FilterSettings::edgeDirection, 0, 1, IsFilter<FilterSettings::Edges>},
    {L"EdgeOrder", &FilterSettings::edgeOrder, 0, 1, FiltersEdges<EdgeSettings::Depth>},
    {L"EdgeK", &FilterSettings::edgeK, LeastFactor, FarthestValue, FiltersEdges<EdgeSettings::Depth>},
    {L"EdgeKg", &FilterSettings::edgeKg, LeastFactor, FarthestValue, FiltersEdges<EdgeSettings::Depth>},
    {L"EdgeKl", &FilterSettings::edgeKl, LeastFactor, FarthestValue, FiltersEdges<EdgeSettings::Depth>},
    {L"RGBstep", &FilterSettings::rgbStep, 1, 256, FiltersEdges<EdgeSettings::Colour>},
    {L"Contours", &FilterSettings::contours, FiltersEdges<EdgeSettings::Colour>},
};
// ClassifySettings knows nothing of the kind of filter, so these entries have no test. CSetFilter
// asks holds() for the classifying filter before it loads or saves them.
inline constexpr Setting<ClassifySettings> ClassifyTable[] = {
    {L"ClassifyMergeIsolated", &ClassifySettings::mergeIsolated},
    {L"ClassifyColourLevels", &ClassifySettings::colourLevels, 1, 30},
    {L"ClassifyDelta", &ClassifySettings::delta, 0, 180},
    {L"ClassifyMaterial", &ClassifySettings::useMaterial},
};
