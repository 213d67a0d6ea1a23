/*
 * Drives the toolkit's own views through real windows: a splitter, a file name with a folder menu,
 * an image, a dialog with one field, a thumbnail that is dragged, and a grey map. Most tests put a
 * view into a window, send it mouse or key input and read back frames, texts or screen colours.
 * Menus, modal dialogs and drags wait for input, so what answers them is set up before the call
 * that starts them. Small subclasses count their objects or record what tracking told them.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "platform/control.h"
#include "platform/files.h"
#include "platform/input.h"
#include "platform/runloop.h"
#include "platform/testing/cursor.h"
#include "platform/testing/driver.h"
#include "platform/workspace.h"
#include "toolkit/greymap.h"
#include "toolkit/imageview.h"
#include "toolkit/splitter.h"
#include "toolkit/tests/sheet.h"
#include "toolkit/textcontrol.h"
#include "toolkit/thumbsettings.h"
#include "toolkit/viewcontrols.h"
#include "toolkit/zuvhiobject.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

struct CustomViews : testing::Test {
    const Window window = Window::create(WindowClass::Document, {}, {100, 100, 500, 400});

    ~CustomViews() override { window.dispose(); }

    // The class must be registered before. A failure is noted but doesn't stop the test here, as
    // gtest's ASSERT macros can't be used in a function that returns a value.
    View add(const char* classId, const Rect& frame) const {
        View view;
        EXPECT_EQ(View::create(classId, view), NoError);
        return add(view, frame);
    }
    View add(View view, const Rect& frame) const {
        window.contentView().addSubview(view);
        view.setFrame(frame);
        view.setVisible(true);
        return view;
    }
};

TEST_F(CustomViews, ASplittersBarStaysBetweenItsPanes) {
    RegisterSplitter();
    const Control splitter(add("toolkit.splitter", {20, 20, 107, 60}));
    const Control left = Control::create(ControlKind::UserPane, {}),
                  right = Control::create(ControlKind::UserPane, {});
    splitter.setData(0, SplitterControl::FirstPane, View(left.id()));
    splitter.setData(0, SplitterControl::SecondPane, View(right.id()));
    window.show();
    // The bar takes 7 of the 107, and the remaining 100 are shared equally: 50 each, with the
    // second pane starting at 57.
    EXPECT_EQ(left.frame(), (Rect{0, 0, 50, 60}));
    EXPECT_EQ(right.frame(), (Rect{57, 0, 50, 60}));

    // The start is worked out anew for each drag, because the bar moves: 3 to the right of the
    // first pane's edge lies within the 7 of the bar. The drag needs workspace coordinates, hence
    // the conversion.
    const auto dragBar = [&](double by) {
        const Point from =
            splitter.convert(Point{left.frame().width + 3, 30}, Coordinates::View, Coordinates::Workspace);
        drag(from, {from.x + by, from.y});
    };
    dragBar(-20);
    EXPECT_EQ(left.frame().width, 30);
    EXPECT_EQ(right.frame(), (Rect{37, 0, 70, 60}));
    // From 30 this would lead to -170; the bar stops at the edge, and the first pane keeps a width
    // of 0 rather than a negative one.
    dragBar(-200);
    EXPECT_EQ(left.frame().width, 0);
    dragBar(300);
    EXPECT_EQ(right.frame(), (Rect{107, 0, 0, 60}));
    EXPECT_EQ(shownCursor(), "none") << "the mouse is far from the bar";
    // The new minimum applies at once, without a drag: the second pane had 0 and needs 30, so the
    // first one shrinks from 100 to 70.
    EXPECT_EQ(splitter.setData(0, SplitterSecondNeeds, 30.0), NoError);
    EXPECT_EQ(left.frame().width, 70);
    dragBar(-20);
    // The bar starts from 50 here and is held at 70, where the second pane has just its 30.
    dragBar(300);
    EXPECT_EQ(left.frame().width, 70);
    // Dropping the minimum moves nothing by itself, so the next drag starts from 70 and ends at
    // 40.
    EXPECT_EQ(splitter.setData(0, SplitterSecondNeeds, 0.0), NoError);
    dragBar(-30);
    EXPECT_EQ(left.frame().width, 40);

    // Who keeps its width when the splitter grows.
    const struct {
        SplitterControl::Keeps kept;
        double left;
    } cases[] = {{SplitterControl::Keeps::First, 40},
                 {SplitterControl::Keeps::Second, 140},
                 {SplitterControl::Keeps::Neither, 80}};
    // Each pass starts with 100 for both panes at a ratio of 0.4, so 40 and 60. Growing by 100
    // then gives the first pane 40 if it keeps its width, 200 - 60 = 140 if the second does, and
    // 0.4 * 200 = 80 if neither does.
    for (const auto& c : cases) {
        splitter.setFrame({20, 20, 107, 60});
        splitter.setData(0, SplitterControl::Ratio, 0.4f);
        EXPECT_EQ(splitter.setData(0, SplitterControl::Type, int(c.kept)), NoError);
        splitter.setFrame({20, 20, 207, 60});
        EXPECT_EQ(left.frame().width, c.left);
    }
    splitter.setData(0, SplitterSideBySide, false);
    // One above the other, the panes share 60 - 7 = 53 of height; 0.4 of that is 21.2, which
    // becomes the whole number 21.
    EXPECT_EQ(left.frame(), (Rect{0, 0, 207, 21}));
    // A height of 5 is less than the bar needs, so nothing remains to be shared. The ratio must
    // come through this as a number from 0 to 1; a NaN from a division by zero would fail both
    // comparisons.
    splitter.setFrame({20, 20, 207, 5});
    splitter.setFrame({20, 20, 207, 67});
    float ratio = -1;
    EXPECT_EQ(splitter.getData(0, SplitterControl::Ratio, ratio), NoError);
    EXPECT_TRUE(ratio >= 0 && ratio <= 1);

    EXPECT_EQ(splitter.setData(0, SplitterControl::Type, 3), DataNotSupported);
    // The ratio is set and read as a float elsewhere in this test; an int is refused instead of
    // being converted.
    EXPECT_EQ(splitter.setData(0, SplitterControl::Ratio, 1), WrongDataSize);
    EXPECT_EQ(splitter.setData(0, "none"_code, 1), DataNotSupported);
}

TEST_F(CustomViews, AFileNameOpensTheMenuOfItsFolders) {
    namespace fs = std::filesystem;
    const fs::path top = fs::path(std::getenv("HOME")) / "views", folder = top / "1/2/3/4/5/6/7/8/9/10";
    fs::create_directories(folder);
    std::ofstream(folder / "house.png") << "x";

    FilenameControl control;
    const Control name(add("toolkit.filenameview", {20, 20, 200, 20}));
    control.setControl(name);
    window.show();
    std::vector<std::wstring> items;
    // Opens the menu with a click and collects its items, numbered from 1, with "no " before
    // disabled ones. The callback has to be in place before the click, since it also sends the
    // Escape that closes the menu.
    const auto readMenu = [&] {
        items.clear();
        whenAsked([&] {
            const Menu menu = Menu::withId(42);
            for (int i = 1; i <= menu.itemCount(); i++)
                items.push_back((menu.item(i).isEnabled() ? L"" : L"no ") + menu.item(i).text());
            key(KeyChar::Escape);
        });
        click(name);
    };
    control.setPath((folder / "house.png").wstring());
    // Saves a picture for people to look at if the variable is set; the checks don't depend on it.
    if (const char* pictures = std::getenv("PICTURES")) savePicture(fs::path(pictures) / "filename.png");
    readMenu();
    // The path has more folders than the menu shows: the file comes first, then its folders from
    // the innermost outwards, ten items in all. Stopping here on a wrong count also protects the
    // indexing below.
    ASSERT_EQ(items.size(), 10u);
    EXPECT_EQ(items[0], L"house.png");
    EXPECT_EQ(items[1], L"10");
    control.setPath((top / "gone/gone.png").wstring());
    readMenu();
    // What doesn't exist stays listed but disabled, up to the first folder that is there.
    EXPECT_EQ(items[0], L"no gone.png");
    EXPECT_EQ(items[1], L"no gone");
    EXPECT_EQ(items[2], L"views");
    control.setPath(L"/x.png");
    readMenu();
    EXPECT_EQ(items.size(), 2u);
    // An address has no folders to offer, so it makes a single item, with %20 shown as a space.
    control.setPath(L"https://example.org/my%20house.png");
    readMenu();
    EXPECT_EQ(items, (std::vector<std::wstring>{L"https://example.org/my house.png"}));

    EXPECT_EQ(name.setData(0, ControlProperty::Size, 2), BadParameter);
    EXPECT_EQ(name.setData(0, ControlProperty::Size, 1), NoError);
    fs::remove_all(top);
}

TEST_F(CustomViews, AnImageViewShowsItsImageOverItsWholeSize) {
    // Reads the colour from the screen at a height of 30, the middle of a view that reaches from
    // 20 to 40. The window must have been shown and drawn by then.
    const auto isRed = [&](double x) {
        const Bounds content = window.bounds(WindowPart::Content);
        std::uint8_t blue = 0, green = 0, red = 0;
        Workspace::colourAt({content.left + x, content.top + 30.0}).toBGR(blue, green, red);
        return red == 255 && !green && !blue;
    };
    // Two pixels stretched over 40 make halves of 20 each, with the border at x = 40. So 24 lies
    // in the painted half and 56 in the other.
    const std::vector<std::uint8_t> halves{0, 255};  // paints left
    add(CreateImageView(Image::owning(halves, {2, 1, PixelForm::Mask}), Colour::fromBGR(0, 0, 255)),
        {20, 20, 40, 20});
    window.show();
    settle();
    EXPECT_TRUE(isRed(24) && !isRed(56));
}

TEST(FieldDialog, StartsWithItsTextSelected) {
    const Window dialog = Window::create(WindowClass::MovableModal, {}, {100, 100, 300, 200});
    const Control edit = Control::create(ControlKind::EditText, {10, 10, 120, 22});
    edit.setControlId({program().signature, 1});
    dialog.contentView().addSubview(edit);
    TextControl field;
    field.attach(dialog, 1);
    std::wstring answer;
    // Ends the dialog once the text is no longer "Oak"; an update that leaves the text alone keeps
    // it running.
    Handler::install(dialog, {KindOf(ProgramEvent::ControlUpdated)}, [&](HandlerCall&, const Event&) {
        answer = field.getText();
        if (answer != L"Oak") quitModalLoop(dialog);
        return NoError;
    });
    // Typing replaces the selected "Oak". Were it not selected, the answer would hold both words.
    whenAsked([] {
        type(L"Ash");
        key(KeyChar::Return);
    });
    RunFieldDialog(dialog, field, L"Oak");
    EXPECT_EQ(answer, L"Ash");
    EXPECT_FALSE(dialog.isVisible());

    // The same dialog runs a second time: it was hidden and not disposed, and its field starts
    // from "Oak" again instead of the last answer.
    whenAsked([&] {
        EXPECT_EQ(field.getText(), L"Oak");
        type(L"Elm");
        key(KeyChar::Return);
    });
    RunFieldDialog(dialog, field, L"Oak");
    dialog.dispose();
}

int living = 0;

// Counts its living objects. With refuses set, initialise fails after the constructor has already
// counted the object, so creation that fails has to delete it as well.
struct Counted : ZuvHIObject {
    explicit Counted(Object made) : ZuvHIObject(made) { living++; }
    ~Counted() override { living--; }
    Status initialise(const Event&) override { return refuses ? BadParameter : NoError; }
    Status handleEvent(HandlerCall&, const Event&) override { return EventNotHandled; }
    static inline bool refuses = false;
};

TEST_F(CustomViews, TheirObjectsLiveAsLongAsTheViews) {
    // Registering the same class a second time must succeed, too.
    for (int i = 0; i < 2; i++) EXPECT_EQ(ZuvHIObject::registerSubclass<Counted>("test.counted"), NoError);
    const View view = add("test.counted", {0, 0, 10, 10});
    EXPECT_EQ(ZuvHIObject::of<Counted>(view, "test.counted")->view(), view);
    EXPECT_EQ(living, 1);
    view.dispose();
    settle();
    EXPECT_EQ(living, 0);
    // The refusal comes back from View::create as its status, the view stays empty, and the count
    // shows that no object was left behind.
    Counted::refuses = true;
    View none;
    EXPECT_EQ(View::create("test.counted", none), BadParameter);
    settle();
    EXPECT_FALSE(none);
    EXPECT_EQ(living, 0);
}

// Its hook is where the mouse drags it.
struct HookThumb final : ThumbSettings {
    explicit HookThumb(Object made) : ThumbSettings(made) {}
    Point hookPoint() const override { return hook; }
    void setHookPoint(const Point& p) override { hook = p; }
    void draw(Context&) override {}
    // 0 means that there is nothing to drag, so a press on the right half starts no tracking.
    int hitTest(Point p) override { return p.x < 50 ? 1 : 0; }
    // Takes the new point and tells whether it differs from the old one, which exchange returns.
    bool track(int, Point p) override { return std::exchange(hook, p) != p; }
    void endTracking(Point, bool cancelled) override { ended = {mouseButton(), cancelled}; }

    Point hook{7, 7};
    std::pair<int, bool> ended;
};

TEST_F(CustomViews, AThumbnailChangesItsSettingAndPutsItBackOnCancel) {
    ZuvHIObject::registerSubclass<HookThumb>("test.hook");
    const View view = add("test.hook", {20, 20, 100, 60});
    auto& thumb = *ZuvHIObject::of<HookThumb>(view, "test.hook");
    ThumbControl control;
    control.setControl(view);
    int steps = 0, ends = 0;
    // The same callback hears of steps during a drag and of its end; isDragging tells them apart.
    control.whenChanged([&](int) { control.isDragging() ? steps++ : ends++; });
    window.show();
    window.select();
    settle();
    const auto at = [&](double x, double y) {
        return view.convert(Point{x, y}, Coordinates::View, Coordinates::Workspace);
    };

    drag(at(10, 10), at(30, 40));
    EXPECT_EQ(thumb.hook, (Point{30, 40}));
    EXPECT_GT(steps, 1);
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(thumb.ended, std::pair(1, false));
    drag(at(80, 10), at(30, 10));
    EXPECT_EQ(ends, 1) << "nothing to drag there";

    Timer cancels([&] {
        EXPECT_EQ(thumb.hook, (Point{20, 20}));
        Testing::key(KeyChar::Escape);
    });
    // Started before the press, so that Escape arrives while the button is still down. By then the
    // hook has followed the mouse to 20,20, and cancelling returns it to 30,40, where the first
    // drag had left it.
    cancels.fireIn(0.02);
    press(at(20, 20), 0, 2);
    release(at(20, 20), 0, 2);
    EXPECT_EQ(thumb.hook, (Point{30, 40}));
    EXPECT_EQ(thumb.ended, std::pair(2, true));
    EXPECT_EQ(ends, 2) << "the panel applies what was put back";
}

// Bright to the right of its middle.
struct RightHalf : GreySource {
    double width() const override { return 20; }
    double height() const override { return 10; }
    // Just one quarter is bright, so the test can notice a map that is mirrored in either
    // direction.
    double valueAt(Zuv::Point<2> where) const override { return where.x > 10 && where.y > 5 ? 1 : 0; }
};

TEST(GreyMap, ShowsTheMiddleOfItsSourceFromTheLowestRowUp) {
    GreyMap map(6, 4);
    // Rows are padded from 6 to 8 pixels. The lookup below counts on 8 per row, so another width
    // ends the test.
    ASSERT_EQ(map.width, 8);
    DrawGreyMap(map, RightHalf(), Zuv::UniformTransform<2>::makeScaling(1), 1, 1);
    const auto at = [&](int column, int row) { return int(map.pixels[row * 8 + column]); };
    EXPECT_EQ(at(7, 0), 255);
    EXPECT_EQ(at(4, 0), 0);
    EXPECT_EQ(at(7, 3), 0);
    EXPECT_EQ(at(0, 0), 0);
}

}  // namespace
