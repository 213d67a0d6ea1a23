/*
 * Shows the properties of a library, category or style and stores what the user changed. The
 * shared base fills in name, description and address and disables them for an item that can't be
 * edited; the dialogs built on it add their own controls. Their accept functions check the entries
 * first, then call storeTexts and have the browser refreshed. Each dialog is made for one item and
 * gone after its run.
 */
#include "tessavel/stylebrowser/propertiesdialogs.h"

#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/styledialogs.h"
#include "toolkit/filenameview.h"
#include "tvlmain/styles/stylepath.h"
#include "zuvcore/widestring.h"

using namespace Platform;

PropertiesDialog::PropertiesDialog(const std::string& windowName, StyleItem& item)
    : StyleItemDialog(windowName), edited(&item) {
    address.attach(window, 3);
    showTexts(item);
    address.setText(item.url());
    for (TextControl* const field : {&name, &description, &address}) field->setEnabled(isEditable());

    openAddress.attach(window, 4);
    // The button works while the address holds more than white space. Called once below for the
    // text it starts with, then after each input.
    const auto refresh = [this] { openAddress.setEnabled(!Zuv::TrimWhiteSpace(address.getText()).empty()); };
    refresh();
    Handler::install(address.control(), {Events::TextInput, Events::CommandProcess},
                     [refresh](HandlerCall& call, const Event& event) {
                         // The field handles the event first; otherwise refresh would read the
                         // text from before the change.
                         const Status status = call.callNext(event);
                         refresh();
                         return status;
                     });
}

// Writes just what differs, so that accepting an untouched dialog changes nothing in the item.
void PropertiesDialog::storeTexts() {
    if (typedName() != edited->name()) {
        // Before setName, while the category still has the old name that the history has to be
        // changed from.
        if (edited->kind == StyleItem::Category)
            RenameInStyleHistory(static_cast<StyleCat&>(*edited), typedName());
        edited->setName(typedName());
    }
    if (typedDescription() != edited->description()) edited->setDesc(typedDescription());
    const std::wstring url = Zuv::TrimWhiteSpace(address.getText());
    if (url != edited->url()) edited->setURL(url);
}

Status PropertiesDialog::handleEvent(HandlerCall& call, const Event& event) {
    if (!event.is(Events::CommandProcess) || event.valueOr(Params::Command, {}).id != "Gurl"_code)
        return ModalDialog::handleEvent(call, event);
    // Opens the address as it stands in the field, stored or not.
    OpenStyleURL(address.getText());
    return NoError;
}

// ---- Libraries

void LibPropertiesDialogImp::registerViews() { RegisterFilenameView(); }

// The base class is given the window's name and needs the filename view registered by then. The
// comma does that first and then yields the name; the function is static because the object
// doesn't exist yet.
LibPropertiesDialogImp::LibPropertiesDialogImp(StyleLib& itsLibrary)
    : PropertiesDialog((registerViews(), "LibraryProperties"), itsLibrary), library(itsLibrary) {
    styles.attach(window, 5);
    categories.attach(window, 6);
    file.attach(window, 7);
    locked.attach(window, 8);
    // Starts with the top categories, to which the loop adds those below: 2 at the top with 3 and
    // 0 below make 5.
    int styleCount = 0, categoryCount = int(library.categories().size());
    for (const auto& category : library.categories()) {
        int below = 0;
        styleCount += category->countStyles(below);
        categoryCount += below;
    }
    styles.setText(std::to_wstring(styleCount));
    categories.setText(std::to_wstring(categoryCount));
    file.setPath(library.location());
    locked.setChecked(library.flags() & StyleItem::Locked);
}

bool LibPropertiesDialogImp::accept() {
    if (typedName().empty()) return refuse(NameMissing);
    if (isEditable()) storeTexts();
    const bool isLocked = library.flags() & StyleItem::Locked;
    // Outside the test for isEditable, so the lock can be changed when the texts can't. It comes
    // after them, so that they are stored before the library is locked.
    if (locked.isOn() != isLocked) library.setLocked(!isLocked);
    RefreshStyleBrowser();
    return true;
}

void ShowLibraryPropertiesDialog(StyleLib* library) {
    if (library) LibPropertiesDialogImp(*library).run();
}

// ---- Categories

CatPropertiesDialogImp::CatPropertiesDialogImp(StyleCat& category)
    : PropertiesDialog("CategoryProperties", category) {
    styles.attach(window, 5);
    categories.attach(window, 6);
    // Counts what lies directly in the category, unlike the library's totals, which go through all
    // levels.
    styles.setText(std::to_wstring(category.styles().size()));
    categories.setText(std::to_wstring(category.categories().size()));
}

bool CatPropertiesDialogImp::accept() {
    // Nothing could be changed, so there is nothing to check or store.
    if (!isEditable()) return true;
    if (typedName().empty() || ContainsPathSeparator(typedName())) return refuse(BadCategoryName);
    if (edited->isNameTaken(typedName())) return refuse(StyleNameTaken, typedName());
    storeTexts();
    RefreshStyleBrowser();
    return true;
}

void ShowCategoryPropertiesDialog(StyleCat* category) {
    if (category) CatPropertiesDialogImp(*category).run();
}

// ---- Styles

std::vector<int> StylePropertiesDialogImp::controlIds() {
    std::vector<int> ids{1, 2, 3, 4};
    ids.insert(ids.end(), std::begin(StyleActionControls::ids), std::end(StyleActionControls::ids));
    return ids;
}

StylePropertiesDialogImp::StylePropertiesDialogImp(TsvStyle& itsStyle)
    : PropertiesDialog("StyleProperties", itsStyle), style(itsStyle) {
    action.attach(window);
    const bool isCommand = style.isCommand();
    // A command style has no fields to offer, so both sets are empty for it.
    action.show(style, isCommand ? 0 : style.availableFields, isCommand ? 0 : style.activeFields);
    action.choose(isCommand ? StyleActionControls::Command : StyleActionControls::Fields, false);
    action.setEditable(isEditable());
}

bool StylePropertiesDialogImp::accept() {
    if (!isEditable()) return true;
    if (typedName().empty()) return refuse(NameMissing);
    if (edited->isNameTaken(typedName())) return refuse(StyleNameTaken, typedName());
    if (!action.command() && !action.fields()) return refuse(StyleDoesNothing);
    storeTexts();
    // The style's own kind decides which keys are written; the dialog doesn't turn one kind into
    // the other.
    if (style.isCommand()) {
        style.setInt(L"Command", action.command());
        style.setInt(L"LayerBlendType", action.blendType());
        style.setInt(L"LayerBlendAmount", action.blendAmount());
    } else if (action.fields() != style.activeFields) {
        // FldAvail stays as it is, so a field switched off here is offered again the next time.
        style.setInt(L"FldActive", std::int32_t(action.fields()));
    }
    // Follows the writing, so that the style's members match its keys before the browser is
    // refreshed.
    style.readStyleKeys();
    RefreshStyleBrowser();
    return true;
}

void ShowStylePropertiesDialog(TsvStyle* style) {
    if (style) StylePropertiesDialogImp(*style).run();
}

// The kind decides the cast; what is neither library nor category is taken for a style. Null has
// to be caught before the kind is read.
void ShowItemPropertiesDialog(StyleItem* item) {
    if (!item) return;
    if (item->kind == StyleItem::Library) return ShowLibraryPropertiesDialog(static_cast<StyleLib*>(item));
    if (item->kind == StyleItem::Category) return ShowCategoryPropertiesDialog(static_cast<StyleCat*>(item));
    ShowStylePropertiesDialog(static_cast<TsvStyle*>(item));
}
