/*
 * Tests the tree, the list and the icons of the style browser side by side in one window, with
 * real clicks, drags and keys. The three views share one Owner, which holds the selection: a view
 * reports a change to it and asks it which items are selected. A view that didn't make the change
 * shows it only after refresh() or show(), so the tests call these in between. The Owner also
 * writes down what it hears as names with a space after each, which lets a test compare a whole
 * sequence as one string. The last tests cover the geometry of the icons, the stored columns, and
 * the text and filters of single styles.
 */
#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "tessavel/stylebrowser/collectitems.h"
#include "tessavel/stylebrowser/icontable.h"
#include "tessavel/stylebrowser/stylelist.h"
#include "tessavel/testing/session.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylehosts.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// With PICTURES set to a folder, the window as it looks.
void keepPicture(const char* name) {
    if (const char* folder = std::getenv("PICTURES")) savePicture(std::filesystem::path(folder) / name);
}

// Selects, as the browser does, and notes what it hears.
struct Owner final : StyleListOwner, StyleBrowser {
    Owner() { install(); }
    // Hands out plain pointers while the vector keeps the handles. Erasing a handle there is how a
    // test closes a library; the tree notices at its next refresh().
    std::vector<StyleLib*> openLibraries() override {
        std::vector<StyleLib*> open;
        for (const auto& library : libraries) open.push_back(library.get());
        return open;
    }
    // Compares addresses, not names, because different items can share a name, as the Walls of
    // both libraries do.
    bool isItemSelected(const StyleItem& item) const override {
        return std::ranges::find(selected, &item, &Zuv::Handle<StyleItem>::get) != selected.end();
    }
    // A dash means that the change brought no newly selected item, as when one is taken out of the
    // selection. An empty string means that nothing was reported yet.
    void selectionChanged(const StyleItems& now, StyleItem* newest) override {
        selected = now;
        latest = newest ? newest->name() : L"-";
    }
    void openItem(StyleItem& item) override { opened += item.name() + L' '; }
    // Adds to the text instead of replacing it, so that a choice reported twice, or one too many,
    // shows up in the comparison.
    void containerChosen(StyleItem* item) override {
        container = item;
        chosen += (item ? item->name() : L"-") + L' ';
    }
    Menu buildContextMenu(StyleListMode, const StyleItems& items) override {
        menuFor = int(items.size());
        return {};
    }

    std::wstring names() const {
        std::wstring all;
        for (const auto& item : selected) all += item->name() + L' ';
        return all;
    }

    std::vector<Zuv::Handle<StyleLib>> libraries;
    StyleItems selected;
    Zuv::Handle<StyleItem> container;
    std::wstring latest, opened, chosen;
    // Stays at -1 until a menu is asked for, which tells "no menu" from a menu for zero items.
    int menuFor = -1;
};

class StyleLists : public testing::Test, protected ::Testing::Session {
protected:
    // Builds Stone, with Walls and Floors, and Wood, with Walls only. In the Walls of Stone are
    // the category Old and three styles, added out of alphabetical order so that the sorting
    // shows. The panes stand at x = 10, 270 and 530, each 250 wide with a gap of 10, and attach()
    // finds them by their ids 1 to 3.
    StyleLists() {
        for (const wchar_t* name : {L"Stone", L"Wood"}) {
            owner.libraries.push_back(Zuv::MakeHandle<StyleLib>(name));
            walls = owner.libraries.back()->addCategory(nullptr, L"Walls");
        }
        stone = owner.libraries[0].get();
        // The loop left this on the Walls of Wood; the tests want the one in Stone.
        walls = stone->categories()[0].get();
        stone->addCategory(nullptr, L"Floors");
        old = stone->addCategory(walls, L"Old");
        for (const wchar_t* name : {L"Granite", L"Brick", L"Marble"}) walls->addStyle(name);
        int left = 10;
        for (const int id : {1, 2, 3}) {
            const Control place = Control::create(ControlKind::UserPane, {double(left), 10, 250, 200});
            place.setControlId({program().signature, id});
            window.contentView().addSubview(place);
            left += 260;
        }
        tree.attach(window, 1);
        list.attach(window, 2);
        icons.attach(window, 3);
        tree.refresh();
        window.show();
        settle();
    }
    ~StyleLists() override { window.dispose(); }

    // Rows count from 1. The default x of 60 lies on the name, past the triangle, which is hit at
    // 8.
    Point row(NSSList& in, int number, double x = 60) const {
        const Rect place = in.rowRect(number);
        return View::convert({x, place.y + place.height / 2}, in.listView(), {});
    }
    std::wstring rows(StyleDataBrowserControl& in) {
        std::wstring all;
        for (int i = 1; i <= in.rowCount(); i++) all += in.itemOf(*in.itemAtRow(i)).name() + L' ';
        return all;
    }
    // Icons count from 0, unlike rows, so icon 0 is the item of row 1.
    Point icon(int index) {
        const Rect place = icons.iconFrame(index);
        return View::convert({place.x + place.width / 2, place.y + place.height / 2}, icons.iconView(), {});
    }

    const Window window = Window::create(WindowClass::Document, {}, {50, 50, 860, 300});
    // Must stand before the views: they are built with a reference to it, and members go in
    // reverse order, so it also outlives them.
    Owner owner;
    StyleLib* stone;
    StyleCat *walls, *old;
    StyleDataBrowserControl tree{StyleListMode::Tree, owner}, list{StyleListMode::Styles, owner};
    StyleCatTableControl icons{StyleListMode::Styles, owner};
};

TEST_F(StyleLists, TreeOpensAndKeepsItsSelectionInSight) {
    EXPECT_EQ(rows(tree), L"Stone Wood ");
    // Opening by the triangle shows the children in order of name but chooses nothing, so chosen
    // is still empty afterwards.
    click(row(tree, 1, 8));  // the triangle
    EXPECT_EQ(rows(tree), L"Stone Floors Walls Wood ");
    EXPECT_EQ(owner.chosen, L"");
    click(row(tree, 3), 2);
    EXPECT_EQ(rows(tree), L"Stone Floors Walls Old Wood ");
    click(row(tree, 2), 2);  // has nothing inside
    EXPECT_EQ(rows(tree), L"Stone Floors Walls Old Wood ");
    click(row(tree, 4));
    EXPECT_EQ(owner.chosen, L"Walls Floors Old ");

    owner.chosen.clear();
    // From Old, the first Left chooses Walls, the second closes it and Right opens it again. Only
    // the first changes the choice, hence a single "Walls ".
    key(KeyChar::Left);  // to the row around it,
    key(KeyChar::Left);  // which closes,
    key(KeyChar::Right);
    EXPECT_EQ(owner.chosen, L"Walls ");
    EXPECT_EQ(rows(tree), L"Stone Floors Walls Old Wood ");
    click(row(tree, 4));
    click(row(tree, 1, 8));  // what closes around the selection becomes it
    EXPECT_EQ(owner.chosen, L"Walls Old Stone ");

    owner.chosen.clear();
    // Opens what lies around Old and chooses it. The second call changes nothing and isn't
    // reported, and when Stone goes, the lost choice is reported as a dash: "Old - ".
    tree.show(old);
    EXPECT_EQ(rows(tree), L"Stone Floors Walls Old Wood ");
    tree.show(old);
    owner.libraries.erase(owner.libraries.begin());
    tree.refresh();
    EXPECT_EQ(rows(tree), L"Wood ");
    EXPECT_EQ(owner.chosen, L"Old - ");
}

TEST_F(StyleLists, ListAndIconsShareOneSelection) {
    list.show(walls);
    icons.show(walls);
    EXPECT_EQ(rows(list), L"Old Brick Granite Marble ");
    click(row(list, 2));
    click(row(list, 4), 1, ShiftKey);
    EXPECT_EQ(owner.names(), L"Brick Granite Marble ");
    EXPECT_EQ(owner.latest, L"Marble");
    icons.refresh();
    // Icon 2 is Granite, after Old and Brick. The Command key takes it out of the selection, so
    // there is no newest item.
    click(icon(2), 1, CommandKey);
    EXPECT_EQ(owner.names(), L"Brick Marble ");
    EXPECT_EQ(owner.latest, L"-");
    walls->addStyle(L"Clay");
    list.refresh();
    EXPECT_EQ(rows(list), L"Old Brick Clay Granite Marble ");
    // The selection belongs to the items, not to the rows: Marble has moved from row 4 to 5 and is
    // still selected.
    EXPECT_EQ(list.selectedCount(), 2);

    const Point title = View::convert({20, 8}, list.outerView(), {});
    // A click on the title turns the order of the styles round while the category Old stays on
    // top. The second click restores it, which the row numbers below rely on.
    click(title);
    EXPECT_EQ(rows(list), L"Old Marble Granite Clay Brick ");
    click(title);

    click(row(list, 3), 2);
    click(icon(0), 2);
    EXPECT_EQ(owner.opened, L"Clay Old ");
    // The last argument is the mouse button. The second button selects the item under it first, so
    // the menu is built for that item alone.
    click(row(list, 1), 1, 0, 2);
    EXPECT_EQ(owner.names(), L"Old ");
    EXPECT_EQ(owner.menuFor, 1);
    // The icons weren't refreshed after Clay came in, so icon 3 is still Marble.
    click(icon(3), 1, 0, 2);
    EXPECT_EQ(owner.names(), L"Marble ");
}

TEST_F(StyleLists, DraggingSelectsSeveralRecordedStylesAndOneOfTheSelector) {
    const struct {
        StyleListMode mode;
        const wchar_t* selected;
    } cases[] = {{StyleListMode::Recorder, L"Brick Granite Marble "}, {StyleListMode::Selector, L"Marble "}};
    for (const auto& c : cases) {
        // Made by create() and placed by hand over the tree's pane, not attached to a pane of its
        // own. Its view is disposed of and the selection emptied after each round, so that the
        // second mode starts afresh.
        StyleDataBrowserControl other{c.mode, owner};
        other.create();
        window.contentView().addSubview(other.outerView());
        other.outerView().setFrame({10, 10, 250, 200});
        other.show(walls);
        drag(row(other, 1), row(other, 3));
        EXPECT_EQ(owner.names(), c.selected);
        other.outerView().dispose();
        owner.selected.clear();
    }
}

TEST_F(StyleLists, WhatIsSelectedElsewhereComesIntoSight) {
    for (int i = 0; i < 40; i++) old->addStyle(std::to_wstring(100 + i));
    list.show(old);
    icons.show(old);
    // Set behind the views' backs, as if another view had done it. "130" is the 31st of the names
    // 100 to 139, so it is row 31 but icon 30.
    owner.selected = {Zuv::Handle<StyleItem>(old->findChild(L"130"))};
    list.show(old);
    icons.refresh();
    const int top = list.topRow();
    EXPECT_TRUE(list.listView().bounds().contains(list.rowRect(31).inset(0, 1)));
    EXPECT_TRUE(icons.iconView().bounds().contains(icons.iconFrame(30)));
    // Scrolling by hand must last: a refresh with the same selection doesn't pull the list back to
    // it. Showing another category starts at the top.
    list.scrollToRow(top + 3);
    list.refresh();
    EXPECT_EQ(list.topRow(), top + 3);
    list.show(walls);
    EXPECT_EQ(list.topRow(), 0);
}

TEST_F(StyleLists, MarqueeSelectsWhatItTouches) {
    icons.show(walls);  // two cells side by side
    const Point below = View::convert({195, 198}, icons.iconView(), {}),
                above = View::convert({1, 20}, icons.iconView(), {});
    click(icon(1));
    // The frame touches all four icons, and with the Command key it reverses each: Brick, selected
    // before, drops out and the other three come in.
    drag(below, above, CommandKey);
    EXPECT_EQ(owner.names(), L"Old Granite Marble ");
    // Fires while the button is down. A plain press has already emptied the selection by then, and
    // Escape brings the three back.
    Timer cancels([&] {
        EXPECT_EQ(icons.selection().size(), 0u);
        key(KeyChar::Escape);
    });
    cancels.fireIn(0.02);
    press(below);
    release(below);
    EXPECT_EQ(icons.selection().size(), 3u);
    click(below);
    EXPECT_EQ(owner.names(), L"");
}

TEST_F(StyleLists, IconsFitTheWidth) {
    IconCells large(false), small(true);
    // Seven times the same item will do, as only the number counts here. Large cells are 100 wide
    // and high: 250 holds two columns, seven items take four rows, so 400. A width of 40 still
    // gets one column.
    large.fill(StyleItems(7, Zuv::Handle<StyleItem>(walls)));
    EXPECT_EQ(large.columns(250), 2);
    EXPECT_EQ(large.columns(40), 1);
    EXPECT_EQ(large.height(250), 400);
    EXPECT_EQ(small.columns(250), 5);
    // Item 3 is the second in the second row, so its cell starts at 100, 100 and the picture 26
    // and 27 further in. The point 150, 170 hits the picture; 150, 110 is in the cell but above
    // the picture and hits nothing.
    EXPECT_EQ(large.pictureFrame(3, 250), (Rect{126, 127, 48, 48}));
    EXPECT_EQ(large.cellAt({150, 170}, 250), 3);
    EXPECT_EQ(large.cellAt({150, 110}, 250), -1);
}

TEST_F(StyleLists, ColumnsLast) {
    using namespace StyleColumns;
    EXPECT_EQ(list.columnsText(), L"0,1,2,4,5,6,7,8");
    EXPECT_EQ(list.columnWidth(Name), 160);
    // Too narrow, so it is refused and the width stays 160, where the drag below takes hold.
    // Dragging instead stops at the least width, 70.
    EXPECT_FALSE(list.setColumnWidth(Name, 60));
    const auto edge = [&](double x) { return View::convert({x, 8}, list.outerView(), {}); };
    drag(edge(160), edge(190));
    EXPECT_EQ(list.columnWidth(Name), 190);
    drag(edge(190), edge(5));
    EXPECT_EQ(list.columnWidth(Name), 70);

    // Column 3 isn't offered by this list and 99 doesn't exist, so both are skipped.
    list.setColumnsFromText(L"0, 3, 4, 99");
    EXPECT_EQ(list.columnsText(), L"0,4");
    list.toggleColumn(Locks);
    list.setColumnWidth(Locks, 111);
    EXPECT_EQ(list.columnsText(), L"0,2,4");
    // Hidden again before saving, yet its width of 111 is kept for the next list.
    list.toggleColumn(Locks);
    list.saveColumns();

    StyleDataBrowserControl next{StyleListMode::Styles, owner};
    EXPECT_EQ(next.columnsText(), L"0,1,2,4,5,6,7,8");  // a category's choice isn't the user's
    EXPECT_EQ(next.columnWidth(Name), 70);
    EXPECT_EQ(next.columnWidth(Locks), 111);
    SetPrefStyleBrowserFields(L"none");
    // Widths go by column number, so 120 is for column 1, Tool. Locks, column 2, has no entry and
    // gets its usual 85. The fields text "none" names no column and gives the usual set.
    SetPrefStyleBrowserColumns(L"200,120");
    StyleDataBrowserControl third{StyleListMode::Styles, owner};
    EXPECT_EQ(third.columnsText(), L"0,1,2,4,5,6,7,8");
    EXPECT_EQ(third.columnWidth(Tool), 120);
    EXPECT_EQ(third.columnWidth(Locks), 85);
    SetPrefStyleBrowserFields({});
    SetPrefStyleBrowserColumns({});
}

// ---- What styles show

struct StyleCase {
    const wchar_t* state;  // as stored: tool, locks, effect, texture, grain, blend mode
    std::uint32_t fields;
    const wchar_t *key, *tool, *filters;
    // A value is stored only when the key isn't empty. A command other than 0 replaces the tool in
    // the text and keeps the style out of the filters tried here.
    int value = 0, command = 0;
};

TEST_F(StyleLists, StylesShowWhatTheyHoldAndWhereTheyBelong) {
    // Tried in this order, so the expected text lists the numbers the same way. The type can move
    // a style: a Brush of type 6 counts as Stamp and passes 2010, not 2001. With an active effect
    // it passes 2 and no longer the filter of its tool.
    constexpr int filters[] = {2, 3, 9, 10, 2001, 2002, 2003, 2010, 2018};
    const StyleCase cases[] = {
        {L"2001,0,1,0,0,0", ToolField, L"", L"Brush", L"2001 "},
        {L"2001,0,1,0,0,0", ToolField, L"Brush\\Type", L"Stamp", L"2010 ", 6},
        {L"2010,0,1,0,0,0", ToolField, L"", L"Stamp", L"2010 "},
        {L"2002,0,1,0,0,0", ToolField, L"", L"Cutout", L"2002 "},
        {L"2002,0,1,0,0,0", ToolField, L"Cutout\\Type", L"Cutout", L"2018 ", 1},
        {L"2003,0,3,0,0,0", ToolField | EffectField, L"", L"Edge, Fill", L"2 "},
        {L"2003,0,3,0,0,0", EffectField, L"", L"Edge", L"2 "},
        {L"2003,0,1,1,1,0", TextureField | GrainField, L"", L"", L"9 10 "},
        {L"2003,0,1,1,1,0", ToolField, L"", L"Fill", L"2003 "},
        {L"2003,0,1,0,0,0", ToolField, L"", L"Auto Levels", L"", 0, 2},
    };
    int number = 0;
    for (const StyleCase& c : cases) {
        TsvStyle& style = *old->addStyle(std::to_wstring(++number));
        style.setString(L"Toolbox\\ToolState", c.state);
        // Makes all the fields available, so that FldActive alone decides what counts.
        style.setInt(L"FldAvail", 0xFF);
        style.setInt(L"FldActive", std::int32_t(c.fields));
        style.setInt(L"Command", c.command);
        if (*c.key) style.setInt(c.key, c.value);
        style.readStyleKeys();
        // Has to follow the new keys, so that text and filters come from them and not from a tool
        // state kept earlier.
        style.forgetToolState();
        EXPECT_EQ(StyleCellText(style, StyleColumns::Tool), c.tool) << number;
        std::wstring passed;
        for (const int filter : filters)
            for (const auto& item : CollectItems(*old, Listed::Styles, filter))
                if (item.get() == &style) passed += std::to_wstring(filter) + L' ';
        EXPECT_EQ(passed, c.filters) << number;
    }
    tree.show(old);
    list.show(old);
    icons.show(old);
    keepPicture("stylelists.png");
}

}  // namespace
