/*
 * Gives a target access to blocks through BlockContext, which pairs a block with its database and
 * reads straight from it. For a current entity that is a block reference or a dimension, blockOf
 * names the block, and openBlockContext turns that id into a context. Attributes are walked with
 * beginAttributes, which sets the context's cursor to the start, and nextAttribute, which moves it
 * on. The clip boundary is read from the current reference, so ask for it before nextAttribute
 * puts an attribute in its place.
 */
#include "dwg/database/database.h"
#include "dwg/dwghandler.h"
#include "zuvcore/transform.h"

// Blocks, and what belongs to their references.
namespace Zuv {

std::wstring DWGHandler::BlockContext::name() const { return block->name; }
std::wstring DWGHandler::BlockContext::xrefPath() const { return block->otherDrawing; }
Point<3> DWGHandler::BlockContext::origin() const { return block->base; }
std::wstring DWGHandler::BlockContext::description() const { return block->description; }
std::size_t DWGHandler::BlockContext::entityCount() const { return block->entities.size(); }
const std::vector<HyperLinkInfo>& DWGHandler::BlockContext::hyperlinks() const { return block->hyperlinks; }

std::wstring DWGHandler::BlockContext::layoutName() const {
    const auto* layout = database->find<DbLayout>(block->layout);
    return layout ? layout->name : std::wstring();
}

// An entity of another kind gives an empty holder.
DWGHandler::ObjectIdHolder DWGHandler::blockOf() const {
    if (const auto* dimension = dynamic_cast<const DbDimension*>(current)) return {dimension->block};
    if (const auto* reference = dynamic_cast<const DbBlockReference*>(current)) return {reference->block};
    return {};
}

// A block that isn't found or isn't defined gives an empty context, which readBlock answers with
// false.
DWGHandler::BlockContext DWGHandler::openBlockContext(ObjectIdHolder id) const {
    const auto* block = database->find<DbBlock>(id.id);
    return block && block->defined ? BlockContext(*database, *block) : BlockContext();
}

// Empty once the model space is among visitedBlocks, as when readLayouts has passed it on, so that
// readDrawing doesn't deliver it again.
DWGHandler::BlockContext DWGHandler::modelSpaceContext() const {
    const DbBlock& space = database->modelSpace();
    return visitedBlocks.contains(space.id) ? BlockContext() : BlockContext(*database, space);
}

DWGHandler::BlockContext DWGHandler::paperSpaceContext() const {
    const DbBlock& space = database->paperSpace();
    return visitedBlocks.contains(space.id) ? BlockContext() : BlockContext(*database, space);
}

// ---- Attributes

DWGHandler::Attributes DWGHandler::beginAttributes(BlockContext& context) const {
    const auto* reference = dynamic_cast<const DbBlockReference*>(current);
    // Stored even when null: nextAttribute then ends at once and doesn't go on with the reference
    // of an earlier call.
    context.reference = reference;
    context.attribute = 0;
    if (!reference) return {};
    return {!reference->attributes.empty(), HandleText(reference->block), HandleText(reference->id)};
}

bool DWGHandler::nextAttribute(BlockContext& context, Attribute& attribute) {
    if (!context.reference || context.attribute >= context.reference->attributes.size()) return false;
    const DbAttribute& found = *context.reference->attributes[context.attribute++];
    // What the target asks next, such as textStyleHandle or attributeAsText, then concerns this
    // attribute and no longer the block reference.
    setCurrentEntity(&found);
    attribute.tag = found.tag;
    attribute.text = found.text;
    // An attribute that is both invisible and constant gives 3.
    attribute.flags = (found.isInvisible ? 1 : 0) + (found.isConstant ? 2 : 0);
    attribute.hasLines = found.lines != nullptr;
    attribute.height = found.height;
    // Without lines, the caller's width stays as it was.
    if (found.lines) attribute.width = found.lines->width;
    return true;
}

// ---- Clip boundary

bool DWGHandler::clipBoundary(std::vector<Point<3>>& points, bool& isRectangle) const {
    const auto* reference = dynamic_cast<const DbBlockReference*>(current);
    if (!reference) return false;
    // A missing dictionary or name gives 0, which lets the two look-ups below be nested without a
    // check between them.
    const auto entry = [&](ObjectId dictionary, const wchar_t* name) -> ObjectId {
        const auto* found = database->find<DbDictionary>(dictionary);
        const auto at = found ? found->entries.find(name) : decltype(found->entries.end())();
        return found && at != found->entries.end() ? at->second : 0;
    };
    const auto* filter =
        database->find<DbSpatialFilter>(entry(entry(reference->extensions, L"ACAD_FILTER"), L"SPATIAL"));
    if (!filter || !filter->enabled) return false;
    std::vector<Point<2>> corners = filter->boundary;
    // Two points are opposite corners: (0,0) and (4,3) become (0,0), (4,0), (4,3), (0,3). Any
    // other number of points is taken as the polygon itself.
    isRectangle = corners.size() == 2;
    if (isRectangle) {
        const Point<2> a = corners[0], b = corners[1];
        corners = {a, {b.x, a.y}, b, {a.x, b.y}};
    }
    // Both transforms are joined once, and the result is then applied to each corner, lifted to z
    // 0. The corners are added to points, which isn't emptied first.
    auto toBlock = NonUniformTransform<3>::fromComponents({filter->matrices[0], filter->translations[0]});
    toBlock.postMultiply(
        NonUniformTransform<3>::fromComponents({filter->matrices[1], filter->translations[1]}));
    for (const Point<2>& corner : corners)
        points.push_back(toBlock.preMultiply(Point<3>{corner.x, corner.y, 0}));
    return true;
}

}  // namespace Zuv
