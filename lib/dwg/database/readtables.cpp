/*
 * Fills the header, the tables and the views of a drawing's database from parsed DXF records.
 * ReadHeader looks up variables by name in one section and passes their groups to small readers
 * listed in a table; ReadTableRecord picks a reader by the kind of record. Both share a
 * DrawingNames, which turns names and handles into records and decodes text. ReadHeader may
 * replace its text decoder for older versions, so it has to run before records whose names need
 * that decoder.
 */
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
// Index 0 takes the minimum and 1 the maximum, as the table below pairs them. The element type of
// the member decides at compile time whether the point is read with three coordinates or two.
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

// A new variable needs just a line here. The readers capture nothing, so lambdas and template
// instances alike fit the plain function pointer.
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

// The common start of table records that keep their handle in group 5. The caller fills in the
// rest through the returned reference.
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
    // The sign of the colour number is the switch: -3 is a layer that is off, 3 one that is on. A
    // missing number counts as 7, hence on.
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
    // Bit 1 marks an entry that loads a shape file instead of naming a style. It is added as a
    // record of its own, without going through the names, so such entries cannot be taken for one
    // another or for a named style.
    DbTextStyle& style = flags & 1 ? database.textStyles.add(std::make_unique<DbTextStyle>())
                                   : begin(database.textStyles, record, names);
    style.isShapeFile = flags & 1;
    style.vertical = flags & 4;
    style.height = record.number(40);
    style.widthFactor = record.number(41, 1);
    // The typeface is not among the ordinary groups but in the extended data that stands under
    // this application name.
    const DxfValues font = record.extendedBy("ACAD");
    style.typeface = names.text(font.text(1000));
    style.font = std::uint32_t(font.integer(1071));
}

void readDimensionStyle(DrawingDatabase& database, const DxfRecord& record, DrawingNames& names) {
    // Dimension styles have their handle in group 105, not 5, so begin does not serve here.
    DbDimensionStyle& style = names.record(database.dimensionStyles, record.text(2), record.handle(105));
    for (const DxfGroup& group : record.groups) Set(style.variables, group.code, group, names);
}

// Saved views and windows share their fields but not the codes. Group 12 is the target of a view
// but the centre of a window, so each read of these must depend on isWindow.
std::unique_ptr<DbView> readView(const DxfRecord& record, const DrawingNames& names, bool isWindow) {
    auto view = std::make_unique<DbView>();
    view->name = names.text(record.text(2));
    view->id = record.handle(5);
    view->direction = ToVector(record.point(isWindow ? 16 : 11, {0, 0, 1}));
    view->target = record.point(isWindow ? 17 : 12);
    const Point<2> centre = record.point2(isWindow ? 12 : 10);  // in the axes of a view that may be twisted
    const double twist = record.degrees(isWindow ? 51 : 50), c = std::cos(twist), s = std::sin(twist);
    // Turns the centre back by the twist. With a twist of 90 degrees the cosine is 0 and the sine
    // 1, and (3, 4) becomes (4, -3).
    view->centre = {centre.x * c + centre.y * s, centre.y * c - centre.x * s};
    view->height = record.number(40, 1);
    // Group 41 is a ratio for a window and a length for a view: with a height of 10, a value of
    // 1.5 gives a window 15 wide but a view 1.5 wide.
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

}  // namespace

void ReadHeader(DbHeader& header, const DxfRecord& section, DrawingNames& names) {
    const auto isName = [](const DxfGroup& group) { return group.code == 9; };
    // A variable is a group 9 with its name, then its values up to the next group 9 or the end of
    // the section. The result refers to the groups of the section without copying them. An unknown
    // name gives no groups, and of duplicates the first counts.
    const auto variable = [&](std::string_view wanted) -> DxfValues {
        const auto at = std::ranges::find_if(
            section.groups, [&](const DxfGroup& group) { return isName(group) && group.text() == wanted; });
        if (at == section.groups.end()) return {};
        return {{at + 1, std::find_if(at + 1, section.groups.end(), isName)}, 0};
    };
    const DxfValues version = variable("$ACADVER");
    if (version.find(1)) header.version = version.text(1);
    // From AC1021 on, text is UTF-8; before that the code page decides. This must precede the
    // loop, since $DIMSTYLE already looks up a name.
    if (header.version < "AC1021") names.text = DxfText(variable("$DWGCODEPAGE").text(3));
    for (const HeaderValue& value : headerValues)
        if (const DxfValues values = variable(value.name); !values.groups.empty()) try {
                value.read(header, values, names);
            } catch (const BadRecord&) {  // as the extent of an empty drawing: the default holds
            }
}

// The kinds exclude one another, so at most one branch runs, and a record of another kind is
// passed over without an error.
void ReadTableRecord(DrawingDatabase& database, const DxfRecord& record, DrawingNames& names) {
    if (record.kind == "LAYER") readLayer(database, record, names);
    if (record.kind == "LTYPE") begin(database.linetypes, record, names);
    if (record.kind == "STYLE") readTextStyle(database, record, names);
    if (record.kind == "DIMSTYLE") readDimensionStyle(database, record, names);
    if (record.kind == "VIEW") database.views.add(readView(record, names, false));
    if (record.kind == "VPORT") database.windows.add(readView(record, names, true));
    if (record.kind == "BLOCK_RECORD") {
        DbBlock& block = begin(database.blocks, record, names);
        block.hyperlinks = ReadHyperlinks(record, names);
    }
}

}  // namespace Zuv
