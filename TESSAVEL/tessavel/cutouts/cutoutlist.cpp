/*
 * Shows the tree of groups and cutouts as rows and turns clicks and keys into calls of the cutout
 * manager. refresh flattens the tree into rows, which the drawing, hit testing and selection code
 * then index. The selection travels both ways: takeSelection hands the list's to the document's
 * cutouts, and refresh shows theirs in the list. Rows count from 1 and items from 0, so row n
 * shows item n - 1. Drawing and hit testing share the same offsets and must be changed together.
 */
#include "tessavel/cutouts/cutoutlist.h"

#include <algorithm>

#include "platform/input.h"
#include "tessavel/cutouts/cutoutoperations.h"

using namespace Platform;

namespace {

constexpr int RowHeight = 28;
// ThumbSide is 28 - 4 = 24. The offsets below then come to 23 for Shadow, 45 for Thumbnail, 73 for
// CutoutText and 20 for GroupText.
constexpr double BoxSide = 18, Indent = 16, ThumbSide = RowHeight - 4;
// From the row's left edge after its indentation.
constexpr double Eye = 3, Shadow = Eye + BoxSide + 2, Thumbnail = Shadow + BoxSide + 4,
                 CutoutText = Thumbnail + ThumbSide + 4, GroupText = Indent + 4;
constexpr int EyeIcon = 701, ShadowIcon = 726;

const Colour Line(0.86, 0.87, 0.89), BoxEdge(0.74, 0.75, 0.78), BoxFill(1, 1, 1), Triangle(0.35, 0.37, 0.41);

// Levels count from 1: a row of level 1 starts at 0, one of level 3 at 32.
double indentOf(const CutoutListItem& item) { return (item.level() - 1) * Indent; }

// Null for a row that isn't a group, which callers use as the test for one.
const CutoutGroup* asGroup(const CutoutListItem& item) { return dynamic_cast<const CutoutGroup*>(&item); }

void drawBox(Context& context, const Rect& row, double x, const Icon& mark, bool on) {
    const Rect box{row.x + x, row.y + (row.height - BoxSide) / 2, BoxSide, BoxSide};
    context.setFillColour(BoxFill);
    context.fillRect(box);
    context.setStrokeColour(BoxEdge);
    context.setLineWidth(1);
    // The half unit centres the line of width 1 within its pixels; on whole coordinates it would
    // be smeared over two.
    context.strokeRect({box.x + 0.5, box.y + 0.5, box.width - 1, box.height - 1});
    if (on) mark.draw(context, {box.x + 1, box.y + 1, box.width - 2, box.height - 2});
}

void drawTriangle(Context& context, const Rect& row, bool isOpen) {
    const double x = row.x + 5, y = row.y + row.height / 2;
    context.setFillColour(Triangle);
    context.beginPath();
    if (isOpen) {
        context.moveTo({x, y - 3});
        context.lineTo({x + 10, y - 3});
        context.lineTo({x + 5, y + 4});
    } else {
        context.moveTo({x + 2, y - 5});
        context.lineTo({x + 9, y});
        context.lineTo({x + 2, y + 5});
    }
    context.closePath();
    context.fillPath();
}

}  // namespace

CutoutListControl::CutoutListControl()
    : NSSList(true),
      eye(Icon::numbered(EyeIcon)),
      shadow(Icon::numbered(ShadowIcon)),
      missing(Icon::stock("nfil"_code)) {
    setRowHeight(RowHeight);
}

// ---- In step with the document

void CutoutListControl::setCutouts(CFloatingCutoutImp* cutouts) {
    // The new pointer must be stored before refresh, which reads the tree from it.
    const bool isAnother = cutouts != std::exchange(shown, cutouts);
    refresh();
    if (isAnother) scrollToRow(0);
}

void CutoutListControl::refresh() {
    std::vector<CutoutListItem*> tree;
    if (shown) shown->root().appendRows(tree);
    Items selected;
    for (int i = 0; i < int(tree.size()); ++i)
        if (tree[std::size_t(i)]->isSelected()) selected.push_back(i);
    // Otherwise the user would lose the row from which Shift selects.
    const bool isSame = std::ranges::equal(rows, tree, {}, &Zuv::Handle<CutoutListItem>::get);
    // The pointers are compared in order, so a tree with the same items in another order is built
    // anew.
    if (isSame && selected == getSelectedItems()) return void(listView().invalidate());

    // Filled before the count is set, since rebuildRows takes its size from here and the drawing
    // methods index into it. The handles keep the items alive while the list refers to them.
    rows.assign(tree.begin(), tree.end());
    setRowCount(int(rows.size()), true);
    for (const int item : selected) selectItem(item, false);
    // The item's number plus 1 is its row.
    if (selected.size() == 1) showRow(selected.front() + 1);
}

void CutoutListControl::rebuildRows(Items& items) {
    items.resize(rows.size());
    for (int i = 0; i < int(items.size()); ++i) items[std::size_t(i)] = i;
}

void CutoutListControl::takeSelection() {
    if (!shown) return;
    // Each item of the tree is looked up among the rows. One that has no row, as in a closed
    // group, counts as not selected.
    shown->syncSelectionFromList([this](const CutoutListItem& row) {
        const auto found = std::ranges::find(rows, &row, &Zuv::Handle<CutoutListItem>::get);
        return found != rows.end() && isItemSelected(int(found - rows.begin()));
    });
    refresh();
}

// What is in an open group is selected with it.
void CutoutListControl::rowSelected(int row) {
    const auto item = itemAtRow(row);
    const CutoutGroup* group = item ? asGroup(*rows[std::size_t(*item)]) : nullptr;
    if (!group || !group->isOpen()) return;
    // Goes down to the first row that is no deeper than the group. After a group of level 1, rows
    // of levels 2, 3, 2 and 1 follow: the first three are selected and the last ends it.
    for (int below = row + 1; below <= int(rows.size()); ++below) {
        if (rows[std::size_t(below) - 1]->level() <= group->level()) return;
        selectRow(below);
    }
}

CutoutListItem* CutoutListControl::itemAt(Point where) {
    const Hit hit = hitTestRow(where);
    // A hit without a part lies beside the rows, and its row number isn't used.
    const auto item = hit.part ? itemAtRow(hit.row) : std::nullopt;
    return item ? rows[std::size_t(*item)].get() : nullptr;
}

std::vector<CutoutListItem*> CutoutListControl::selectedItems() {
    std::vector<CutoutListItem*> selected;
    // These are plain pointers to what the rows hold, so use them before the next refresh.
    for (const int item : getSelectedItems()) selected.push_back(rows[std::size_t(item)].get());
    return selected;
}

bool CutoutListControl::hasOneCutoutSelected() {
    const auto selected = selectedItems();
    return selected.size() == 1 && selected.front()->isItem();
}

// ---- What the user does in a row

int CutoutListControl::partAtPoint(const Rect&, Point where, int item) {
    // With these keys a click only selects.
    if (currentModifiers() & (CommandKey | ShiftKey | RightShiftKey)) return RowPart;
    const CutoutListItem& row = *rows[std::size_t(item)];
    // Measured from the indented edge, as the boxes are drawn. In a row of level 2, a point at 50
    // gives 50 - 16 = 34.
    const double x = where.x - indentOf(row);
    if (!row.isItem()) return x < Indent + 2 ? OpenPart : RowPart;
    // A cutout without a source is drawn without boxes, so a click anywhere in its row only
    // selects.
    if (!HasCutoutSource(row) || x >= Thumbnail - 1) return RowPart;
    // Each border lies 1 before the next part: below 22 is the eye, from 22 to below 44 the
    // shadow. The 34 from above is thus the shadow box.
    return x < Shadow - 1 ? VisiblePart : ShadowPart;
}

Status CutoutListControl::clickPart(int part, int item) {
    // A handle and not a reference into rows, because refresh below may replace them while the
    // item is still in use.
    const Zuv::Handle<CutoutListItem> row = rows[std::size_t(item)];
    CCutoutManager& manager = TheCutoutManager();
    if (part == OpenPart) {
        const bool isOpen = asGroup(*row)->isOpen();
        isOpen ? row->collapse() : void(row->expand());
        refresh();
        return NoError;
    }
    const Zuv::Handle<CFloatingCutoutItemImp> cutout = PlacedItem(row.get());
    if (!cutout) return EventNotHandled;
    // With nothing selected, a click on a box also selects its row. takeSelection passes this on
    // to the cutouts before isSelected is asked below.
    if (selectedCount() == 0) {
        selectItem(item, true);
        takeSelection();
    }
    // On a selected cutout the click counts for the whole selection, which is given the opposite
    // of the clicked cutout's state. On an unselected one it changes that cutout alone and leaves
    // the selection as it is.
    if (part == VisiblePart)
        cutout->isSelected() ? manager.setSelectedVisible(!cutout->isVisible())
                             : manager.setCutoutVisible(cutout, !cutout->isVisible());
    else
        cutout->isSelected() ? manager.setSelectedShadows(!cutout->castsShadow())
                             : manager.toggleCutoutShadows(cutout);
    return NoError;
}

Status CutoutListControl::doubleClick(int part, int item) {
    if (part != RowPart || !rows[std::size_t(item)]->isItem()) return EventNotHandled;
    TheCutoutManager().editSelectedCutout();
    return NoError;
}

Status CutoutListControl::keyDown(const Event&, char32_t character, std::uint32_t modifiers) {
    if (modifiers & (CommandKey | OptionKey | ControlKey)) return EventNotHandled;
    if (character == KeyChar::Return || character == KeyChar::Enter) {
        // With a group or several rows selected nothing is edited, but the key still counts as
        // handled.
        if (hasOneCutoutSelected()) TheCutoutManager().editSelectedCutout();
    } else if (character == KeyChar::Backspace || character == KeyChar::Delete) {
        TheCutoutManager().deleteSelected();
    } else {
        return EventNotHandled;
    }
    return NoError;
}

// ---- Drawing

void CutoutListControl::drawRowLead(Rect& row, Context& context, int item, const Colour&) {
    const CutoutListItem& shownItem = *rows[std::size_t(item)];
    context.setFillColour(Line);
    context.fillRect({row.x, row.bottom() - 1, row.width, 1});
    const double indent = indentOf(shownItem);
    // The row is passed by reference: what is taken off here and at the end moves the start of the
    // text for the caller.
    row.x += indent;
    row.width -= indent;

    double lead = CutoutText;
    const Rect picture{row.x + Thumbnail, row.y + 1.5, ThumbSide, ThumbSide};
    if (const CutoutGroup* group = asGroup(shownItem)) {
        drawTriangle(context, row, group->isOpen());
        lead = GroupText;
    } else if (!HasCutoutSource(shownItem)) {
        // Takes the place of the thumbnail. No boxes are drawn, which agrees with partAtPoint.
        missing.draw(context, {picture.x + 2, picture.y + 2, ThumbSide - 4, ThumbSide - 4});
    } else {
        const auto& cutout = *PlacedItem(&shownItem);
        drawBox(context, row, Eye, eye, cutout.isVisible());
        drawBox(context, row, Shadow, shadow, cutout.castsShadow());
        context.setFillColour(Colour());  // of one without colours
        if (cutout.thumbnail)
            if (const Image image = cutout.thumbnail->image()) context.drawImage(picture, image);
    }
    row.x += lead;
    row.width -= lead;
}

std::wstring CutoutListControl::rowText(int item) { return rows[std::size_t(item)]->displayName(); }

void CutoutListControl::setRowTextColour(Context& context, int item) {
    if (!rows[std::size_t(item)]->showsAnything()) context.setFillColour(Colour(0.52, 0.53, 0.56));
}
