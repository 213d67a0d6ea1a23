/*
 * Answers a target's questions about the entity in current, such as its handle, colour, layer,
 * material or thickness. The answers are worked out on demand from the entity and from the tables
 * in the database that it refers to. An entity that lacks a property gives a neutral value, not an
 * error. Methods such as lineWeight read current without a check, so an entity has to be set
 * before they are called. ToDrawingColour also serves layers, dimension styles and multilines.
 */
#include "dwg/database/classes.h"
#include "dwg/database/database.h"
#include "dwg/dumpers/dumpers.h"
#include "dwg/dwghandler.h"
#include "dwg/dwgtarget.h"

// What a target asks about the entity that it just gets.
namespace Zuv {

// With resolveByBlock, by-block gives the colour of the block and by-layer an empty colour. After
// that rgb wins over the index and is made opaque, and an index above 255, such as 256, gives an
// empty colour.
DrawingColour ToDrawingColour(const DbColour& colour, bool resolveByBlock, const DrawingColour& ofBlock) {
    if (resolveByBlock && colour.isByBlock()) return ofBlock;
    if (resolveByBlock && colour.isByLayer()) return {};
    if (colour.rgb) return DrawingColour::fromRGBA(0xFF000000 | *colour.rgb);
    return colour.index > 255 ? DrawingColour() : DrawingColour::fromIndex(std::uint16_t(colour.index));
}

std::wstring DWGHandler::entityHandle() const {
    return current->id == 0 ? std::wstring() : HandleText(current->id);
}

DrawingColour DWGHandler::entityColour(const DrawingColour& ofBlock) const {
    return ToDrawingColour(current->colour, true, ofBlock);
}

int DWGHandler::lineWeight() const { return current->lineWeight; }

bool DWGHandler::hasReactors() const { return current->hasReactors; }

// A thickness of 0 counts as none: result is set all the same, but the answer is false.
bool DWGHandler::thickness(double& result) const {
    const auto* planar = dynamic_cast<const DbPlanarEntity*>(current);
    result = planar ? planar->thickness : 0;
    return result != 0;
}

// An entity without a plane of its own gets the z axis.
Vector<3> DWGHandler::normal() const {
    const auto* planar = dynamic_cast<const DbPlanarEntity*>(current);
    return planar ? planar->normal : Vector<3>{0, 0, 1};
}

std::wstring DWGHandler::textStyleHandle() const {
    if (const auto* text = dynamic_cast<const DbText*>(current)) return HandleText(text->style);
    if (const auto* text = dynamic_cast<const DbMText*>(current)) return HandleText(text->style);
    return {};
}

std::wstring DWGHandler::linetypeName() const {
    const auto* linetype = database->find<DbLinetype>(current->linetype);
    return linetype ? linetype->name : std::wstring();
}

// Returns the handle of the layer. The material is the layer's, while materialName gives the
// entity's own. Where colours choose the plot styles, plotStyle stays as the caller had it, and so
// does material when none is found.
std::wstring DWGHandler::layerInfo(std::wstring& plotStyle, std::wstring& material) const {
    if (!database->header.colourPlotStyles) {
        const auto* style = database->find<DbPlotStyleName>(current->plotStyle);
        plotStyle = style ? style->name : current->plotStyleByBlock ? L"ByBlock" : L"ByLayer";
    }
    if (const auto* layer = database->find<DbLayer>(current->layer))
        if (const auto* found = database->find<DbMaterial>(layer->material)) material = found->name;
    return HandleText(current->layer);
}

std::wstring DWGHandler::materialName() const {
    const auto* material = database->find<DbMaterial>(current->material);
    return material ? material->name : std::wstring();
}

DWGHandler::SectionLook DWGHandler::sectionLook() const {
    const auto* section = dynamic_cast<const DbSection*>(current);
    const auto* settings = section ? database->find<DbSectionSettings>(section->settings) : nullptr;
    if (!settings) return {};
    constexpr int fill = 2;
    // A live section takes a look of type 1, any other one of type 4; the first such look for the
    // fill is used.
    for (const DbSectionSettings::Look& look : settings->looks)
        if (look.type == (section->live ? 1 : 4) && look.geometry == fill)
            return {look.linetype, look.hatchPattern, look.lineWeight};
    return {};
}

// Attributes of several lines stand where their lines do.
bool DWGHandler::attributeAsText(DWGTarget& to, const wchar_t* tag, const wchar_t* text) {
    const auto* found = dynamic_cast<const DbText*>(current);
    try {
        if (const auto* attribute = dynamic_cast<const DbAttribute*>(found); attribute && attribute->lines) {
            // Attachments count from 1 in rows of three, from the top left. So 5 gives (5 - 1) / 3
            // = 1, the middle row, and mode 2; the top row gives 3 and the bottom row 1.
            const int row = (attribute->lines->attachment - 1) / 3;
            // The attribute in the database has to stay as it is, so a copy is changed.
            // changedAttribute owns it and keeps it beyond this call, until the next attribute
            // with lines replaces it.
            auto copy = std::make_unique<DbAttribute>(*attribute);
            copy->verticalMode = row == 1 ? 2 : row == 2 ? 1 : 3;
            changedAttribute = std::move(copy);
            found = static_cast<const DbAttribute*>(changedAttribute.get());
        }
        if (found && DumpText(*found, to, tag, text)) return true;
    } catch (const DWGException&) {
    }
    // Reached when no text is current, when DumpText declines and when it throws a DWGException.
    if (current) to.otherEntity(current->className);
    return false;
}

}  // namespace Zuv
