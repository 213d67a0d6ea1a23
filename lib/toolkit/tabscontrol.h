#pragma once

#include <string>
#include <vector>

#include "toolkit/anycontrol.h"

// A row of tabs over pages that come and go. Each tab has a number; its page is the view with that number in
// the interface file. Only those that are visible stand in the row; when they don't all fit, it shows as many
// as do around the current one and ends with a menu of all.
class TabsControl : public AnyControl {
public:
    explicit TabsControl(const std::vector<int>& numbers);  // in the order of the row

    Platform::Status attach(Platform::Window window, int controlId) override;

    int currentTabId() const;  // -1: there is none
    // Of those that stand in the row, from 0. What is being typed on the old page is reported first.
    void selectPosition(int position);
    // Selecting also makes it the current one. Numbers that no tab has are ignored here and below.
    void setTabVisible(int number, bool visible, bool select);
    void setTabTitle(int number, const std::wstring& title);  // of a visible one

    // Moves the contents of a view into the page and shows it, and back.
    void addPage(int number, Platform::View from);
    void removePage(int number, Platform::View to);
    void dropPage(int number);  // and disposes of what it holds
    void takePagesFrom(TabsControl& other);

    int tabAtPoint(Platform::Point where) const;  // in the control: its place in the row from 1, or 0

protected:
    struct TabInfo {
        int number = 0;
        Platform::View pane;
        std::wstring title;
        int width = 0;
        bool visible = false;
    };
    const std::vector<TabInfo>& allTabs() const { return tabs; }
    int numberAt(int position) const { return tabs[shown[position]].number; }  // in the row, from 0

    virtual void showPage();  // the current one in place of the others
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

private:
    TabInfo* find(int number);
    void setTabName(TabInfo& tab, const std::wstring& title);
    void layOut(int wanted);  // with that tab as the current one, if it is visible
    void makeCurrent(int tab);
    void openOverflowMenu();

    std::vector<TabInfo> tabs;
    std::vector<int> shown;  // places in tabs, of those in the row
    int current = -1;        // place in tabs
    bool overflows = false;  // the row ends with the menu of all
};
