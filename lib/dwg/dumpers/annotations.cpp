/*
 * Passes texts, dimensions, leaders and multilines from the database to a DWGTarget. Each Dump
 * announces its entity with BeginEntity, directly or through a helper, before it hands over the
 * geometry, and returns what the target answers. Dimensions whose text hides the measurement go
 * out as plain ones, and an attribute definition may lead to a second call that draws its text.
 */
#include "dwg/dumpers/dumpers.h"
#include "dwg/dwgtarget.h"

namespace Zuv {
namespace {

const DrawingColour Background = DrawingColour::fromIndex(0);

// A text of the user's own takes the place of the measurement, unless that stands in it.
bool hidesMeasurement(const DbDimension& dimension) {
    return !dimension.text.empty() && dimension.text.find(L"<>") == std::wstring::npos;
}

bool dumpLinear(const DbLinearDimension& dimension, DWGTarget& target, bool aligned) {
    BeginEntity(dimension, target);
    if (hidesMeasurement(dimension)) return target.dimension();
    // An aligned dimension follows its extension points, so its rotation is passed as 0.
    return target.linearDimension({aligned, dimension.dimensionLine, dimension.firstExtension,
                                   dimension.secondExtension, aligned ? 0 : dimension.rotation,
                                   dimension.textRotation, dimension.text});
}

}  // namespace

// Both pointers may be null: without contents the entity's own text is used, and the target learns
// through isReplacement which of the two it got. The strings must outlive the call.
bool DumpText(const DbText& text, DWGTarget& target, const wchar_t* tag, const wchar_t* contents) {
    BeginEntity(text, target);
    return target.text({.position = text.position,
                        .alignment = text.alignment,
                        .widthFactor = text.widthFactor,
                        .text = contents ? contents : text.text,
                        .horizontalMode = text.horizontalMode,
                        .generation = (text.mirroredInX ? 2 : 0) + (text.mirroredInY ? 4 : 0),
                        .verticalMode = text.verticalMode,
                        .rotation = text.rotation,
                        .height = text.height,
                        .normal = text.normal,
                        .tag = tag,
                        .isReplacement = contents != nullptr});
}

bool Dump(const DbText& text, DWGTarget& target) { return DumpText(text, target, nullptr, nullptr); }

bool Dump(const DbAttributeDefinition& definition, DWGTarget& target) {
    BeginEntity(definition, target);
    // The target fills these in. If it leaves either empty, no text is drawn and its first answer
    // is the result; otherwise the answer to the text replaces it.
    std::wstring tag, text;
    const bool good = target.attributeDefinition(
        {definition.tag, (definition.isInvisible ? 1 : 0) + (definition.isConstant ? 2 : 0),
         definition.prompt, definition.text, definition.lines != nullptr, definition.height,
         definition.lines ? definition.lines->width : 0},
        tag, text);
    return tag.empty() || text.empty() ? good : DumpText(definition, target, tag.c_str(), text.c_str());
}

bool Dump(const DbMText& text, DWGTarget& target) {
    BeginEntity(text, target);
    return target.mtext(
        {text.width, text.contents, text.attachment, text.drawingDirection, text.direction, text.normal,
         text.height, text.location, text.backgroundOn,
         text.usesDrawingBackground ? Background : ToDrawingColour(text.background, false, Background)});
}

bool Dump(const DbDimension& dimension, DWGTarget& target) {
    BeginEntity(dimension, target);
    // For kinds without an overload of their own, the target gets no measurements.
    return target.dimension();
}

bool Dump(const DbAlignedDimension& dimension, DWGTarget& target) {
    return dumpLinear(dimension, target, true);
}

bool Dump(const DbRotatedDimension& dimension, DWGTarget& target) {
    return dumpLinear(dimension, target, false);
}

// Falls back to the plain dimension for the same reason as the linear ones.
bool Dump(const DbRadialDimension& dimension, DWGTarget& target) {
    BeginEntity(dimension, target);
    if (hidesMeasurement(dimension)) return target.dimension();
    return target.radialDimension(dimension.chordPoint, dimension.textPosition, dimension.centre,
                                  dimension.text);
}

bool Dump(const DbLeader& leader, DWGTarget& target) {
    BeginEntity(leader, target);
    return target.leader(ToDrawingColour(leader.lineColour, true, Background), leader.vertices,
                         leader.hasArrow);
}

bool Dump(const DbMline& mline, DWGTarget& target) {
    BeginEntity(mline, target);
    std::vector<DWGTarget::MlineVertex> vertices;
    std::size_t mostElements = 0;
    for (const DbMline::Vertex& vertex : mline.vertices) {
        // This reference holds only until the next vertex is added, which may move the vector's
        // contents.
        DWGTarget::MlineVertex& added =
            vertices.emplace_back(vertex.position, vertex.direction, vertex.miter);
        for (const std::vector<double>& element : vertex.elements)
            for (std::size_t i = 0; i < 2; ++i)
                added.parameters.push_back(i < element.size() ? element[i] : 0);
        // Vertices may differ in their number of elements, so the largest is reported; it stays 0
        // without vertices.
        mostElements = std::max(mostElements, vertex.elements.size());
    }
    return target.mline({mline.style}, HandleText(mline.style), int(mostElements), mline.closed, vertices);
}

}  // namespace Zuv
