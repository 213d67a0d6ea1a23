/*
 * Runs the browser's commands from one table of function pointers. A command event comes in
 * through handleCommand or listCommand, and doCommand looks up its code with find. For a status
 * request it sets the check mark and enables or greys the item; otherwise it runs the row's
 * action, provided canDo agrees. buildContextMenu goes through the same table to drop the items
 * that don't suit what is shown and selected. The functions keep no state of their own: they ask
 * the browser, the preferences and the open libraries afresh.
 */
#include <algorithm>

#include "platform/colourdialog.h"
#include "platform/interfacefile.h"
#include "tessavel/librarybuilder/libbuilder.h"
#include "tessavel/shortcuts/shortcutlist.h"
#include "tessavel/stylebrowser/applystyle.h"
#include "tessavel/stylebrowser/browserfiles.h"
#include "tessavel/stylebrowser/collectitems.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/stylebrowserimp.h"
#include "tessavel/stylebrowser/styledialogs.h"
#include "tessavel/stylebrowser/stylepictures.h"
#include "tessavel/stylerecorder/stylerecorder.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/stylehosts.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

// The commands of the style browser: of its toolbar, its buttons, and its two menus.

using namespace Platform;

namespace {

using Browser = StyleBrowserImp;

// An action may count on its canAct: doCommand calls act only after canAct has agreed, so several
// actions use onlyStyle() or styles[0] without a check of their own. Loosening a canAct means
// looking at its action too.
struct BrowserCommand {
    Code id;
    void (*act)(Browser& browser);
    bool (*canAct)(const Browser& browser) = nullptr;
    // Null leaves the check mark of the menu item alone.
    bool (*isOn)(const Browser& browser) = nullptr;
    // Whether the menu of the tree (true) or of the other lists has it. Null: always, grey when it can't act.
    bool (*isListed)(const Browser& browser, bool inTree) = nullptr;
};

// ---- What rows ask

bool hasLibrary(const Browser& b) { return b.library(); }
bool isEditable(const Browser& b) { return b.isEditable(); }
bool hasSelection(const Browser& b) { return !b.selectedStyles().empty() || !b.selectedCategories().empty(); }
bool canEditSelection(const Browser& b) { return b.isEditable() && hasSelection(b); }
bool canApply(const Browser& b) { return b.onlyStyle() && !b.onlyStyle()->isCommand(); }
bool canSaveTools(const Browser& b) { return canApply(b) && !(b.onlyStyle()->flags() & StyleItem::NoEdits); }
// Asks about the open libraries, not the one shown: the add dialogs can come up from a library
// that can't be written, as long as another one can.
bool hasEditableLibrary(const Browser&) {
    return std::ranges::any_of(StyleBrowser::current().openLibraries(),
                               [](const StyleLib* each) { return !(each->flags() & StyleItem::NoWrites); });
}
bool hasChangedLibrary(const Browser&) {
    return std::ranges::any_of(StyleBrowser::current().openLibraries(), [](const StyleLib* each) {
        return each->isModified() && !(each->flags() & StyleItem::NoWrites);
    });
}

// A library keeps one of its top categories.
bool canDeleteCategories(const Browser& b) {
    if (!b.isEditable()) return false;
    const auto selected = b.selectedCategories();
    // With nothing selected, the category shown is what would go, so the count is 1, or 0 when the
    // library itself is shown. Selected styles without categories also give 0.
    const std::size_t going =
        selected.empty() ? (b.selectedStyles().empty() && b.category()) : selected.size();
    // Selected categories are top ones when no category is shown; the category shown is one when
    // it has no parent. In a library with three top categories, selecting two gives 2 against 3
    // and they may go, while selecting all three gives 3 against 3 and is refused.
    const bool atTop = selected.empty() ? b.category() && !b.category()->parentCategory() : !b.category();
    return going > 0 && !(atTop && going == b.library()->categories().size());
}
// Only a selection with categories in it has to leave a top category behind; styles alone need
// just an editable library.
bool canDeleteSelection(const Browser& b) {
    return canEditSelection(b) && (b.selectedCategories().empty() || canDeleteCategories(b));
}

// Those cutouts among the selected styles whose pictures can get another background.
std::vector<TsvStyle*> cutouts(const Browser& b) {
    std::vector<TsvStyle*> found = CutoutStyles(b.selectedStyles());
    std::erase_if(found, [](const TsvStyle* style) {
        return (style->flags() & StyleItem::NoEdits) || !style->thumbFile.empty();
    });
    return found;
}
bool hasCutouts(const Browser& b) { return !cutouts(b).empty(); }
// One cutout with a background is enough. In a mixed selection the "sTDf" row is thus unchecked,
// and choosing it passes false for all the cutouts; only when none has a background does it pass
// true.
bool hasBackground(const Browser& b) {
    return std::ranges::any_of(cutouts(b), [](TsvStyle* style) { return HasPictureBackground(*style); });
}

bool isMarked(const StyleItem* item, StyleItem::Flag mark) { return item && (item->ownFlags() & mark); }
// Categories come before styles, as in toggleSelectionMark. Null when nothing is selected, which
// isMarked takes as unmarked.
const StyleItem* firstSelected(const Browser& b) {
    const auto categories = b.selectedCategories();
    return categories.empty() ? (hasSelection(b) ? b.itemInFocus() : nullptr) : categories[0];
}

// Those styles that hold strokes.
StyleItems recordedIn(const StyleCat* category) {
    // Takes the styles directly in the category, not those in categories below it. A null category
    // gives an empty list.
    StyleItems styles = category ? CollectItems(*category, Listed::Styles) : StyleItems();
    std::erase_if(styles, [](const auto& item) { return static_cast<TsvStyle&>(*item).strokes.empty(); });
    return styles;
}
StyleItems recordedInSelection(const Browser& b) {
    StyleItems styles;
    for (TsvStyle* const style : b.selectedStyles())
        if (!style->strokes.empty()) styles.emplace_back(style);
    // Selected styles with strokes win. Only when there are none does a single selected category
    // stand in with its own recorded styles; with two categories selected the list stays empty.
    const auto categories = b.selectedCategories();
    return styles.empty() && categories.size() == 1 ? recordedIn(categories[0]) : styles;
}

// ---- What the menus have

bool offersMarks(const Browser&, bool) {
    bool offers = false;
    GetPrefStyleBrowserMenuUpdatedNew(offers);
    return offers;
}
// Turns a canAct function into an isListed one, so that the item is left out of the menu where it
// would otherwise be grey. Being a template, it needs no captured state and fits the table as a
// plain function pointer.
template <bool (*Can)(const Browser&)>
bool whenPossible(const Browser& b, bool) {
    return Can(b);
}
template <int Steps>
bool canGo(const Browser& b) {
    return b.canGo(Steps);
}
bool hasAddress(const Browser& b) { return b.itemInFocus() && !b.itemInFocus()->url().empty(); }

// ---- Longer actions

void updatePictures(Browser& b, StyleItem* of) {
    if (b.isEditable() && of) UpdatePictures({of});
}

void updateSelectedPictures(Browser& b) {
    std::vector<StyleItem*> items;
    for (TsvStyle* const style : b.selectedStyles()) items.push_back(style);
    for (StyleCat* const category : b.selectedCategories()) items.push_back(category);
    if (b.isEditable()) UpdatePictures(items);
}

void saveTools(Browser& b) {
    TsvStyle& style = *b.onlyStyle();
    if (AlertText(Zuv::FormatWideString(Zuv::MessageText(4773), style.name()), {},
                  AlertKind::CautionWithCancel))
        SaveToolsInStyle(style);
}

// The dialog starts with the colour of the first cutout; hasCutouts has made sure that there is
// one.
void chooseBackground(Browser& b) {
    const std::vector<TsvStyle*> styles = cutouts(b);
    const RgbPixel now = PictureBackground(*styles[0]);
    // They may be gone when the user has chosen.
    const std::vector<Zuv::Handle<TsvStyle>> kept(styles.begin(), styles.end());
    // The handles are captured by value because this function may have returned by the time a
    // colour is chosen. A style without a library has been taken out meanwhile and is passed over.
    showColourDialog(b.window(), {now.red, now.green, now.blue}, [kept](ChosenColour colour) {
        std::vector<TsvStyle*> left;
        for (const auto& style : kept)
            if (style->library()) left.push_back(style.get());
        SetPictureBackground(left, RgbPixel{colour.red, colour.green, colour.blue});
    });
}

void toggleTips(Browser& b) {
    // Starts with the same value as the isOn of the "sHlp" row, so that the check mark and the
    // toggle agree even if the preference leaves it alone.
    bool on = true;
    GetPrefStyleBrowserInfoTip(on);
    SetPrefStyleBrowserInfoTip(!on);
    b.refresh();
}

void saveAll(Browser& b) {
    for (StyleLib* const library : StyleBrowser::current().openLibraries()) library->save();
    b.refresh();
}

// The code serves as both the command's id and the column's. It is a template argument because
// lambdas that capture something can't become function pointers.
template <Code Column>
constexpr BrowserCommand columnRow() {
    return {Column, [](Browser& b) { b.toggleColumn(Column); },
            [](const Browser& b) { return !b.isIconView(); },
            [](const Browser& b) { return b.isColumnShown(Column); }};
}

// find takes the first row with a given id, so ids have to be unique; the order of the rows
// doesn't matter otherwise. Members left out of a row are null. For example, when the history has
// nothing to go back to, canGo<-1> makes "caBk" grey in the toolbar, and whenPossible<canGo<-1>>
// takes it out of the context menus.
constexpr BrowserCommand commands[] = {
    {"caBk"_code, [](Browser& b) { b.goInHistory(-1); }, canGo<-1>, nullptr, whenPossible<canGo<-1>>},
    {"caNx"_code, [](Browser& b) { b.goInHistory(1); }, canGo<1>, nullptr, whenPossible<canGo<1>>},

    // The dialogs
    {"caNe"_code, [](Browser& b) { ShowAddCategoryDialog(b.library(), b.category()); }, hasEditableLibrary,
     nullptr, whenPossible<hasLibrary>},
    {"sAdd"_code, [](Browser& b) { ShowAddStyleDialog(b.library(), b.category(), b.onlyStyle()); },
     hasEditableLibrary, nullptr, [](const Browser& b, bool) { return b.categoryInFocus() != nullptr; }},
    {"caPr"_code, [](Browser& b) { ShowCategoryPropertiesDialog(b.categoryInFocus()); },
     [](const Browser& b) { return b.categoryInFocus() != nullptr; }, nullptr,
     [](const Browser& b, bool inTree) {
         // The tree's menu is about the category shown; that of the other lists needs exactly one
         // selected category and no selected styles.
         return inTree ? b.category() != nullptr
                       : b.selectedStyles().empty() && b.selectedCategories().size() == 1;
     }},
    {"lbPr"_code, [](Browser& b) { ShowLibraryPropertiesDialog(b.library()); }, hasLibrary, nullptr,
     whenPossible<hasLibrary>},
    {"sPro"_code, [](Browser& b) { ShowStylePropertiesDialog(b.onlyStyle()); },
     [](const Browser& b) { return b.onlyStyle() != nullptr; }, nullptr,
     [](const Browser& b, bool) { return b.onlyStyle() != nullptr; }},
    {"lcsP"_code, [](Browser& b) { ShowItemPropertiesDialog(b.itemInFocus()); },
     [](const Browser& b) {
         return b.library() && b.selectedStyles().size() + b.selectedCategories().size() <= 1;
     }},

    {"sApp"_code, [](Browser& b) { ApplyChosenStyle(*b.onlyStyle()); }, canApply, nullptr,
     whenPossible<canApply>},
    {"gUrl"_code, [](Browser& b) { OpenStyleURL(b.itemInFocus()->url()); }, hasAddress, nullptr,
     whenPossible<hasAddress>},

    {"copy"_code, [](Browser& b) { b.copySelection(); },
     [](const Browser& b) { return b.category() || !b.selectedCategories().empty(); }},
    {"cut "_code, [](Browser& b) { b.cutSelection(); },
     [](const Browser& b) { return hasSelection(b) ? canDeleteSelection(b) : canDeleteCategories(b); }},
    {"past"_code, [](Browser& b) { b.paste(); }, [](const Browser& b) { return b.canPaste(); }},
    {"clea"_code, [](Browser& b) { b.deleteSelection(); },
     [](const Browser& b) { return hasSelection(b) ? canDeleteSelection(b) : canDeleteCategories(b); }},
    {"sall"_code, [](Browser& b) { b.selectAll(); }, hasLibrary},

    {"caDe"_code, [](Browser& b) { b.deleteSelectedCategories(); }, canDeleteCategories, nullptr,
     whenPossible<canDeleteCategories>},
    {"csDe"_code, [](Browser& b) { b.deleteSelection(); }, canDeleteSelection, nullptr,
     whenPossible<canDeleteSelection>},
    {"sDel"_code, [](Browser& b) { b.deleteStyles(b.selectedStyles()); },
     [](const Browser& b) { return b.isEditable() && !b.selectedStyles().empty(); }},

    {"caTh"_code, [](Browser& b) { updatePictures(b, b.categoryInFocus()); },
     [](const Browser& b) { return b.isEditable() && b.categoryInFocus(); }},
    {"lcTh"_code, [](Browser& b) { updatePictures(b, b.container()); }, isEditable, nullptr,
     whenPossible<isEditable>},
    {"lbTh"_code, [](Browser& b) { updatePictures(b, b.library()); }, isEditable},
    {"sThu"_code, updateSelectedPictures, canEditSelection, nullptr, whenPossible<canEditSelection>},
    {"sUps"_code, saveTools, canSaveTools},
    {"sTBg"_code, chooseBackground, hasCutouts, nullptr, whenPossible<hasCutouts>},
    {"sTDf"_code, [](Browser& b) { SetPictureBackground(cutouts(b), !hasBackground(b)); }, hasCutouts,
     [](const Browser& b) { return hasCutouts(b) && !hasBackground(b); }, whenPossible<hasCutouts>},

    {"lNew"_code, [](Browser& b) { b.toggleContainerMark(true); }, isEditable,
     [](const Browser& b) { return isMarked(b.container(), StyleItem::New); }, offersMarks},
    {"lUpd"_code, [](Browser& b) { b.toggleContainerMark(false); }, isEditable,
     [](const Browser& b) { return isMarked(b.container(), StyleItem::Updated); }, offersMarks},
    {"lCun"_code, [](Browser& b) { b.clearContainerMarks(); }, isEditable, nullptr, offersMarks},
    {"sNew"_code, [](Browser& b) { b.toggleSelectionMark(true); }, canEditSelection,
     [](const Browser& b) { return isMarked(firstSelected(b), StyleItem::New); }, offersMarks},
    {"sUpd"_code, [](Browser& b) { b.toggleSelectionMark(false); }, canEditSelection,
     [](const Browser& b) { return isMarked(firstSelected(b), StyleItem::Updated); }, offersMarks},
    {"sCle"_code, [](Browser& b) { b.clearSelectionMarks(); }, canEditSelection, nullptr, offersMarks},

    {"lIco"_code, [](Browser& b) { b.setIconView(true); }, nullptr,
     [](const Browser& b) { return b.isIconView(); }},
    {"sDet"_code, [](Browser& b) { b.setIconView(false); }, nullptr,
     [](const Browser& b) { return !b.isIconView(); }},
    {"sHlp"_code, toggleTips, nullptr,
     [](const Browser&) {
         bool on = true;
         GetPrefStyleBrowserInfoTip(on);
         return on;
     }},
    {"tbar"_code, [](Browser& b) { b.toggleToolbar(); }, nullptr,
     [](const Browser& b) { return b.isToolbarVisible(); }},

    {"sCol"_code, [](Browser& b) { b.showColumnMenu(); }},
    columnRow<StyleColumns::Tool>(),
    columnRow<StyleColumns::Locks>(),
    columnRow<StyleColumns::Colour>(),
    columnRow<StyleColumns::Texture>(),
    columnRow<StyleColumns::Grain>(),
    columnRow<StyleColumns::Blend>(),
    columnRow<StyleColumns::Fog>(),

    {"lbNe"_code, [](Browser& b) { RunNewLibraryDialog(b.window()); }},
    {"lbOp"_code, [](Browser& b) { RunOpenLibraryDialog(b.window()); }},
    {"lbCl"_code, [](Browser& b) { CloseStyleLibrary(b.library()); }, hasLibrary, nullptr,
     whenPossible<hasLibrary>},
    {"lbLi"_code, [](Browser& b) { RunLibraryListingDialog(b.window(), *b.library()); }, hasLibrary},
    {"lbRv"_code, [](Browser& b) { b.revertLibrary(); }, hasLibrary},
    {"lbSa"_code, [](Browser& b) { b.library()->save(); }, isEditable, nullptr, whenPossible<isEditable>},
    {"lbSs"_code, saveAll, hasChangedLibrary},
    {"lbBu"_code, [](Browser&) { RunLibraryBuilder(); }},

    {"caRp"_code, [](Browser& b) { ReapplyRecordedStyles(recordedIn(b.category())); },
     [](const Browser& b) { return CanReapplyStrokes(recordedIn(b.category())); }, nullptr,
     [](const Browser& b, bool) { return !recordedIn(b.category()).empty(); }},
    {"csRp"_code, [](Browser& b) { ReapplyRecordedStyles(recordedInSelection(b)); },
     [](const Browser& b) { return CanReapplyStrokes(recordedInSelection(b)); }, nullptr,
     [](const Browser& b, bool) { return !recordedInSelection(b).empty(); }},
    {"sRec"_code, [](Browser&) { SetStyleRecording(!IsStyleRecording()); }, nullptr,
     [](const Browser&) { return IsStyleRecording(); }},
};

// Null for a code that has no row; doCommand then leaves the event to others.
const BrowserCommand* find(Code id) {
    const auto* found = std::ranges::find(commands, id, &BrowserCommand::id);
    return found == std::end(commands) ? nullptr : found;
}

// While a file dialog is open no command can act, not even those without a canAct.
bool canDo(const BrowserCommand& command, const Browser& browser) {
    return !IsStyleBrowserSheetOpen() && (!command.canAct || command.canAct(browser));
}

// These are for the window in front, and only reach the browser when its lists have the keys.
constexpr Code editing[] = {"copy"_code, "cut "_code, "past"_code, "clea"_code, "sall"_code};

void removeSpareSeparators(Menu menu) {
    // Items count from 1. Going down keeps the numbers of the items still to come, and lets a run
    // of separators at the end go one by one: with an item and two separators, number 3 is last
    // and goes, then number 2 has become the last and goes too.
    for (int i = menu.itemCount(); i >= 1; i--) {
        const bool isSpare = i == menu.itemCount() || i == 1 || menu.item(i - 1).isSeparator();
        if (menu.item(i).isSeparator() && isSpare) menu.removeItem(i);
    }
}

}  // namespace

Status StyleBrowserImp::handleCommand(const Event& event) {
    const Code id = event.valueOr(Params::Command, {}).id;
    return std::ranges::count(editing, id) ? EventNotHandled : doCommand(event);
}

Status StyleBrowserImp::listCommand(const Event& event) { return doCommand(event); }

Status StyleBrowserImp::doCommand(const Event& event) {
    const BrowserCommand* const command = find(event.valueOr(Params::Command, {}).id);
    if (!command) return EventNotHandled;
    if (event.is(Events::CommandUpdateStatus)) {
        const CommandStatus status(event);
        // An item that is already disabled stays so, and its check mark isn't touched.
        if (status.isDisabled) return NoError;
        // A status request that doesn't come from a menu has no item to check.
        if (command->isOn && status.command.menu)
            status.command.menu.item(status.command.item).setChecked(command->isOn(*this));
        return status.enable(canDo(*command, *this));
    }
    // Asked again here because a command can arrive without its status having been requested
    // first, and the action depends on the answer.
    if (!canDo(*command, *this)) return EventNotHandled;
    command->act(*this);
    return NoError;
}

Menu StyleBrowserImp::buildContextMenu(StyleListMode mode, const StyleItems&) {
    const bool inTree = mode == StyleListMode::Tree;
    InterfaceFile file;
    Menu menu;
    // Both calls give a non-zero status on failure, and the second isn't tried when the first
    // fails. The caller then gets an empty menu.
    if (InterfaceFile::open("stylebrowser", file) ||
        file.createMenu(inTree ? "LibraryCategoryMenu" : "StyleCategoryMenu", menu))
        return {};
    // The selection has to be cleared before the loop below, as the isListed functions judge by
    // it.
    if (inTree && !selection.empty()) {  // it is about the container
        select({});
        refreshRightPane();
    }
    // Downwards, so that a removal doesn't shift the items still to be looked at. Items whose
    // command isn't in the table stay.
    for (int i = menu.itemCount(); i >= 1; i--) {
        const BrowserCommand* const command = find(menu.item(i).command());
        if (command && command->isListed && !command->isListed(*this, inTree)) menu.removeItem(i);
    }
    removeSpareSeparators(menu);
    ApplyCustomShortcuts(menu);
    return menu;
}

void StyleBrowserImp::showColumnMenu() {
    InterfaceFile file;
    Menu menu;
    if (InterfaceFile::open("stylebrowser", file) || file.createMenu("ColumnMenu", menu)) return;
    const View button = columnsButton.control();
    // Just under the button: its bottom left corner, converted from the button's own coordinates.
    menu.popUp(View::convert({0, button.bounds().height}, button, {}));
    menu.dispose();
}
