/*
 * Lays out equal square cells in rows and draws an item's picture in each, with its name below
 * when cells are large. What a cell looks like is worked out when first asked for and kept in
 * looks, which runs parallel to cells; fill renews the two together, so changing the number of
 * cells in another way would break the pairing. Places are for an unscrolled table: the caller
 * adds or takes off its own offset. Hit testing and drawing share pictureFrame and nameFrame, so
 * clicks land on what is drawn.
 */
#include "tessavel/stylebrowser/iconcells.h"

#include <algorithm>
#include <cmath>

#include "platform/text.h"
#include "tessavel/stylebrowser/stylelist.h"

using namespace Platform;

namespace {

constexpr double PictureSide = 48;
constexpr int WidestName = 90, NameTop = 80, NameHeight = 15;
const Colour Highlight(0.36, 0.58, 0.86), NameGround(0.80, 0.88, 0.97), TextColour(0.13, 0.14, 0.16);

// Brings the longer side to 48, up as well as down: 96 by 64 becomes 48 by 32. A swatch has no
// image and takes the full square.
Size fitted(const ItemPicture& picture) {
    if (!picture.image) return {PictureSide, PictureSide};
    const double width = picture.image.width(), height = picture.image.height();
    const double scale = PictureSide / std::max(width, height);
    return {std::round(width * scale), std::round(height * scale)};
}

}  // namespace

void IconCells::fill(const StyleItems& items) {
    cells.clear();
    for (const auto& item : items) cells.push_back({item});
    looks.assign(cells.size(), std::nullopt);
}

const IconCells::Look& IconCells::look(int index) {
    // A reference to the slot, so that emplace below fills looks itself. What is returned holds
    // until the next fill.
    std::optional<Look>& known = looks[std::size_t(index)];
    if (known) return *known;
    StyleItem& item = *cells[std::size_t(index)].item;
    Look made{.picture = PictureOfItem(item)};
    made.size = fitted(made.picture);
    if (!small) {
        made.name = cutInMiddle(item.name(), SystemFont::SmallSystem, WidestName);
        made.nameWidth =
            std::min(int(std::ceil(measureText(made.name, SystemFont::SmallSystem).width)), WidestName);
    }
    return known.emplace(std::move(made));
}

// ---- Places

int IconCells::columns(double width) const { return std::max(1, int(width / side())); }

// Rounds the rows up: 7 cells at a width of 350 are 3 across, (7 + 2) / 3 = 3 rows, 300 high. No
// cells give 0.
double IconCells::height(double width) const {
    const int across = columns(width);
    return double((int(cells.size()) + across - 1) / across) * side();
}

Rect IconCells::frame(int index, double width) const {
    const int across = columns(width);
    return {double(index % across * side()), double(index / across * side()), double(side()), double(side())};
}

// Pictures stand on a common bottom line, whatever their height: one of 48 by 32 in a large cell
// starts 26 from the left and 75 - 32 = 43 from the top.
Rect IconCells::pictureFrame(int index, double width) {
    const Rect cell = frame(index, width);
    const Size size = look(index).size;
    const double bottom = small ? 50 : 75;
    return {cell.x + side() / 2 - std::floor(size.width / 2), cell.y + bottom - size.height, size.width,
            size.height};
}

Rect IconCells::nameFrame(int index, double width) {
    if (small) return {};
    const Rect cell = frame(index, width);
    const int wide = look(index).nameWidth;
    return {cell.x + (side() - wide) / 2, cell.y + NameTop, double(wide), NameHeight};
}

int IconCells::cellAt(Point where, double width) {
    const int across = columns(width);
    // Right of the last column the index would run on into the next row: at a width of 350, x =
    // 320 would give column 3 of 0 to 2.
    if (where.x < 0 || where.y < 0 || where.x >= across * side()) return -1;
    const int index = int(where.y / side()) * across + int(where.x / side());
    if (index >= int(cells.size())) return -1;
    const Rect picture = pictureFrame(index, width), name = nameFrame(index, width);
    if (picture.contains(where) || name.contains(where)) return index;
    // Both are centred, so the larger x and the smaller width belong to the narrower of the two.
    const Rect gap{std::max(picture.x, name.x), picture.bottom(), std::min(picture.width, name.width),
                   name.y - picture.bottom()};
    return !small && gap.contains(where) ? index : -1;
}

// ---- Drawing

void IconCells::draw(Context& context, int index, double width) {
    const Cell& cell = cells[std::size_t(index)];
    const Look& shown = look(index);
    const Rect picture = pictureFrame(index, width), name = nameFrame(index, width);
    shown.picture.draw(context, picture);
    if (cell.isSelected) {
        context.setFillColour({Highlight.red(), Highlight.green(), Highlight.blue(), 0.25});
        context.fillRect(picture);
        if (small) {
            context.setStrokeColour(Highlight);
            context.setLineWidth(3);
            context.strokeRect(picture.inset(1.5, 1.5));
        }
    }
    if (shown.name.empty()) return;
    if (cell.isSelected) {
        context.setFillColour(NameGround);
        context.fillRect(name.inset(-3, 0));
    }
    context.setFillColour(MarkColour(*cell.item).value_or(TextColour));
    drawText(context, shown.name, SystemFont::SmallSystem, {name.x, name.y, name.width + 2, name.height});
}

// Measures the whole name again, as the look keeps just the cut one.
std::wstring IconCells::cutName(int index) const {
    const std::wstring name = cells[std::size_t(index)].item->name();
    return !small && measureText(name, SystemFont::SmallSystem).width > WidestName ? name : std::wstring();
}
