#include <cmath>

#include "dwg/database/readentities.h"
#include "dwg/entityaxes.h"

// Texts, dimensions, leaders and multilines; pictures.
namespace Zuv {

// ---- Texts

void Read(DbText& text, const DxfRecord& record, DrawingNames& names) {
    text.position = record.point(10);
    text.alignment = record.point(11, text.position);
    text.height = record.number(40);
    text.rotation = record.degrees(50);
    text.widthFactor = record.number(41, 1);
    text.thickness = record.number(39);
    text.horizontalMode = record.integer(72);
    text.verticalMode = record.integer(73);
    const int generation = record.integer(71);
    text.mirroredInX = generation & 2;
    text.mirroredInY = generation & 4;
    text.normal = record.normal();
    if (const DxfGroup* contents = record.find(1)) text.text = names.text(contents->value);
    text.style = names.textStyle(record.text(7));
}

void Read(DbAttribute& attribute, const DxfRecord& record, DrawingNames& names) {
    Read(static_cast<DbText&>(attribute), record, names);
    attribute.verticalMode = record.integer(74);
    attribute.tag = names.text(record.text(2));
    const int flags = record.integer(70);
    attribute.isInvisible = flags & 1;
    attribute.isConstant = flags & 2;
    if (record.embedded.empty()) return;
    DxfRecord embedded;
    embedded.groups = record.embedded;
    const auto lines = std::make_shared<DbMText>();
    Read(*lines, embedded, names);
    attribute.lines = lines;
}

void Read(DbAttributeDefinition& definition, const DxfRecord& record, DrawingNames& names) {
    Read(static_cast<DbAttribute&>(definition), record, names);
    if (const DxfGroup* prompt = record.find(3)) definition.prompt = names.text(prompt->value);
}

void Read(DbMText& text, const DxfRecord& record, DrawingNames& names) {
    text.location = record.point(10);
    text.normal = record.normal();
    const double rotation = record.degrees(50);
    text.direction = ToVector(record.point(11, {std::cos(rotation), std::sin(rotation), 0}));
    text.height = record.number(40);
    text.width = record.number(41);
    text.attachment = record.integer(71, 1);
    text.drawingDirection = record.integer(72, 1);
    std::string contents;  // long ones come in pieces, which may end within a character
    for (std::size_t i = record.first; i < record.groups.size(); ++i)
        if (const DxfGroup& group = record.groups[i]; group.code == 1 || group.code == 3)
            contents += group.value;
    text.contents = names.text(contents);
    text.style = names.textStyle(record.text(7));
    const int background = record.integer(90);
    text.backgroundOn = background != 0;
    text.usesDrawingBackground = background & 2;
    text.background = ReadColour(record, 63, 421, text.background);
}

// ---- Dimensions and leaders

namespace {

template <auto member>
void take(DimensionVariables& variables, const DxfGroup& value, const DrawingNames&) {
    auto& to = variables.*member;
    using Value = std::remove_reference_t<decltype(to)>;
    if constexpr (std::is_same_v<Value, double>)
        to = value.number();
    else if constexpr (std::is_same_v<Value, DbColour>)
        to = {value.colourIndex(), {}};
    else if constexpr (std::is_same_v<Value, ObjectId>)
        to = value.handle();
    else
        to = static_cast<Value>(value.integer());
}

using Variables = DimensionVariables;
constexpr struct {
    int code;
    void (*take)(Variables&, const DxfGroup&, const DrawingNames&);
} dimensionVariables[] = {
    {3, [](Variables& variables, const DxfGroup& value,
           const DrawingNames& names) { variables.suffix = names.text(value.value); }},
    {40, take<&Variables::scale>},
    {42, take<&Variables::extensionOffset>},
    {44, take<&Variables::extensionBeyond>},
    {73, take<&Variables::insideHorizontal>},
    {74, take<&Variables::outsideHorizontal>},
    {75, take<&Variables::noFirstExtension>},
    {76, take<&Variables::noSecondExtension>},
    {140, take<&Variables::textHeight>},
    {143, take<&Variables::alternateFactor>},
    {144, take<&Variables::lengthFactor>},
    {171, take<&Variables::alternateDecimals>},
    {176, take<&Variables::dimensionLines>},
    {177, take<&Variables::extensionLines>},
    {178, take<&Variables::text>},
    {271, take<&Variables::decimals>},
    {340, take<&Variables::textStyle>},
};

}  // namespace

void Set(DimensionVariables& variables, int code, const DxfGroup& value, const DrawingNames& names) {
    for (const auto& one : dimensionVariables)
        if (one.code == code) one.take(variables, value, names);
}

namespace {

// Those of the style, with what the entity changes: pairs of a number and a value.
DimensionVariables variablesOf(const DxfRecord& record, DrawingNames& names) {
    DimensionVariables variables = names.dimensionStyle(record.text(3)).variables;
    const DxfValues changes = record.extendedBy("ACAD");
    auto at = std::ranges::find_if(
        changes.groups, [](const DxfGroup& group) { return group.code == 1000 && group.text() == "DSTYLE"; });
    if (at == changes.groups.end()) return variables;
    for (at += 1; changes.groups.end() - at >= 2; at += 2) {
        if (at->code == 1002) ++at;  // the brace around them
        if (changes.groups.end() - at < 2 || at->code != 1070) break;
        Set(variables, at->integer(), at[1], names);
    }
    return variables;
}

}  // namespace

void Read(DbDimension& dimension, const DxfRecord& record, DrawingNames& names) {
    dimension.block = names.block(record.text(2));
    dimension.normal = record.normal();
    dimension.blockPosition = EntityAxes(dimension.normal).preMultiply(record.point(12));
    dimension.textPosition = record.point(11);
    if (const DxfGroup* text = record.find(1)) dimension.text = names.text(text->value);
    dimension.textRotation = record.degrees(53);
    dimension.variables = variablesOf(record, names);
}

void Read(DbLinearDimension& dimension, const DxfRecord& record, DrawingNames& names) {
    Read(static_cast<DbDimension&>(dimension), record, names);
    dimension.dimensionLine = record.point(10);
    dimension.firstExtension = record.point(13);
    dimension.secondExtension = record.point(14);
    dimension.rotation = record.degrees(50);
}

void Read(DbRadialDimension& dimension, const DxfRecord& record, DrawingNames& names) {
    Read(static_cast<DbDimension&>(dimension), record, names);
    dimension.centre = record.point(10);
    dimension.chordPoint = record.point(15);
}

void Read(DbLeader& leader, const DxfRecord& record, DrawingNames& names) {
    leader.vertices = record.points(10);
    leader.hasArrow = record.flag(71, true);
    leader.lineColour = variablesOf(record, names).dimensionLines;
}

void Read(DbMline& mline, const DxfRecord& record, DrawingNames&) {
    mline.style = record.handle(340);
    mline.closed = record.integer(71) & 2;
    const auto set = [](Vector<3>& vector, int axis, const DxfGroup& group) {
        vector[axis] = group.number();
    };
    for (std::size_t i = record.first; i < record.groups.size(); ++i) {
        const DxfGroup& group = record.groups[i];
        if (group.code == 11) mline.vertices.push_back({{group.number(), 0, 0}, {}, {}, {}});
        if (mline.vertices.empty()) continue;
        DbMline::Vertex& vertex = mline.vertices.back();
        const int axis = group.code / 10 - 1;
        if ((group.code == 21 || group.code == 31)) vertex.position[axis] = group.number();
        if (group.code == 12 || group.code == 22 || group.code == 32) set(vertex.direction, axis, group);
        if (group.code == 13 || group.code == 23 || group.code == 33) set(vertex.miter, axis, group);
        if (group.code == 74) vertex.elements.emplace_back();
        if (group.code == 41 && !vertex.elements.empty()) vertex.elements.back().push_back(group.number());
    }
}

// ---- Pictures

void Read(DbRasterImage& image, const DxfRecord& record, DrawingNames&) {
    image.origin = record.point(10);
    image.u = ToVector(record.point(11));
    image.v = ToVector(record.point(12));
    image.size = ToVector(record.point2(13));
    image.definition = record.handle(340);
    image.transparent = record.integer(70) & 8;
    image.clipped = record.flag(280, false);
    image.clipIsPolygon = record.integer(71, 1) == 2;
    for (const Point<3>& p : record.points(14)) image.clip.push_back({p.x, p.y});
}

std::vector<HyperLinkInfo> ReadHyperlinks(const DxfRecord& record, const DrawingNames& names) {
    std::vector<std::wstring> texts;
    for (const DxfGroup& group : record.extendedBy("PE_URL").groups)
        if (group.code == 1000) texts.push_back(names.text(group.value));
    if (texts.empty()) return {};
    texts.resize(3);
    return {{texts[0], texts[1], texts[1].empty() ? texts[0] : texts[1], texts[2]}};
}

}  // namespace Zuv
