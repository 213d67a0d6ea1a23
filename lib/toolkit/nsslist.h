#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/context.h"
#include "platform/control.h"
#include "platform/event.h"
#include "platform/text.h"
#include "platform/window.h"

// A list of rows of equal height, in which the user selects with mouse and keys, and may drag rows to another
// place. Rows count from 1. Each shows an item: a number by which the derived class knows what stands there.
//
//     class FruitList : public NSSList {
//         std::wstring rowText(int item) override { return fruits[item]; }
//         void rebuildRows(Items& items) override { … }
//     };
//     list.attach(window, 12);             // or create(), and put list.outerView() somewhere
//     list.setRowCount(int(fruits.size()), true);
//
// The window that is set as the list's owner hears of what the user does there: ProgramEvent::ListUpdate.
class NSSList {
public:
    using Items = std::vector<int>;

    explicit NSSList(bool regularSize);  // else with small type and low rows, as in palettes
    NSSList(const NSSList&) = delete;
    NSSList& operator=(const NSSList&) = delete;
    virtual ~NSSList();

    // Takes the place of that view in the window, which becomes the list's owner.
    Platform::Status attach(Platform::Window window, int placeholderId);
    virtual Platform::Status create();
    Platform::View scrollView() const { return scroller; }
    virtual Platform::View outerView() const { return scroller; }  // with all that belongs to the list
    Platform::Control listView() const { return view; }
    void setOwner(Platform::EventTarget target) { owner = target; }

    // To be called whenever the number of items is another one, or they are.
    void setRowCount(int count, bool clearSelection);
    int rowCount() const { return rowTotal; }
    void updateRows();
    std::optional<int> itemAtRow(int row) const;
    int rowOfItem(int item) const;  // 0 when it isn't there
    Platform::Rect rowRect(int row) const;
    int topRow() const;  // from 0
    void scrollToRow(int index);
    void showRow(int row);  // scrolls no farther than it must

    int selectedCount();
    Items getSelectedItems();  // in the order of their rows
    bool isItemSelected(int item) const;
    // This one says nothing to anybody: the program itself selects.
    void selectItem(int item, bool clearFirst);
    void selectItems(const Items& items);  // these alone, which saves looking each of them up
    void selectRow(int row);
    void selectRange(int a, int b);
    bool selectAll();
    bool toggleRow(int row);  // true when it is selected now

    // What lies at a point of the list view: the row, and which part of it. Part 0 is beside all rows.
    static constexpr int RowPart = 172;
    struct Hit {
        int row = 0, part = 0;
    };
    Hit hitTestRow(Platform::Point where);

protected:
    virtual void selectionChanged() {}
    virtual bool clickChangesSelection(Platform::Point) { return true; }
    virtual bool dragSelects() { return true; }   // the row under the mouse,
    virtual bool dragExtends() { return false; }  // or all on the way there
    virtual bool dragReorders() { return false; }
    // The whole row, over its background: first what the next one draws, then the text.
    virtual void drawRowContent(Platform::Context& context, Platform::Rect row, int item,
                                const Platform::Colour& background);
    // Draws what stands before the text and takes its width off the rectangle.
    virtual void drawRowLead(Platform::Rect& /*row*/, Platform::Context&, int /*item*/,
                             const Platform::Colour& /*background*/) {}
    virtual std::wstring rowText(int item) = 0;
    virtual bool rowIsEmphasised(int) { return false; }
    virtual void setRowTextColour(Platform::Context&, int) {}
    virtual int partAtPoint(const Platform::Rect&, Platform::Point, int) { return RowPart; }
    // EventNotHandled from these lets the list do as usual.
    virtual Platform::Status clickPart(int part, int item);
    virtual Platform::Status doubleClick(int part, int item);
    virtual Platform::Status keyDown(const Platform::Event&, char32_t character, std::uint32_t modifiers);
    virtual Platform::Status contextClick(int part, std::optional<int> item, Platform::Point inWorkspace);
    virtual Platform::Status command(const Platform::Event&);  // or its status, while the list has the focus
    virtual void rebuildRows(Items& items) = 0;                // called at each redraw: keep it cheap
    virtual void rowSelected(int) {}

    void chooseRow(int row);  // alone, as a click does
    void chooseNone();
    Platform::SystemFont font() const { return plainFont; }
    static const Platform::Colour TextColour;

    void setRowHeight(int height) { rowHeight = height; }  // before create
    int getRowHeight() const { return rowHeight; }
    void setMultipleSelection(bool allowed) { multiple = allowed; }

private:
    Platform::Status handleEvent(const Platform::Event& event);
    Platform::Status handleCommand(const Platform::Event& event);
    Platform::Status handleKey(const Platform::Event& event);
    Platform::Status click(const Platform::Event& event);
    void track(Platform::Point where, std::uint32_t modifiers, Hit hit);
    struct Drag;
    void dragTo(Drag& drag, Platform::Point where, std::uint32_t modifiers);
    void selectOnly(int row);
    void moveSelection(bool up, bool extends);
    void scrollTo(double y);
    void tellOwner(bool byMouse, std::uint32_t modifiers = 0, Platform::Point where = {}, bool drop = false);
    void draw(Platform::Context& context, const Platform::Area& part);
    void drawRow(Platform::Context& context, int row);
    int shownRows() const { return std::min(rowTotal, int(rowItems.size())); }

    Platform::View scroller;
    Platform::Control view;
    Platform::Handler handler;
    Platform::EventTarget owner;
    int rowHeight;
    const Platform::SystemFont plainFont;
    bool multiple = true;

    Items rowItems;
    int rowTotal = 0;
    bool stale = true;
    std::set<int> selection;  // rows
    int anchor = 0;           // the row that Shift extends from, and that arrow keys start at
    bool anchorValid = false;
    double origin = 0;  // how far it is scrolled down
    std::optional<double> insertionLine;
};

// With ProgramEvent::ListUpdate, which the list sends its owner after each change by the user.
namespace ListParams {
using namespace Platform;
inline constexpr Param<NSSList*> List{"NssL"_code};
inline constexpr Param<bool> ByMouse{"Done"_code};  // then there are KeyModifiers and ViewPoint too
// Rows were dragged and dropped: ViewPoint lies in the row that is to come below them.
inline constexpr Param<bool> IsDrop{"pVse"_code};
}  // namespace ListParams
