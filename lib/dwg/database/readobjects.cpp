/*
 * Reads objects of a drawing that aren't entities, such as dictionaries and layouts. ReadObject
 * looks up the record's kind in the table near the end and calls the reader there, which creates
 * and fills the object; the handle is set afterwards in one place. Where the order of groups
 * carries meaning, a reader walks them in file order and remembers the name or entry that the next
 * ones belong to.
 */
#include "dwg/database/readobjects.h"

#include <algorithm>
#include <cstdlib>

#include "dwg/database/readentities.h"

namespace Zuv {
namespace {

std::unique_ptr<DbObject> readDictionary(const DxfRecord& record, DrawingNames& names) {
    auto dictionary = std::make_unique<DbDictionary>();
    std::wstring name;
    for (const DxfGroup& group : record.groups) {
        // The name comes ahead of its handle, so it is held until a 350 or 360 follows. If a name
        // comes twice, the later handle replaces the earlier.
        if (group.code == 3) name = names.text(group.text());
        if (group.code == 350 || group.code == 360) dictionary->entries[name] = group.handle();
    }
    return dictionary;
}

std::unique_ptr<DbObject> readMaterial(const DxfRecord& record, DrawingNames& names) {
    auto material = std::make_unique<DbMaterial>();
    material->name = names.text(record.text(1));
    return material;
}

// The index is the number in group 75, so the order counts and repeated values have to stay: 25 is
// 1/50, 27 is 2.
constexpr double standardScales[] = {
    1,        1 / 1536.0, 1 / 768.0, 1 / 384.0, 1 / 192.0, 1 / 128.0, 1 / 96.0, 1 / 64.0, 1 / 48.0,
    1 / 32.0, 1 / 24.0,   1 / 16.0,  1 / 12.0,  1 / 4.0,   1 / 2.0,   1,        1,        1 / 2.0,
    1 / 4.0,  1 / 8.0,    1 / 10.0,  1 / 16.0,  1 / 20.0,  1 / 30.0,  1 / 40.0, 1 / 50.0, 1 / 100.0,
    2,        4,          8,         10,        100,       1000};

// Its class and the one for plotting use the same numbers.
std::unique_ptr<DbObject> readLayout(const DxfRecord& record, DrawingNames& names) {
    auto layout = std::make_unique<DbLayout>();
    // Each lookup has to go to its own part: group 1 is the layout's name in own and the page
    // setup in plot.
    const DxfValues own = record.subclass("AcDbLayout"), plot = record.subclass("AcDbPlotSettings");
    layout->name = names.text(own.text(1));
    layout->block = own.handle(330);
    layout->limits = {own.point2(10), own.point2(11)};
    layout->extents = {own.point(14), own.point(15)};
    layout->pageSetup = names.text(plot.text(1));
    layout->plotView = names.text(plot.text(6));
    // In the file's order: left, bottom, right, top.
    layout->margins = {plot.number(40), plot.number(41), plot.number(42), plot.number(43)};
    layout->paperWidth = plot.number(44);
    layout->paperHeight = plot.number(45);
    layout->plotOrigin = {plot.number(46), plot.number(47)};
    layout->window = {Point<2>{plot.number(48), plot.number(49)},
                      Point<2>{plot.number(140), plot.number(141)}};
    layout->imageOrigin = {plot.number(148), plot.number(149)};
    layout->scaleNumerator = plot.number(142, 1);
    layout->scaleDenominator = plot.number(143, 1);
    const int flags = plot.integer(70), scale = plot.integer(75);
    // 20 is 16 + 4: centred and with a standard scale.
    layout->centred = flags & 4;
    layout->usesStandardScale = flags & 16;
    // A written factor (147) goes before the table; without one, a 75 outside the table, such as
    // 33, gives 1.
    layout->standardScale =
        plot.number(147, scale >= 0 && scale < int(std::size(standardScales)) ? standardScales[scale] : 1);
    layout->plotUnits = plot.integer(72);
    layout->rotation = plot.integer(73);
    layout->plotType = plot.integer(74);
    return layout;
}

std::unique_ptr<DbObject> readMlineStyle(const DxfRecord& record, DrawingNames& names) {
    auto style = std::make_unique<DbMlineStyle>();
    style->name = names.text(record.text(2));
    style->flags = record.integer(70);
    for (const DxfGroup& group : record.groups) {
        // A 49 opens an element at that offset, and later groups go to the last one opened. The 62
        // ahead of the first is the fill colour of the style and is passed over.
        if (group.code == 49) style->elements.push_back({group.number(), {}, 0});
        if (style->elements.empty()) continue;
        DbMlineStyle::Element& element = style->elements.back();
        if (group.code == 62) element.colour.index = group.colourIndex();
        if (group.code == 420) element.colour.rgb = std::uint32_t(group.integer()) & 0xFFFFFF;
        if (group.code == 6) element.linetype = names.linetype(group.text());
    }
    return style;
}

std::unique_ptr<DbObject> readImageDefinition(const DxfRecord& record, DrawingNames& names) {
    auto definition = std::make_unique<DbImageDefinition>();
    definition->file = names.text(record.text(1));
    return definition;
}

std::unique_ptr<DbObject> readSpatialFilter(const DxfRecord& record, DrawingNames&) {
    auto filter = std::make_unique<DbSpatialFilter>();
    for (const Point<3>& p : record.points(10)) filter->boundary.push_back({p.x, p.y});
    filter->enabled = record.flag(71, true);
    const std::vector<double> numbers = record.numbers(40);  // a clip distance may come ahead of the matrices
    if (numbers.size() < 24) throw BadRecord();
    for (int which = 0; which < 2; ++which)
        for (int axis = 0; axis < 3; ++axis) {
            // Counting from the back skips a distance in front: with 25 numbers the first row
            // begins at 1, and the last, at 1 + 12 + 8, covers 21 to 24.
            const double* row = &numbers[numbers.size() - 24 + std::size_t(12 * which + 4 * axis)];
            // The file writes row by row while matrices takes the column first, so the indices are
            // swapped; the fourth number of a row is its translation.
            for (int from = 0; from < 3; ++from) filter->matrices[which][from][axis] = row[from];
            filter->translations[which][axis] = row[3];
        }
    return filter;
}

std::unique_ptr<DbObject> readSun(const DxfRecord& record, DrawingNames&) {
    auto sun = std::make_unique<DbSun>();
    sun->on = record.flag(290, true);
    sun->colour = ReadColour(record, 63, 421, sun->colour);
    sun->intensity = record.number(40, 1);
    sun->castsShadows = record.flag(291, true);
    sun->julianDay = record.integer(91);
    constexpr int secondsOfDay = 86400;
    const int time = record.integer(92);  // milliseconds; some programs write seconds
    // 43200 counts as seconds and becomes 43200000, noon; 54000000 is more than the seconds of a
    // day and stays as it is, 15:00.
    sun->milliseconds = std::abs(time) <= secondsOfDay ? 1000 * time : time;
    sun->daylightSaving = record.flag(292, false);
    return sun;
}

// Each look begins with a name and ends with another.
std::unique_ptr<DbObject> readSectionSettings(const DxfRecord& record, DrawingNames& names) {
    auto settings = std::make_unique<DbSectionSettings>();
    bool inLook = false;
    for (const DxfGroup& group : record.groups) {
        // Within a look a 2 names the hatch pattern, but with this text it opens a new look; the
        // continue keeps the text from becoming the pattern.
        if (group.code == 2 && group.text() == "SectionGeometrySettings") {
            settings->looks.emplace_back();
            inLook = true;
            continue;
        }
        // Groups outside a look use the same codes. They mustn't change the last look, and ahead
        // of the first there is none for back() to give.
        if (group.code == 3 || !inLook) {
            inLook = false;
            continue;
        }
        DbSectionSettings::Look& look = settings->looks.back();
        if (group.code == 90) look.type = group.integer();
        if (group.code == 91) look.geometry = group.integer();
        if (group.code == 6) look.linetype = names.text(group.text());
        if (group.code == 370) look.lineWeight = group.integer();
        if (group.code == 2) look.hatchPattern = names.text(group.text());
    }
    return settings;
}

constexpr struct {
    std::string_view kind;
    std::unique_ptr<DbObject> (*read)(const DxfRecord&, DrawingNames&);
} objectKinds[] = {
    {"DICTIONARY", readDictionary},
    {"ACDBDICTIONARYWDFLT", readDictionary},
    {"ACDBPLACEHOLDER",
     [](const DxfRecord&, DrawingNames&) -> std::unique_ptr<DbObject> {
         // Keeps no more than its handle, which ReadObject sets.
         return std::make_unique<DbPlotStyleName>();
     }},
    {"MATERIAL", readMaterial},
    {"LAYOUT", readLayout},
    {"MLINESTYLE", readMlineStyle},
    {"IMAGEDEF", readImageDefinition},
    {"SPATIAL_FILTER", readSpatialFilter},
    {"SUN", readSun},
    {"SECTIONSETTINGS", readSectionSettings},
    {"SECTION_SETTINGS", readSectionSettings},
};

}  // namespace

// Null means a kind that isn't kept, so callers have to test for it; a BadRecord thrown by a
// reader passes through to them.
std::unique_ptr<DbObject> ReadObject(const DxfRecord& record, DrawingNames& names) {
    const auto kind = std::ranges::find(objectKinds, record.kind, [](const auto& one) { return one.kind; });
    if (kind == std::end(objectKinds)) return {};
    std::unique_ptr<DbObject> object = kind->read(record, names);
    object->id = record.handle(5);
    return object;
}

}  // namespace Zuv
