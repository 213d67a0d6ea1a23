/*
 * Builds the two lists of control rows through which the filter panel shows and changes its
 * settings, one for the toolbar and one for the advanced pane. A row ties the number of a control
 * to functions that take a value from the panel and put one back, and many rows add a test for
 * being shown or enabled. The templates at the top make the recurring sorts of rows and take their
 * limits from the tables that also serve for storing. No row keeps a panel: it comes in with each
 * call, so the lists can be built once and shared.
 */
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/filter/filtertable.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/recordrows.h"
#include "toolkit/adjustbuttons.h"

namespace {

using Filter = FilterSettings;
using Row = ControlRow<SetFilter>;
using Rows = RecordRows<SetFilter>;

// Shown with two decimals. The slider goes from and to.
template <auto Member>
Row fine(int id, double from, double to) {
    // The table gives the outer limits, the arguments only the span of the slider: size has limits
    // of 0 and 1000000, with a slider from 0 to 10.
    constexpr FieldRange limits = LimitsOf<Member>(FilterTable);
    return Rows::decimal<Member>(
        id, FieldRange{limits.minimum, limits.maximum, from, to, SliderScale::Linear, 2, 2});
}

// What is divided by: 0 may be typed, and changes nothing.
template <auto Member>
Row factor(int id, LimitsInTable<Member> range) {
    // The table's minimum for these settings is LeastFactor, which would keep 0 out of the field.
    // With the minimum lowered, 0 can be entered, but the setter passes on only what is above 0,
    // so the setting keeps its last value.
    range.minimum = 0;
    return Row::decimal(id, range, valueOf<Member>, [](SetFilter& panel, double value) {
        if (value > 0) change<Member>(panel, value);
    });
}
template <auto Member>
Row edgeFactor(int id) {
    // On a logarithmic slider from 0.1 to 10 the middle is 1, so that a factor and its inverse lie
    // equally far from it.
    return factor<Member>(id, {FilterEdgeTable, 0.1, 10, SliderScale::Logarithmic, 2, 2});
}

// A button that shows what becomes of colours; a click changes nothing.
template <class Button>
Row ramp(int id, void (*show)(Button&, const Filter&)) {
    using Shown = const Filter*;
    // The value of this row is a pointer to the panel's own filter, so a button can draw from
    // several fields at once, as the one for contrast and brightness does. Reading the button
    // gives null, and the setter ignores what it gets, so that null never reaches the settings.
    return Row::make<Button, Shown>(
        id, [] { return std::make_unique<Button>(); },
        [show](Button& button, Shown filter) { show(button, *filter); }, [](Button&) { return Shown(); },
        [](SetFilter& p) { return &p.settings.filter; }, [](SetFilter&, Shown) {});
}

// A pane with the controls of one filter.
template <int kind>
Row pane(int id) {
    // A kind may have a pane in both windows: noise has 1000 in the toolbar and 1010 in the
    // advanced pane. As the kind is a template argument, the test needs no captures.
    return Row::plain(id).shownWhen([](SetFilter& p) { return p.settings.filter.kind == kind; });
}
template <int type>
Row halftonePane(int id) {
    // Tests the type alone, whatever the kind of filter is.
    return Row::plain(id).shownWhen([](SetFilter& p) { return p.settings.filter.halfType == type; });
}
template <int type>
Row edgePane(int id) {
    // The advanced rows have no pane for the edges as a whole, as 410 is for the halftones, so the
    // kind is tested here together with the type.
    return Row::plain(id).shownWhen([](SetFilter& p) {
        const Filter& filter = p.settings.filter;
        return filter.kind == Filter::Edges && filter.edgeType == type;
    });
}

// Shown without decimals. Where the limits are wider, the slider goes from -180 to 180.
template <auto Member>
Row rounded(int id) {
    // Hue may go a million either way and so gets the slider from -180 to 180, while contrast and
    // brightness are limited to -100 and 100.
    return Rows::decimal<Member>(id, {FilterTable, -180, 180, SliderScale::Linear, 0, 0});
}

// The light's direction of each button, clockwise from the upper left.
constexpr std::pair<int, int> lights[] = {{308, 0}, {301, 1}, {302, 2}, {303, 4},
                                          {304, 7}, {305, 6}, {306, 5}, {307, 3}};

// Depends on the order of the types: those with levels come first, up to HueLightnessSaturation. A
// new type has to be put on the right side of it.
bool hasLevels(SetFilter& p) {
    return p.settings.filter.posteriseType <= FilterSettings::HueLightnessSaturation;
}
// Row 1310 doesn't follow a pane of the posterise filter in its list, so this tests the kind as
// well, which hasLevels() leaves out.
bool findsPalette(SetFilter& p) {
    return p.settings.filter.kind == Filter::Posterise &&
           p.settings.filter.posteriseType >= FilterSettings::PaletteOfSize;
}
bool hasPicture(SetFilter&) { return TheApp().frontDocumentView() != nullptr; }
// The order runs from 0 to 1 and both tests are strict: at 0 only the controls of the outlines are
// enabled, at 1 only those of the bends, and at 0.5 both.
bool hasOutlines(SetFilter& p) { return p.settings.filter.edgeOrder < 1; }
bool hasBends(SetFilter& p) { return p.settings.filter.edgeOrder > 0; }

std::vector<Row> makeToolbarRows() {
    // These two are opposites, so of the fields 202 and 204 exactly one is wanted at any time.
    const auto keepsEdges = valueOf<&Filter::keepEdge>;
    const auto blursEdges = [](SetFilter& p) { return !p.settings.filter.keepEdge; };
    std::vector<Row> rows = {
        Rows::list<&Filter::kind>(1),
        Rows::check<&Filter::restore>(2),

        pane<Filter::Smooth>(200),
        Rows::whole<&Filter::range>(202, {FilterTable, 0, 10}).shownWhen(blursEdges),
        Rows::whole<&Filter::kOrder>(204, FilterTable).shownWhen(keepsEdges),
        Rows::check<&Filter::keepEdge>(205),

        pane<Filter::Emboss>(300),

        pane<Filter::Noise>(1000),
        factor<&Filter::dist>(1001, {FilterTable, 0.001, 50, SliderScale::Linear, 2, 2}),
        factor<&Filter::noise>(1002, {FilterTable, 1, 100, SliderScale::Linear, 2, 2}),

        pane<Filter::Halftone>(400),
        Rows::list<&Filter::colourType>(402),
        Rows::list<&Filter::halfType>(403),

        pane<Filter::Brightness>(1100),
        rounded<&Filter::contrast>(1101),
        rounded<&Filter::brightness>(1102),
        ramp<AdjustContrastButton>(
            1103, [](auto& button, const Filter& f) { button.setContrast(f.contrast, f.brightness); }),

        pane<Filter::Hue>(1200),
        rounded<&Filter::saturation>(1201),
        rounded<&Filter::hue>(1202),
        ramp<AdjustSaturationButton>(
            1203, [](auto& button, const Filter& f) { button.setSaturation(f.saturation); }),
        ramp<AdjustHueButton>(1204, [](auto& button, const Filter& f) { button.setHue(f.hue); }),

        pane<Filter::Posterise>(1300),
        Rows::whole<&Filter::levels>(1302, FilterTable).shownWhen(hasLevels),
        ramp<AdjustLevelsButton>(1303, [](auto& button, const Filter& f) { button.setLevels(f.levels); })
            .shownWhen(hasLevels),
        Rows::list<&Filter::posteriseType>(1304),
        Rows::whole<&Filter::paletteSize>(1306, {FilterTable, 2, 256}).shownWhen([](SetFilter& p) {
            // Size and error take turns: the type decides which of the two fields is shown, and
            // with any other type neither is. The size's slider ends at 256, though the table
            // allows 1024.
            return p.settings.filter.posteriseType == Filter::PaletteOfSize;
        }),
        Rows::decimal<&Filter::paletteError>(1308, {FilterTable, 1, 100, SliderScale::Linear, 1, 1})
            .shownWhen(
                [](SetFilter& p) { return p.settings.filter.posteriseType == Filter::PaletteOfError; }),

        pane<Filter::Majority>(1400),
        Rows::whole<&Filter::kernel>(1401, FilterTable),
        Row::radio(
            1402, [](SetFilter& p) { return p.settings.filter.majorityType + 1; },
            [](SetFilter& p, int item) { change<&Filter::majorityType>(p, item - 1); }),

        pane<Filter::Sharpen>(1500),
        Rows::list<&Filter::sharpness>(1501),

        pane<Filter::Edges>(1700),
        Rows::percentSlider<&Filter::edgeDirection>(1701),
        Rows::list<&Filter::edgeType>(1702),
    };
    // The eight boxes work as one choice: a box is on when emboss equals its light. The setter
    // ignores the new state of the box, so a click on the one that is on leaves the setting as it
    // was. The lights are numbered by rows in a square of three by three without its middle, 0 1
    // 2, then 3 4, then 5 6 7, which is why going round gives 0, 1, 2, 4, 7, 6, 5, 3.
    for (const auto& [id, light] : lights)
        rows.push_back(Row::check(
            id, [light](SetFilter& p) { return p.settings.filter.emboss == light; },
            [light](SetFilter& p, bool) { change<&Filter::emboss>(p, light); }));
    return rows;
}

std::vector<Row> makeAdvancedRows() {
    // Makes one choice of three from two flags. Should both be set, the random one wins and item 1
    // is shown.
    const auto dithering = [](SetFilter& p) {
        const Filter& filter = p.settings.filter;
        return filter.randomDither ? 1 : filter.errorDiffusion ? 2 : 3;
    };
    // The first flag is written before change() is called, so that whatever this sets off finds
    // both flags new. Item 2 gives false and true, item 3 leaves both false.
    const auto setDithering = [](SetFilter& p, int item) {
        p.settings.filter.randomDither = item == 1;
        change<&Filter::errorDiffusion>(p, item == 2);
    };
    // The limits reach from below 0 to above it and so can't keep 0 out. It is refused here, as
    // CSetFilter::load() refuses a stored one; negative scales are let through.
    const auto setScale = [](SetFilter& p, double scale) {
        if (scale != 0) change<&Filter::scale>(p, scale);
    };
    // Without a slider.
    constexpr FieldRange anyNumber{-FarthestValue, FarthestValue, 0, 0, SliderScale::Linear, 0, 1};
    // The amount comes first, without a condition, since it applies to every filter. The heights
    // in SetFilter::advancedHeight() are written out by kind and not worked out from these rows,
    // so a control added to a pane here may need a new height there.
    std::vector<Row> rows = {
        Rows::whole<&Filter::amount>(3, FilterTable),

        pane<Filter::Custom>(100),
        Row::decimal(101, anyNumber, valueOf<&Filter::scale>, setScale),
        Rows::whole<&Filter::offset>(102, anyNumber),

        pane<Filter::Noise>(1010),
        fine<&Filter::size>(1003, 0, 10),

        pane<Filter::Halftone>(410),
        fine<&Filter::bias>(401, 0, 1),
        halftonePane<Filter::Diffusion>(500),
        Row::radio(501, dithering, setDithering),
        halftonePane<Filter::Clustered>(700),
        Rows::whole<&Filter::cluster>(701, {FilterTable, 4, 20}),
        halftonePane<Filter::Hilbert>(800),
        Rows::whole<&Filter::interval>(801, FilterTable),
        halftonePane<Filter::LineScreen>(900),
        fine<&Filter::planeScale>(901, 0.1, 10),
        fine<&Filter::freq>(902, 0, 10),
        Rows::whole<&Filter::smudge>(903, FilterTable),
        Rows::whole<&Filter::angle>(904, {FilterTable, -90, 90}),
        Rows::check<&Filter::align>(905),
        Rows::check<&Filter::crosshatch>(906),

        pane<Filter::Brightness>(1110),
        Row::plain(1104).enabledWhen(hasPicture),

        Row::plain(1310).shownWhen(findsPalette),
        Row::plain(1309).enabledWhen(hasPicture),

        pane<Filter::Classify>(1600),
        Rows::whole<&Filter::classify, &ClassifySettings::colourLevels>(1601, ClassifyTable),
        Rows::decimal<&Filter::classify, &ClassifySettings::delta>(
            1602, {ClassifyTable, 0, 180, SliderScale::Linear, 0, 0}),
        Rows::check<&Filter::classify, &ClassifySettings::mergeIsolated>(1603),
        Rows::check<&Filter::classify, &ClassifySettings::useMaterial>(1604),
        Row::plain(1605).enabledWhen(hasPicture),
        Row::plain(1606).enabledWhen([](SetFilter& p) { return p.hasRegionsOfFrontDocument(); }),

        edgePane<EdgeSettings::Depth>(1800),
        Rows::percentSlider<&Filter::edgeOrder>(1801),
        edgeFactor<&Filter::edgeK>(1802),
        Row::plain(1803).enabledWhen(hasOutlines),
        edgeFactor<&Filter::edgeKg>(1804).enabledWhen(hasOutlines),
        Row::plain(1805).enabledWhen(hasBends),
        edgeFactor<&Filter::edgeKl>(1806).enabledWhen(hasBends),

        edgePane<EdgeSettings::Colour>(1900),
        Rows::whole<&Filter::rgbStep>(1901, FilterEdgeTable),
        Row::radio(
            1902, [](SetFilter& p) { return p.settings.filter.contours ? 2 : 1; },
            [](SetFilter& p, int item) { change<&Filter::contours>(p, item == 2); }),
    };
    // Numbers the fields of the weights by row and column: row 2, column 3 is 111 + 20 + 3 = 134,
    // and the last is 155. The functions capture row and column by value, as they outlive the
    // loops.
    for (std::size_t row = 0; row < 5; ++row)
        for (std::size_t column = 0; column < 5; ++column)
            rows.push_back(Row::decimal(
                int(111 + 10 * row + column), anyNumber,
                [=](SetFilter& p) { return p.settings.filter.weights[row][column]; },
                [=](SetFilter& p, double weight) {
                    // A weight is an element of an array and not a member that change() could be
                    // given, so it is stored directly. Without the call of apply() after it, the
                    // filter in use would keep the old weight.
                    p.settings.filter.weights[row][column] = weight;
                    p.apply();
                }));
    return rows;
}

}  // namespace

std::span<const Row> SetFilter::toolbarRows() {
    // Built at the first call and kept until the program ends, so the span that is returned stays
    // valid for whoever holds it.
    static const std::vector<Row> rows = makeToolbarRows();
    return rows;
}
std::span<const Row> SetFilter::advancedRows() {
    // Kept apart from the toolbar's list because createWindows() binds each list to a window of
    // its own.
    static const std::vector<Row> rows = makeAdvancedRows();
    return rows;
}
