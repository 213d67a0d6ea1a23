/*
 * Lists a document's materials sorted by name, with a square of colour before each. The list keeps
 * a plain pointer to the document and only the ids as items; names, colours and links are looked
 * up there whenever a row needs them. A refresh marks the order as stale, and rebuildRows then
 * sorts anew.
 */
#include "tessavel/materials/materiallist.h"

#include <algorithm>
#include <utility>

#include "tvlmain/document/document.h"
#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

CMatListBox::CMatListBox() : NSSList(false), nameless(Zuv::MessageText(10132)) {}

void CMatListBox::setDocument(const VumoDocument* document) {
    // The same document again changes nothing here; changes within it come in through refresh.
    if (document == shown) return;
    shown = document;
    refresh(true);
    scrollToRow(0);
}

void CMatListBox::refresh(bool clearSelection) {
    const int count = shown ? shown->materialCount() : 0;
    // Kept as ids, not as rows, so a renamed material stays selected when it moves to another row.
    const Items selected = clearSelection || count != rowCount() ? Items() : getSelectedItems();
    rowsStale = true;
    setRowCount(count, true);
    selectItems(selected);
}

std::vector<std::uint16_t> CMatListBox::selectedMaterials() {
    const Items selected = getSelectedItems();
    return {selected.begin(), selected.end()};
}

void CMatListBox::rebuildRows(Items& items) {
    // Sorts once for each refresh; further calls leave the items as they are.
    if (!std::exchange(rowsStale, false)) return;
    items.clear();
    if (!shown) return;
    for (const auto& entry : shown->materials) items.push_back(entry.first);
    const auto nameOf = [this](int item) -> const std::wstring& {
        return shown->materials.at(std::uint16_t(item)).name;
    };
    // Names that collate as equal keep the order in which the document holds their materials.
    std::ranges::stable_sort(items, [&](int a, int b) { return Zuv::Collate(nameOf(a), nameOf(b)) < 0; });
}

std::wstring CMatListBox::rowText(int item) {
    const std::wstring name = shown ? shown->materialNameCopy(std::uint16_t(item)) : std::wstring();
    return name.empty() ? nameless : name;
}

bool CMatListBox::rowIsEmphasised(int item) {
    if (!shown) return false;
    const MaterialLink& link = shown->materialLink(std::uint16_t(item));
    return !link.address.empty() || !link.description.empty();
}

void CMatListBox::drawRowLead(Platform::Rect& row, Platform::Context& context, int item,
                              const Platform::Colour&) {
    const RgbPixel colour = shown ? shown->materialColour(std::uint16_t(item)) : RgbPixel{};
    const double side = row.height;
    context.setFillColour(Platform::Colour(colour.red / 255.0, colour.green / 255.0, colour.blue / 255.0));
    context.fillRect({row.x, row.y, side, side});
    // The row is changed for the caller too, so that the rest of it starts beside the square: a
    // row 100 wide and 16 high has 84 left.
    row.x += side;
    row.width -= side;
}
