#include <cwchar>

#include "tessavel/tools/filter/setfilter.h"
#include "tvlmain/styles/settingsstore.h"

namespace {

using Filter = FilterSettings;
using Row = Setting<Filter>;

// A style holds the values of its own filter alone.
template <int kind>
bool is(const Filter& filter) {
    return filter.kind == kind;
}
bool hasDepthEdges(const Filter& filter) {
    return filter.kind == Filter::Edges && filter.edgeType == EdgeSettings::Depth;
}
bool hasColourEdges(const Filter& filter) {
    return filter.kind == Filter::Edges && filter.edgeType == EdgeSettings::Colour;
}

constexpr double Least = 1e-6, Most = 1e6;

constexpr Row table[] = {
    Row(L"Amount", &Filter::amount, 0, 100).ifMissing(100),
    {L"Scale", &Filter::scale, -Most, Most, is<Filter::Custom>},
    {L"Offset", &Filter::offset, -Most, Most, is<Filter::Custom>},
    {L"Noise", &Filter::noise, Least, Most, is<Filter::Noise>},
    {L"Dist", &Filter::dist, Least, Most, is<Filter::Noise>},
    {L"Size", &Filter::size, 0, Most, is<Filter::Noise>},
    {L"KeepEdge", &Filter::keepEdge, is<Filter::Smooth>},
    {L"KOrder", &Filter::kOrder, 3, 9, is<Filter::Smooth>},
    {L"Range", &Filter::range, 0, 100, is<Filter::Smooth>},
    Row(L"Emboss", &Filter::emboss, 0, 7, is<Filter::Emboss>).orIgnored(),
    Row(L"HalfType", &Filter::halfType, is<Filter::Halftone>).oneOf(Filter::HalftoneCount),
    Row(L"ColourType", &Filter::colourType, is<Filter::Halftone>).oneOf(Filter::InkCount),
    {L"RandomDither", &Filter::randomDither, is<Filter::Halftone>},
    {L"ErrorDiffusion", &Filter::errorDiffusion, is<Filter::Halftone>},
    {L"Bias", &Filter::bias, 0, 1, is<Filter::Halftone>},
    {L"Cluster", &Filter::cluster, 4, 255, is<Filter::Halftone>},
    {L"Interval", &Filter::interval, 1, 20, is<Filter::Halftone>},
    {L"PlaneScale", &Filter::planeScale, 0, Most, is<Filter::Halftone>},
    {L"Smudge", &Filter::smudge, 0, 100, is<Filter::Halftone>},
    {L"Freq", &Filter::freq, 0, Most, is<Filter::Halftone>},
    {L"Angle", &Filter::angle, -Most, Most, is<Filter::Halftone>},
    {L"Align", &Filter::align, is<Filter::Halftone>},
    {L"Crosshatch", &Filter::crosshatch, is<Filter::Halftone>},
    {L"Contrast", &Filter::contrast, -100, 100, is<Filter::Brightness>},
    {L"Brightness", &Filter::brightness, -100, 100, is<Filter::Brightness>},
    {L"Saturation", &Filter::saturation, -100, 100, is<Filter::Hue>},
    {L"Hue", &Filter::hue, -Most, Most, is<Filter::Hue>},
    {L"Levels", &Filter::levels, 2, 30, is<Filter::Posterise>},
    {L"PaletteSize", &Filter::paletteSize, 2, 1024, is<Filter::Posterise>},
    {L"PaletteError", &Filter::paletteError, 0.02, 300, is<Filter::Posterise>},
    Row(L"PosteriseType", &Filter::posteriseType, is<Filter::Posterise>).oneOf(Filter::PosteriseCount),
    {L"Kernel", &Filter::kernel, 1, 12, is<Filter::Majority>},
    Row(L"MajorityType", &Filter::majorityType, is<Filter::Majority>).oneOf(Filter::WinnerCount),
    {L"Sharpness", &Filter::sharpness, 0, 5, is<Filter::Sharpen>},
};
// After the sort of edges.
constexpr Row edgeTable[] = {
    {L"EdgeDirection", &Filter::edgeDirection, 0, 1, is<Filter::Edges>},
    {L"EdgeOrder", &Filter::edgeOrder, 0, 1, hasDepthEdges},
    {L"EdgeK", &Filter::edgeK, Least, Most, hasDepthEdges},
    {L"EdgeKg", &Filter::edgeKg, Least, Most, hasDepthEdges},
    {L"EdgeKl", &Filter::edgeKl, Least, Most, hasDepthEdges},
    {L"RGBstep", &Filter::rgbStep, 1, 256, hasColourEdges},
    {L"Contours", &Filter::contours, hasColourEdges},
};
constexpr Setting<ClassifySettings> classifyTable[] = {
    {L"ClassifyMergeIsolated", &ClassifySettings::mergeIsolated},
    {L"ClassifyColourLevels", &ClassifySettings::colourLevels, 1, 30},
    {L"ClassifyDelta", &ClassifySettings::delta, 0, 180},
    {L"ClassifyMaterial", &ClassifySettings::useMaterial},
};

// The numbers under which filters are stored, by their kind.
constexpr int storedKinds[] = {0, 1, 2, 3, 4, 10, 11, 6, 7, 8, 9, 12};
static_assert(std::size(storedKinds) == Filter::KindCount);
constexpr int StoredColours = 5;  // brightness and hue were one filter once

// Those of the edges, by their type, and back.
constexpr int storedEdges[] = {0, 2, 1};
static_assert(std::size(storedEdges) == EdgeSettings::TypeCount);

constexpr const wchar_t* weightKeys[] = {L"Weights0", L"Weights1", L"Weights2", L"Weights3", L"Weights4"};

bool holds(int kind, const Filter& filter) {
    return !GlobalSettingsStore().hasStyle() || filter.kind == kind;
}

// Five numbers with strokes between them. All of them must be there.
void readWeights(const std::wstring& text, std::array<double, 5>& row) {
    float w[5];
    if (std::swscanf(text.c_str(), L"%f/%f/%f/%f/%f", &w[0], &w[1], &w[2], &w[3], &w[4]) != 5) return;
    for (const float weight : w)
        if (!std::isfinite(weight) || std::abs(weight) > Most) return;
    std::ranges::copy(w, row.begin());
}

std::wstring textOf(const std::array<double, 5>& row) {
    wchar_t text[128];
    std::swprintf(text, std::size(text), L"%f/%f/%f/%f/%f", row[0], row[1], row[2], row[3], row[4]);
    return text;
}

}  // namespace

void CSetFilter::loadKind() {
    const int stored = getInt(L"SetType", -1);
    if (stored == StoredColours) {
        const auto isSet = [&](const wchar_t* key) { return getDouble(key, 0) != 0; };
        const bool isHue =
            !isSet(L"Contrast") && !isSet(L"Brightness") && (isSet(L"Saturation") || isSet(L"Hue"));
        filter.kind = isHue ? Filter::Hue : Filter::Brightness;
    } else if (const auto found = std::ranges::find(storedKinds, stored); found != std::end(storedKinds)) {
        filter.kind = int(found - std::begin(storedKinds));
    }
}

void CSetFilter::load() {
    filter.restore = getInt(L"Restore", filter.restore) != 0;
    loadKind();
    const double scale = filter.scale;
    loadTable(table, filter);
    if (filter.scale == 0) filter.scale = scale;
    if (GlobalSettingsStore().settingsVersion() < 3) filter.keepEdge = false;
    if (holds(Filter::Custom, filter))
        for (std::size_t row = 0; row < std::size(weightKeys); ++row)
            readWeights(getString(weightKeys[row], L""), filter.weights[row]);

    if (holds(Filter::Edges, filter)) {
        const int stored = getInt(L"EdgeType", -1);
        if (stored >= 0 && stored < int(std::size(storedEdges))) filter.edgeType = storedEdges[stored];
    }
    loadTable(edgeTable, filter);

    if (holds(Filter::Classify, filter)) loadTable(classifyTable, filter.classify);
}

void CSetFilter::save() const {
    putInt(L"Restore", filter.restore);
    putInt(L"SetType", storedKinds[filter.kind]);
    saveTable(table, filter);
    if (holds(Filter::Custom, filter))
        for (std::size_t row = 0; row < std::size(weightKeys); ++row)
            putString(weightKeys[row], textOf(filter.weights[row]));
    if (holds(Filter::Edges, filter)) putInt(L"EdgeType", storedEdges[filter.edgeType]);
    saveTable(edgeTable, filter);
    if (holds(Filter::Classify, filter)) saveTable(classifyTable, filter.classify);
}
