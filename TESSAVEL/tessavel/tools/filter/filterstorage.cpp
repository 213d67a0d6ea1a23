/*
 * Reads and writes the filter settings, mostly by the tables of filtertable.h, with code of its
 * own for what these leave out: the kind of filter and of edges, which are stored under other
 * numbers, and the weights. The kind has to be loaded first, because the tests in the tables and
 * holds() look at it, and the type of edges before the table that depends on it.
 */
#include <cwchar>

#include "tessavel/tools/filter/filtertable.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tvlmain/styles/settingsstore.h"

namespace {

using Filter = FilterSettings;

// The numbers under which filters are stored, by their kind.
constexpr int storedKinds[] = {0, 1, 2, 3, 4, 10, 11, 6, 7, 8, 9, 12};
// Kind 5 is stored as 10, since 5 itself stands for the old joint filter. A new kind needs a
// number that isn't in the list, and not 5 either.
static_assert(std::size(storedKinds) == Filter::KindCount);
constexpr int StoredColours = 5;  // brightness and hue were one filter once

// Those of the edges, by their type, and back.
constexpr int storedEdges[] = {0, 2, 1};
// The list is its own inverse, 1 giving 2 and 2 giving 1, so load() and save() can both use it.
static_assert(std::size(storedEdges) == EdgeSettings::TypeCount);

constexpr const wchar_t* weightKeys[] = {L"Weights0", L"Weights1", L"Weights2", L"Weights3", L"Weights4"};

bool holds(int kind, const Filter& filter) {
    return !GlobalSettingsStore().hasStyle() || filter.kind == kind;
}

// Five numbers with strokes between them. All of them must be there.
void readWeights(const std::wstring& text, std::array<double, 5>& row) {
    // Reads into an array of its own first: a text such as 1/2/3 leaves the whole row as it was.
    float w[5];
    if (std::swscanf(text.c_str(), L"%f/%f/%f/%f/%f", &w[0], &w[1], &w[2], &w[3], &w[4]) != 5) return;
    for (const float weight : w)
        if (!std::isfinite(weight) || std::abs(weight) > FarthestValue) return;
    std::ranges::copy(w, row.begin());
}

std::wstring textOf(const std::array<double, 5>& row) {
    // A weight within FarthestValue takes 15 characters at most, as in -1000000.000000, so five of
    // them with four strokes make 79 and fit.
    wchar_t text[128];
    std::swprintf(text, std::size(text), L"%f/%f/%f/%f/%f", row[0], row[1], row[2], row[3], row[4]);
    return text;
}

}  // namespace

void CSetFilter::loadKind() {
    // The -1 of a missing entry is in no list, so the kind stays as it is, as with an unknown
    // number.
    const int stored = getInt(L"SetType", -1);
    if (stored == StoredColours) {
        const auto isSet = [&](const wchar_t* key) { return getDouble(key, 0) != 0; };
        // Contrast and brightness go first: with a contrast of 10 and a hue of 30 the kind becomes
        // Brightness, as it does when all four are 0.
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
    loadTable(FilterTable, filter);
    // The table's limits include 0, so the scale from before loading is put back.
    if (filter.scale == 0) filter.scale = scale;
    // Has to come after loadTable(), which could set the flag again.
    if (GlobalSettingsStore().settingsVersion() < 3) filter.keepEdge = false;
    if (holds(Filter::Custom, filter))
        for (std::size_t row = 0; row < std::size(weightKeys); ++row)
            readWeights(getString(weightKeys[row], L""), filter.weights[row]);

    if (holds(Filter::Edges, filter)) {
        const int stored = getInt(L"EdgeType", -1);
        if (stored >= 0 && stored < int(std::size(storedEdges))) filter.edgeType = storedEdges[stored];
    }
    loadTable(FilterEdgeTable, filter);

    if (holds(Filter::Classify, filter)) loadTable(ClassifyTable, filter.classify);
}

void CSetFilter::save() const {
    putInt(L"Restore", filter.restore);
    putInt(L"SetType", storedKinds[filter.kind]);
    saveTable(FilterTable, filter);
    if (holds(Filter::Custom, filter))
        for (std::size_t row = 0; row < std::size(weightKeys); ++row)
            putString(weightKeys[row], textOf(filter.weights[row]));
    if (holds(Filter::Edges, filter)) putInt(L"EdgeType", storedEdges[filter.edgeType]);
    saveTable(FilterEdgeTable, filter);
    if (holds(Filter::Classify, filter)) saveTable(ClassifyTable, filter.classify);
}
