#pragma once

#include <array>
#include <string>

#include "tessavel/stylebrowser/stylecells.h"
#include "tessavel/stylebrowser/stylelistowner.h"
#include "toolkit/columnlist.h"
#include "tvlmain/styles/stylelib.h"

// The list of libraries and categories, or of styles, in the browser, the selector and the recorder.
class StyleDataBrowserControl : public ColumnList {
public:
    StyleDataBrowserControl(StyleListMode itsMode, StyleListOwner& itsOwner);

    void setVisible(bool visible) { outerView().setVisible(visible); }

    // The tree selects that library or category as a click does, with all around it open; null selects none.
    // The others list what it holds: from the top, when it is another one.
    void show(StyleItem* container);
    StyleItem* shown() const { return container.get(); }
    // After any change of what it shows: names, marks, items that came or went. The tree lists the open
    // libraries (StyleBrowser::openLibraries), and says so when the selected one is no longer there.
    void refresh();
    void clear();  // shows nothing, and tells nobody

    StyleItem& itemOf(int row) const { return *rows[std::size_t(row)].item; }  // by the list's number for it

    // Only styles for this tool, as the selector names it; 0 for all.
    void setFilter(int tool);

    // ---- The columns of the browser's list of styles. The user has a choice of his own, with their widths,
    // and a category may have another.

    void setColumnsFromText(const std::wstring& text);  // of a category; without numbers it is the user's
    std::wstring columnsText() const;
    bool isColumnShown(Platform::Code column) const;
    void toggleColumn(Platform::Code column);
    void keepColumns();  // those that show now become the user's own
    void saveColumns();  // to the settings

private:
    struct Row {
        Zuv::Handle<StyleItem> item;
        Branch branch;
    };

    void readColumns();
    void applyColumns(const std::vector<int>& orders);
    void rememberWidths();
    std::vector<int> shownOrders() const;

    void fillTree();
    void addToTree(StyleItem& item, int level);
    bool isOpen(const StyleItem& item) const;
    void reveal(const StyleItem& item);
    void selectShown();
    int rowOf(const StyleItem& item) const;

    StyleItems selectedStyleItems();

    std::wstring cellText(int item, Platform::Code column) override;
    bool hasCellPicture(int item, Platform::Code column) override;
    void drawCellPicture(Platform::Context& context, const Platform::Rect& in, int item,
                         Platform::Code column) override;
    std::wstring cellNote(int item, Platform::Code column) override;
    void setRowTextColour(Platform::Context& context, int item) override;
    Branch branch(int item) override { return rows[std::size_t(item)].branch; }
    void openBranch(int item, bool open) override;
    void rebuildRows(Items& items) override;
    void selectionChanged() override;
    bool dragSelects() override { return mode == StyleListMode::Selector || mode == StyleListMode::Recorder; }
    bool dragExtends() override { return mode == StyleListMode::Recorder; }
    Platform::Status doubleClick(int part, int item) override;
    Platform::Status keyDown(const Platform::Event& event, char32_t character,
                             std::uint32_t modifiers) override;
    Platform::Status contextClick(int part, std::optional<int> item, Platform::Point inWorkspace) override;
    Platform::Status command(const Platform::Event& event) override { return window.listCommand(event); }

    const StyleListMode mode;
    StyleListOwner& window;
    Zuv::Handle<StyleItem> container;  // of the tree: what is selected there
    int filter = 0;
    bool descending = false;  // by name: a click on its title turns the order round
    std::vector<Row> rows;
    StyleItems open;      // of the tree
    StyleItems selected;  // as the window last heard

    std::vector<int> ownColumns;  // the user's choice, by their order numbers
    std::array<int, 10> widths{};
};

// The menu of a click with the other button, from the window, until it has closed.
void RunStyleContextMenu(StyleListOwner& window, StyleListMode list, const StyleItems& selected,
                         Platform::Point inWorkspace);
// The last of the items that wasn't there before; null when there is none.
StyleItem* LatestOf(const StyleItems& selected, const StyleItems& before);
// Where the settings give marked items a colour of their own.
std::optional<Platform::Colour> MarkColour(const StyleItem& item);
