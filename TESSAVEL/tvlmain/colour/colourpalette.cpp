/*
 * Keeps a list of named colours together with a note of how it is sorted. Edits that could break
 * the order set the note to Unsorted rather than sorting again, so entries don't move until sort
 * is called. Indices are checked against the size, and one beyond the end is harmless.
 */
#include "tvlmain/colour/colourpalette.h"

#include <algorithm>
#include <cmath>
#include <cwchar>
#include <tuple>

namespace {

// The first two components count coarsely, so that colours that look alike are ordered by the next one.
auto hlsKey(const PaletteEntry& e) {
    double hue = e.colour.hlsHue().degrees();
    // Brings negative hues into the same turn, so -30 sorts as 330, after blue and not before red.
    if (hue < 0) hue += 360;
    // Hues of 119.8 and 120.3 both count as 120, so lightness decides between them.
    return std::tuple(std::round(hue), std::round(e.colour.lightness() * 100), e.colour.hlsSaturation());
}
auto labKey(const PaletteEntry& e) {
    return std::tuple(std::round(e.colour.labL()), std::round(e.colour.labA()), e.colour.labB());
}
auto rgbKey(const PaletteEntry& e) {
    return std::tuple(std::round(e.colour.red() * 255), std::round(e.colour.green() * 255), e.colour.blue());
}

}  // namespace

const ColourEx& ColourPalette::colourAt(std::size_t index) const {
    // Static because a reference to it is returned and must outlive the call.
    static const ColourEx none;
    return index < entries.size() ? entries[index].colour : none;
}

const std::wstring& ColourPalette::nameAt(std::size_t index) const {
    static const std::wstring none;
    return index < entries.size() ? entries[index].name : none;
}

void ColourPalette::setName(const std::wstring& name, std::size_t index) {
    // Giving an entry the name it already has doesn't count as a change.
    if (index >= entries.size() || entries[index].name == name) return;
    entries[index].name = name;
    modified = true;
    if (sortOrder == PaletteSortOrder::Name) sortOrder = PaletteSortOrder::Unsorted;
}

void ColourPalette::setColour(const ColourEx& colour, std::size_t index) {
    if (index >= entries.size()) return;
    entries[index].colour = colour;
    modified = true;
    // Neither the order of insertion nor that of names depends on the colour, so both survive.
    if (sortOrder != PaletteSortOrder::Insertion && sortOrder != PaletteSortOrder::Name)
        sortOrder = PaletteSortOrder::Unsorted;
}

void ColourPalette::add(const ColourEx& colour, const std::wstring& name) {
    // The size is taken before the entry goes in, so the first one gets 0.
    entries.push_back({colour, name, entries.size()});
    modified = true;
    if (sortOrder != PaletteSortOrder::Insertion) sortOrder = PaletteSortOrder::Unsorted;
}

void ColourPalette::remove(std::size_t index) {
    if (index >= entries.size()) return;
    // The rest keep their sequence, so a sorted palette stays sorted.
    entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(index));
    modified = true;
}

void ColourPalette::clear() {
    entries.clear();
    sortOrder = PaletteSortOrder::Insertion;
    modified = hasLab = false;
}

// The sorts are stable: entries with equal keys stay in the order they had. This doesn't mark the
// palette as modified.
void ColourPalette::sort(PaletteSortOrder order) {
    sortOrder = order;
    switch (order) {
        case PaletteSortOrder::Insertion:
            std::ranges::stable_sort(entries, {}, &PaletteEntry::index);
            break;
        case PaletteSortOrder::Hls:
            std::ranges::stable_sort(entries, {}, hlsKey);
            break;
        case PaletteSortOrder::Lab:
            std::ranges::stable_sort(entries, {}, labKey);
            break;
        case PaletteSortOrder::Rgb:
            std::ranges::stable_sort(entries, {}, rgbKey);
            break;
        case PaletteSortOrder::Name:
            std::ranges::stable_sort(entries, [](const PaletteEntry& a, const PaletteEntry& b) {
                // Compares by the collation rules of the current C locale, not by character codes.
                return std::wcscoll(a.name.c_str(), b.name.c_str()) < 0;
            });
            break;
        // Moves nothing; only the note changes.
        case PaletteSortOrder::Unsorted:
            break;
    }
}

ColourPalette& SharedColourPalette() {
    static ColourPalette palette;
    return palette;
}

// Assigns to the same object, so references to the shared palette remain valid; the path goes too,
// which clear() leaves.
void ResetSharedColourPalette() { SharedColourPalette() = {}; }
