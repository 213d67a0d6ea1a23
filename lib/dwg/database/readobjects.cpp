#include "dwg/database/readobjects.h"

#include <cmath>

#include "dwg/database/readentities.h"

namespace Zuv {
namespace {

// ---- Header

struct HeaderValue {
    std::string_view name;
    void (*read)(DbHeader&, const DxfValues&, DrawingNames&);
};

template <auto member, int code>
void integer(DbHeader& header, const DxfValues& values, DrawingNames&) {
    header.*member = values.integer(code) != 0 ? values.integer(code) : 0;
}
template <auto member, int index>
void corner(DbHeader& header, const DxfValues& values, DrawingNames&) {
    if constexpr (std::is_same_v<std::remove_reference_t<decltype((header.*member)[0])>, Point<3>>)
        (header.*member)[index] = values.point(10);
    else
        (header.*member)[index] = values.point2(10);
}
template <auto member>
void angle(DbHeader& header, const DxfValues& values, DrawingNames&) {
    header.*member = Angle::fromDegrees(values.number(40));
}

constexpr HeaderValue headerValues[] = {
    {"$EXTMIN", corner<&DbHeader::extents, 0>},
    {"$EXTMAX", corner<&DbHeader::extents, 1>},
    {"$PEXTMIN", corner<&DbHeader::paperExtents, 0>},
    {"$PEXTMAX", corner<&DbHeader::paperExtents, 1>},
    {"$LIMMIN", corner<&DbHeader::limits, 0>},
    {"$LIMMAX", corner<&DbHeader::limits, 1>},
    {"$PLIMMIN", corner<&DbHeader::paperLimits, 0>},
    {"$PLIMMAX", corner<&DbHeader::paperLimits, 1>},
    {"$TILEMODE", integer<&DbHeader::tileMode, 70>},
    {"$PDMODE", integer<&DbHeader::pointMode, 70>},
    {"$INSUNITS", integer<&DbHeader::insertionUnits, 70>},
    {"$ATTMODE", integer<&DbHeader::attributeMode, 70>},
    {"$PSTYLEMODE", [](DbHeader& header, const DxfValues& values,
                       DrawingNames&) { header.colourPlotStyles = values.flag(290, true); }},
    {"$PDSIZE",
     [](DbHeader& header, const DxfValues& values, DrawingNames&) { header.pointSize = values.number(40); }},
    {"$DIMSTYLE",
     [](DbHeader& header, const DxfValues& values, DrawingNames& names) {
         header.dimensionStyle = names.dimensionStyle(values.text(2)).id;
     }},
    {"$LATITUDE", angle<&DbHeader::latitude>},
    {"$LONGITUDE", angle<&DbHeader::longitude>},
    {"$NORTHDIRECTION", angle<&DbHeader::north>},
    {"$TIMEZONE", integer<&DbHeader::timeZone, 70>},
};

// ---- Tables

constexpr int FromOtherDrawing = 16;

template <class Record>
Record& begin(DbTable<Record>& table, const DxfRecord& record, DrawingNames& names) {
    Record& result = names.record(table, record.text(2), record.handle(5));
    result.fromOtherDrawing = record.integer(70) & FromOtherDrawing;
    return result;
}

void readLayer(DrawingDatabase& database, const DxfRecord& record, DrawingNames& names) {
    DbLayer& layer = begin(database.layers, record, names);
    const int flags = record.integer(70);
    layer.frozen = flags & 1;
    layer.locked = flags & 4;
    layer.off = record.integer(62, 7) < 0;
    layer.colour = ReadColour(record, 62, 420, layer.colour);
    layer.linetype = names.linetype(record.text(6));
    layer.material = record.handle(347);
    layer.lineWeight = record.integer(370, -3);
    layer.plotted = record.flag(290, true);
    layer.plotStyle = record.handle(390);
}

void readTextStyle(DrawingDatabase& database, const DxfRecord& record, DrawingNames& names) {
    const int flags = record.integer(70);
    DbTextStyle& style = flags & 1 ? database.textStyles.add(std::make_unique<DbTextStyle>())
                                   : begin(database.textStyles, record, names);
    style.isShapeFile = flags & 1;
    style.vertical = flags & 4;
    style.height = record.number(40);
    style.widthFactor = record.number(41, 1);
    const DxfValues font = record.extendedBy("ACAD");
    style.typeface = names.text(font.text(1000));
    style.font = std::uint32_t(font.integer(1071));
}

void readDimensionStyle(DrawingDatabase& database, const DxfRecord& record, DrawingNames& names) {
    DbDimensionStyle& style = names.record(database.dimensionStyles, record.text(2), record.handle(105));
    for (const DxfGroup& group : record.groups) Set(style.variables, group.code, group, names);
}

std::unique_ptr<DbView> readView(const DxfRecord& record, const DrawingNames& names, bool isWindow) {
    auto view = std::make_unique<DbView>();
    view->name = names.text(record.text(2));
    view->id = record.handle(5);
    view->direction = ToVector(record.point(isWindow ? 16 : 11, {0, 0, 1}));
    view->target = record.point(isWindow ? 17 : 12);
    view->centre = record.point2(isWindow ? 12 : 10);
    view->height = record.number(40, 1);
    view->width = isWindow ? view->height * record.number(41, 1) : record.number(41, 1);
    view->lens = record.number(42, 50);
    view->frontClip = record.number(43);
    view->backClip = record.number(44);
    view->renderMode = record.integer(281);
    view->perspective = record.integer(71) & 1;
    view->ofPaper = !isWindow && (record.integer(70) & 1);
    view->liveSection = record.handle(334);
    view->sun = record.handle(361);
    return view;
}

// ---- Objects

std::unique_ptr<DbObject> readDictionary(const DxfRecord& record, DrawingNames& names) {
    auto dictionary = std::make_unique<DbDictionary>();
    std::wstring name;
    for (const DxfGroup& group : record.groups) {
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

constexpr double standardScales[] = {
    1,        1 / 1536.0, 1 / 768.0, 1 / 384.0, 1 / 192.0, 1 / 128.0, 1 / 96.0, 1 / 64.0, 1 / 48.0,
    1 / 32.0, 1 / 24.0,   1 / 16.0,  1 / 12.0,  1 / 4.0,   1 / 2.0,   1,        1,        1 / 2.0,
    1 / 4.0,  1 / 8.0,    1 / 10.0,  1 / 16.0,  1 / 20.0,  1 / 30.0,  1 / 40.0, 1 / 50.0, 1 / 100.0,
    2,        4,          8,         10,        100,       1000};

// Its class and the one for plotting use the same numbers.
std::unique_ptr<DbObject> readLayout(const DxfRecord& record, DrawingNames& names) {
    auto layout = std::make_unique<DbLayout>();
    const DxfValues own = record.subclass("AcDbLayout"), plot = record.subclass("AcDbPlotSettings");
    layout->name = names.text(own.text(1));
    layout->block = own.handle(330);
    layout->limits = {own.point2(10), own.point2(11)};
    layout->extents = {own.point(14), own.point(15)};
    layout->pageSetup = names.text(plot.text(1));
    layout->plotView = names.text(plot.text(6));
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
    layout->centred = flags & 4;
    layout->usesStandardScale = flags & 16;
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
            const double* row = &numbers[numbers.size() - 24 + std::size_t(12 * which + 4 * axis)];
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
    sun->milliseconds = record.integer(92);
    sun->daylightSaving = record.flag(292, false);
    return sun;
}

// Each look begins with a name and ends with another.
std::unique_ptr<DbObject> readSectionSettings(const DxfRecord& record, DrawingNames& names) {
    auto settings = std::make_unique<DbSectionSettings>();
    bool inLook = false;
    for (const DxfGroup& group : record.groups) {
        if (group.code == 2 && group.text() == "SectionGeometrySettings") {
            settings->looks.emplace_back();
            inLook = true;
            continue;
        }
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

void ReadHeader(DbHeader& header, const DxfRecord& section, DrawingNames& names) {
    const auto isName = [](const DxfGroup& group) { return group.code == 9; };
    const auto variable = [&](std::string_view wanted) -> DxfValues {
        const auto at = std::ranges::find_if(
            section.groups, [&](const DxfGroup& group) { return isName(group) && group.text() == wanted; });
        if (at == section.groups.end()) return {};
        return {{at + 1, std::find_if(at + 1, section.groups.end(), isName)}, 0};
    };
    const DxfValues version = variable("$ACADVER");
    if (version.find(1)) header.version = version.text(1);
    if (header.version < "AC1021") names.text = DxfText(variable("$DWGCODEPAGE").text(3));
    for (const HeaderValue& value : headerValues)
        if (const DxfValues values = variable(value.name); !values.groups.empty())
            value.read(header, values, names);
}

void ReadTableRecord(DrawingDatabase& database, const DxfRecord& record, DrawingNames& names) {
    if (record.kind == "LAYER") readLayer(database, record, names);
    if (record.kind == "LTYPE") begin(database.linetypes, record, names);
    if (record.kind == "STYLE") readTextStyle(database, record, names);
    if (record.kind == "DIMSTYLE") readDimensionStyle(database, record, names);
    if (record.kind == "VIEW") database.views.add(readView(record, names, false));
    if (record.kind == "VPORT") database.windows.add(readView(record, names, true));
    if (record.kind == "BLOCK_RECORD") {
        DbBlock& block = begin(database.blocks, record, names);
        block.layout = record.handle(340);
        block.hyperlinks = ReadHyperlinks(record, names);
    }
}

std::unique_ptr<DbObject> ReadObject(const DxfRecord& record, DrawingNames& names) {
    const auto kind = std::ranges::find(objectKinds, record.kind, [](const auto& one) { return one.kind; });
    if (kind == std::end(objectKinds)) return {};
    std::unique_ptr<DbObject> object = kind->read(record, names);
    object->id = record.handle(5);
    return object;
}

}  // namespace Zuv
