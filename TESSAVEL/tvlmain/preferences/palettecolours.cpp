#include "tvlmain/preferences/palettecolours.h"

#include <algorithm>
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
    for (std::size_t start = 0, end; (end = text.find(separator, start)) != text.npos; start = end + 1)
        use(text.substr(start, end - start));
}

}  // namespace

bool LoadPaletteColours(std::vector<PaletteEntry>& entries, bool& isLab) {
    std::wstring colours;
    isLab = !ReadPrefString(Section, Rgb, colours) || colours.empty();
    if (isLab && (!ReadPrefString(Section, Lab, colours) || colours.empty())) return false;

    const std::size_t first = entries.size();
    ForEachPiece(colours, L' ', [&](const std::wstring& piece) {
        int x = 0, y = 0, z = 0;
        if (std::swscanf(piece.c_str(), L"%d,%d,%d", &x, &y, &z) != 3) return;
        const ColourEx colour = isLab ? ColourEx::fromLab(x / 100.0, y / 100.0, z / 100.0)
                                      : ColourEx::fromRgb(x / 65535.0, y / 65535.0, z / 65535.0);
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
        const ColourEx& c = entry.colour;
        const Zuv::Vector<3> v = asLab ? Zuv::Vector<3>{c.labL(), c.labA(), c.labB()} * 100
                                       : Zuv::Vector<3>{c.red(), c.green(), c.blue()} * 65535;
        colours += Zuv::FormatWideString(L"%d,%d,%d ", Zuv::RoundToPixel(v.x), Zuv::RoundToPixel(v.y),
                                         Zuv::RoundToPixel(v.z));
        if (entry.name.empty()) {
            ++unnamed;
        } else {
            names += std::wstring(unnamed, L'\n') + entry.name + L'\n';
            unnamed = 0;
        }
    }
    WritePrefString(Section, asLab ? Rgb : Lab, {});
    WritePrefString(Section, asLab ? Lab : Rgb, colours);
    WritePrefString(Section, Names, names);
}
