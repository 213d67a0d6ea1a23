#pragma once

#include <vector>

#include "platform/runloop.h"
#include "tessavel/stylebrowser/icontable.h"
#include "tessavel/stylebrowser/styledetails.h"
#include "tessavel/stylebrowser/stylehistory.h"
#include "tessavel/stylebrowser/stylelist.h"
#include "tessavel/toolbars.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/iconcontrols.h"
#include "toolkit/viewcontrols.h"

// The window with all open style libraries: their tree, what the library or category selected there holds
// (the container), as a list or as icons, and the details of what is selected of it.
//
// What changes a library calls refresh() afterwards, whatever it was: all that shows is then read anew.
// Commands are listed in browsercommands.cpp, what they do to libraries stands in browseredits.cpp.
class StyleBrowserImp final : public DraggableWindow, private StyleListOwner {
public:
    static std::vector<int> controlIds();  // of its interface file
    static void registerViews();

    StyleBrowserImp();
    ~StyleBrowserImp() override;

    void place();  // at the bottom of the workspace
    void saveState();
    void refresh();
    void refreshSoon();
    void noteNewName(const StyleCat& category, const std::wstring& name);  // before it takes it

    // ---- What is selected

    StyleItem* container() const;
    StyleLib* library() const;   // that of the container
    StyleCat* category() const;  // the container, when it is one
    std::vector<StyleCat*> selectedCategories() const;
    std::vector<TsvStyle*> selectedStyles() const;
    TsvStyle* onlyStyle() const;        // when nothing else is selected
    StyleCat* categoryInFocus() const;  // the only selected one, else the container
    StyleItem* itemInFocus() const;     // of the selection, else the container
    bool isEditable() const;            // the library
    bool isIconView() const { return iconView; }

    void showContainer(StyleItem* item);
    void reveal(StyleItem& item);  // selects it in its category or library

    // ---- What commands do (browsercommands.cpp lists them, most stand in browseredits.cpp)

    void setIconView(bool on);
    bool isColumnShown(Platform::Code column) const { return list.isColumnShown(column); }
    void toggleColumn(Platform::Code column);
    void showColumnMenu();
    void toggleToolbar();
    bool isToolbarVisible() const { return toolbar != nullptr; }
    bool canGo(int steps) const { return history.canGo(steps); }
    void goInHistory(int steps);

    void copySelection();
    void cutSelection();
    void paste();
    bool canPaste() const;
    void selectAll();
    // Each of these asks first.
    void deleteSelection();
    void deleteSelectedCategories();
    void deleteStyles(const std::vector<TsvStyle*>& styles);
    void revertLibrary();

    void toggleContainerMark(bool isNew);
    void toggleSelectionMark(bool isNew);
    void clearContainerMarks();
    void clearSelectionMarks();

private:
    // For its lists
    bool isItemSelected(const StyleItem& item) const override;
    void selectionChanged(const StyleItems& selected, StyleItem* latest) override;
    void openItem(StyleItem& item) override;
    void containerChosen(StyleItem* item) override;
    Platform::Menu buildContextMenu(StyleListMode list, const StyleItems& selected) override;
    Platform::Status listCommand(const Platform::Event& event) override;

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    Platform::Status handleCommand(const Platform::Event& event);
    Platform::Status doCommand(const Platform::Event& event);
    Platform::Status detailsChanged(const Platform::Event& event);
    void layOutCornerButtons();
    void select(StyleItems items);
    void showView();
    void refreshRightPane();
    void recordPlace(StyleItem* latest);
    void storeInCategories(std::wstring_view key, const std::wstring& text);

    bool deleteCategory(StyleCat& category);
    void commitDetails(const AnyControl* field);
    void rename(StyleItem& item, const std::wstring& typed);

    TessavelBrowserToolbar* toolbar = nullptr;
    StyleDataBrowserControl tree{StyleListMode::Tree, *this}, list{StyleListMode::Styles, *this};
    StyleCatTableControl icons{StyleListMode::Styles, *this};
    SplitterControl detailsSplitter{SplitterControl::Keeps::Second},
        treeSplitter{SplitterControl::Keeps::First};
    IconButtonControl columnsButton, toIconsButton, toListButton;
    DetailsPaneControl details;

    bool iconView = false, isGoing = false;
    Zuv::Handle<StyleItem> shown;  // the container; its place, should it be read anew:
    Zuv::Handle<StyleLib> shownLibrary;
    std::wstring shownPath;
    StyleItems selection;  // in the container
    std::vector<Platform::PropertyDictionaryRef> copiedCategories, copiedStyles;
    StyleBrowserHistory history;
    Platform::Timer refreshTimer;
};
