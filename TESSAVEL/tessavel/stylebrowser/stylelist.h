#pragma once

#include <string>

#include "tessavel/stylebrowser/stylelistowner.h"
#include "toolkit/nsslist.h"
#include "tvlmain/styles/stylelib.h"

// The list of libraries and categories, or of styles, in the browser, the selector and the recorder.
class StyleDataBrowserControl : public NSSList {
public:
    StyleDataBrowserControl(StyleListMode itsMode, StyleListOwner& itsOwner);

    void setVisible(bool visible);

    // The tree selects that library or category, with all around it open; an empty one selects nothing. The
    // others list what it holds, from the top.
    void show(StyleItem* container);
    StyleItem* shown() const { return container.get(); }
    // After any change of what it shows: names, marks, items that came or went. The tree lists the open
    // libraries (StyleBrowser::openLibraries), and says so when the selected one is no longer there.
    void refresh();
    void clear();  // shows nothing, and tells nobody

    // Only styles for this tool, as the selector names it; 0 for all.
    void setFilter(int tool);

private:
    std::wstring rowText(int item) override;
    void rebuildRows(Items& items) override;
    void selectionChanged() override;
    Platform::Status doubleClick(int part, int item) override;
    void addCategories(const std::vector<Zuv::Handle<StyleCat>>& categories);

    const StyleListMode mode;
    StyleListOwner& window;
    Zuv::Handle<StyleItem> container;
    int filter = 0;
    StyleItems rows;
};
