/*
 * Tests how a list in a window selects and scrolls under the mouse, the keyboard and the wheel.
 * The list holds consecutive numbers and the window, its owner, counts the update events it
 * receives. Tests act on rows counted from 1 and read the selection back as a string of the same
 * numbers.
 */
#include "toolkit/nsslist.h"

#include <gtest/gtest.h>

#include "platform/input.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/session.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// Shows the numbers from 100 on.
struct NumberList final : NSSList {
    NumberList() : NSSList(false) {}
    std::wstring rowText(int item) override { return std::to_wstring(item); }
    void rebuildRows(Items& rows) override {
        rows.clear();
        // Takes the count from length, so a test that wants fewer rows sets length before it calls
        // setRowCount.
        for (int i = 0; i < length; i++) rows.push_back(100 + i);
    }
    using NSSList::getRowHeight;
    using NSSList::setMultipleSelection;
    int length = 20;
};

class Lists : public testing::Test, protected ::Testing::Session {
protected:
    Lists() {
        EXPECT_EQ(list.create(), NoError);
        window.contentView().addSubview(list.scrollView());
        // Exactly five rows fit, on which the expected values of topRow() rest.
        list.scrollView().setFrame({0, 0, 150, 5.0 * list.getRowHeight()});
        list.setOwner(window);
        list.setRowCount(list.length, true);
        Handler::install(window, {KindOf(ProgramEvent::ListUpdate)}, [this](HandlerCall&, const Event&) {
            updates++;
            return NoError;
        });
        window.show();
        settle();
    }
    ~Lists() override { window.dispose(); }

    Point row(int number) const {
        const Rect place = list.rowRect(number);
        return View::convert({20, place.y + place.height / 2}, list.listView(), {});
    }
    std::string selected() {
        std::string text;
        // Items start at 100, so item 100 reads as row 1.
        for (const int item : list.getSelectedItems()) text += std::to_string(item - 99) + " ";
        return text;
    }

    const Window window = Window::create(WindowClass::Document, {}, {100, 100, 400, 400});
    NumberList list;
    int updates = 0;
};

TEST_F(Lists, SelectWithMouseAndModifiers) {
    // Shift extends from the row last clicked without it or, at the start, from the first one:
    // from 2 to 4, then from 2 back to 1. Command adds or removes a row. With single selection the
    // clicked row alone remains.
    const struct {
        int row;
        std::uint32_t modifiers;
        const char *several, *one;
    } clicks[] = {
        {2, ShiftKey, "2 ", "2 "},      // there is nothing yet to extend from
        {4, ShiftKey, "2 3 4 ", "4 "},  //
        {1, ShiftKey, "1 2 ", "1 "},    //
        {5, CommandKey, "1 2 5 ", "5 "}, {2, CommandKey, "1 5 ", "2 "}, {3, 0, "3 ", "3 "},
    };
    for (const bool multiple : {true, false}) {
        list.setMultipleSelection(multiple);
        list.setRowCount(list.length, true);
        for (const auto& c : clicks) {
            click(row(c.row), 1, c.modifiers);
            EXPECT_EQ(selected(), multiple ? c.several : c.one) << c.row;
        }
        key('a', CommandKey);
        EXPECT_EQ(list.selectedCount(), multiple ? 20 : 1);
    }
}

TEST_F(Lists, KeysMoveTheSelectionAndScrollNoFartherThanNeeded) {
    click(row(1));
    key(KeyChar::Up);
    EXPECT_EQ(selected(), "1 ");
    for (int i = 0; i < 5; i++) key(KeyChar::Down);
    EXPECT_EQ(selected(), "6 ");
    // Five rows show, so row 6 comes into view once one row has gone off the top.
    EXPECT_EQ(list.topRow(), 1);
    key(KeyChar::End);
    // 20 rows less the 5 that show. The selection stays behind.
    EXPECT_EQ(list.topRow(), 15);
    EXPECT_EQ(selected(), "6 ");
    key(KeyChar::PageUp);
    // A page is four rows, so that one row of the old page stays in view.
    EXPECT_EQ(list.topRow(), 11);
    key(KeyChar::Home);
    EXPECT_EQ(list.topRow(), 0);

    click(row(3));
    for (const char* const extended : {"2 3 ", "1 2 3 ", "1 2 3 "}) {
        key(KeyChar::Up, ShiftKey);
        EXPECT_EQ(selected(), extended);
    }
    // Row 3 stays the fixed end: the other end comes back from 1 to 2, to 3, and goes on to 4.
    for (const char* const shrunk : {"2 3 ", "3 ", "3 4 "}) {
        key(KeyChar::Down, ShiftKey);
        EXPECT_EQ(selected(), shrunk);
    }
}

TEST_F(Lists, DraggingSelectsAndScrolls) {
    updates = 0;
    drag(row(2), row(4));
    EXPECT_EQ(selected(), "4 ");
    // One update at least for each of rows 2, 3 and 4 as the pointer passes.
    EXPECT_GE(updates, 3);
    // Row 9 lies below the five that show, so the pointer leaves the list and makes it scroll.
    drag(row(4), row(9));
    EXPECT_GT(list.topRow(), 0);
}

TEST_F(Lists, ClicksBesideTheRowsSelectNothing) {
    list.length = 3;
    list.setRowCount(3, true);
    click(row(2));
    click(row(5), 1, CommandKey);
    EXPECT_EQ(selected(), "2 ");
    click(row(5));
    EXPECT_EQ(selected(), "");
    wheel(row(2), -3);
    EXPECT_EQ(list.topRow(), 0);
    list.setRowCount(9, false);  // more than there are items
    EXPECT_EQ(list.hitTestRow({20, list.rowRect(4).y + 5}).part, 0);
}

}  // namespace
