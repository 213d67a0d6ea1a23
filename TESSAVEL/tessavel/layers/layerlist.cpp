/*
 * Shows the layers of a document as rows with the topmost first, and among them at times one row
 * for the floating cutouts. Three numbers must be kept apart: an item is 0 for the cutouts and
 * otherwise the layer's index plus one, a row is a place on the screen, and an id stays with its
 * layer when others come or go. refresh compares the document with the remembered ids and order,
 * rebuilds the rows if they differ and finds the selection again by id. Drawing and texts are read
 * from the document itself.
 */
#include "tessavel/layers/layerlist.h"

#include <algorithm>
#include <cmath>

#include "platform/input.h"
#include "platform/program.h"
#include "tessavel/documentwindow/cutoutsof.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/tools/toolboxwindows.h"
#include "tvlmain/compositing/currentlayer.h"
#include "tvlmain/document/document.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr int RowHeight = 36;
// From the left, the eye has 0 to 26, the thumbnail 30 to 62 and the tool's mark 64 to 80.
// drawRowLead, beginRename and partAtPoint all rely on these.
constexpr double EyeColumn = 26, ThumbLeft = EyeColumn + 4, ThumbSide = RowHeight - 4, MarkSide = 16;
constexpr int EyeIcon = 701;

const Colour CheckLight(1, 1, 1), CheckDark(0.80, 0.80, 0.82), Line(0.86, 0.87, 0.89);

// Lays the light colour everywhere, then dark squares of 4 by 4, starting one column further in on
// odd rows. The squares are cut at the edges, so nothing is drawn outside the rectangle.
void drawChecks(Context& context, const Rect& in) {
    constexpr double side = 4;
    context.setFillColour(CheckLight);
    context.fillRect(in);
    context.setFillColour(CheckDark);
    for (int row = 0; row * side < in.height; row++)
        for (int column = row % 2; column * side < in.width; column += 2)
            context.fillRect(Rect{in.x + column * side, in.y + row * side, side, side}.intersected(in));
}

}  // namespace

LayerListControl::LayerListControl() : NSSList(true), eye(Icon::numbered(EyeIcon)) {
    setRowHeight(RowHeight);
}

// ---- In step with the document

void LayerListControl::setDocument(VumoDocument* document) {
    if (document != shown) {
        renameField.close(false);
        shown = document;
        cutoutRow = false;
        // With 0 here, refresh takes the document's current layer for a new one and selects its
        // row.
        currentId = 0;
        refresh(true);
        scrollToRow(0);
        showRow(rowOfItem(document ? document->currentLayer + 1 : 0));
    } else {
        refresh(false);
    }
    UpdateLayerManagerControls();
}

// Gives 0 when there is no document or its current index is out of range. Takes no lock itself:
// refresh calls it while holding one.
int LayerListControl::currentLayerId() const {
    if (!shown || shown->currentLayer < 0 || shown->currentLayer >= int(shown->layers.size())) return 0;
    return shown->layers[std::size_t(shown->currentLayer)].id;
}

void LayerListControl::refresh(bool clearSelection) {
    renameField.close(false);
    // Items shift when layers are added or deleted, so the selection is carried over as ids. This
    // has to happen while layerIds still holds the old state: with ids 7, 9, 4, item 2 is
    // remembered as 9 and becomes item 1 once layer 7 is gone.
    std::vector<int> selectedIds;  // 0: the cutouts' row
    if (!clearSelection)
        for (const int item : getSelectedItems())
            if (item <= int(layerIds.size()))
                selectedIds.push_back(item ? layerIds[std::size_t(item) - 1] : 0);

    const std::vector<int> idsBefore = std::exchange(layerIds, {});
    int current = 0;
    if (shown) {
        const Zuv::SharedInterlock reading(shown->layerInterlock);
        for (DocumentLayer& layer : shown->layers) {
            layerIds.push_back(layer.id);
            layer.changed |= layer.colour && layer.colour->changed();  // its small picture is old
        }
        current = currentLayerId();
        // Once there, the row stays until another document is set, even when the last cutout is
        // gone. While no current layer has been noted, a cutout position below the top is enough
        // to show it.
        cutoutRow = cutoutRow || !CutoutsOf(*shown).empty() ||
                    (currentId == 0 && shown->cutoutLayerPosition < int(layerIds.size()));
    }
    // stackOrder works from layerIds and cutoutRow, so both must be up to date by now.
    const Items orderBefore = std::exchange(rowOrder, stackOrder());
    // Otherwise the user would lose the row from which Shift selects.
    if (!clearSelection && current == currentId && layerIds == idsBefore && rowOrder == orderBefore)
        return void(listView().invalidate());
    // rebuildRows copies the order only while this is set, so it comes before the new row count.
    rowsStale = true;
    setRowCount(int(rowOrder.size()), true);

    // When somebody else has made another layer the current one, that is what the user works on now.
    const bool follows = current && current != currentId && !std::ranges::count(selectedIds, current);
    currentId = current;
    // If the new current layer is already among the selected ones, the whole selection stays.
    if (follows) selectedIds = {current};
    for (const int id : selectedIds) {
        // Layers that no longer exist drop out of the selection here.
        const auto found = std::ranges::find(layerIds, id);
        if (id == 0 || found != layerIds.end()) selectItem(id ? int(found - layerIds.begin()) + 1 : 0, false);
    }
    if (follows) showRow(rowOfItem(shown->currentLayer + 1));
}

void LayerListControl::rebuildRows(Items& items) {
    if (!std::exchange(rowsStale, false)) return;
    // rowOrder runs from the bottom up, the list from the top down.
    items.assign(rowOrder.rbegin(), rowOrder.rend());
}

LayerListControl::Items LayerListControl::stackOrder() const {
    Items stack;
    const int count = int(layerIds.size());
    for (int item = 1; item <= count; item++) stack.push_back(item);
    // The position counts the layers below the cutouts. With three layers and position 2 the stack
    // is 1, 2, 0, 3, which the list shows as 3, 0, 2, 1. It is clamped because it may exceed the
    // number of layers. cutoutRow is never set without a document.
    if (cutoutRow) stack.insert(stack.begin() + std::clamp(shown->cutoutLayerPosition, 0, count), 0);
    return stack;
}

// ---- Selection

void LayerListControl::selectionChanged() {
    static bool telling = false;
    // Stops the recursion if updating the controls changes the selection again.
    if (std::exchange(telling, true)) return;
    UpdateLayerManagerControls();
    telling = false;
}

LayerListControl::Items LayerListControl::selectedItems(bool includeCutoutRow) {
    Items selected = getSelectedItems();
    // Needed wherever items are turned into layer indices, as in common, since 0 minus one is no
    // index.
    if (!includeCutoutRow) std::erase(selected, 0);
    return selected;
}

void LayerListControl::setCurrentRow(int item) {
    if (!shown || item < 1 || item > int(layerIds.size())) return;
    ChooseLayer(*shown, item - 1);
    // Noted before the views are told, so that a refresh that follows doesn't mistake the user's
    // own choice for a change from elsewhere and replace the selection.
    currentId = layerIds[std::size_t(item) - 1];
    listView().invalidate();
    Views().layersChanged();
}

namespace {

// Gives a value only if all selected layers agree on it, and nothing for an empty selection. Every
// item must belong to a layer, so the cutouts' row has to be left out beforehand.
template <class Value>
std::optional<int> common(const VumoDocument* document, const NSSList::Items& selected, Value valueOf) {
    if (!document || selected.empty()) return {};
    const Zuv::SharedInterlock reading(document->layerInterlock);
    const int first = valueOf(document->layers[std::size_t(selected[0]) - 1]);
    for (const int item : selected)
        if (valueOf(document->layers[std::size_t(item) - 1]) != first) return {};
    return first;
}

}  // namespace

std::optional<int> LayerListControl::commonOpacity() {
    // Compared in whole per cent, so layers with slightly different opacities can still count as
    // equal.
    return common(shown, selectedItems(false),
                  [](const DocumentLayer& layer) { return Zuv::RoundToPixel(layer.opacity * 100.0); });
}

std::optional<int> LayerListControl::commonBlendItem() {
    return common(shown, selectedItems(false),
                  [](const DocumentLayer& layer) { return layer.blendType + 1; });
}

// ---- What the user does in a row

int LayerListControl::partAtPoint(const Rect&, Point where, int) {
    return where.x < EyeColumn ? VisiblePart : RowPart;
}

Status LayerListControl::clickPart(int part, int item) {
    if (part != VisiblePart) return EventNotHandled;
    toggleVisibility(item);
    return NoError;
}

Status LayerListControl::doubleClick(int part, int item) {
    if (part != RowPart || item == 0) return EventNotHandled;
    beginRename(item);
    return NoError;
}

void LayerListControl::beginRename(int item) {
    const int row = rowOfItem(item);
    if (item == 0 || row == 0) return;
    // Scrolls first, because the rectangle asked for next depends on where the row then is.
    showRow(row);
    Rect place = rowRect(row);
    const double left = ThumbLeft + ThumbSide + MarkSide + 4;
    place = {left, place.y + 6, place.width - left - 4, place.height - 12};
    // The field keeps the id and not the item, so the name reaches the right layer even if the
    // order has changed. If the layer is gone, the name is dropped.
    const int id = layerIds[std::size_t(item) - 1];
    renameField.open(listView(), place, rowText(item), [this, id](const std::wstring& name) {
        const auto found = std::ranges::find(layerIds, id);
        if (found != layerIds.end()) rename(int(found - layerIds.begin()) + 1, name);
    });
}

Status LayerListControl::keyDown(const Event&, char32_t character, std::uint32_t modifiers) {
    if (modifiers & (CommandKey | OptionKey | ControlKey)) return EventNotHandled;
    if (character == KeyChar::Backspace || character == KeyChar::Delete) {
        // While deleting isn't possible, the key is passed on and not swallowed.
        if (!isCommandEnabled("lDel"_code)) return EventNotHandled;
        doCommand("lDel"_code);
        return NoError;
    }
    constexpr char32_t f2 = KeyChar::F1 + 1;
    // The cutouts' row is included on purpose: a layer selected together with it makes two, and no
    // name field opens.
    const Items selected = selectedItems(true);
    if ((character != KeyChar::Return && character != f2) || selected.size() != 1 || selected[0] == 0)
        return EventNotHandled;
    beginRename(selected[0]);
    return NoError;
}

// ---- Drawing

bool LayerListControl::isVisible(int item) const {
    return item ? shown->layers[std::size_t(item) - 1].visible : shown->showsCutouts;
}

void LayerListControl::drawRowLead(Rect& row, Context& context, int item, const Colour& background) {
    // The layers may have become fewer since the last refresh, so an item can point past the end.
    if (!shown || item > int(shown->layers.size())) return;
    const Zuv::SharedInterlock reading(shown->layerInterlock);
    context.setFillColour(Colour(0.965, 0.965, 0.97));
    context.fillRect({row.x, row.y, EyeColumn, row.height});
    context.setFillColour(Line);
    context.fillRect({row.x, row.bottom() - 1, row.width, 1});
    context.fillRect({row.x + EyeColumn - 1, row.y, 1, row.height});
    if (isVisible(item)) eye.draw(context, {row.x + 4, row.y + (row.height - 18) / 2, 18, 18});

    if (item > 0)
        drawThumbnail(context, {row.x + ThumbLeft, row.y + 1.5, ThumbSide, ThumbSide},
                      shown->layers[std::size_t(item) - 1]);
    // Only the row of the current layer gets the mark. The test for item > 0 keeps it off the
    // cutouts' row when the current index is -1.
    if (const Icon tool = item > 0 && item == shown->currentLayer + 1 ? PaintingToolIcon() : Icon()) {
        const Rect mark{row.x + ThumbLeft + ThumbSide + 2, row.y + (row.height - MarkSide) / 2, MarkSide,
                        MarkSide};
        tool.draw(context, mark);
        if (!isVisible(item)) {  // what would be painted there doesn't show
            context.setFillColour(Colour(background.red(), background.green(), background.blue(), 0.6));
            context.fillRect(mark);
        }
    }
    const double lead = ThumbLeft + ThumbSide + MarkSide + 5;
    // The row is handed back without its first 83 units, so that the text starts behind the mark.
    row.x += lead;
    row.width -= lead;
}

void LayerListControl::drawThumbnail(Context& context, const Rect& in, DocumentLayer& layer) {
    // Of a panorama it shows the front alone.
    const double height = shown->height(), width = shown->isCubeMap() ? height : shown->width();
    const double scale = in.width / std::max(width, height);
    // The longer side fills the square: 800 by 600 becomes 32 by 24. At least 4 remain, so that a
    // very narrow picture can still be seen.
    const double w = std::max(4.0, std::round(width * scale)), h = std::max(4.0, std::round(height * scale));
    const Rect picture{in.x + std::floor((in.width - w) / 2), std::round(in.y + (in.height - h) / 2), w, h};
    drawChecks(context, picture);
    context.save();
    context.clip(picture);
    // The image fills the whole square with the picture in its middle, and the clip hides the
    // margins. It is placed relative to picture, whose corner has been rounded, to keep both
    // aligned.
    if (const Image image = LayerThumbnailImage(layer, *shown))
        context.drawImage(
            {picture.x - (in.width - w) / 2, picture.y - (in.height - h) / 2, in.width, in.height}, image);
    context.restore();
    context.setStrokeColour(Colour(0.55, 0.56, 0.58));
    context.setLineWidth(1);
    // Half a unit outside, a line of width 1 lies right around the picture and covers none of it.
    context.strokeRect({picture.x - 0.5, picture.y - 0.5, picture.width + 1, picture.height + 1});
}

std::wstring LayerListControl::rowText(int item) {
    if (!shown) return {};
    constexpr std::uint32_t floatingCutouts = 10631;
    if (item == 0)
        return Zuv::FormatWideString(Zuv::MessageText(floatingCutouts), int(CutoutsOf(*shown).size()));
    const Zuv::SharedInterlock reading(shown->layerInterlock);
    return item <= int(shown->layers.size()) ? shown->layers[std::size_t(item) - 1].name : std::wstring();
}

void LayerListControl::setRowTextColour(Context& context, int item) {
    // For visible rows the colour stays as the list has set it.
    if (shown && item <= int(shown->layers.size()) && !isVisible(item))
        context.setFillColour(Colour(0.52, 0.53, 0.56));
}
