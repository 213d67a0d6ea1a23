#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "tvlmain/colour/colourex.h"

struct PaletteEntry {
    ColourEx colour;
    std::wstring name;
    std::size_t index = 0;  // how many there were when it was added
};

// The numbers are what preferences store.
enum class PaletteSortOrder : unsigned { Insertion, Hls, Lab, Rgb, Name, Unsorted };

enum class PaletteFileFormat : unsigned {
    Aco,          // swatches of image editors
    Act,          // colour tables of 256 entries
    Colors,       // lines such as "R: 255, G: 0, B: 0 HV: 0.0, SV: 1.0, VV: 1.0 Red"
    Pal,          // RIFF, or lines of three numbers
    PaletteText,  // the program's own
};

// Named colours in an order. Reading beyond the end gives black without a name, writing there does nothing.
class ColourPalette {
public:
    std::vector<PaletteEntry> entries;
    PaletteSortOrder sortOrder = PaletteSortOrder::Insertion;
    bool modified = false;  // since it was cleared or loaded
    bool hasLab = false;    // holds L*a*b* colours, and is written as such
    std::wstring path;      // of the file that it was loaded from

    const ColourEx& colourAt(std::size_t index) const;
    const std::wstring& nameAt(std::size_t index) const;
    void setName(const std::wstring& name, std::size_t index);
    void setColour(const ColourEx& colour, std::size_t index);
    void add(const ColourEx& colour, const std::wstring& name = {});
    void remove(std::size_t index);
    void clear();
    void sort(PaletteSortOrder order);

    // ---- Files (palettefile.cpp)

    static bool formatOf(const std::wstring& file, PaletteFileFormat& format);  // by its extension
    // False when nothing could be read, or not all; what was read stays. A file without colours changes
    // nothing: the palette isn't that file's then.
    bool ReadPaletteFile(const std::wstring& file, PaletteFileFormat format, bool append);
    // As PaletteText. False leaves an existing file as it was.
    bool WritePaletteFile(const std::wstring& file) const;
};

// The one that the filter tools share, for the whole run.
ColourPalette& SharedColourPalette();
void ResetSharedColourPalette();  // empty, as if nothing had been loaded
