/*
 * Keeps the user's palette and its settings from one start of the program to the next, and turns
 * colours into whole numbers of a model and back. Loading tries the palette's file, then the
 * colours in the preferences, then the standard ones. Saving stores the colours each time, but the
 * file's name only while the palette is unmodified, which decides what the next start loads. Both
 * number functions use the same ranges, so a number that is set stays within what can be shown.
 */
#include "tessavel/colourpicker/pickerpalette.h"

#include <algorithm>
#include <cwchar>

#include "toolkit/swatchbuttons.h"
#include "tvlmain/preferences/palettecolours.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

// Through userPalette() other code can ask for a colour or add one. That way a colour whose bytes
// are there already is skipped, while add itself takes duplicates.
PickerPalette::PickerPalette() {
    load();
    userPalette() = {.has =
                         [this](std::uint8_t r, std::uint8_t g, std::uint8_t b) {
                             return has({r, g, b});
                         },
                     .add =
                         [this](std::uint8_t r, std::uint8_t g, std::uint8_t b) {
                             if (!has({r, g, b})) add(ColourEx(RgbPixel{r, g, b}));
                         }};
}

PickerPalette::~PickerPalette() {
    // The callbacks hold this object's address, so they go before it does.
    userPalette() = {};
    save();
}

// Compares bytes, so colours that differ by less than that count as the same.
bool PickerPalette::has(RgbPixel colour) const {
    return std::ranges::any_of(colours.entries, [=](const PaletteEntry& entry) {
        return ColourEx::toRgbBytes(entry.colour) == colour;
    });
}

void PickerPalette::add(const ColourEx& colour) {
    colours.add(colour);
    noteChange();
}

// save has to come before KeepPreferences, so that the new values are there to be kept.
void PickerPalette::noteChange() {
    if (changed) changed();
    save();
    KeepPreferences();
}

namespace {

// For rooms and gardens: six digits and a name each.
void addStandardColours(ColourPalette& palette) {
    constexpr std::uint32_t standardColours = 10063;
    const std::wstring text = Zuv::MessageText(standardColours);
    unsigned red = 0, green = 0, blue = 0;
    wchar_t name[128];
    int length = 0;
    // FF8000Orange gives 255, 128, 0 and the name Orange. A name ends at the first blank, and its
    // 127 characters leave room for the closing zero. %n isn't counted in the 4, but tells how far
    // to go on; the end of the text stops the loop.
    for (const wchar_t* at = text.c_str();
         std::swscanf(at, L"%2x%2x%2x%127ls%n", &red, &green, &blue, name, &length) == 4; at += length)
        palette.add(ColourEx(RgbPixel{std::uint8_t(red), std::uint8_t(green), std::uint8_t(blue)}), name);
}

}  // namespace

void PickerPalette::load() {
    GetPrefColourPickerSliderMode(model);
    if (model < Rgb || model >= ModelEnd) model = Rgb;
    int storedGrid = 1;
    Zuv::IntPoint cell;
    // Only what makes sense together.
    constexpr int largest = 256;
    // Taken all together or not at all. A cell must be larger than the grid, or nothing is left of
    // its swatch: 1 by 1 with a grid of 1 is refused.
    if (GetPrefPaletteGrid(storedGrid) && GetPrefPalettePatch(cell) && (storedGrid == 0 || storedGrid == 1) &&
        std::min(cell.x, cell.y) > storedGrid && std::max(cell.x, cell.y) <= largest) {
        grid = storedGrid;
        cellWidth = cell.x;
        cellHeight = cell.y;
    }
    int view = 0, order = 0;
    GetPrefPaletteView(view);
    isList = view == 1;

    std::wstring file;
    PaletteFileFormat format;
    const bool hasFile = GetPrefPaletteFile(file) && !file.empty() && ColourPalette::formatOf(file, format);
    if (hasFile) colours.ReadPaletteFile(file, format, false);
    // Still empty when there is no file or when it gave no colours.
    if (colours.entries.empty()) {
        std::vector<PaletteEntry> stored;
        bool isLab = false;
        if (LoadPaletteColours(stored, isLab)) {
            for (const PaletteEntry& entry : stored) colours.add(entry.colour, entry.name);
            colours.hasLab = isLab;
        } else {
            addStandardColours(colours);
        }
    }
    if (GetPrefPaletteSort(order) && order > 0 && order < int(PaletteSortOrder::Unsorted))
        colours.sort(PaletteSortOrder(order));
    // Comes after the filling and sorting, whatever these did to the mark: what was just loaded is
    // no change by the user.
    colours.modified = false;
    if (hasFile) colours.path = file;  // it may lie on a drive that is back tomorrow
}

void PickerPalette::save() const {
    SetPrefColourPickerSliderMode(model);
    SetPrefPaletteGrid(grid);
    SetPrefPalettePatch({cellWidth, cellHeight});
    SetPrefPaletteView(isList);
    SetPrefPaletteSort(int(colours.sortOrder));
    // After a change the name is stored empty, so that the next start takes the changed colours
    // from the preferences and not the old ones from the file.
    const bool isThatOfItsFile = !colours.path.empty() && !colours.modified;
    SetPrefPaletteFile(isThatOfItsFile ? colours.path : std::wstring());
    ColourPalette stored = colours;  // also beside the file's name: it may be gone when the program starts
    // Sorts the copy, so the order on the screen stays. The sort order is stored by itself and
    // applied again by load.
    stored.sort(PaletteSortOrder::Insertion);
    SavePaletteColours(stored.entries);
}

// ---- Colours as numbers

namespace {

// Rounds first and wraps then, so 359.7 becomes 360 and so 0, and -30 becomes 330.
int degrees(const Zuv::Angle& hue) { return (Zuv::RoundToPixel(hue.degrees()) % 360 + 360) % 360; }
int times(double part, int whole) { return Zuv::RoundToPixel(part * whole); }

}  // namespace

// An unknown model gives red, green and blue. Note the order: saturation comes last in Hls but
// second in Hsv. The values are rounded but not brought into the range given with them.
ColourNumbers NumbersOf(const ColourEx& c, int model) {
    switch (model) {
        case PickerPalette::Hls:
            return {{10663, 10666, 10664},
                    {degrees(c.hlsHue()), times(c.lightness(), 100), times(c.hlsSaturation(), 100)},
                    {0, 0, 0},
                    {359, 100, 100}};
        case PickerPalette::Hsv:
            return {{10663, 10664, 10665},
                    {degrees(c.hsvHue()), times(c.hsvSaturation(), 100), times(c.value(), 100)},
                    {0, 0, 0},
                    {359, 100, 100}};
        case PickerPalette::Lab:
            return {{10668, 10669, 10670},
                    {times(c.labL(), 1), times(c.labA(), 1), times(c.labB(), 1)},
                    {0, -127, -127},
                    {100, 128, 128}};
        default:
            return {{10660, 10661, 10662},
                    {times(c.red(), 255), times(c.green(), 255), times(c.blue(), 255)},
                    {0, 0, 0},
                    {255, 255, 255}};
    }
}

// Changes one component, 0 to 2, and takes the others from the colour itself, not from their
// rounded numbers, so they don't drift. A hue wraps, 370 to 10 and -1 to 359; other values stop at
// their limits, as a red of 300 does at 255.
ColourEx ColourWithNumber(const ColourEx& c, int model, int component, int value) {
    const ColourNumbers now = NumbersOf(c, model);
    const bool isHue = component == 0 && (model == PickerPalette::Hls || model == PickerPalette::Hsv);
    value =
        isHue ? (value % 360 + 360) % 360 : std::clamp(value, now.minimum[component], now.maximum[component]);
    const auto part = [&](int which, double present, double whole) {
        return which == component ? value / whole : present;
    };
    switch (model) {
        case PickerPalette::Hls:
            return ColourEx::fromHls(component == 0 ? Zuv::Angle::fromDegrees(value) : c.hlsHue(),
                                     part(1, c.lightness(), 100), part(2, c.hlsSaturation(), 100));
        case PickerPalette::Hsv:
            return ColourEx::fromHsv(component == 0 ? Zuv::Angle::fromDegrees(value) : c.hsvHue(),
                                     part(1, c.hsvSaturation(), 100), part(2, c.value(), 100));
        case PickerPalette::Lab:
            return ColourEx::fromLab(part(0, c.labL(), 1), part(1, c.labA(), 1), part(2, c.labB(), 1));
        default:
            return ColourEx::fromRgb(part(0, c.red(), 255), part(1, c.green(), 255), part(2, c.blue(), 255));
    }
}
