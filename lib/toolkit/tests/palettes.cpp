#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>

#include "platform/control.h"
#include "platform/input.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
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
    Palette(const std::wstring& title, const Bounds& content, int tabNumber = -1, bool canCollapse = true)
        : DraggableWindow(canCollapse) {
        const Window made =
            Window::create(WindowClass::Floating,
                           {.closeBox = true, .collapseBox = canCollapse, .resizable = true}, content);
        made.setTitle(title);
        const auto add = [&](Control control, int id) {
            control.setControlId({program().signature, id});
            made.contentView().addSubview(control);
            return control;
        };
        add(Control::create(ControlKind::EditText, {10, 10, 100, 22}), 1);
        box = add(Control::create(ControlKind::CheckBox, {10, 40, 120, 20}, title + L" on"), 2);
        button = add(Control::create(ControlKind::PushButton, {10, 66, 80, 24}, L"Reset"), 3);
        button.setCommand("rset"_code);
        field.attach(made, 1);
        installHandler(made,
                       {Events::CommandProcess, Events::WindowClose, KindOf(ProgramEvent::ControlUpdated)});
        setWindow(made);
        setTab(tabNumber);
        made.show();
    }
    ~Palette() override { window().dispose(); }

    Bounds frame() const { return window().bounds(WindowPart::Structure); }
    Point title() const {
        const Bounds bar = window().bounds(WindowPart::TitleBar);
        return {bar.left + 50.0, (bar.top + bar.bottom) / 2.0};
    }

    TextControl field;
    Control box, button;
    std::string log;

private:
    Status handleEvent(HandlerCall&, const Event& event) override {
        if (event.is(KindOf(ProgramEvent::ControlUpdated))) {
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
    Palettes() {
        setProgram({.identifier = "test.palettes",
                    .name = L"Palettes",
                    .eventClass = 0x74657374,
                    .signature = 0x74657374,
                    .resources = std::filesystem::path(TEST_DATA) / "resources"});
        LoadTexts();
        document.setTitle(L"Picture");
        document.setProperty(program().signature, PalettesSnapToIt, true);
        document.show();
        settle();
    }
    ~Palettes() override {
        document.dispose();
        settle();
        setProgram(before);
    }

    static void dragBy(const DraggableWindow& palette, int dx, int dy, std::uint32_t modifiers = 0) {
        const Bounds bar = palette.window().bounds(WindowPart::TitleBar);
        const Point from{bar.left + 50.0, (bar.top + bar.bottom) / 2.0};
        drag(from, {from.x + dx, from.y + dy}, modifiers);
    }
    static void dropOn(const DraggableWindow& palette, const Window& target) {
        const Bounds place = target.bounds(WindowPart::Structure),
                     bar = palette.window().bounds(WindowPart::TitleBar);
        const Point from{bar.left + 50.0, (bar.top + bar.bottom) / 2.0};
        drag(from, {place.left + 30.0, place.top + 50.0});
    }
    static void chooses(const wchar_t* item) {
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

    const ProgramIdentity before = program();
    const Window document = Window::create(WindowClass::Document, {.closeBox = true}, {300, 200, 600, 500});
};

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
        EXPECT_EQ(SnapRectangle(moving, other, c.outside), c.from != c.to);
        EXPECT_EQ(moving, c.to);
    }
}

TEST_F(Palettes, SnapWhileTheyAreDraggedUnlessCommandIsHeld) {
    Palette palette(L"Colour", {40, 100, 200, 200});
    const Bounds usable = Workspace::usableBounds();
    dragBy(palette, usable.left + 5 - palette.frame().left, 20);
    EXPECT_EQ(palette.frame().left, usable.left);
    dragBy(palette, 12, 0, CommandKey);
    EXPECT_EQ(palette.frame().left, usable.left + 12);
    dragBy(palette, -8, 0, CommandKey);
    EXPECT_EQ(palette.frame().left, usable.left + 4);

    const int toDocument = document.bounds(WindowPart::Structure).left - palette.frame().right;
    dragBy(palette, toDocument - 5, 150);
    EXPECT_EQ(palette.frame().right, document.bounds(WindowPart::Structure).left - 1);

    // A drag that the user gives up puts it back exactly where it was.
    dragBy(palette, -4, 0, CommandKey);
    const Bounds place = palette.window().bounds(WindowPart::Content);
    Event back(Events::WindowBoundsChanging);
    back.set(Params::CurrentBounds, place).set(Params::OriginalBounds, place);
    send(back.set(Params::BoundsAttributes, UserDrag), palette.window());
    EXPECT_EQ(back.valueOr(Params::CurrentBounds, {}), place);
}

TEST_F(Palettes, ThatTouchMoveTogetherAndFollowTheLowerEdge) {
    Palette top(L"Top", {40, 100, 200, 200});
    const Bounds first = top.window().bounds(WindowPart::Content);
    Palette middle(L"Middle", first.offset(2, 123)), bottom(L"Bottom", first.offset(0, 245));
    ASSERT_LE(middle.frame().top - top.frame().bottom, 3);
    ASSERT_LE(bottom.frame().top - middle.frame().bottom, 3);
    const Bounds places[] = {top.frame(), middle.frame(), bottom.frame()};
    picture("stacked");

    click(top.title(), 2);
    EXPECT_TRUE(top.isCollapsed());
    const int up = places[0].bottom - top.frame().bottom;
    EXPECT_GE(up, 100);
    EXPECT_EQ(middle.frame(), places[1].offset(0, -up));
    EXPECT_EQ(bottom.frame(), places[2].offset(0, -up));
    picture("collapsed");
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
    dragBy(top, -30, -20, CommandKey);
    EXPECT_EQ(top.frame(), places[0].offset(30, 10));
    EXPECT_EQ(middle.frame(), places[1].offset(60, 30));
}

TEST_F(Palettes, OnesThatDontCollapseHaveNoMenuAndStayOpen) {
    Palette palette(L"Tools", {40, 100, 200, 200}, -1, false);
    click(palette.title(), 2);
    click(palette.title(), 1, 0, 2);
    EXPECT_FALSE(palette.isCollapsed());
}

// ---- Docking

struct Docking : Palettes {
    Docking() { settle(); }
    Window tabWindow() const { return TabWindows::shownWindow(navigator.window()); }
    static Control tabs(const Window& window) {
        return Control(window.findControl({program().signature, 100}));
    }
    static std::vector<std::wstring> titles(const Window& window) {
        std::vector<std::wstring> all;
        for (int i = 1; i <= tabs(window).maximum(); i++) all.push_back(tabs(window).tabTitle(i));
        return all;
    }
    TabWindows docking{{3, 4, 0, 5, 6, 2, 7, 1, 8}};
    Palette materials{L"Materials", {40, 100, 240, 200}, 7};
    Palette navigator{L"Navigator", {40, 300, 340, 440}, 8};
    Palette cutouts{L"Cutouts", {700, 100, 900, 260}, 1};
    Palette free{L"Tools", {700, 400, 800, 500}};
};

TEST_F(Docking, DroppedPalettesBecomeTabsAndComeBackAsTheyWere) {
    const Bounds place = materials.frame(), own = navigator.frame();
    dropOn(navigator, materials.window());
    ASSERT_TRUE(TabWindows::isDocked(navigator.window()) && TabWindows::isDocked(materials.window()));
    const Window window = tabWindow();
    EXPECT_EQ(window, TabWindows::shownWindow(materials.window()));
    EXPECT_EQ(window.bounds(WindowPart::Structure).left, place.left);
    EXPECT_EQ(window.bounds(WindowPart::Structure).top, place.top);
    EXPECT_EQ(titles(window), (std::vector<std::wstring>{L"Materials", L"Navigator"}));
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

    docking.undockPalette(8);
    EXPECT_EQ(navigator.frame(), own);
    EXPECT_TRUE(navigator.window().isVisible() && navigator.box.isVisible());
    EXPECT_EQ(navigator.box.window(), navigator.window());
    docking.undockPalette(7);
    EXPECT_FALSE(window.isVisible());
    EXPECT_EQ(materials.frame(), place);
}

}  // namespace
