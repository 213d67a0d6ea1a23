/*
 * Copies, pastes, deletes, marks and renames what the browser shows. The methods work on the
 * selection, and several fall back on the container shown when nothing is selected. Copies are
 * kept in the browser as property dictionaries, apart from the libraries they came from. Deleting
 * asks the user first, and holds handles on what is to go while it is removed. Names typed in the
 * details pane go through rename, which also keeps the paths in the history in step.
 */
#include <algorithm>

#include "tessavel/stylebrowser/stylebrowserimp.h"
#include "toolkit/alerts.h"
#include "tvlmain/styles/stylepath.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

// What the style browser does to libraries.

using namespace Platform;

namespace {

constexpr std::uint32_t CantDeleteStyle = 10259, DeleteStyle = 10260, CantDeleteCategory = 10262,
                        LastCategory = 10265, DeleteFullCategory = 10266, DeleteEmptyCategory = 10267,
                        DeleteStyles = 10272, NoName = 10370, BadCategoryName = 10371, NameTaken = 10372;

template <class... Values>
void tell(std::uint32_t message, const Values&... values) {
    AlertText(Zuv::FormatWideString(Zuv::MessageText(message), values...), {}, AlertKind::Caution);
}
template <class... Values>
bool ask(std::uint32_t message, const Values&... values) {
    return AlertText(Zuv::FormatWideString(Zuv::MessageText(message), values...), {},
                     AlertKind::CautionWithCancel);
}

template <class Items>
std::vector<PropertyDictionaryRef> copiesOf(const Items& items) {
    // Deep copies, so that later edits or a deletion don't reach what will be pasted. Items
    // without a dictionary are left out.
    std::vector<PropertyDictionaryRef> copies;
    for (const StyleItem* const item : items)
        if (item->dictionary()) copies.push_back(deepCopy(*item->dictionary()));
    return copies;
}

// Of the category, its styles, and all below it.
void clearMarksIn(StyleCat& category) {
    category.setMark(false, false);
    for (const auto& style : category.styles()) style->setMark(false, false);
    for (const auto& below : category.categories()) clearMarksIn(*below);
}

// What keeps the category from being deleted as a whole: something in it that is read-only, or null.
const StyleItem* protectedIn(const StyleCat& category) {
    // The category itself isn't tested. Its own styles come first, then each category below,
    // before what is in it.
    for (const auto& style : category.styles())
        if (style->ownFlags() & StyleItem::ReadOnly) return style.get();
    for (const auto& below : category.categories()) {
        if (below->ownFlags() & StyleItem::ReadOnly) return below.get();
        if (const StyleItem* found = protectedIn(*below)) return found;
    }
    return nullptr;
}

bool hasMark(const StyleItem& item, bool isNew) {
    return item.ownFlags() & (isNew ? StyleItem::New : StyleItem::Updated);
}

}  // namespace

// ---- Copy and paste, within the browser

void StyleBrowserImp::copySelection() {
    copiedStyles = copiesOf(selectedStyles());
    copiedCategories = copiesOf(selectedCategories());
    // With nothing selected, the category shown is copied as a whole. A library isn't copied.
    if (selection.empty() && category()) copiedCategories = copiesOf(std::vector{category()});
    BroadcastUpdateEvent();
}

void StyleBrowserImp::cutSelection() {
    if (!isEditable()) return;
    // Copying has to come first, as the selected items may be gone afterwards. If the user
    // declines the deletion, the copies stay and the cut has worked as a copy.
    copySelection();
    deleteSelection();
}

bool StyleBrowserImp::canPaste() const {
    // The top level of a library takes categories only. With a style and a category copied,
    // pasting works in a category but not there.
    return isEditable() && (category() ? !copiedStyles.empty() || !copiedCategories.empty()
                                       : copiedStyles.empty() && !copiedCategories.empty());
}

void StyleBrowserImp::paste() {
    if (!canPaste()) return;
    StyleItems pasted;
    const auto keep = [&](StyleItem* item) {
        if (item) pasted.emplace_back(item);
    };
    // category() can be null here only when copiedStyles is empty: canPaste has seen to that.
    for (const auto& style : copiedStyles) keep(category()->pasteStyle(*style));
    for (const auto& copied : copiedCategories) keep(library()->pasteCategory(category(), *copied));
    // What was cut may already be gone from the file of its old library.
    if (!pasted.empty()) library()->save();
    select(pasted);
    refresh();
}

void StyleBrowserImp::selectAll() {
    if (!shown) return;
    StyleItems all;
    for (const auto& each : category() ? category()->categories() : library()->categories())
        all.emplace_back(each);
    if (category())
        for (const auto& style : category()->styles()) all.emplace_back(style);
    select(all);
    refreshRightPane();
}

// ---- Deleting

void StyleBrowserImp::deleteSelection() {
    if (!isEditable()) return;
    // Taken before the categories go, because that refreshes the browser. With only styles
    // selected, deleteSelectedCategories finds nothing to do and returns.
    const std::vector<TsvStyle*> styles = selectedStyles();
    deleteSelectedCategories();
    if (!styles.empty()) deleteStyles(styles);
}

void StyleBrowserImp::deleteStyles(const std::vector<TsvStyle*>& styles) {
    if (styles.empty()) return;
    const bool agreed =
        styles.size() == 1 ? ask(DeleteStyle, styles[0]->name()) : ask(DeleteStyles, int(styles.size()));
    if (!agreed) return;
    const std::vector<Zuv::Handle<TsvStyle>> going(styles.begin(), styles.end());
    // Stops at the first style that can't be removed: if the third of five fails, two are gone and
    // three stay.
    for (const auto& style : going) {
        StyleCat* const around = style->parentCategory();
        if (around && around->removeStyle(*style)) continue;
        tell(CantDeleteStyle, style->name());
        break;
    }
    refresh();
}

void StyleBrowserImp::deleteSelectedCategories() {
    if (!isEditable()) return;
    std::vector<Zuv::Handle<StyleCat>> going;
    for (StyleCat* const selected : selectedCategories()) going.emplace_back(selected);
    if (selection.empty() && category()) going.emplace_back(category());
    if (going.empty()) return;
    // After the container itself comes what is around it.
    if (going[0] == category()) {
        // Found before the deletion, while the category still has its parent.
        const Zuv::Handle<StyleItem> around =
            category()->parentCategory() ? static_cast<StyleItem*>(category()->parentCategory()) : library();
        if (deleteCategory(*going[0])) showContainer(around.get());
    } else {
        // all_of stops at the first category that isn't deleted, so a failure or a declined
        // question spares the ones after it.
        std::ranges::all_of(going, [this](const auto& each) { return deleteCategory(*each); });
    }
    refresh();
}

bool StyleBrowserImp::deleteCategory(StyleCat& going) {
    StyleLib* const from = going.library();
    if (!from) return false;
    // A library keeps at least one top category. This is checked before the user is asked.
    if (!going.parentCategory() && from->categories().size() == 1) {
        tell(LastCategory, from->name());
        return false;
    }
    int below = 0;
    const int styles = going.countStyles(below);
    const std::wstring name = going.name();
    // Categories below count as content: with no styles but two categories below, the question is
    // still the one for a full category.
    if (!(styles || below ? ask(DeleteFullCategory, name, below, styles) : ask(DeleteEmptyCategory, name)))
        return false;
    // Looked for after the question but before the removal, so a read-only item deep inside leaves
    // the whole category untouched.
    const StyleItem* const kept = protectedIn(going);
    if (!kept && from->removeCategory(going)) return true;
    // If nothing is protected but the removal failed, the message names the category itself.
    if (kept && kept->kind == StyleItem::Style)
        tell(CantDeleteStyle, kept->name());
    else
        tell(CantDeleteCategory, kept ? kept->name() : name);
    return false;
}

void StyleBrowserImp::revertLibrary() {
    if (!library()) return;
    const Zuv::Handle<StyleLib> reverted(library());
    reverted->reload();
    refresh();
}

// ---- Marks

void StyleBrowserImp::toggleContainerMark(bool isNew) {
    if (!isEditable()) return;
    shown->setMark(!hasMark(*shown, isNew), isNew);
    refresh();
}

void StyleBrowserImp::toggleSelectionMark(bool isNew) {
    if (!isEditable() || selection.empty()) return;
    const auto categories = selectedCategories();
    // One new state for the whole selection, taken from the first category or else the first item:
    // if that is unmarked, all get the mark, even those that had it.
    const bool on = !hasMark(categories.empty() ? *selection[0] : *categories[0], isNew);
    for (const auto& item : selection) item->setMark(on, isNew);
    refresh();
}

void StyleBrowserImp::clearContainerMarks() {
    if (!isEditable()) return;
    if (category()) {
        clearMarksIn(*category());
    } else {
        library()->setMark(false, false);
        for (const auto& each : library()->categories()) clearMarksIn(*each);
    }
    refresh();
}

void StyleBrowserImp::clearSelectionMarks() {
    if (!isEditable()) return;
    for (TsvStyle* const style : selectedStyles()) style->setMark(false, false);
    for (StyleCat* const each : selectedCategories()) clearMarksIn(*each);
    refresh();
}

// ---- The details pane

void StyleBrowserImp::commitDetails(const AnyControl* field) {
    // With nothing selected the fields are about the container. With several items selected there
    // is no single target, and nothing is written.
    StyleItem* const item = selection.empty()       ? container()
                            : selection.size() == 1 ? selection[0].get()
                                                    : nullptr;
    if (!item || (item->flags() & StyleItem::NoEdits)) return;
    if (field == &details.name) {
        rename(*item, Zuv::TrimWhiteSpace(details.name.getText()));
    } else if (field == &details.description) {
        if (details.description.getText() == item->description()) return;
        item->setDesc(details.description.getText());
    } else {
        if (details.url.getText() == item->url()) return;
        item->setURL(details.url.getText());
    }
    refreshSoon();
}

void StyleBrowserImp::rename(StyleItem& item, const std::wstring& typed) {
    if (typed == item.name()) return;
    // Else the field would come with the same name again when the message takes its keys.
    const auto refuse = [&](std::uint32_t message) {
        details.name.setText({});
        details.name.setText(item.name());
        tell(message, typed);
    };
    if (typed.empty()) return refuse(NoName);
    // A category's name becomes part of a path in noteNewName, where a separator would split it in
    // two.
    if (item.kind == StyleItem::Category && ContainsPathSeparator(typed)) return refuse(BadCategoryName);
    if (item.isNameTaken(typed)) return refuse(NameTaken);
    // Comes before setName, while the category still has its old name.
    if (item.kind == StyleItem::Category) noteNewName(static_cast<StyleCat&>(item), typed);
    item.setName(typed);
}

void StyleBrowserImp::noteNewName(const StyleCat& renamed, const std::wstring& name) {
    const std::wstring path = JoinStylePath(renamed.categoryPath(), name);
    history.rename(renamed, path);
    if (&renamed == container()) shownPath = path;
}
