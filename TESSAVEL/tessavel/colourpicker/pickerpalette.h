#pragma once

#include <functional>
#include <string>

#include "tvlmain/colour/colourpalette.h"

// The colours that the user keeps, and how he looks at them. A lasting part of the program: it comes from the
// preferences, and goes back there at the end.
class PickerPalette {
public:
    PickerPalette();
    ~PickerPalette();

    enum Model : int { Rgb = 1, Hls = 2, Hsv = 3, Lab = 4, ModelEnd };

    ColourPalette colours;
    int model = Rgb;                      // in which colours are told as numbers
    int grid = 1;                         // the white lines between them, 0 or 1 points wide
    int cellWidth = 17, cellHeight = 17;  // grid included
    bool isList = false;                  // one in each row, with its name

    bool has(RgbPixel colour) const;
    void add(const ColourEx& colour);  // without a name
    void noteChange();                 // after any other: shows it, and keeps it should the program be killed
    void save() const;                 // to the preferences

    std::function<void()> changed;  // the window that shows it

private:
    void load();
};

// What a colour's three components are called, and their values as whole numbers.
struct ColourNumbers {
    std::uint32_t labels[3];  // messages
    int values[3];
    int minimum[3], maximum[3];
};
ColourNumbers NumbersOf(const ColourEx& colour, int model);
ColourEx ColourWithNumber(const ColourEx& colour, int model, int component, int value);
