/*
 * Turns the palette into three texts of the preferences and back: one for colours in either of two
 * forms, and one for names. Saving fills one colour key and empties the other, and loading tells
 * the form by which of them has text. Names are matched to colours by position.
 */
#include "tvlmain/preferences/palettecolours.h"

#include <algorithm>
#include <array>
#include <cwchar>

#include "toolkit/prefstore.h"
#include "zuvcore/format.h"
#include "zuvcore/rounding.h"

namespace {

constexpr wchar_t Section[] = L"Settings", Rgb[] = L"PaletteColoursRGB", Lab[] = L"PaletteColoursLAB",
                  Names[] = L"PaletteColoursNames";

// Calls use with each piece of the text that the separator ends.
template <class Use>
void ForEachPiece(const std::wstring& text, wchar_t separator, Use use) {
    // Text after the last separator is not passed on, while an empty piece between two separators
    // is.
    for (std::size_t start = 0, end; (end = text.find(separator, start)) != text.npos; start = end + 1)
        use(text.substr(start, end - start));
}

// As whole numbers: hundredths of L*a*b*, or 16 bits for each of red, green and blue.
std::array<int, 3> Stored(const ColourEx& c, bool asLab) {
    // White has an L* of 100, stored as 10000; a full red is stored as 65535.
    const Zuv::Vector<3> v = asLab ? Zuv::Vector<3>{c.labL(), c.labA(), c.labB()} * 100
                                   : Zuv::Vector<3>{c.red(), c.green(), c.blue()} * 65535;
    return {Zuv::RoundToPixel(v.x), Zuv::RoundToPixel(v.y), Zuv::RoundToPixel(v.z)};
}

// Rounding can push a colour of the screen, such as white, just out of what screens have.
ColourEx FromStoredLab(const std::array<int, 3>& stored) {
    const ColourEx colour = ColourEx::fromLab(stored[0] / 100.0, stored[1] / 100.0, stored[2] / 100.0);
    if (colour.inGamut()) return colour;
    const ColourEx onScreen = ColourEx::fromRgb(colour.red(), colour.green(), colour.blue());
    // The screen colour is taken only if it would be stored as the same numbers. Otherwise the
    // colour really lay outside, and its L*a*b* form stays.
    return Stored(onScreen, true) == stored ? onScreen : colour;
}

}  // namespace

bool LoadPaletteColours(std::vector<PaletteEntry>& entries, bool& isLab) {
    std::wstring colours;
    isLab = !ReadPrefString(Section, Rgb, colours) || colours.empty();
    if (isLab && (!ReadPrefString(Section, Lab, colours) || colours.empty())) return false;

    const std::size_t first = entries.size();
    ForEachPiece(colours, L' ', [&](const std::wstring& piece) {
        std::array<int, 3> v{};
        if (std::swscanf(piece.c_str(), L"%d,%d,%d", &v[0], &v[1], &v[2]) != 3) return;
        const ColourEx colour =
            isLab ? FromStoredLab(v) : ColourEx::fromRgb(v[0] / 65535.0, v[1] / 65535.0, v[2] / 65535.0);
        // The number counts from the first entry loaded here, not from those that were in the list
        // before.
        entries.push_back({colour, {}, entries.size() - first});
    });

    std::wstring names;
    ReadPrefString(Section, Names, names);
    std::size_t next = first;
    ForEachPiece(names, L'\n', [&](const std::wstring& name) {
        if (next < entries.size()) entries[next++].name = name;
    });
    return true;
}

void SavePaletteColours(const std::vector<PaletteEntry>& entries) {
    const bool asLab =
        std::any_of(entries.begin(), entries.end(), [](const auto& e) { return e.colour.hasLab(); });
    std::wstring colours, names;
    std::size_t unnamed = 0;
    for (const PaletteEntry& entry : entries) {
        const auto [x, y, z] = Stored(entry.colour, asLab);
        colours += Zuv::FormatWideString(L"%d,%d,%d ", x, y, z);
        if (entry.name.empty()) {
            ++unnamed;
        } else {
            // Entries without a name become bare line ends, written once a named one follows. An
            // unnamed entry, "A" and another unnamed one give "\nA\n"; the last needs nothing, as
            // loading leaves its name empty.
            names += std::wstring(unnamed, L'\n') + entry.name + L'\n';
            unnamed = 0;
        }
    }
    // Loading looks at the RGB key first, so old text there would hide a palette just saved as
    // L*a*b*.
    WritePrefString(Section, asLab ? Rgb : Lab, {});
    WritePrefString(Section, asLab ? Lab : Rgb, colours);
    WritePrefString(Section, Names, names);
}
