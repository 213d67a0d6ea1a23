/*
 * Runs the window that drops down under a style button and applies the style picked there. run()
 * takes the filter from the button, lets selectContext() bring back what that context showed last,
 * and then blocks in the drop-down loop until close() ends it. Changes from the lists, the
 * controls and the commands are put into library, category and current. updateControls() then
 * brings the window in line with the first two, while current decides whether the use button is
 * enabled. What was shown goes into the memory after the loop.
 */
#include "tessavel/stylebrowser/styleselector.h"

#include <algorithm>
#include <cmath>

#include "platform/dropdown.h"
#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "tessavel/stylebrowser/applystyle.h"
#include "tessavel/stylebrowser/collectitems.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/styledialogs.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "tvlmain/styles/stylehosts.h"

using namespace Platform;

namespace {

constexpr int LibrariesId = 1, CategoriesId = 2, ListId = 3, SharedId = 5, FilteredId = 6, ToIconsId = 8,
              UseId = 10, IconsId = 11, ToListId = 12;

// The filter is kept on the button itself, so one window can serve many buttons.
constexpr Code FilterProperty = "Tool"_code;

// While it lives the style holds nothing but that part of its settings.
class OnlyField {
public:
    // A style without that part is left with no active field at all while this object lives.
    OnlyField(TsvStyle& itsStyle, StyleField field)
        : style(itsStyle), before(style.isCommand() ? 0 : style.activeFields) {
        style.activeFields = style.availableFields & field;
    }
    // The mask drops fields that stopped being available while the object lived.
    ~OnlyField() { style.activeFields = before & style.availableFields; }
    OnlyField(const OnlyField&) = delete;
    OnlyField& operator=(const OnlyField&) = delete;

private:
    TsvStyle& style;
    const std::uint32_t before;
};

// A nonzero status from open() means failure. The window then stays empty and run() returns at
// once.
Window createWindow() {
    InterfaceFile file;
    Window made;
    if (!InterfaceFile::open("styleselector", file)) file.createWindow("StyleSelector", made);
    return made;
}

}  // namespace

std::vector<int> StyleSelector::controlIds() {
    return {LibrariesId, CategoriesId, ListId, SharedId, FilteredId, ToIconsId, UseId, IconsId, ToListId};
}

StyleSelector::StyleSelector() : window(createWindow()) {
    window.setLevel(WindowLevel::Modal);  // the dialogs that it opens come before it
    libraries.attach(window, LibrariesId);
    categories.attach(window, CategoriesId);
    list.attach(window, ListId);
    icons.attach(window, IconsId);
    toIcons.attach(window, ToIconsId);
    toList.attach(window, ToListId);
    shared.attach(window, SharedId);
    filtered.attach(window, FilteredId);
    useButton.attach(window, UseId);
    installHandler(window, {Events::WindowClose, Events::CommandProcess, Events::KeyDown,
                            KindOf(ProgramEvent::ControlUpdated)});
    // Loaded before updateControls(), which copies the memory's two switches into the check boxes.
    memory.load();
    showView(false);
    updateControls();
}

StyleSelector::~StyleSelector() {
    removeHandler();
    window.dispose();
}

// ---- From opening to closing

void StyleSelector::run(View under) {
    // A set anchor marks the window as open, so a second call during the loop does nothing.
    if (anchor || !window.exists()) return;
    current = nullptr;
    anchor = under;
    // Stays 0 for a button that has no such property.
    int filter = 0;
    under.getProperty(program().signature, FilterProperty, filter);
    selectContext(filter);
    // The button's lower left corner outside its own coordinates: a button 20 high with its top
    // left at 100, 50 gives 100, 70.
    const Point corner = View::convert({0, under.bounds().height}, under, {});
    window.move(int(std::lround(corner.x)), int(std::lround(corner.y)));
    window.constrain();
    runDropDown(window, [this](Point where) { return pressedOutside(where); });
    // Runs once the loop has ended, so it stores the last state, however the window was closed.
    // The third value says whether the list was showing, hence the negation.
    memory.remember(context, {library ? library->location() : std::wstring(),
                              category ? category->fullPath() : std::wstring(), !iconView,
                              list.columnWidth(StyleColumns::Name)});
    memory.save();
    anchor = {};
}

// The press goes on to where it was made. On the button it would only open the window again.
bool StyleSelector::pressedOutside(Point where) {
    // The anchor is still set after this, because run() clears it only when the loop has returned.
    close();
    const Point inButton = View::convert(where, {}, anchor);
    return anchor.exists() && anchor.bounds().contains(inButton);
}

void StyleSelector::close() {
    window.hide();
    current = nullptr;
    quitModalLoop(window);
}

bool StyleSelector::canUse() const { return current && !current->isCommand(); }

void StyleSelector::use() {
    if (!canUse()) return;
    // Its own handle keeps the style alive while it is applied, even if current changes meanwhile.
    const Zuv::Handle<TsvStyle> style = current;
    window.hide();
    if (IsPartContext(context)) {
        // For grain or texture just that one field is applied. The block ends before close(), so
        // the style has its fields back by then.
        const OnlyField only(*style, context == GrainFilter ? GrainField : TextureField);
        ApplyChosenStyle(*style);
    } else {
        ApplyChosenStyle(*style);
    }
    close();
}

// ---- What it shows

void StyleSelector::selectContext(int itsContext) {
    // With nothing remembered for the context, library, category and view stay as they were at the
    // last use.
    context = itsContext;
    if (const SelectorMemory::Shown* shown = memory.find(context)) {
        const auto open = StyleBrowser::current().openLibraries();
        const auto found = std::ranges::find_if(open, [&](const StyleLib* each) {
            // An empty path stands for no library and must not match an open one whose location is
            // empty, too.
            return !shown->library.empty() && each->location() == shown->library;
        });
        if (found != open.end()) {
            library = *found;
            // May find nothing if the category is gone; updateControls() then chooses another.
            category = (*found)->findCategory(shown->category);
        }
        showView(!shown->isList);
        list.setColumnWidth(StyleColumns::Name, shown->nameWidth);
    }
    updateControls();
}

void StyleSelector::showView(bool asIcons) {
    iconView = asIcons;
    list.setVisible(!asIcons);
    icons.setVisible(asIcons);
    if (asIcons) list.clear();
}

// The order matters: the library is settled first, then the categories are filled from it, then
// the category is settled, and last the visible view is filled.
void StyleSelector::updateControls() {
    const bool isPart = IsPartContext(context);
    shared.setVisible(!isPart);
    filtered.setVisible(!isPart);
    shared.setChecked(memory.isShared);
    filtered.setChecked(memory.filtersByTool);
    toIcons.setVisible(!iconView);
    toList.setVisible(iconView);

    // Both fall back to what is there.
    libraries.select(library.get());
    // Read back because the control may not have the wanted item and then shows another.
    library = libraries.selectedItem();
    categories.setLibrary(library ? library->library() : nullptr);
    // A category of another library can't be selected here, so the first entry is chosen
    // beforehand as the one to fall back to.
    if (!category || category->library() != library) categories.setValue(1);
    categories.select(category.get());
    category = categories.selectedItem();

    // Grain and texture filter in any case, since their check box is hidden. Elsewhere 0 is passed
    // when the switch is off.
    const int filter = memory.filtersByTool || isPart ? context : 0;
    StyleItem* const shown = category ? category.get() : library.get();
    if (iconView) {
        icons.setFilter(filter);
        icons.show(shown);
    } else {
        list.setFilter(filter);
        list.show(shown);
    }
    useButton.setEnabled(canUse());
}

void StyleSelector::askToReset() {
    const std::uint32_t question = context == GrainFilter ? 2053 : context == TextureFilter ? 2054 : 2055;
    if (!AlertMessage(question, AlertKind::CautionWithCancel)) return;
    memory.reset(context);
    selectContext(context);
}

// ---- For its lists

void StyleSelector::selectionChanged(const StyleItems& selected, StyleItem*) {
    // Several selected items, or a library or category, count as no choice. The kind is tested
    // before the cast, which is valid for styles alone.
    current = selected.size() == 1 && selected[0]->kind == StyleItem::Style
                  ? static_cast<TsvStyle*>(selected[0].get())
                  : nullptr;
    useButton.setEnabled(canUse());
}

void StyleSelector::openItem(StyleItem& item) {
    if (item.kind != StyleItem::Style) return;
    current = static_cast<TsvStyle*>(&item);
    use();
}

Menu StyleSelector::buildContextMenu(StyleListMode, const StyleItems& selected) {
    InterfaceFile file;
    Menu menu;
    // The menu is created only if the file could be opened; a failure of either gives an empty
    // menu.
    if (selected.empty() || InterfaceFile::open("styleselector", file) ||
        file.createMenu("StyleContextMenu", menu))
        return {};
    // Item 1 deletes (see doContextCommand), which needs a style that may be written.
    MenuItem(menu, 1).setEnabled(!(selected[0]->flags() & StyleItem::NoWrites));
    return menu;
}

void StyleSelector::doContextCommand(const StyleItems& selected, MenuItem chosen) {
    if (selected.empty() || selected[0]->kind != StyleItem::Style) return;
    auto& style = static_cast<TsvStyle&>(*selected[0]);
    if (chosen.index() == 1)
        DeleteStyleFromSelector(style);
    else
        ShowStylePropertiesDialog(&style);
    // A deleted style belongs to no library any more. The handle kept it alive, so it can still be
    // asked.
    if (current && !current->library()) current = nullptr;
    updateControls();
}

// ---- Events

Status StyleSelector::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::WindowClose) || isCancelKey(event)) {
        close();
        return NoError;
    }
    // Commands that doCommand() doesn't know are passed on to other handlers.
    if (event.is(Events::CommandProcess))
        return doCommand(event.valueOr(Params::Command, {}).id) ? NoError : EventNotHandled;
    if (event.is(KindOf(ProgramEvent::ControlUpdated))) {
        controlChanged(event.valueOr(ProgramParams::Control, nullptr));
        return NoError;
    }
    return EventNotHandled;
}

// The address tells which control changed. After a new library, updateControls() also replaces the
// category, which still belongs to the old one.
void StyleSelector::controlChanged(const AnyControl* control) {
    if (control == &libraries) library = libraries.selectedItem();
    if (control == &categories) category = categories.selectedItem();
    if (control == &shared) memory.isShared = shared.isOn();
    if (control == &filtered) memory.filtersByTool = filtered.isOn();
    updateControls();
}

bool StyleSelector::doCommand(Code command) {
    switch (command) {
        case "clos"_code:
            close();
            return true;
        case "ssAp"_code:
            use();
            return true;
        case "ssIv"_code:
        case "ssLv"_code:
            showView(command == "ssIv"_code);
            updateControls();
            return true;
        case "ssNe"_code:
            // Without a new style the window stays as it is; otherwise it moves to where the style
            // was put, which may be another library.
            if (TsvStyle* const made = ShowAddStyleDialog(library ? library->library() : nullptr,
                                                          static_cast<StyleCat*>(category.get()))) {
                library = made->library();
                category = made->parentCategory();
                updateControls();
            }
            return true;
        case "ssOp"_code:
            if (StyleLib* const opened = RunOpenStyleLibraryDialog()) {
                library = opened;
                updateControls();
            }
            return true;
        case "ssRe"_code:
            askToReset();
            return true;
        default:
            return false;
    }
}

// ---- Style buttons

void SetStyleButtonFilter(View button, int filter) {
    button.setProperty(program().signature, FilterProperty, filter);
}

void BindStyleButton(View button, int filter) {
    SetStyleButtonFilter(button, filter);
    // The handler holds the button but not the filter, so a later SetStyleButtonFilter() takes
    // effect at the next opening.
    Handler::install(button, {Events::CommandProcess}, [button](HandlerCall&, const Event&) {
        ShowStyleSelector(button);
        return NoError;
    });
}

void ShowStyleSelector(View button) { TheApp().lasting<StyleSelector>().run(button); }
