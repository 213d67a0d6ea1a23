#pragma once

#include <filesystem>
#include <string>
#include <vector>

// A size that new pictures may have.
struct PaperSize {
    enum Unit { Pixels, Millimetres, Inches };

    std::wstring name;
    float width = 0, height = 0;  // what can be printed on: the sheet without its margins
    Unit unit = Pixels;
};

// Some sizes of screens, then those that the user keeps in "Paper sizes.csv". Lines of that file that make no
// sense are left out; without it there are the screens alone.
std::vector<PaperSize> ReadPaperSizes();
std::filesystem::path PaperSizesFile();
