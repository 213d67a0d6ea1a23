/*
 * Runs the style browser window: a tree of libraries and categories, a right pane as list or
 * icons, and a details pane. A choice in the tree goes through containerChosen, which sets the
 * container, takes over its stored view and columns, clears the selection and fills the pane.
 * Selections pass through select, which updates the details and tells the rest of the program.
 * Because libraries can be closed or read anew, refresh finds the container again by its path and
 * the selected items by name. The functions at the end serve other windows, and most of them do
 * nothing while no browser has been made.
 */
#include "tessavel/stylebrowser/stylebrowserimp.h"

#include <algorithm>
#include <cwchar>

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/helpassistant/helpassistant.h"
#include "tessavel/palettes.h"
#include "tessavel/stylebrowser/applystyle.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/toolboxwindows.h"
#include "toolkit/scrollview.h"
#include "toolkit/splitter.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/stylevalues.h"

using namespace Platform;

namespace {

constexpr int TreeId = 1, ListId = 2, TreeSplitterId = 3, ColumnsId = 4, ToIconsId = 5, ToListId = 6,
              IconsId = 7, DetailsId = 200, DetailsSplitterId = 300;
constexpr int CornerButton = 11;  // points to a side
constexpr int DefaultHeight = 128;

// The cast relies on kind alone. The pointers are borrowed, and stay good only as long as
// something holds the items.
template <class Item>
std::vector<Item*> ofKind(const StyleItems& items, StyleItem::Kind kind) {
    std::vector<Item*> found;
    for (const auto& item : items)
        if (item->kind == kind) found.push_back(static_cast<Item*>(item.get()));
    return found;
}

// Only direct members count: a category two levels down isn't in the library here, as it has a
// parent category.
bool isIn(const StyleItem& item, const StyleItem* container) {
    if (!container || !item.library() || item.kind == StyleItem::Library) return false;
    return container->kind == StyleItem::Category ? item.parentCategory() == container
                                                  : item.library() == container && !item.parentCategory();
}

// The one with the same name, after the container was read anew; null when there is none.
StyleItem* sameIn(const StyleItem& item, StyleItem* container) {
    if (!container) return nullptr;
    StyleCat* const category =
        container->kind == StyleItem::Category ? static_cast<StyleCat*>(container) : nullptr;
    // Styles are looked for only in a category; with a library as container the result is null.
    if (item.kind == StyleItem::Style) return category ? category->findChild(item.name()) : nullptr;
    const auto& siblings = category ? category->categories() : container->library()->categories();
    const auto found =
        std::ranges::find_if(siblings, [&](const auto& c) { return c->name() == item.name(); });
    return found == siblings.end() ? nullptr : found->get();
}

// Categories store how they are shown; a library does as its first one says.
std::wstring storedIn(const StyleItem* container, std::wstring_view key) {
    if (container && container->kind == StyleItem::Library) {
        const auto& categories = container->library()->categories();
        container = categories.empty() ? nullptr : categories.front().get();
    }
    // Stays empty when there is no category to ask, and callers then find no view type in it.
    std::wstring text;
    if (container) ReadStyleString(container->dictionary().get(), key, text);
    return text;
}

}  // namespace

std::vector<int> StyleBrowserImp::controlIds() {
    std::vector<int> ids = DetailsPaneControl::controlIds();
    ids.insert(ids.end(),
               {TreeId, ListId, TreeSplitterId, ColumnsId, ToIconsId, ToListId, IconsId, DetailsSplitterId});
    return ids;
}

void StyleBrowserImp::registerViews() { RegisterSplitter(); }

StyleBrowserImp::StyleBrowserImp() : refreshTimer([this] { refresh(); }) {
    registerViews();
    InterfaceFile file;
    Window made;
    // Both calls return nonzero on failure. The object then exists without a window, which is why
    // place, saveState and refresh ask window().exists().
    if (InterfaceFile::open("stylebrowser", file) || file.createWindow("BrowserWindow", made)) return;
    tree.attach(made, TreeId);
    list.attach(made, ListId);
    icons.attach(made, IconsId);
    details.attach(made, DetailsId);
    treeSplitter.attach(made, TreeSplitterId);
    detailsSplitter.attach(made, DetailsSplitterId);
    // The splitter can be told this width only once the details pane is attached.
    detailsSplitter.control().setData(0, SplitterSecondNeeds, details.neededWidth());
    toListButton.attach(made, ToListId);
    toIconsButton.attach(made, ToIconsId);
    columnsButton.attach(made, ColumnsId);
    installHandler(made, {Events::WindowClose, Events::WindowConstrain, Events::WindowGetClickActivation,
                          KindOf(ProgramEvent::ControlUpdated)});
    setWindow(made);
    // Commands are heard at the application, so they also arrive when they aren't sent to this
    // window.
    installSecondHandler(EventTarget::application(), {Events::CommandProcess, Events::CommandUpdateStatus});
    // The corner buttons follow the splitter's frame. The event is passed on as not handled, so
    // that the splitter's own handling still takes place.
    Handler::install(treeSplitter.control(), {Events::ControlBoundsChanged},
                     [this](HandlerCall&, const Event&) {
                         layOutCornerButtons();
                         return EventNotHandled;
                     });
    // Room above the scroll bar for the corner buttons: two of them, 22 points, over the list, and
    // one, 11 points, over the icons.
    Control(list.scrollView()).setData(0, ScrollViewData::TopInset, 2 * CornerButton);
    icons.control().setData(0, ScrollViewData::TopInset, CornerButton);

    bool withToolbar = false;
    GetPrefStyleBrowserToolbar(withToolbar);
    if (withToolbar) toolbar = CommandToolbar::create<TessavelBrowserToolbar>(made);
    Bounds stored;
    Zuv::IntExtent frame;
    // A stored frame may come from another arrangement of screens, so it is constrained after it
    // is set.
    if (GetPrefStyleBrowserRect(frame) && !frame.isEmpty()) {
        stored = {frame.min.x, frame.min.y, frame.max.x, frame.max.y};
        made.setBounds(WindowPart::Structure, stored);
        made.constrain(Window::Fit::Partial);
    } else {
        place();
    }
    // Has to come after place(), which sets ratios of its own; stored ones replace them.
    float ratio = 0;
    if (GetPrefStyleBrowserDetailsSplitRatio(ratio)) detailsSplitter.setRatio(ratio);
    if (GetPrefStyleBrowserSplitRatio(ratio)) treeSplitter.setRatio(ratio);
    showView();
    // A null starting place changes nothing here, as shown is null already; refresh then fills the
    // panes all the same.
    showContainer(TheApp().lasting<StyleLibraries>().startingPlace());
    refresh();
}

StyleBrowserImp::~StyleBrowserImp() {
    // The handler goes first, so that disposing of the window doesn't call into an object that is
    // being destroyed.
    removeHandler();
    window().dispose();
}

// A strip between the palettes at the left and at the right.
void StyleBrowserImp::place() {
    constexpr int usualLeft = 228, usualRight = 255, gap = 2;
    if (!window().exists()) return;
    // Expanded first, because the title height below is the difference between the whole frame and
    // the content.
    setCollapsed(false, false);
    const auto widthOf = [](const auto* palette) {
        return palette->window().bounds(WindowPart::Structure).width();
    };
    const auto* tools = TheApp().ifMade<CWndToolbox>();
    const auto* help = TheApp().ifMade<HelpAssistant>();
    const auto* cutouts = TheApp().ifMade<CutoutManager>();
    // Both palettes must have been made for their widths to be used; with only one of them the
    // usual width stands in for the pair.
    const int left = tools && help ? widthOf(tools) + widthOf(help) : usualLeft;
    const int right = cutouts ? widthOf(cutouts) : usualRight;
    const Bounds usable = Workspace::usableBounds(), frame = window().bounds(WindowPart::Structure),
                 content = window().bounds(WindowPart::Content);
    // Added to the height so that the content gets all 128: with the usable bottom at 1000 and a
    // title of 22, the top is at 850.
    const int titleHeight = frame.height() - content.height();
    window().setBounds(WindowPart::Structure,
                       {usable.left + left + gap, usable.bottom - titleHeight - DefaultHeight,
                        usable.right - right - gap, usable.bottom});
    detailsSplitter.setRatio(0.8f);
    treeSplitter.setRatio(0.25f);
}

void StyleBrowserImp::saveState() {
    // Saved even without a window, since the place belongs to the libraries and not to the
    // window's layout.
    TheApp().lasting<StyleLibraries>().saveState(container());
    if (!window().exists()) return;
    list.saveColumns();
    SetPrefStyleBrowserVisible(CountsAsVisible(window()));
    SetPrefStyleBrowserToolbar(isToolbarVisible());
    SetPrefStyleBrowserSplitRatio(treeSplitter.getRatio());
    SetPrefStyleBrowserDetailsSplitRatio(detailsSplitter.getRatio());
    SetPrefStyleBrowserRect(ExpandedFrame(window()));
}

// ---- What is selected

StyleItem* StyleBrowserImp::container() const { return shown.get(); }
StyleLib* StyleBrowserImp::library() const { return shown ? shown->library() : nullptr; }

StyleCat* StyleBrowserImp::category() const {
    return shown && shown->kind == StyleItem::Category ? static_cast<StyleCat*>(shown.get()) : nullptr;
}

std::vector<StyleCat*> StyleBrowserImp::selectedCategories() const {
    return ofKind<StyleCat>(selection, StyleItem::Category);
}
std::vector<TsvStyle*> StyleBrowserImp::selectedStyles() const {
    return ofKind<TsvStyle>(selection, StyleItem::Style);
}

TsvStyle* StyleBrowserImp::onlyStyle() const {
    const bool one = selection.size() == 1 && selection[0]->kind == StyleItem::Style;
    return one ? static_cast<TsvStyle*>(selection[0].get()) : nullptr;
}

// One selected category goes before the shown one. With none or several selected it is the shown
// category, or null when a library is shown.
StyleCat* StyleBrowserImp::categoryInFocus() const {
    const auto categories = selectedCategories();
    return categories.size() == 1 ? categories[0] : category();
}

// Styles go before categories, whatever their order in the selection; with nothing selected it is
// the container.
StyleItem* StyleBrowserImp::itemInFocus() const {
    const auto styles = selectedStyles();
    if (!styles.empty()) return styles[0];
    return selection.empty() ? container() : selection[0].get();
}

bool StyleBrowserImp::isEditable() const { return library() && !(library()->flags() & StyleItem::NoWrites); }

// ---- Showing it

void StyleBrowserImp::showContainer(StyleItem* item) {
    tree.show(item);
    containerChosen(item);
}

void StyleBrowserImp::containerChosen(StyleItem* item) {
    // Choosing the same container again keeps the selection and adds nothing to the history.
    if (shown == item) return;
    shown = item;
    // Library and path are kept apart from the item, so that refresh can find the category again
    // when the item has lost its library.
    shownLibrary = library();
    shownPath = category() ? category()->fullPath() : std::wstring();
    int view = 0, again = 0;
    // Both numbers must be there, or the present view stays. "0, 0" means icons and "1, 1" the
    // list.
    if (std::swscanf(storedIn(item, L"ViewType").c_str(), L"%d, %d", &view, &again) == 2) {
        iconView = view == 0;
        showView();
    }
    list.setColumnsFromText(storedIn(item, L"Fields"));
    // Cleared before the pane is filled, so that it doesn't look for items of the former
    // container.
    select({});
    refreshRightPane();
    recordPlace(nullptr);
}

void StyleBrowserImp::reveal(StyleItem& item) {
    // showContainer clears the selection, which may hold the last reference to the item.
    const Zuv::Handle<StyleItem> kept(&item);
    StyleItem* const around =
        item.parentCategory() ? static_cast<StyleItem*>(item.parentCategory()) : item.library();
    // A library, or an item that lies nowhere, is shown itself instead of being selected in
    // something.
    if (!around || around == &item) return showContainer(&item);
    showContainer(around);
    select({kept});
    refreshRightPane();
    recordPlace(&item);
}

void StyleBrowserImp::select(StyleItems items) {
    selection = std::move(items);
    StyleItems described = selection;
    // With nothing selected the details describe the container, but it doesn't become part of the
    // selection.
    if (described.empty() && shown) described.push_back(shown);
    details.show(described);
    BroadcastUpdateEvent();
}

bool StyleBrowserImp::isItemSelected(const StyleItem& item) const {
    return std::ranges::any_of(selection, [&](const auto& each) { return each == &item; });
}

// The selection as it comes from outside; without a latest item nothing is added to the history.
void StyleBrowserImp::selectionChanged(const StyleItems& selected, StyleItem* latest) {
    select(selected);
    if (latest) recordPlace(latest);
}

void StyleBrowserImp::openItem(StyleItem& item) {
    if (item.kind == StyleItem::Style) return ApplyChosenStyle(static_cast<TsvStyle&>(item));
    showContainer(&item);
}

// ---- In step with the libraries

void StyleBrowserImp::refreshSoon() { refreshTimer.fireIn(0); }

void StyleBrowserImp::refresh() {
    // A refresh that was asked for with refreshSoon is covered by this one and needn't come again.
    refreshTimer.stop();
    if (!window().exists()) return;
    const auto open = StyleBrowser::current().openLibraries();
    // Compares the remembered library and not shown->library(), which is null for an item that was
    // taken out.
    if (shown && std::ranges::find(open, shownLibrary.get()) == open.end()) {
        shown = nullptr;
        shownLibrary = nullptr;
    } else if (shown && !shown->library()) {  // deleted, or read anew
        // The category is looked up by its path; when it is gone, its library is shown instead.
        shown = shownPath.empty() ? nullptr : shownLibrary->findCategory(shownPath);
        if (!shown) shown = shownLibrary;
    }
    // Taken anew, since the category may have another name now or the library may have taken its
    // place.
    shownPath = category() ? category()->fullPath() : std::wstring();
    // An item still in the container stays selected, one that was moved elsewhere is dropped, and
    // one without a library is replaced by its namesake, if there is one.
    StyleItems kept;
    for (const auto& item : selection)
        if (StyleItem* const now = isIn(*item, container()) ? item.get()
                                   : item->library()        ? nullptr
                                                            : sameIn(*item, container()))
            kept.emplace_back(now);
    // Before select, whose broadcast lets others ask about the history.
    history.forgetMissing();
    tree.show(container());
    select(kept);
    refreshRightPane();
}

// Only the visible view is filled, so a change of view has to call this too.
void StyleBrowserImp::refreshRightPane() {
    if (iconView)
        icons.show(container());
    else
        list.show(container());
}

void StyleBrowserImp::setIconView(bool on) {
    if (on != iconView) {
        iconView = on;
        showView();
        refreshRightPane();
    }
    // Stored even when the view was already this one, because other categories of the library may
    // hold something else.
    storeInCategories(L"ViewType", on ? L"0, 0" : L"1, 1");
}

void StyleBrowserImp::toggleColumn(Code column) {
    list.toggleColumn(column);
    // A library that can't be written leaves the columns to the list itself.
    if (isEditable())
        storeInCategories(L"Fields", list.columnsText());
    else
        list.keepColumns();
}

void StyleBrowserImp::storeInCategories(std::wstring_view key, const std::wstring& text) {
    if (!isEditable()) return;
    const auto store = [&](StyleItem& item) {
        std::wstring now;
        ReadStyleString(item.dictionary().get(), key, now);
        // Written only when it differs, so that nothing is set on categories that already agree.
        if (now != text) item.setString(key, text);
    };
    if (category()) return store(*category());
    // The lambda is handed to itself, as it can't name itself in its own body. It reaches the
    // categories at every depth.
    const auto storeAll = [&](const auto& self, const auto& categories) -> void {
        for (const auto& each : categories) {
            store(*each);
            self(self, each->categories());
        }
    };
    storeAll(storeAll, library()->categories());
}

// Switches visibility only; the view that appears is filled by refreshRightPane.
void StyleBrowserImp::showView() {
    list.setVisible(!iconView);
    icons.setVisible(iconView);
    toListButton.setVisible(iconView);
    toIconsButton.setVisible(!iconView);
    columnsButton.setVisible(!iconView);
    layOutCornerButtons();
}

// They stand over the scroll bar at the right of the lists.
void StyleBrowserImp::layOutCornerButtons() {
    constexpr double header = 16;
    const Rect lists = treeSplitter.control().frame();
    // The list's buttons start below its column header: with the right edge at 400 and the top at
    // 0 they stand at x 389, at y 16 and 27.
    const double left = lists.right() - CornerButton;
    toListButton.control().setFrame({left, lists.y, CornerButton, CornerButton});
    toIconsButton.control().setFrame({left, lists.y + header, CornerButton, CornerButton});
    columnsButton.control().setFrame({left, lists.y + header + CornerButton, CornerButton, CornerButton});
}

void StyleBrowserImp::toggleToolbar() {
    if (toolbar) {
        toolbar->hiObject().dispose();
        toolbar = nullptr;
    } else {
        toolbar = CommandToolbar::create<TessavelBrowserToolbar>(window());
    }
}

// ---- Back and forward

void StyleBrowserImp::recordPlace(StyleItem* latest) {
    if (isGoing) return;
    // A category that was just selected counts as the place itself. Otherwise it is the shown
    // category with its single selected style; a library alone isn't recorded.
    if (latest && latest->kind == StyleItem::Category)
        history.record(static_cast<StyleCat&>(*latest), nullptr);
    else if (category())
        history.record(*category(), onlyStyle());
    BroadcastUpdateEvent();
}

void StyleBrowserImp::goInHistory(int steps) {
    const StyleBrowserHistory::Place place = history.go(steps);
    // No category means there is nowhere to go, and the window stays as it is.
    if (!place.category) return;
    // showContainer and reveal both call recordPlace, which would otherwise add to the history
    // while it is being walked.
    isGoing = true;  // it is no new place
    showContainer(place.category);
    if (place.style) reveal(*place.style);
    isGoing = false;
    BroadcastUpdateEvent();
}

// ---- Events

Status StyleBrowserImp::handleEvent(HandlerCall&, const Event& event) {
    if (event.eventClass() == Events::CommandClass) return handleCommand(event);
    if (event.is(KindOf(ProgramEvent::ControlUpdated))) return detailsChanged(event);
    if (event.is(Events::WindowGetClickActivation)) {
        // The click that activates the window also does its work on the control under it.
        event.set(Params::ClickActivation, ClickActivation::ActivateAndHandle);
        return NoError;
    }
    if (event.is(Events::WindowClose)) {
        // Closing only hides the window. Reporting it as handled keeps the standard handler from
        // disposing of it.
        hide();
        return NoError;
    }
    if (event.is(Events::WindowConstrain)) return window().constrain(Window::Fit::Partial);
    return handleWindowEvent(event);
}

Status StyleBrowserImp::detailsChanged(const Event& event) {
    const AnyControl* const field = event.valueOr(ProgramParams::Control, nullptr);
    // The field of many lines also tells when somebody begins to type.
    if (event.valueOr(ProgramParams::Part, 0) != 0) return EventNotHandled;
    // Compared by address: the event comes from other controls too, and just these three fields
    // are committed. It goes on as not handled, so other listeners get it.
    if (field == &details.name || field == &details.description || field == &details.url)
        commitDetails(field);
    return EventNotHandled;
}

// ---- For other windows

void RefreshStyleBrowser() {
    // ifMade doesn't create a browser just to refresh it; a new one reads the open libraries when
    // it is made.
    if (auto* browser = TheApp().ifMade<StyleBrowserImp>()) browser->refresh();
}
void RefreshStyleBrowserSoon() {
    if (auto* browser = TheApp().ifMade<StyleBrowserImp>()) browser->refreshSoon();
}
void ShowStyleBrowser() {
    // Makes the browser when there is none yet, unlike hiding it below.
    TheApp().lasting<StyleBrowserImp>().show();
    BroadcastUpdateEvent();
}
void HideStyleBrowser() {
    if (auto* browser = TheApp().ifMade<StyleBrowserImp>()) browser->hide();
}
bool IsStyleBrowserVisible() {
    const auto* browser = TheApp().ifMade<StyleBrowserImp>();
    return browser && browser->isVisible();
}
StyleItem* CurrentStyleContainer() {
    const auto* browser = TheApp().ifMade<StyleBrowserImp>();
    return browser ? browser->container() : nullptr;
}
void RevealStyleItem(StyleItem* item) {
    auto* browser = TheApp().ifMade<StyleBrowserImp>();
    if (item && browser) browser->reveal(*item);
}
void RenameInStyleHistory(const StyleCat& category, const std::wstring& newName) {
    if (auto* browser = TheApp().ifMade<StyleBrowserImp>()) browser->noteNewName(category, newName);
}
void DeleteStyleFromSelector(TsvStyle& style) {
    // Works without the window having been used, as the browser is made if need be. Styles that
    // can't be written are left alone.
    if (!(style.flags() & StyleItem::NoWrites)) TheApp().lasting<StyleBrowserImp>().deleteStyles({&style});
}
