/*
 * Drives floating palettes with simulated drags, clicks and keys, then checks their frames, their
 * visibility, the keyboard focus and what reached their handlers. A Palette owns a window with
 * three controls and notes events in its log. The Palettes fixture lends it a document to snap to
 * and helpers for gestures, and Docking adds a TabWindows with four palettes, which share tab
 * windows once docked. Tests compare frames with ones read beforehand, since the sizes of title
 * bars and borders aren't fixed here. An answer to a menu has to be set up before the click that
 * opens it.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <memory>

#include "platform/control.h"
#include "platform/input.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "platform/text.h"
#include "platform/workspace.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/tabwindows.h"
#include "toolkit/textcontrol.h"
#include "toolkit/texts.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// With a text field, a check box and a button below each other.
class Palette : public DraggableWindow {
public:
    // Takes the bounds of the content, so the frame is larger by the title bar and borders.
    // Without a tab number it keeps -1, and such a palette can't be docked. The window is shown
    // last, when controls, handler and tab number are in place.
    Palette(const std::wstring& title, const Bounds& content, int tabNumber = -1, bool canCollapse = true)
        : DraggableWindow(canCollapse) {
        const Window made =
            Window::create(WindowClass::Floating,
                           {.closeBox = true, .collapseBox = canCollapse, .resizable = true}, content);
        made.setTitle(title);
        // Gives each control an id under the program's signature. The signature is that of the
        // test program, because the fixture sets it before a palette is made.
        const auto add = [&](Control control, int id) {
            control.setControlId({program().signature, id});
            made.contentView().addSubview(control);
            return control;
        };
        add(Control::create(ControlKind::EditText, {10, 10, 100, 22}), 1);
        box = add(Control::create(ControlKind::CheckBox, {10, 40, 120, 20}, title + L" on"), 2);
        button = add(Control::create(ControlKind::PushButton, {10, 66, 80, 24}, L"Reset"), 3);
        button.setCommand("rset"_code);
        // Refers to the edit text by its id 1, so this has to come after the control was added.
        field.attach(made, 1);
        // The handler has to hear all three kinds of event, as handleEvent tells them apart and
        // writes the log from them.
        installHandler(made,
                       {Events::CommandProcess, Events::WindowClose, KindOf(ProgramEvent::ControlUpdated)});
        setWindow(made);
        setTab(tabNumber);
        made.show();
    }
    // The palette owns its window, so destroying a palette is also how a test makes a docked one
    // go away.
    ~Palette() override { window().dispose(); }

    Bounds frame() const { return window().bounds(WindowPart::Structure); }
    Point title() const {
        const Bounds bar = window().bounds(WindowPart::TitleBar);
        return {bar.left + 50.0, (bar.top + bar.bottom) / 2.0};
    }

    TextControl field;
    Control box, button;
    // What has reached the palette, in order. Each entry ends with a blank, so typing and then
    // pressing the button gives "typed reset ".
    std::string log;

private:
    // Notes the event and decides who else gets it. Closing and the button's command end here with
    // NoError, while an update of a control goes on to handleWindowEvent even when it was logged,
    // as does any other command.
    Status handleEvent(HandlerCall&, const Event& event) override {
        if (event.is(KindOf(ProgramEvent::ControlUpdated))) {
            // Compares with the address of the field, so only a palette's own text control counts,
            // not one of another palette.
            if (event.valueOr(ProgramParams::Control, nullptr) == &field) log += "typed ";
        } else if (event.is(Events::WindowClose)) {
            log += "closed ";
            return NoError;
        } else if (event.valueOr(Params::Command, {}).id == "rset"_code) {
            log += "reset ";
            return NoError;
        }
        return handleWindowEvent(event);
    }
};

struct Palettes : testing::Test {
    // The members are initialised before this body runs, so the earlier identity is already kept
    // in before when setProgram replaces it. The texts are loaded after that, once the resources
    // folder is set.
    Palettes() {
        setProgram({.identifier = "test.palettes",
                    .name = L"Palettes",
                    .eventClass = 0x74657374,
                    .signature = 0x74657374,
                    .resources = std::filesystem::path(TEST_DATA) / "resources"});
        LoadTexts();
        document.setTitle(L"Picture");
        // Marks the document as something palettes snap to. The snapping test relies on it for the
        // document's left edge.
        document.setProperty(program().signature, PalettesSnapToIt, true);
        document.show();
        settle();
    }
    // Puts back the identity that was there before the test, after the document has gone and its
    // events are dealt with.
    ~Palettes() override {
        document.dispose();
        settle();
        setProgram(before);
    }

    // Grabs the title bar 50 to the right of its left end and halfway down. The distance is that
    // of the mouse; snapping can make the palette travel a little more or less.
    static void dragBy(const DraggableWindow& palette, int dx, int dy, std::uint32_t modifiers = 0) {
        const Bounds bar = palette.window().bounds(WindowPart::TitleBar);
        const Point from{bar.left + 50.0, (bar.top + bar.bottom) / 2.0};
        drag(from, {from.x + dx, from.y + dy}, modifiers);
    }
    // Lets go 30 to the right of and 50 below the target's top left corner, which is where docking
    // is expected to notice it. The bounds are read before the drag starts.
    static void dropOn(const DraggableWindow& palette, const Window& target) {
        const Bounds place = target.bounds(WindowPart::Structure),
                     bar = palette.window().bounds(WindowPart::TitleBar);
        const Point from{bar.left + 50.0, (bar.top + bar.bottom) / 2.0};
        drag(from, {place.left + 30.0, place.top + 50.0});
    }
    // Only prepares the answer: the lambda runs when a menu is asked for, so call this before the
    // click. It holds a copy of the item because it outlives this call. If the item is missing,
    // the test fails and Escape closes the menu, so that it doesn't stay open.
    static void chooses(const std::wstring& item) {
        whenAsked([=] {
            const bool chosen = chooseFromOpenMenu(item);
            EXPECT_TRUE(chosen) << "no such item";
            if (!chosen) key(KeyChar::Escape);
        });
    }
    // For the eye, when it is asked for.
    static void picture(const char* name) {
        if (const char* folder = std::getenv("PICTURES")) {
            EXPECT_TRUE(savePicture(std::filesystem::path(folder) / (std::string(name) + ".png")));
        }
    }

    // Has to stay a member with an initialiser: in the constructor's body it would be easy to read
    // the identity too late, after setProgram.
    const ProgramIdentity before = program();
    const Window document = Window::create(WindowClass::Document, {.closeBox = true}, {300, 200, 600, 500});
};

// Bounds are left, top, right, bottom. From outside, a palette stops one short of the other: a
// right edge at 96 goes to 99 beside a left edge at 100, and a top at 195 goes to 201 below a
// bottom at 200. Inside, edges meet exactly, so 195 becomes 200. The size stays the same in each
// case. With the right edge at 92 nothing moves, not even the top, though 105 is near 100.
TEST_F(Palettes, SnapToEdgesThatAreNear) {
    const Bounds other{100, 100, 200, 200};
    const struct {
        const char* what;
        Bounds from, to;
        bool outside;
    } cases[] = {
        {"right edge to the other's left, tops aligned", {45, 105, 96, 150}, {48, 100, 99, 145}, true},
        {"too far", {40, 105, 92, 150}, {40, 105, 92, 150}, true},
        {"beside it, but not at its height", {45, 205, 96, 250}, {45, 205, 96, 250}, true},
        {"below, left edges aligned", {94, 195, 150, 250}, {100, 201, 156, 256}, true},
        {"inside, right edge", {150, 140, 195, 180}, {155, 140, 200, 180}, false},
        {"inside, both edges of a corner", {106, 107, 150, 150}, {100, 100, 144, 143}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Bounds moving = c.from;
        // The result tells whether anything moved, so it has to be false exactly where from and to
        // are equal.
        EXPECT_EQ(SnapRectangle(moving, other, c.outside), c.from != c.to);
        EXPECT_EQ(moving, c.to);
    }
}

TEST_F(Palettes, SnapWhileTheyAreDraggedUnlessCommandIsHeld) {
    Palette palette(L"Colour", {40, 100, 200, 200});
    const Bounds usable = Workspace::usableBounds();
    // Aims 5 to the right of the usable area's edge, near enough to be pulled onto it.
    dragBy(palette, usable.left + 5 - palette.frame().left, 20);
    EXPECT_EQ(palette.frame().left, usable.left);
    dragBy(palette, 12, 0, CommandKey);
    EXPECT_EQ(palette.frame().left, usable.left + 12);
    // Ends 4 from the edge, nearer than the 5 that snapped above, so only the Command key can have
    // kept it there.
    dragBy(palette, -8, 0, CommandKey);
    EXPECT_EQ(palette.frame().left, usable.left + 4);

    const int toDocument = document.bounds(WindowPart::Structure).left - palette.frame().right;
    // Would end with the right edge 5 before the document. Going down 150 as well keeps the
    // palette beside the document, as edges attract only where the two overlap in height.
    dragBy(palette, toDocument - 5, 150);
    EXPECT_EQ(palette.frame().right, document.bounds(WindowPart::Structure).left - 1);

    // A drag that the user gives up puts it back exactly where it was.
    dragBy(palette, -4, 0, CommandKey);
    // After the last drag the palette is 5 from the document, a distance that snaps otherwise. The
    // event proposes the original bounds as the current ones, as a drag that is given up does, and
    // they have to come back unchanged.
    const Bounds place = palette.window().bounds(WindowPart::Content);
    Event back(Events::WindowBoundsChanging);
    back.set(Params::CurrentBounds, place).set(Params::OriginalBounds, place);
    send(back.set(Params::BoundsAttributes, UserDrag), palette.window());
    EXPECT_EQ(back.valueOr(Params::CurrentBounds, {}), place);
}

TEST_F(Palettes, ThatTouchMoveTogetherAndFollowTheLowerEdge) {
    Palette top(L"Top", {40, 100, 200, 200});
    const Bounds first = top.window().bounds(WindowPart::Content);
    // The contents are 100 high, so offsets of 123 and 245 leave just over 20 between them for
    // title bar and borders. The middle one is 2 further right, which shows that palettes can hang
    // together without being aligned. The assertions check the gaps first, since the rest means
    // nothing if the windows don't touch.
    Palette middle(L"Middle", first.offset(2, 123)), bottom(L"Bottom", first.offset(0, 245));
    ASSERT_LE(middle.frame().top - top.frame().bottom, 3);
    ASSERT_LE(bottom.frame().top - middle.frame().bottom, 3);
    const Bounds places[] = {top.frame(), middle.frame(), bottom.frame()};
    picture("stacked");

    click(top.title(), 2);
    EXPECT_TRUE(top.isCollapsed());
    // How far the lower edge went up. It has to be at least the 100 of the content, and the two
    // palettes below have to follow by just this much, the last one through the middle one.
    const int up = places[0].bottom - top.frame().bottom;
    EXPECT_GE(up, 100);
    EXPECT_EQ(middle.frame(), places[1].offset(0, -up));
    EXPECT_EQ(bottom.frame(), places[2].offset(0, -up));
    picture("collapsed");
    // Sizing a collapsed palette must not open it. The size is the one it had, 160 by 100, so that
    // the frames can be compared with places after it expands.
    SizeDraggableWindow(top.window(), 160, 100);  // its size later on
    EXPECT_TRUE(top.isCollapsed());

    chooses(L"Expand");
    click(top.title(), 1, 0, 2);
    EXPECT_EQ(top.frame(), places[0]);
    EXPECT_EQ(middle.frame(), places[1]);
    EXPECT_EQ(bottom.frame(), places[2]);

    dragBy(top, 60, 30);
    EXPECT_EQ(top.frame(), places[0].offset(60, 30));
    EXPECT_EQ(middle.frame(), places[1].offset(60, 30));
    EXPECT_EQ(bottom.frame(), places[2].offset(60, 30));
    // With Command held the top palette leaves the group: it goes from 60, 30 to 30, 10, and the
    // middle one stays at 60, 30.
    dragBy(top, -30, -20, CommandKey);
    EXPECT_EQ(top.frame(), places[0].offset(30, 10));
    EXPECT_EQ(middle.frame(), places[1].offset(60, 30));
}

TEST_F(Palettes, OnesThatDontCollapseHaveNoMenuAndStayOpen) {
    // Neither the double click that collapses others nor the click that opens their menu may have
    // an effect. No answer is prepared, because no menu should come.
    Palette palette(L"Tools", {40, 100, 200, 200}, -1, false);
    click(palette.title(), 2);
    click(palette.title(), 1, 0, 2);
    EXPECT_FALSE(palette.isCollapsed());
}

// ---- Docking

struct Docking : Palettes {
    Docking() { settle(); }
    // The tab window the navigator is shown in. Read it again after docking, as the navigator may
    // have moved to another one.
    Window tabWindow() const { return TabWindows::shownWindow(navigator.window()); }
    static Control tabs(const Window& window) {
        return Control(window.findControl({program().signature, 100}));
    }
    static std::vector<std::wstring> titles(const Window& window) {
        std::vector<std::wstring> all;
        for (int i = 1; i <= tabs(window).maximum(); i++) all.push_back(tabs(window).tabTitle(i));
        return all;
    }
    // The middle of a tab in the row, from 1.
    static Point tab(const Window& window, int number) {
        const int overlap = themeMetric(Metric::TabOverlap);
        std::vector<double> starts{0};
        for (const std::wstring& title : titles(window))
            starts.push_back(starts.back() + std::ceil(measureText(title, SystemFont::SmallSystem).width) +
                             2 * themeMetric(Metric::TabCaps) - overlap);
        const double left = (tabs(window).bounds().width - starts.back() - overlap) / 2;
        return tabs(window).convert(Point{left + (starts[number - 1] + starts[number]) / 2, 12},
                                    Coordinates::View, Coordinates::Workspace);
    }

    // Declared before the palettes, so it is destroyed after them and is still there when their
    // windows go. The tab numbers given below, 7, 8 and 1, occur in this list, as does the 6 that
    // some tests use.
    TabWindows docking{{3, 4, 0, 5, 6, 2, 7, 1, 8}};
    Palette materials{L"Materials", {40, 100, 240, 200}, 7};
    Palette navigator{L"Navigator", {40, 300, 340, 440}, 8};
    Palette cutouts{L"Cutouts", {700, 100, 900, 260}, 1};
    // Has no tab number, so it stays a window of its own.
    Palette free{L"Tools", {700, 400, 800, 500}};
};

TEST_F(Docking, DroppedPalettesBecomeTabsAndComeBackAsTheyWere) {
    const Bounds place = materials.frame(), own = navigator.frame();
    // The tab window takes the place of the palette that was dropped on, not of the one that was
    // dragged.
    dropOn(navigator, materials.window());
    ASSERT_TRUE(TabWindows::isDocked(navigator.window()) && TabWindows::isDocked(materials.window()));
    const Window window = tabWindow();
    EXPECT_EQ(window, TabWindows::shownWindow(materials.window()));
    EXPECT_EQ(window.bounds(WindowPart::Structure).left, place.left);
    EXPECT_EQ(window.bounds(WindowPart::Structure).top, place.top);
    EXPECT_EQ(titles(window), (std::vector<std::wstring>{L"Materials", L"Navigator"}));
    // A docked palette's own window is hidden, yet the palette counts as visible while its tab
    // window is. Whether its page is in front shows only in its controls, which is why the tests
    // look at box.
    EXPECT_FALSE(navigator.window().isVisible());
    EXPECT_TRUE(navigator.isVisible() && materials.isVisible());
    EXPECT_TRUE(navigator.box.isVisible() && !materials.box.isVisible());
    settle();
    picture("docked");

    // Its controls still talk to it.
    click(navigator.field.control());
    type(L"7");
    click(navigator.button);
    EXPECT_EQ(navigator.log, "typed reset ");
    EXPECT_EQ(materials.log, "");

    // Undocking goes by tab number, 8 for the navigator. It gets back the frame it had before
    // docking, and its controls return to its own window.
    docking.undockPalette(8);
    EXPECT_EQ(navigator.frame(), own);
    EXPECT_TRUE(navigator.window().isVisible() && navigator.box.isVisible());
    EXPECT_EQ(navigator.box.window(), navigator.window());
    // The last palette leaves, and the tab window is hidden with it.
    docking.undockPalette(7);
    EXPECT_FALSE(window.isVisible());
    EXPECT_EQ(materials.frame(), place);
}

TEST_F(Docking, OnlyAPaletteWithATabDroppedFarFromItsPlaceIsDocked) {
    // Tried both ways round, because a palette without a tab can neither be docked nor be docked
    // on.
    dropOn(free, materials.window());
    dropOn(materials, free.window());
    EXPECT_FALSE(TabWindows::isDocked(free.window()) || TabWindows::isDocked(materials.window()));
    // Puts the navigator level with the left edge of the materials' content. A drag of 6 each way
    // is too short to count as dropping it there.
    navigator.window().move(materials.window().bounds(WindowPart::Content).left, 120);
    dragBy(navigator, 6, 6);
    EXPECT_FALSE(TabWindows::isDocked(navigator.window()));
}

TEST_F(Docking, ATabWindowDroppedOnAnotherGoesIntoIt) {
    Palette recorder(L"Recorder", {700, 550, 900, 650}, 6);
    // Makes the navigator as wide as the other three, 200. The widest palette sets the width of a
    // tab window, so at 300 the row might have room for all four titles.
    navigator.window().resize(200, 140);
    docking.dock(navigator.window(), materials.window());
    docking.dock(recorder.window(), cutouts.window());
    const Window merged = tabWindow(), target = TabWindows::shownWindow(cutouts.window());
    ASSERT_NE(merged, target);
    // Dragging the tab window by its own title bar moves all of its palettes at once. It is gone
    // afterwards, and the target keeps its identity.
    const Point from{merged.bounds(WindowPart::TitleBar).left + 50.0,
                     merged.bounds(WindowPart::TitleBar).top + 8.0};
    drag(from,
         {target.bounds(WindowPart::Structure).left + 30.0, target.bounds(WindowPart::Structure).top + 60.0});
    EXPECT_FALSE(merged.exists());
    EXPECT_EQ(tabWindow(), target);
    EXPECT_EQ(TabWindows::shownWindow(materials.window()), target);
    EXPECT_EQ(titles(target).back(), L"\u25BE") << "four titles don't fit";
    picture("merged");

    // The menu of all tabs brings one into the row that isn't there.

    for (const Palette* palette : {&recorder, &materials, &cutouts, &navigator}) {
        chooses(palette->window().title());
        // The last tab is the one with the menu. Its position is worked out anew each time, since
        // choosing a palette changes the titles in the row.
        click(tab(target, int(titles(target).size())));
        EXPECT_TRUE(palette->box.isVisible());
        EXPECT_EQ(tabs(target).tabTitle(tabs(target).value()), palette->window().title());
    }

    // The menu of a tab.
    chooses(L"Undock");
    click(tab(target, tabs(target).value()), 1, 0, 2);
    EXPECT_FALSE(TabWindows::isDocked(navigator.window()));
    EXPECT_TRUE(TabWindows::isDocked(materials.window()) && TabWindows::isDocked(recorder.window()));
    chooses(L"Undock All");
    click(tab(target, 1), 1, 0, 2);
    EXPECT_FALSE(TabWindows::isDocked(materials.window()) || TabWindows::isDocked(cutouts.window()));
    EXPECT_FALSE(target.isVisible());
    // Without a target window, docking makes the palette a tab of its own. The window emptied by
    // "Undock All" was only hidden, so it is taken again.
    docking.dock(navigator.window(), {});
    EXPECT_EQ(tabWindow(), target) << "an empty tab window is used again";
}

TEST_F(Docking, ChangingTheTabReportsWhatWasTypedAndFitsTheHeight) {
    docking.dock(navigator.window(), materials.window());
    const Window window = tabWindow();
    Palette below(L"Below", materials.window().bounds(WindowPart::Content));
    // Places the palette one below the tab window's lower edge, so the two touch and it has to
    // follow when that edge moves.
    below.window().setBounds(
        WindowPart::Structure,
        below.frame().offset(0, window.bounds(WindowPart::Structure).bottom + 1 - below.frame().top));
    const int height = window.bounds(WindowPart::Content).height(), top = below.frame().top;
    click(navigator.field.control());
    type(L"12");
    // Turning to another tab ends the typing, so the update has to be reported although the field
    // is about to be hidden.
    click(tab(window, 1));
    EXPECT_EQ(navigator.log, "typed ");
    EXPECT_TRUE(materials.box.isVisible());
    // The height is that of the page in front: 140 for the navigator and 100 for the materials,
    // hence 40 less. Sized to 150, the materials make it 10 more than at the start.
    EXPECT_EQ(window.bounds(WindowPart::Content).height(), height - 40);
    EXPECT_EQ(below.frame().top, top - 40);
    TabWindows::sizePalette(materials.window(), 500, 150);
    EXPECT_EQ(window.bounds(WindowPart::Content).height(), height + 10);

    // Hiding one docked palette hides the whole tab window, so the materials go as well. Showing
    // it brings the window back with that palette in front.
    navigator.hide();
    EXPECT_FALSE(window.isVisible() || materials.isVisible());
    navigator.show();
    EXPECT_TRUE(window.isVisible() && navigator.box.isVisible());
    TabWindows::setPaletteTitle(navigator.window(), L"Overview");
    EXPECT_EQ(titles(window)[1], L"Overview");
    window.close();
    EXPECT_FALSE(window.isVisible());
    EXPECT_EQ(materials.log, "closed ");
}

TEST_F(Docking, WhatFollowsTheEdgesOfItsPaletteFollowsThoseOfItsPage) {
    const Bounds room = navigator.window().bounds(WindowPart::Content);
    navigator.button.setFrame({10, 66, 200, 24});
    const Rect own = navigator.button.frame();
    // Bound at the left, right and bottom but not at the top, the button widens with its page and
    // moves down with the lower edge. Its height stays as it is.
    navigator.button.setLayout({.left = true, .top = false, .right = true, .bottom = true});
    docking.dock(navigator.window(), materials.window());
    const Bounds page = tabWindow().bounds(WindowPart::Content);
    // The distance between the button and the lower edge, 140 - 90 = 50, which has to hold on the
    // page too.
    const double above = room.height() - own.bottom();
    EXPECT_EQ(navigator.button.frame().width, own.width + page.width() - room.width());
    EXPECT_EQ(navigator.button.parent().bounds().height - navigator.button.frame().bottom(), above);

    docking.dock(cutouts.window(), materials.window());
    // The navigator is behind the cutouts now. Its new size has to reach the layout all the same,
    // so after undocking the button is 30 lower and as wide as before.
    TabWindows::sizePalette(navigator.window(), room.width(), room.height() + 30);  // behind another tab
    docking.undockAll();
    EXPECT_EQ(navigator.button.frame(), own.offset(0, 30));
}

TEST_F(Docking, TheWidestPaletteDecidesOnTheWidth) {
    const auto width = [&] { return tabWindow().bounds(WindowPart::Content).width(); };
    // Puts the cutouts at the right edge of the usable area, where a wider window can only grow to
    // the left.
    cutouts.window().setBounds(
        WindowPart::Structure,
        cutouts.frame().offset(Workspace::usableBounds().right - cutouts.frame().right, 0));
    const Bounds narrow = cutouts.frame();
    docking.dock(navigator.window(), cutouts.window());
    docking.dock(materials.window(), cutouts.window());
    EXPECT_EQ(width(), 300);
    EXPECT_EQ(tabWindow().bounds(WindowPart::Structure).right, narrow.right);
    // The two that remain are 200 wide, so the window shrinks to its earlier width and its left
    // edge returns.
    docking.undockPalette(8);
    EXPECT_EQ(TabWindows::shownWindow(cutouts.window()).bounds(WindowPart::Structure).left, narrow.left);
    docking.dock(navigator.window(), {});  // alone, then all together
    // The target here is a tab window, not the window of a palette.
    docking.dock(cutouts.window(), tabWindow());
    EXPECT_EQ(width(), 300);
}

TEST_F(Docking, AWiderPaletteLeavesTheOneAtTheRightFree) {
    const Bounds narrow = cutouts.frame();
    // Stands 20 to the right at the same height. Going from 200 to 300 wide to the right would
    // cover it, so the tab window has to keep its right edge and grow to the left.
    free.window().setBounds(WindowPart::Structure, free.frame().offset(narrow.right + 20 - free.frame().left,
                                                                       narrow.top - free.frame().top));
    docking.dock(navigator.window(), cutouts.window());
    EXPECT_EQ(tabWindow().bounds(WindowPart::Structure).right, narrow.right);
    EXPECT_EQ(TabWindows::ownWidth(cutouts.window()), 200) << "as it will be alone, and is stored";
    docking.undockPalette(8);
    EXPECT_EQ(TabWindows::shownWindow(cutouts.window()).bounds(WindowPart::Structure).left, narrow.left);
}

TEST_F(Docking, TheLayoutComesBack) {
    const auto find = [&](int number) {
        for (const Palette* palette : {&materials, &navigator, &cutouts})
            if (palette->tabNumber() == number) return palette->window();
        return Window();
    };
    // For each window the text has left, top, the count of tabs and their numbers. Nothing is
    // found for number 3, so it is left out and the count becomes 2 when the layout is written
    // again.
    docking.loadLayout(L"120,140,3,8,3,7,400,60,1,1,", find);
    EXPECT_EQ(tabWindow().bounds(WindowPart::Content).left, 120);
    EXPECT_EQ(tabWindow().bounds(WindowPart::Content).top, 140);
    EXPECT_EQ(docking.layout(), L"120,140,2,7,8,400,60,1,1,");
    docking.undockAll();
    EXPECT_EQ(docking.layout(), L"");

    // Damaged ones: what comes before the damage holds.
    const struct {
        const wchar_t *text, *result;
    } cases[] = {
        {L"", L""},
        {L"120,140", L""},
        {L"120,140,1,99999999999,8,", L""},
        {L"120,140,2,-1,8,", L"120,140,1,8,"},
        {L"120,140,2000000000,8,", L"120,140,1,8,"},
        {L"120,140,1,8,x,1,1,7,", L"120,140,1,8,"},
        {L"120,140,2,8,8,", L"120,140,1,8,"},
    };
    for (const auto& c : cases) {
        docking.loadLayout(c.text, find);
        EXPECT_EQ(docking.layout(), c.result) << "from " << std::filesystem::path(c.text);
        // Palettes that stay docked would show up in the layout of the next case.
        docking.undockAll();
    }
}

TEST_F(Docking, ADockedPaletteCanGo) {
    auto recorder = std::make_unique<Palette>(L"Recorder", Bounds{700, 550, 900, 650}, 6);
    docking.dock(recorder->window(), materials.window());
    const Window window = TabWindows::shownWindow(materials.window());
    // Destroys a palette while it is docked and in front. Its tab has to go, and the materials
    // have to come forward.
    recorder.reset();
    EXPECT_EQ(titles(window), (std::vector<std::wstring>{L"Materials"}));
    EXPECT_TRUE(materials.box.isVisible());
}

// ---- The keyboard

TEST_F(Docking, WhatIsTypedIsInForceOnceTheUserTurnsToSomethingElse) {
    // The document needs the keyboard first, as it is the one that gets it back.
    document.select();
    click(materials.field.control());
    type(L"1");
    click(navigator.button);
    EXPECT_EQ(materials.log + navigator.log, "typed reset ");
    EXPECT_EQ(Window::userFocus(), document);

    click(materials.field.control());
    type(L"2");
    // Collapsing hides the field, so the text is taken over first and the keyboard goes back to
    // the document.
    click(materials.title(), 2);
    EXPECT_TRUE(materials.isCollapsed());
    EXPECT_EQ(materials.log, "typed typed ");
    EXPECT_EQ(Window::userFocus(), document) << "nobody types into what can't be seen";
}

TEST_F(Docking, TheKeyboardGoesThroughAPaletteAndBackToTheDocument) {
    document.select();
    std::string heard;
    // Listens without taking the keys, so they go on as if nobody had heard them. A Tab that
    // stayed in the palette would be missing from heard.
    Handler::install(document, {Events::KeyDown}, [&](HandlerCall&, const Event& event) {
        heard += char(event.valueOr(Params::KeyCharacter, 0));
        return EventNotHandled;
    });
    click(materials.box);  // leaves the keys where they are
    key('b');
    key(KeyChar::Tab);
    EXPECT_EQ(heard, "b\t");

    // Enters the palette at its text field. From there Tab goes on to the check box, the button
    // and round to the field again; pressing the same key again goes on to the next palette.
    key(KeyChar::F1 + 5, CommandKey);
    EXPECT_EQ(Window::userFocus(), materials.window());
    EXPECT_EQ(materials.window().focus(), materials.field.control());
    key(KeyChar::Tab);
    EXPECT_EQ(materials.window().focus(), materials.box);
    const int value = materials.box.value();
    key(KeyChar::Space);
    EXPECT_NE(materials.box.value(), value);
    key(KeyChar::Tab);
    key(KeyChar::Space);
    EXPECT_TRUE(materials.log.ends_with("reset "));
    key(KeyChar::Tab);
    EXPECT_EQ(materials.window().focus(), materials.field.control());
    key(KeyChar::F1 + 5, CommandKey);
    EXPECT_EQ(Window::userFocus(), navigator.window());
    EXPECT_FALSE(materials.window().focus());
    type(L"5");
    // Escape drops the typed text instead of taking it over, and hands the keyboard to the
    // document.
    key(KeyChar::Escape);
    EXPECT_EQ(navigator.field.getText(), L"") << "given up";
    EXPECT_EQ(Window::userFocus(), document);
    heard.clear();
    key('b');
    EXPECT_EQ(heard, "b");

    // Tabs are changed by the arrows.
    docking.dock(navigator.window(), materials.window());
    const Window window = tabWindow();
    // The arrows only work while the tabs have the focus, so the window gets the keyboard first
    // and then the control. The navigator was docked last and is in front, so Left leads to the
    // materials.
    Window::setUserFocus(window);
    window.setFocus(tabs(window));
    key(KeyChar::Left);
    EXPECT_TRUE(materials.box.isVisible());
    key(KeyChar::Right);
    EXPECT_TRUE(navigator.box.isVisible());
    picture("keyboard");
}

}  // namespace
