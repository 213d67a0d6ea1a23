/*
 * Copies the settings of the drawing, and the variables of a dimension, into plain structures for
 * a target. drawingHeader reads the database, which has to be open; dimensionStyle and
 * dimensionBlock read the current entity, which has to be a dimension. Object ids go out as handle
 * texts.
 */
#include "dwg/database/database.h"
#include "dwg/dwghandler.h"
#include "dwg/dwgtarget.h"

namespace Zuv {

DWGHandler::Header DWGHandler::drawingHeader() const {
    // Newest first, because the first match is kept. Versions are compared as text, which works as
    // they have the same length and prefix: AC1032 is above AC1024 and gives 1024, while AC1016
    // falls to 1015.
    constexpr struct {
        std::string_view version;
        int release;
    } releases[] = {{"AC1024", 1024}, {"AC1021", 1021}, {"AC1018", 1018}, {"AC1015", 1015},
                    {"AC1014", 1014}, {"AC1012", 1012}, {"AC1009", 1009}};
    const DbHeader& header = database->header;
    Header result;
    for (const auto& one : releases)
        if (result.release == 0 && header.version >= one.version) result.release = one.release;
    result.extents = {header.extents[0], header.extents[1]};
    result.limits = {header.limits[0], header.limits[1]};
    result.paperExtents = {header.paperExtents[0], header.paperExtents[1]};
    result.paperLimits = {header.paperLimits[0], header.paperLimits[1]};
    result.dimensionStyle = HandleText(header.dimensionStyle);
    result.tileMode = header.tileMode;
    result.pointMode = header.pointMode;
    result.pointSize = header.pointSize;
    result.insertionUnits = header.insertionUnits;
    result.attributeMode = header.attributeMode;
    result.colourPlotStyles = header.colourPlotStyles;
    return result;
}

DWGHandler::DimensionStyle DWGHandler::dimensionStyle(DWGTarget& to) const {
    // A cast to a reference: an entity that is no dimension throws std::bad_cast.
    const DimensionVariables& variables = dynamic_cast<const DbDimension&>(*current).variables;
    // By-block and by-layer both end as an empty colour, since no colour of a block is passed in.
    const auto colour = [](const DbColour& c) { return ToDrawingColour(c, true, {}); };
    const std::wstring textStyle = HandleText(variables.textStyle);
    // These have to stay in the order in which DimensionStyle declares its fields, or the code no
    // longer compiles. The text style goes out twice, as the target's own index and as the handle
    // that the index was found by.
    return {.extensionLines = colour(variables.extensionLines),
            .dimensionLines = colour(variables.dimensionLines),
            .text = colour(variables.text),
            .textStyle = to.textStyleIndex(textStyle),
            .textStyleKey = textStyle,
            .textHeight = variables.textHeight,
            .dimensionScale = variables.scale,
            .extensionBeyond = variables.extensionBeyond,
            .extensionOffset = variables.extensionOffset,
            .lengthFactor = variables.lengthFactor,
            .alternateFactor = variables.alternateFactor,
            .decimals = variables.decimals,
            .alternateDecimals = variables.alternateDecimals,
            .noFirstExtension = variables.noFirstExtension,
            .noSecondExtension = variables.noSecondExtension,
            .outsideHorizontal = variables.outsideHorizontal,
            .insideHorizontal = variables.insideHorizontal,
            .suffix = variables.suffix};
}

void DWGHandler::dimensionBlock(Point<3>& position, std::wstring& block) const {
    const auto& dimension = dynamic_cast<const DbDimension&>(*current);
    position = dimension.blockPosition;
    // The block that blockOf gives as an id, here as its handle text.
    block = HandleText(dimension.block);
}

}  // namespace Zuv
