#pragma once

#include <vector>

#include "platform/event.h"
#include "platform/geometry.h"
#include "platform/menu.h"
#include "tvlmain/styles/styleitem.h"

using StyleItems = std::vector<Zuv::Handle<StyleItem>>;

// Where a list of styles stands, and so what it looks like.
enum class StyleListMode {
    Tree,      // the browser's libraries and their categories
    Styles,    // the browser: what the current library or category holds, in columns or as large icons
    Selector,  // styles alone, one of them selected
    Recorder,  // styles alone
};

// What the lists and icon tables of styles ask of the window that they stand in, and tell it.
//
// What is selected is the window's to know: it stays when a list is emptied, and both views show it. The
// lists ask for it whenever they are filled.
class StyleListOwner {
public:
    virtual ~StyleListOwner() = default;

    virtual bool isItemSelected(const StyleItem& item) const = 0;
    // The user has selected these and no others. The latest is the one that came to them last; null when some
    // only left.
    virtual void selectionChanged(const StyleItems& selected, StyleItem* latest) = 0;
    virtual void openItem(StyleItem& item) = 0;  // by a double click or Return

    // The tree alone: the library or category that is selected there, or null.
    virtual void containerChosen(StyleItem* /*container*/) {}

    // The menu of a click with the other button, which has selected what lies there. None: no menu. What is
    // chosen is sent as a command, and told here.
    virtual Platform::Menu buildContextMenu(StyleListMode /*list*/, const StyleItems& /*selected*/) {
        return {};
    }
    virtual void doContextCommand(const StyleItems& /*selected*/, Platform::MenuItem /*chosen*/) {}

    // Commands and their status that reach the list which has the focus: the browser's lists answer copy, cut
    // and paste there.
    virtual Platform::Status listCommand(const Platform::Event& /*event*/) {
        return Platform::EventNotHandled;
    }
};
