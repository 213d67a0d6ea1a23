/*
 * Describes the current picture, and multiline styles by their id, for a target. rasterImage gets
 * its file through imagePath, which keeps the target's answers in imagePaths.
 */
#include "dwg/database/database.h"
#include "dwg/dwghandler.h"
#include "dwg/dwgtarget.h"

// What a target asks about pictures and multilines.
namespace Zuv {

// The target says once which file to use for each.
std::wstring DWGHandler::imagePath(ObjectId definition, DWGTarget& to) {
    if (definition == 0) return {};
    // The entry is made before the definition is looked up, so one that isn't found keeps an empty
    // path and isn't tried again.
    const auto [found, isNew] = imagePaths.try_emplace(definition);
    if (const auto* image = database->find<DbImageDefinition>(definition); image && isNew)
        found->second = to.imageFileName(image->file);
    return found->second;
}

void DWGHandler::rasterImage(RasterImage& image, DWGTarget& to) {
    const auto& found = dynamic_cast<const DbRasterImage&>(*current);
    image.file = imagePath(found.definition, to);
    // Without a file the rest of image stays unfilled.
    if (image.file.empty()) return;
    image.origin = found.origin;
    // u and v belong to one pixel: a u of length 0.5 and 200 pixels across give an edge of length
    // 100.
    image.u = found.u * found.size.x;
    image.v = found.v * found.size.y;
    image.size = found.size;
    image.transparent = found.transparent;
    if (!found.clipped) return;
    if (found.clipIsPolygon) {
        image.clip.insert(image.clip.end(), found.clip.begin(), found.clip.end());
        return;
    }
    if (found.clip.size() < 2) throw DWGException("a picture's frame lacks a corner");
    const Point<2> a = found.clip[0], b = found.clip[1];
    image.clip.insert(image.clip.end(), {a, {b.x, a.y}, b, {a.x, b.y}, {a.x, b.y}});
}

bool DWGHandler::multilineStyle(ObjectIdHolder id, MLineStyle& result) const {
    const auto* style = database->find<DbMlineStyle>(id.id);
    if (!style) return false;
    constexpr int known = 1 + 2 + 16 + 32 + 64 + 256 + 512 + 1024;
    // Bits outside this set, such as 4 or 128, are dropped.
    result.flags = style->flags & known;
    for (const DbMlineStyle::Element& element : style->elements) {
        // A linetype that isn't found gives an empty name, so the elements keep their number and
        // order.
        const auto* linetype = database->find<DbLinetype>(element.linetype);
        result.elements.push_back(
            {linetype ? linetype->name : L"", ToDrawingColour(element.colour, true, {})});
    }
    return true;
}

}  // namespace Zuv
