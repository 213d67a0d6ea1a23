/*
 * Asks for a new style or category and adds it to a library. The Show functions fetch a dialog
 * that outlives its runs; runFor chooses library and category in two linked lists, and accept
 * checks what was entered, makes the item and reveals it in the browser. As the dialogs last,
 * whatever belongs to a single run has to be set again in runFor.
 */
#include "tessavel/stylebrowser/newitemdialogs.h"

#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/styledialogs.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/texture/settexture.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylepath.h"
#include "tvlmain/toolboxstate.h"

namespace {

constexpr std::uint32_t NoLibraryToChange = 10383, ReplaceStyle = 10385;

// Chooses the place in the two lists, as far as the libraries there can be changed; else the last one stays.
// False, and a message, when there is none.
bool choosePlace(LibCatList& libraries, LibCatList& categories, StyleLib* library, StyleCat* category) {
    const bool isEditable = library && !(library->flags() & StyleItem::NoWrites);
    // A library that is missing or can't be written to leaves the list where it was.
    libraries.select(isEditable ? library : libraries.selectedItem());
    auto* const chosen = static_cast<StyleLib*>(libraries.selectedItem());
    // The second list has to hold this library's categories before one is selected in it. A
    // category from another library is passed over.
    categories.setLibrary(chosen);
    categories.select(category && category->library() == chosen ? category : categories.selectedItem());
    if (!chosen) AlertMessage(NoLibraryToChange, AlertKind::Caution);
    return chosen;
}

void linkLists(LibCatList& libraries, LibCatList& categories) {
    // Holds the lists by reference, so they have to last as long as the callback; both are members
    // of one dialog.
    libraries.whenChanged(
        [&](int) { categories.setLibrary(static_cast<StyleLib*>(libraries.selectedItem())); });
}

}  // namespace

// ---- Styles

std::vector<int> AddStyleDialogImp::controlIds() {
    std::vector<int> ids{1, 2, 3, 4};
    ids.insert(ids.end(), std::begin(StyleActionControls::ids), std::end(StyleActionControls::ids));
    return ids;
}

AddStyleDialogImp::AddStyleDialogImp() : StyleItemDialog("NewStyle") {
    libraries.attach(window, 3);
    categories.attach(window, 4);
    linkLists(libraries, categories);
    action.attach(window);
}

TsvStyle* AddStyleDialogImp::runFor(StyleLib* library, StyleCat* category, TsvStyle* like) {
    // Still holds the style of the last run. Cleared, so that a cancelled dialog gives null.
    made = nullptr;
    if (!choosePlace(libraries, categories, library, category)) return nullptr;
    // Without a style to copy, the texts stay as the last run left them.
    if (like) showTexts(*like);
    setUpFields(like);
    run();
    // The handle in made keeps the style for the caller until the next run.
    return made.get();
}

void AddStyleDialogImp::setUpFields(const TsvStyle* like) {
    TsvStyle live;
    const bool paints = IsPaintingTool(Toolbox().toolMode);
    const std::uint32_t available = paints ? live.availableFields : 0;
    // Only what a like style could set but doesn't stays out.
    const std::uint32_t wanted =
        like && !like->isCommand() ? like->activeFields | ~like->availableFields : +AllStyleFields;
    // If the like style has 7 available and 3 active, wanted is every bit but 4: a field 8,
    // unknown to that style, stays switched on.
    action.show(live, available, available & wanted);
    // Without a painting tool there are no fields to offer, and the dialog starts with the command
    // instead.
    action.choose(paints ? StyleActionControls::Fields : StyleActionControls::Command, paints);
}

bool AddStyleDialogImp::accept() {
    const std::wstring wanted = typedName();
    if (wanted.empty()) return refuse(NameMissing);
    if (!action.command() && !action.fields()) return refuse(StyleDoesNothing);
    const Zuv::Handle<StyleCat> category(static_cast<StyleCat*>(categories.selectedItem()));
    if (!category) return refuse(NoStyleAdded);
    // A style of that name is replaced, but not before the user agrees; cancelling returns with
    // nothing changed.
    const Zuv::Handle<TsvStyle> old(category->findChild(wanted));
    if (old && !AlertText(Zuv::FormatWideString(Zuv::MessageText(ReplaceStyle), wanted), {},
                          AlertKind::CautionWithCancel))
        return false;
    // Comes before the old style is removed, so that a failure here leaves that one in place.
    if (!action.command() && !SaveTextureForStyle(action.fields())) return false;
    if (old) category->removeStyle(*old);
    made = category->addStyle(wanted);
    if (!made) return refuse(NoStyleAdded);
    fill(*made);
    TheApp().lasting<StyleLibraries>().keepNewStyles(*category);
    RevealStyleItem(made.get());
    return true;
}

void AddStyleDialogImp::fill(TsvStyle& style) {
    style.setDesc(typedDescription());
    // What was chosen becomes both available and active, so a new style starts with no field
    // switched off.
    style.setInt(L"FldAvail", std::int32_t(action.fields()));
    style.setInt(L"FldActive", std::int32_t(action.fields()));
    style.setInt(L"Command", action.command());
    style.setInt(L"LayerBlendType", action.blendType());
    style.setInt(L"LayerBlendAmount", action.blendAmount());
    // After the keys are written, so that the style reads the new values, and before the tools are
    // saved through it.
    style.readStyleKeys();
    SettingsStore(&style).saveTools();
}

TsvStyle* ShowAddStyleDialog(StyleLib* library, StyleCat* category, TsvStyle* like) {
    return TheApp().lasting<AddStyleDialogImp>().runFor(library, category, like);
}

// ---- Categories

AddCategoryDialogImp::AddCategoryDialogImp() : StyleItemDialog("NewCategory") {
    libraries.attach(window, 3);
    parents.attach(window, 4);
    linkLists(libraries, parents);
}

void AddCategoryDialogImp::runFor(StyleLib* library, StyleCat* parent) {
    if (choosePlace(libraries, parents, library, parent)) run();
}

bool AddCategoryDialogImp::accept() {
    const std::wstring wanted = typedName();
    // A separator would make the name read as a path of several categories.
    if (wanted.empty() || ContainsPathSeparator(wanted)) return refuse(BadCategoryName);
    const Zuv::Handle<StyleLib> library(static_cast<StyleLib*>(libraries.selectedItem()));
    if (!library) return refuse(NoCategoryAdded);
    // Null when no category is selected; the new one then goes to the top of the library, and its
    // name alone is its path.
    auto* const parent = static_cast<StyleCat*>(parents.selectedItem());
    if (library->findCategory(parent ? JoinStylePath(parent->fullPath(), wanted) : wanted))
        return refuse(StyleNameTaken, wanted);
    const Zuv::Handle<StyleCat> made(library->addCategory(parent, wanted));
    if (!made) return refuse(NoCategoryAdded);
    made->setDesc(typedDescription());
    RevealStyleItem(made.get());
    return true;
}

void ShowAddCategoryDialog(StyleLib* library, StyleCat* parent) {
    TheApp().lasting<AddCategoryDialogImp>().runFor(library, parent);
}
