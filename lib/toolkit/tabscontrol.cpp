/*
 * Keeps a list of tabs with their pages and builds the row anew when one comes, goes or changes
 * its title. layOut picks the tabs that fit, gives their titles to the control and ends in
 * makeCurrent, which selects one, shows its page and reports a change. Three kinds of number must
 * not be mixed: a tab's own number, its place in tabs, as in current and shown, and its place in
 * the row, from 1 in the control but from 0 in selectPosition.
 */
#include "toolkit/tabscontrol.h"

#include <algorithm>
#include <cmath>

#include "platform/input.h"
#include "platform/program.h"
#include "platform/text.h"

using namespace Platform;

namespace {

constexpr const wchar_t* overflowTitle = L"\u25BE";

int widthOfTitle(const std::wstring& title) {
    return int(std::ceil(measureText(title, SystemFont::SmallSystem).width)) +
           2 * themeMetric(Metric::TabCaps);
}

void resize(View view, const Rect& size) {
    const Rect now = view.frame();
    view.setFrame({now.x, now.y, size.width, size.height});
}

// Frames are kept as they were within the old view, so the callers first give both views the same
// size.
void moveContents(View from, View to) {
    for (const View& view : from.subviews()) {
        const Rect frame = view.frame();
        to.addSubview(view);
        view.setFrame(frame);
    }
}

}  // namespace

TabsControl::TabsControl(const std::vector<int>& numbers) {
    for (const int number : numbers) tabs.push_back({.number = number});
}

Status TabsControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    control().setAutoToggle(false);  // else each tab would show a page of its own
    for (std::size_t i = 0; i < tabs.size(); i++) {
        tabs[i].pane = window.findControl({program().signature, tabs[i].number});
        // Read before layOut, which writes the titles of the visible tabs over them. A tab made
        // visible before attach had only its flag set and enters the row now.
        setTabName(tabs[i], control().tabTitle(int(i) + 1));
    }
    installHandler(control(),
                   {Events::ControlHit, Events::ControlGetClickActivation, Events::ControlContextualClick});
    layOut(current);
    return NoError;
}

// The pointer stays good, since tabs doesn't grow after the constructor.
TabsControl::TabInfo* TabsControl::find(int number) {
    const auto tab =
        std::find_if(tabs.begin(), tabs.end(), [=](const TabInfo& t) { return t.number == number; });
    return tab == tabs.end() ? nullptr : &*tab;
}

void TabsControl::setTabName(TabInfo& tab, const std::wstring& title) {
    tab.title = title;
    tab.width = widthOfTitle(title);
}

int TabsControl::currentTabId() const {
    return control().exists() && current >= 0 ? tabs[current].number : -1;
}

void TabsControl::selectPosition(int position) {
    if (position >= 0 && position < int(shown.size())) makeCurrent(shown[position]);
}

void TabsControl::makeCurrent(int tab) {
    const bool changes = tab != current;
    const Window window = control().window();
    // Must come before current changes: whoever hears of the finished typing and asks for
    // currentTabId still gets the page it was typed on.
    if (changes && window.focus() != control()) window.clearFocus();
    current = tab;
    const auto place = std::find(shown.begin(), shown.end(), tab);
    // The control counts from 1, and 0 selects no tab, as when none is visible.
    control().setValue(place == shown.end() ? 0 : int(place - shown.begin()) + 1);
    showPage();
    if (changes) notifyChanged();
}

void TabsControl::setTabVisible(int number, bool visible, bool select) {
    TabInfo* tab = find(number);
    select = select && visible;
    // Selecting goes on even if the tab is visible already, as it may not be the current one.
    if (!tab || (!select && tab->visible == visible)) return;
    tab->visible = visible;
    // If the current tab is the one just hidden, layOut goes to the first in the row.
    layOut(select ? int(tab - tabs.data()) : current);
}

void TabsControl::setTabTitle(int number, const std::wstring& title) {
    TabInfo* tab = find(number);
    if (!tab || !tab->visible || tab->title == title) return;
    setTabName(*tab, title);
    layOut(current);
}

void TabsControl::addPage(int number, View from) {
    TabInfo* tab = find(number);
    if (!tab) return;
    resize(tab->pane, from.bounds());  // what follows the edges keeps its distance from them
    moveContents(from, tab->pane);
    setTabVisible(number, true, true);
}

void TabsControl::removePage(int number, View to) {
    TabInfo* tab = find(number);
    if (!tab) return;
    resize(tab->pane, to.bounds());
    moveContents(tab->pane, to);
    setTabVisible(number, false, false);
}

void TabsControl::dropPage(int number) {
    TabInfo* tab = find(number);
    if (!tab) return;
    for (const View& view : tab->pane.subviews()) view.dispose();
    setTabVisible(number, false, false);
}

void TabsControl::takePagesFrom(TabsControl& other) {
    // Pages whose number this control lacks stay where they are. The title goes first, so that
    // addPage lays out with the right width; as addPage selects, the last page moved ends up
    // current. The other row is laid out once, at the end.
    for (TabInfo& from : other.tabs) {
        TabInfo* to = from.visible ? find(from.number) : nullptr;
        if (!to) continue;
        setTabName(*to, from.title);
        addPage(from.number, from.pane);
        from.visible = false;
    }
    other.layOut(other.current);
}

// ---- The row

void TabsControl::layOut(int wanted) {
    if (!control().exists()) return;
    shown.clear();
    for (std::size_t i = 0; i < tabs.size(); i++)
        if (tabs[i].visible) shown.push_back(int(i));
    const int next = wanted >= 0 && tabs[wanted].visible ? wanted : shown.empty() ? -1 : shown.front();

    const int overlap = themeMetric(Metric::TabOverlap);
    const int room = int(control().parent().bounds().width) - 12;
    int width = overlap;
    // Neighbours share the overlap: widths of 60 and 70 with an overlap of 10 make 10 + 50 + 60 =
    // 120.
    for (const int tab : shown) width += tabs[tab].width - overlap;
    overflows = width > room;
    if (overflows && next >= 0) {
        // Grows from the current one to both sides in turn.
        const int limit = room - (widthOfTitle(overflowTitle) - overlap);
        // The current tab stays in the row even if it alone is too wide.
        auto begin = std::find(shown.begin(), shown.end(), next), end = begin + 1;
        width = tabs[next].width;
        // Adds the tab's width when it fits, so each tab that passes must also be taken. With five
        // tabs of 60, an overlap of 10, a limit of 170 and the third current, the width goes from
        // 60 to 110 and 160; one more would make 210, so the second to fourth remain.
        const auto fits = [&](int tab) {
            const int with = width + tabs[tab].width - overlap;
            if (with <= limit) width = with;
            return with <= limit;
        };
        for (bool left = true, right = true; left || right;) {
            if ((left = begin != shown.begin() && fits(*(begin - 1)))) --begin;
            if ((right = end != shown.end() && fits(*end))) ++end;
        }
        // The new vector is complete before it replaces the one its iterators point into.
        shown = std::vector(begin, end);
    }

    // One more for the menu's tab if there is one.
    control().setRange(0, int(shown.size()) + overflows);
    for (std::size_t i = 0; i < shown.size(); i++) control().setTabTitle(int(i) + 1, tabs[shown[i]].title);
    if (overflows) control().setTabTitle(int(shown.size()) + 1, overflowTitle);
    makeCurrent(next);
}

void TabsControl::showPage() {
    for (std::size_t i = 0; i < tabs.size(); i++) tabs[i].pane.setVisible(int(i) == current);
    control().invalidate();
}

int TabsControl::tabAtPoint(Point where) const {
    const int top = themeMetric(Metric::TabFrame), overlap = themeMetric(Metric::TabOverlap);
    if (where.y <= top || where.y >= top + themeMetric(Metric::SmallTabHeight)) return 0;
    std::vector<int> widths;
    for (const int tab : shown) widths.push_back(tabs[tab].width - overlap);
    if (overflows) widths.push_back(widthOfTitle(overflowTitle) - overlap);
    int total = overlap;
    for (const int width : widths) total += width;
    // The row stands centred in the control. In a width of 300, tabs that make 120 begin at 90;
    // with steps of 50 and 60, x = 130 is in the first and 145 in the second. The menu's tab
    // counts for the centring, but a point on it gives 0.
    int right = std::max(0, (int(control().bounds().width) - total) / 2);
    if (where.x < right) return 0;
    for (std::size_t i = 0; i < shown.size(); i++)
        if (where.x < (right += widths[i])) return int(i) + 1;
    return 0;
}

// ---- The user

Status TabsControl::handleEvent(HandlerCall& call, const Event& event) {
    if (event.valueOr(Params::View, {}) != control()) return EventNotHandled;  // of something on the page
    if (!event.is(Events::ControlHit)) return AnyControl::handleEvent(call, event);
    // The control has already moved its value to the clicked tab, even if that is the menu's own.
    // A value of 0 becomes position -1, which selectPosition ignores.
    const int clicked = control().value();
    if (overflows && clicked == int(shown.size()) + 1)
        openOverflowMenu();
    else
        selectPosition(clicked - 1);
    return EventNotHandled;
}

void TabsControl::openOverflowMenu() {
    const Menu menu = Menu::create(0);
    menu.setSmallType(true);
    // The menu leaves out hidden tabs, so its positions, from 1, are led back to tab numbers here.
    std::vector<int> listed;
    for (std::size_t i = 0; i < tabs.size(); i++) {
        if (!tabs[i].visible) continue;
        menu.append(tabs[i].title).setChecked(int(i) == current);
        listed.push_back(tabs[i].number);
    }
    // The control may be gone when the menu closes, and this object with it; the local handle
    // tells.
    const View self = control();
    const int chosen = menu.popUp(mouseLocation());
    menu.dispose();
    if (!self.exists()) return;
    if (chosen > 0)
        setTabVisible(listed[chosen - 1], true, true);
    else
        makeCurrent(current);  // the row shows the menu's own tab as chosen
}
