/*
 * Gathers palettes in shared tab windows. A docked palette lives on as a hidden window that still
 * handles events, while its contents lie in the page with its tab number. The map docked is the
 * truth about this: it tells for each tab the palette, the width it had by itself and the tab
 * window it is in, and it is changed before the pages move, since the layout looks things up
 * there. A drag calls beginDrag, dropTargetAt and dock in turn; layout and loadLayout turn the
 * arrangement into text and back.
 */
#include "toolkit/tabwindows.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "platform/control.h"
#include "platform/input.h"
#include "platform/menu.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/tabscontrol.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

// Set only while a TabWindows exists; what can run outside that time tests it first.
TabWindows* instance = nullptr;

// The pages use their tab numbers as control ids under the same signature, so no tab may have this
// number.
constexpr int tabsId = 100;
constexpr int touching = 3;  // as near palettes may stand to each other

// The tabs of a tab window, which is as high as the current page needs.
class PaletteTabs : public TabsControl {
public:
    using TabsControl::TabsControl;
    void fitPage();
    std::wstring titles() const;  // of the visible ones

protected:
    void showPage() override;
    Status handleEvent(HandlerCall& call, const Event& event) override;

private:
    void showTabMenu(int tab);
    // Set while a click is with the palette, so that one that comes back isn't sent round again.
    bool forwarding = false;
};

}  // namespace

// The window that holds docked palettes.
class CTabWindow final : public DraggableWindow {
public:
    explicit CTabWindow(const std::vector<int>& tabOrder);
    ~CTabWindow() override;

    PaletteTabs tabs;

private:
    Status handleEvent(HandlerCall& call, const Event& event) override;
    Status forward(const Event& event, bool& under);
    void tellAll(const Event& event) const;

    // One for each kind, so that a control can report a change while a command is being forwarded.
    bool forwardingCommand = false, forwardingChange = false;
};

// ---- The tabs

void PaletteTabs::showPage() {
    // The page changes first; the height is then that of the new one.
    TabsControl::showPage();
    fitPage();
}

void PaletteTabs::fitPage() {
    // The hidden palette's content gives the height, the tab window the width. Without a palette
    // for the current tab nothing is done, so docked must have its entry before a page is added.
    const Window palette = instance ? instance->paletteWindow(currentTabId()) : Window();
    DraggableWindow* own = DraggableWindow::of(control().window());
    if (!palette || !own) return;
    // If the page lies at 10, 30 in the control and is to be 350 by 200, the control gets the
    // frame -10, 0, 370, 240. The page then fills the window from side to side, and the window
    // becomes 230 high.
    const Rect page = control().tabContent();
    const int height = palette.bounds(WindowPart::Content).height();
    const double width = own->window().bounds(WindowPart::Content).width();
    // Only the page's upper edge shows: the others lie outside the window.
    control().setFrame({-page.x, 0, width + 2 * page.x, page.y + height + page.x});
    for (const TabInfo& tab : allTabs())
        if (tab.number == currentTabId()) tab.pane.setFrame({page.x, page.y, width, double(height)});
    own->setHeight(int(page.y) + height, own->window().isVisible());
}

std::wstring PaletteTabs::titles() const {
    std::wstring all;
    for (const TabInfo& tab : allTabs())
        if (tab.visible) all += (all.empty() ? L"" : L", ") + tab.title;
    return all;
}

Status PaletteTabs::handleEvent(HandlerCall& call, const Event& event) {
    if (!event.is(Events::ControlContextualClick) || !instance) return TabsControl::handleEvent(call, event);
    const Point where = control().convert(event.valueOr(Params::WindowMouseLocation, {}), Coordinates::Window,
                                          Coordinates::View);
    if (where.y > control().tabContent().y) {
        // The palette's own menus work while it is docked.
        const Window palette = instance->paletteWindow(currentTabId());
        // Either no palette is there to ask, or it has had this click already.
        if (!palette || forwarding) return EventNotHandled;
        forwarding = true;
        sendOnlyTo(event, palette);
        forwarding = false;
    } else if (const int tab = tabAtPoint(where)) {
        showTabMenu(tab);
    }
    return NoError;
}

void PaletteTabs::showTabMenu(int clicked) {
    std::vector<int> visible;
    for (const TabInfo& tab : allTabs())
        if (tab.visible) visible.push_back(tab.number);
    // Taken before the menu opens, as the row may be another one when it closes.
    const int number = numberAt(clicked - 1);
    std::wstring text;
    const Menu menu = Menu::create(0);
    menu.setSmallType(true);
    if (visible.size() > 2) {
        Zuv::GetResourceString(15016, text);
        menu.append(text);
    }
    Zuv::GetResourceString(15017, text);
    menu.append(text);
    // The last item undocks all, one before it only the clicked tab. With three tabs there are two
    // items, and 1 means just this one. With two tabs the single item is also the last, so both
    // go, and no window is left with one palette.
    const int chosen = menu.popUp(mouseLocation()), all = menu.itemCount();
    menu.dispose();
    // The menu may outlast the TabWindows.
    if (!chosen || !instance) return;
    if (chosen != all) visible = {number};
    for (const int tab : visible) instance->undockPalette(tab);
}

// ---- The window

CTabWindow::CTabWindow(const std::vector<int>& tabOrder) : tabs(tabOrder) {
    const Window made =
        Window::create(WindowClass::Floating, {.closeBox = true, .collapseBox = true}, {100, 100, 350, 200});
    const Control row = Control::create(ControlKind::Tabs, {0, 0, 250, 100});
    row.setControlId({program().signature, tabsId});
    made.contentView().addSubview(row);
    // A page for each tab exists from the start, and before attach, which finds them by their ids.
    // Docking only fills them and makes their tabs visible.
    for (const int tab : tabOrder) {
        const Control pane = Control::create(ControlKind::UserPane, {0, 0, 250, 100});
        pane.setControlId({program().signature, tab});
        pane.setFont(SystemFont::SmallSystem);  // as in the palettes' own windows
        row.addSubview(pane);
    }
    tabs.attach(made, tabsId);
    installHandler(
        made, {Events::WindowClose, Events::WindowGetClickActivation, KindOf(ProgramEvent::ControlUpdated),
               KindOf(ProgramEvent::UpdateDisplay), KindOf(ProgramEvent::ViewChanged), Events::CommandProcess,
               Events::WindowCollapsed, Events::WindowExpanded});
    setWindow(made);
    made.setAutomaticDragTracking(true);
}

CTabWindow::~CTabWindow() {
    // The handler goes first, so that disposing of the window calls nothing in an object half
    // destroyed.
    removeHandler();
    window().dispose();
}

void CTabWindow::tellAll(const Event& event) const {
    // palettesIn gives a list of its own, so a palette may dock or undock while it hears of the
    // event.
    for (const Window& palette : instance->palettesIn(*this)) sendOnlyTo(event, palette);
}

Status CTabWindow::forward(const Event& event, bool& under) {
    const Window palette = instance->paletteWindow(tabs.currentTabId());
    // An event that the palette passes up again ends here instead of going round for ever.
    if (!palette || under) return EventNotHandled;
    under = true;
    const Status status = sendOnlyTo(event, palette);
    under = false;
    return status;
}

Status CTabWindow::handleEvent(HandlerCall&, const Event& event) {
    Status status = EventNotHandled;
    if (!instance) return status;
    if (event.is(Events::WindowCollapsed) || event.is(Events::WindowExpanded)) {
        // The tabs, which tell what is in it, are out of sight.
        window().setTitle(event.is(Events::WindowCollapsed) ? tabs.titles() : std::wstring());
        return status;
    }
    // Commands and changed controls concern the current page alone; changes of the display or the
    // view go to all palettes in the window.
    if (event.is(Events::CommandProcess)) {
        status = forward(event, forwardingCommand);
    } else if (event.is(KindOf(ProgramEvent::ControlUpdated))) {
        status = forward(event, forwardingChange);
    } else if (event.is(KindOf(ProgramEvent::UpdateDisplay)) || event.is(KindOf(ProgramEvent::ViewChanged))) {
        tellAll(event);
        return NoError;
    } else if (event.is(Events::WindowClose)) {
        // Closing only hides: the palettes stay docked, and showPalette brings the window back
        // with them.
        window().hide();
        tellAll(event);
        return NoError;
    } else if (event.is(Events::WindowGetClickActivation)) {
        event.set(Params::ClickActivation, ClickActivation::ActivateAndHandle);
        return NoError;
    }
    // What the palette left alone is handled as for any draggable window.
    return status == EventNotHandled ? handleWindowEvent(event) : status;
}

// ---- Which palette is where

TabWindows::TabWindows(std::vector<int> itsTabOrder)
    : tabOrder(std::move(itsTabOrder)), cleaner([this] { leftOver.clear(); }) {
    instance = this;
}
TabWindows::~TabWindows() { instance = nullptr; }
TabWindows* TabWindows::current() { return instance; }

// Takes a tab window itself as well as a palette docked in one; null means that the window stands
// by itself.
CTabWindow* TabWindows::tabWindowOf(Window window) const {
    for (const auto& tabWindow : tabWindows)
        if (tabWindow->window() == window) return tabWindow.get();
    for (const auto& [tab, palette] : docked)
        if (palette.window == window) return palette.in;
    return nullptr;
}

bool TabWindows::isDockable(Window window) const {
    const DraggableWindow* palette = DraggableWindow::of(window);
    // The second test lets in the tab windows, which need no number from tabOrder.
    return palette && (std::find(tabOrder.begin(), tabOrder.end(), palette->tabNumber()) != tabOrder.end() ||
                       tabWindowOf(window));
}

Window TabWindows::paletteWindow(int tab) const {
    const auto found = docked.find(tab);
    return found == docked.end() ? Window() : found->second.window;
}

std::vector<Window> TabWindows::palettesIn(const CTabWindow& tabWindow) const {
    std::vector<Window> found;
    for (const auto& [tab, palette] : docked)
        if (palette.in == &tabWindow) found.push_back(palette.window);
    return found;
}

// Where the palette's contents are to be seen. A tab window gives itself, so isDocked is false for
// it.
Window TabWindows::shownWindow(Window palette) {
    const CTabWindow* tabWindow = instance ? instance->tabWindowOf(palette) : nullptr;
    return tabWindow ? tabWindow->window() : palette;
}

bool TabWindows::isDocked(Window palette) { return shownWindow(palette) != palette; }
bool TabWindows::isPaletteVisible(Window palette) { return shownWindow(palette).isVisible(); }

void TabWindows::showPalette(Window palette, bool show) {
    const Window window = shownWindow(palette);
    // For a docked palette this hides the whole tab window, the other palettes in it too.
    if (!show) {
        window.hide();
        return;
    }
    SetWindowCollapsed(false, window, true);
    if (!window.isVisible()) window.constrain();  // the workspace may have become smaller
    window.show();
    window.select();
    // The two differ only if there is an instance and a tab window, so neither is tested again.
    if (window != palette)
        instance->tabWindowOf(palette)->tabs.setTabVisible(DraggableWindow::of(palette)->tabNumber(), true,
                                                           true);
}

void TabWindows::setPaletteTitle(Window palette, const std::wstring& title) {
    // While docked only the tab changes; the palette's own window keeps its former title.
    if (isDocked(palette))
        instance->tabWindowOf(palette)->tabs.setTabTitle(DraggableWindow::of(palette)->tabNumber(), title);
    else
        palette.setTitle(title);
}

void TabWindows::sizePalette(Window palette, int width, int height) {
    if (!isDocked(palette)) {
        SizeDraggableWindow(palette, width, height);
        return;
    }
    CTabWindow& tabWindow = *instance->tabWindowOf(palette);
    // The width asked for is ignored while docked, since all pages share one. The hidden window
    // must have its new height before fitPage reads it.
    SizeDraggableWindow(palette, tabWindow.window().bounds(WindowPart::Content).width(), height);
    tabWindow.tabs.fitPage();
}

int TabWindows::ownWidth(Window palette) {
    // While docked the window has the tab window's width, so the one it had before is looked up.
    if (instance)
        for (const auto& [tab, own] : instance->docked)
            if (own.window == palette) return own.width;
    return palette.bounds(WindowPart::Content).width();
}

// ---- Docking

void TabWindows::beginDrag(Window palette) {
    // Emptied even for a window that can't be docked, so that dropTargetAt finds nothing during
    // its drag.
    dropTargets.clear();
    if (!isDockable(palette)) return;
    for (Window other = Window::first(); other; other = other.next())
        if (other != palette && other.isVisible() && isDockable(other)) dropTargets.push_back(other);
}

Window TabWindows::dropTargetAt(Point where) const {
    for (const Window& target : dropTargets)  // from front to back
        if (target.bounds(WindowPart::Structure).contains(where)) return target;
    return {};
}

void TabWindows::dock(Window palette, Window target) {
    if (!isDockable(palette) || palette == target || (target && !isDockable(target))) return;
    // Dropped on nothing, a free palette gets a tab window of its own; one that is docked, or a
    // tab window, stays as it is.
    if (!target && tabWindowOf(palette)) return;
    CTabWindow* into = tabWindowOf(target);
    // A free target is docked first and the palette joins it. Without a target newTabWindow has
    // docked the palette already, and dockInto below then finds nothing to do.
    if (!into) into = &newTabWindow(target ? target : palette);
    dockInto(*into, palette);
    into->window().show();
    into->window().bringToFront();
}

// At the place of the palette, which it holds.
CTabWindow& TabWindows::newTabWindow(Window palette) {
    // Tab windows that have become empty are only hidden, so one of them is used before another is
    // made.
    const auto isEmpty = [this](const auto& tabWindow) { return palettesIn(*tabWindow).empty(); };
    auto free = std::find_if(tabWindows.begin(), tabWindows.end(), isEmpty);
    if (free == tabWindows.end()) free = tabWindows.insert(free, std::make_unique<CTabWindow>(tabOrder));
    CTabWindow& made = **free;
    const Bounds place = palette.bounds(WindowPart::Structure),
                 now = made.window().bounds(WindowPart::Structure);
    const Bounds content = made.window().bounds(WindowPart::Content);
    made.window().setBounds(WindowPart::Structure, now.offset(place.left - now.left, place.top - now.top));
    // With the palette's width set here, fitWidth finds nothing to change, and the window stays in
    // its place.
    made.window().resize(palette.bounds(WindowPart::Content).width(), content.height());
    dockInto(made, palette);
    return made;
}

void TabWindows::dockInto(CTabWindow& target, Window palette) {
    // A tab window can be dragged onto another too; then all its palettes move.
    const auto own = std::find_if(tabWindows.begin(), tabWindows.end(),
                                  [&](const auto& tabWindow) { return tabWindow->window() == palette; });
    if (own != tabWindows.end()) {
        merge(target, **own);
        return;
    }
    if (isDocked(palette)) return;
    target.setCollapsed(false, false);
    // Typing ends while the field is still in its own window.
    palette.clearFocus();
    const int tab = DraggableWindow::of(palette)->tabNumber();
    const Bounds size = palette.bounds(WindowPart::Content);
    // Keeps the palette's own width before the resize below changes it. The entry must be there
    // for what follows: fitWidth counts its width, and addPage gets the page's height through it.
    docked[tab] = {palette, size.width(), &target};
    fitWidth(target);
    palette.hide();
    // After fitWidth, so that the contents take on the final width before they move into the page.
    palette.resize(target.window().bounds(WindowPart::Content).width(), size.height());
    target.tabs.addPage(tab, palette.contentView());
    // Those that make their title themselves do so when they hear that the display changed.
    target.tabs.setTabTitle(tab, palette.title());
    sendOnlyTo(Event(KindOf(ProgramEvent::UpdateDisplay)), palette);
}

namespace {

// Whether the window changes its width at its left: at the workspace's right edge, and where a palette stands
// so near at its right that it would be covered, or has been.
bool keepsRightEdge(Window window, int change) {
    const Bounds frame = window.bounds(WindowPart::Structure);
    if (frame.right == Workspace::usableBounds().right) return true;
    for (Window other = Window::first(); other; other = other.next()) {
        if (other == window || !other.isVisible() || !DraggableWindow::of(other)) continue;
        const Bounds beside = other.bounds(WindowPart::Structure);
        const int gap = beside.left - frame.right;
        // With the right edge at 300 and a neighbour at 310 the gap is 10: growing by 40 would
        // cover it, so the left edge moves instead. Narrowing by 40 does the same and so undoes
        // such a growth. Neighbours that don't share any height with the window don't count.
        if (gap >= -touching && gap < std::abs(change) && beside.top < frame.bottom &&
            beside.bottom > frame.top)
            return true;
    }
    return false;
}

}  // namespace

// The widest of them decides, else its controls would be cut off.
void TabWindows::fitWidth(CTabWindow& tabWindow) {
    int width = 0;
    for (const auto& [tab, palette] : docked)
        if (palette.in == &tabWindow) width = std::max(width, palette.width);
    const Window window = tabWindow.window();
    Bounds content = window.bounds(WindowPart::Content);
    const int more = width - content.width();
    // Without palettes the width is 0 and the window stays as it is.
    if (!width || !more) return;
    // From 200 to 260, more is 60: either the left edge goes 60 to the left or the right edge 60
    // to the right. When narrowing, more is negative and the same edge comes back.
    if (keepsRightEdge(window, more))
        content.left -= more;
    else
        content.right += more;
    window.setBounds(WindowPart::Content, content);
    window.constrain();
    tabWindow.tabs.fitPage();
}

void TabWindows::merge(CTabWindow& target, CTabWindow& other) {
    if (&target == &other) return;
    target.setCollapsed(false, false);
    other.setCollapsed(false, false);
    other.window().clearFocus();
    // Done first: fitWidth then counts the newcomers, and no entry points to the other window when
    // it goes.
    for (auto& [tab, palette] : docked)
        if (palette.in == &other) palette.in = &target;
    fitWidth(target);
    target.tabs.takePagesFrom(other.tabs);
    other.window().hide();
    // Its own drag is still being handled.
    const auto place = std::find_if(tabWindows.begin(), tabWindows.end(),
                                    [&](const auto& tabWindow) { return tabWindow.get() == &other; });
    // Kept alive here until the cleaner fires; erase then removes only the empty pointer.
    leftOver.push_back(std::move(*place));
    tabWindows.erase(place);
    cleaner.fireIn(0);
}

void TabWindows::undockPalette(int tab) {
    const auto found = docked.find(tab);
    if (found == docked.end()) return;
    // A copy, as the entry is erased before the palette is done with.
    const Docked palette = found->second;
    palette.in->window().clearFocus();
    // Before the rest, so that fitWidth no longer counts this palette and showPalette takes it for
    // a free window.
    docked.erase(found);
    palette.in->tabs.removePage(tab, palette.window.contentView());
    // The contents have come back at the shared width; now they follow the window's edges to the
    // palette's own.
    palette.window.resize(palette.width, palette.window.bounds(WindowPart::Content).height());
    fitWidth(*palette.in);
    // The last palette has left: the empty window waits, hidden, to be used again.
    if (palettesIn(*palette.in).empty()) palette.in->window().hide();
    sendOnlyTo(Event(KindOf(ProgramEvent::UpdateDisplay)), palette.window);
    showPalette(palette.window, true);
}

void TabWindows::forget(Window palette) {
    const auto found = std::find_if(docked.begin(), docked.end(),
                                    [&](const auto& entry) { return entry.second.window == palette; });
    if (found == docked.end()) return;
    // For a palette that is going away: its page is disposed of instead of moved back, and its
    // window isn't touched.
    const auto [tab, gone] = *found;
    docked.erase(found);
    gone.in->tabs.dropPage(tab);
    if (palettesIn(*gone.in).empty()) gone.in->window().hide();
}

// Each call erases the first entry, so the loop starts anew from the beginning and ends when none
// is left.
void TabWindows::undockAll() {
    while (!docked.empty()) undockPalette(docked.begin()->first);
}

// ---- The layout: for each tab window its place, how many palettes it holds, and their tabs, all with a
// comma behind

std::wstring TabWindows::layout(Window without) const {
    // A window at 40, 60 that holds the tabs 2 and 5 becomes "40,60,2,2,5,".
    std::wstring text;
    for (const auto& tabWindow : tabWindows) {
        if (tabWindow->window() == without) continue;
        std::wstring tabs;
        int count = 0;
        for (const auto& [tab, palette] : docked)
            if (palette.in == tabWindow.get()) tabs += std::to_wstring(tab) + L',', count++;
        // Empty tab windows, kept for later use, are left out.
        if (!count) continue;
        const Bounds place = tabWindow->window().bounds(WindowPart::Content);
        for (const int number : {place.left, place.top, count}) text += std::to_wstring(number) + L',';
        text += tabs;
    }
    return text;
}

void TabWindows::loadLayout(const std::wstring& layout, const std::function<Window(int tab)>& palette) {
    // Characters outside ASCII become question marks, which are no part of a number and so end the
    // reading.
    std::string rest(layout.size(), '?');
    std::transform(layout.begin(), layout.end(), rest.begin(),
                   [](wchar_t c) { return c < 128 ? char(c) : '?'; });
    const char *at = rest.data(), *const end = at + rest.size();
    const auto next = [&]() -> std::optional<int> {
        int number = 0;
        const auto [behind, error] = std::from_chars(at, end, number);
        // Only a number with a comma behind it counts: "12," gives 12, a final "12" nothing. On
        // failure the place stays the same, so asking again fails again.
        if (error != std::errc() || behind == end || *behind != ',') return {};
        at = behind + 1;
        return number;
    };
    for (;;) {
        // Once one of the three is missing the later ones aren't read, and count is empty too.
        const std::optional left = next(), top = left ? next() : left, count = top ? next() : top;
        if (!count) return;
        CTabWindow* tabWindow = nullptr;
        bool isWhole = true;
        for (int i = 0; i < *count && isWhole; i++) {
            const std::optional tab = next();
            isWhole = tab.has_value();
            // An unknown tab is skipped after it has been read, so the numbers behind it keep
            // their meaning.
            if (!tab || std::find(tabOrder.begin(), tabOrder.end(), *tab) == tabOrder.end()) continue;
            const Window window = palette(*tab);
            // The first palette that can be docked makes the tab window, and the others join it.
            // If none can, no window is made.
            if (!isDockable(window) || isDocked(window)) continue;
            if (tabWindow)
                dockInto(*tabWindow, window);
            else
                tabWindow = &newTabWindow(window);
        }
        // Placed only now, since docking can widen the window to the left. This is done even if
        // the list broke off, for those that were read.
        if (tabWindow) RestorePalettePlace(tabWindow->window(), *left, *top);
        if (!isWhole) return;
    }
}
