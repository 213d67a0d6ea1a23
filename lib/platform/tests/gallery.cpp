/*
 * Puts up three windows, a menu bar and an overlay from one interface file, then works them with
 * simulated clicks, keys and menu choices. The fixture sets the program's resources first,
 * registers its view classes, creates the windows and hangs drawing handlers on some of their
 * views. Commands sent by menus and controls end up in one list, which the tests clear and compare
 * after each group of actions. Where a menu or dialog waits for the user, the answer has to be
 * handed over before the call that opens it. Screenshots are saved along the way for a person to
 * look at.
 */
#include "platform/tests/gallery.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/alert.h"
#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/filedialog.h"
#include "platform/helptag.h"
#include "platform/interfacefile.h"
#include "platform/testing/driver.h"
#include "platform/toolbar.h"
#include "platform/workspace.h"

// One program with everything that windows are made of, worked with mouse and keys. To look at it:
//
//     GALLERY=/some/folder tools/run-test build/check/bin/platform_tests --gtest_filter='Gallery*'
namespace Platform {
namespace {

using namespace Testing;

// Only the size of r is used, so the picture begins at the context's origin. All is placed in
// fractions of that size, except the sun, whose radius stays 24 at any size.
void paintHarbour(Context& context, const Rect& r) {
    // The sky ends at 62% of the height, exactly where the sea begins. There t is 1 and the colour
    // has gone from (0.36, 0.56, 0.80) to (0.96, 0.88, 0.75).
    context.fillAxialShading({0, 0}, {0, r.height * 0.62}, [](double t) {
        return Colour(0.36 + 0.6 * t, 0.56 + 0.32 * t, 0.80 - 0.05 * t);
    });
    const double sea = r.height * 0.62;
    context.setFillColour(Colour(0.20, 0.38, 0.50));
    context.fillRect({0, sea, r.width, r.height - sea});
    context.setFillColour(Colour(0.98, 0.86, 0.55));
    // The sun is a polygon of 40 sides: 40 steps of 0.1571 make 6.284, one full turn, so the last
    // point meets the first.
    context.moveTo({r.width * 0.70 + 24, r.height * 0.30});
    for (int i = 1; i <= 40; i++)
        context.lineTo(
            {r.width * 0.70 + 24 * std::cos(i * 0.1571), r.height * 0.30 + 24 * std::sin(i * 0.1571)});
    context.fillPath();
    // Even the first point goes through lineTo. This counts on fillPath having emptied the path,
    // or the shape would be joined to the one before.
    const auto shape = [&](Colour colour, std::initializer_list<Point> points) {
        context.setFillColour(colour);
        for (const Point& p : points) context.lineTo({p.x * r.width, p.y * r.height});
        context.fillPath();
    };
    // The foot of the hills lies at .62, on the horizon, and the sails further down end at .71,
    // just above the hull at .74. Later shapes cover earlier ones, so the order counts.
    shape(Colour(0.31, 0.42, 0.46), {{0, .62}, {0, .50}, {.12, .42}, {.26, .52}, {.40, .47}, {.55, .62}});
    shape(Colour(0.45, 0.24, 0.18), {{.30, .74}, {.62, .74}, {.57, .82}, {.35, .82}});
    shape(Colour(0.96, 0.95, 0.90), {{.455, .28}, {.455, .71}, {.34, .71}});
    shape(Colour(0.90, 0.87, 0.80), {{.475, .34}, {.475, .71}, {.58, .71}});
}

struct Gallery : ::testing::Test {
    // Stands first so that the resources are set before a window is created, and are put back only
    // after all other members have gone.
    const GalleryProgram program;
    InterfaceFile file;
    Window picture, settings, tools, overlay;
    std::vector<Code> commands;
    // Kept so that the destructor can remove them, as their callbacks reach into this fixture.
    std::vector<Handler> handlers;

    Gallery() {
        // The fixture is built anew for each test, but the classes are registered once in the
        // process. Every later constructor checks the status kept from that one time.
        static const Status registered = [] {
            // Only the initialisation is passed on to the next handler. Any other event that
            // arrives here is answered with NoError and draws nothing.
            const auto plain = [](HandlerCall& call, const Event& event, void*) {
                return event.is(Events::ObjectInitialize) ? call.callNext(event) : NoError;
            };
            registerClass("gallery.preview", PlainViewClass, plain);
            return registerClass("gallery.canvas", PlainViewClass, plain);
        }();
        EXPECT_EQ(registered, NoError);
        EXPECT_EQ(InterfaceFile::open("gallery", file), NoError);
        EXPECT_EQ(file.createMenuBar("MenuBar"), NoError);
        EXPECT_EQ(file.createWindow("Picture", picture), NoError);
        EXPECT_EQ(file.createWindow("Gallery", settings), NoError);
        EXPECT_EQ(file.createWindow("Tools", tools), NoError);

        draw(control(picture, 1), paintHarbour);
        draw(control(tools, 9), [](Context& context, const Rect& r) {
            context.setFillColour(Colour(1, 1, 1));
            context.fillRect(r);
            context.setStrokeColour(Colour(0.2, 0.45, 0.75));
            context.setLineWidth(5);
            context.moveTo({8, r.height - 10});
            // The inner control points lie 12 beyond the upper and lower edge, which bends the
            // stroke into an S, while its ends stay inside the view.
            context.curveTo({r.width * 0.4, -12}, {r.width * 0.5, r.height + 12}, {r.width - 8, 10});
            context.strokePath();
        });
        draw(control(settings, 12), [](Context& context, const Rect& r) {
            context.setFillColour(Colour(0.85, 0.45, 0.25));
            context.fillRect(r.inset(5, 5));
        });
        control(settings, 11).setContent({.type = ControlContent::Type::Image, .image = sample()});
        settings.setDefaultButton(control(settings, 25));
        settings.setCancelButton(control(settings, 24));

        // Positions count from the usable area, so the windows keep their arrangement wherever
        // that area begins.
        const Bounds usable = Workspace::usableBounds();
        tools.move(usable.left + 12, usable.top + 32);
        picture.move(usable.left + 112, usable.top + 40);
        settings.move(usable.left + 500, usable.top + 290);
        picture.show();
        overlay = Window::createOverlay(picture);
        draw(overlay.contentView(), [](Context& context, const Rect&) {
            context.setStrokeColour(Colour(0, 0, 0));
            context.setLineDash(0, std::vector{5.0, 5.0});
            // Half coordinates put the line on the middle of a pixel, so that a stroke one wide
            // doesn't spread over two.
            context.strokeRect({150.5, 80.5, 160, 190});
        });
        overlay.show();
        settings.show();
        tools.show();
        // Selected after the others have been shown, because the first test works in the fields of
        // this window at once.
        settings.select();
        // Notes the code of each command in the order of arrival. NoError tells the sender that
        // the command has been dealt with.
        handlers.push_back(Handler::install(EventTarget::application(), {Events::CommandProcess},
                                            [this](HandlerCall&, const Event& event) {
                                                commands.push_back(event.valueOr(Params::Command, {}).id);
                                                return NoError;
                                            }));
        settle();
    }
    // The body runs before the members go, so the resources are still set while windows and menu
    // bar are disposed of. Handlers go first, so that none is called for a fixture that is being
    // taken down.
    ~Gallery() override {
        for (Handler& handler : handlers) handler.remove();
        for (const Window& window : {settings, tools, picture}) window.dispose();
        Menu::bar().dispose();
        settle();
    }

    // A missing control fails the test without ending it, and the message gives the number that
    // wasn't found.
    static Control control(Window window, int id) {
        const View found = window.findControl({GalleryProgram::Signature, id});
        EXPECT_TRUE(found) << id;
        return Control(found);
    }

    // After the standard look, as the program's own controls do it.
    static void draw(View view, std::function<void(Context&, const Rect&)> paint) {
        // The view and the painter are copied into the handler, because it is called long after
        // this function has returned. The status is that of the standard drawing, whether or not
        // there was a context to paint in.
        Handler::install(view, {Events::ControlDraw}, [=](HandlerCall& call, const Event& event) {
            const Status status = call.callNext(event);
            if (Context* context = event.valueOr(Params::DrawContext, nullptr))
                paint(*context, view.bounds());
            return status;
        });
    }

    static Image sample() {
        BitmapContext bitmap(78, 78, PixelForm::RgbaPremultiplied);
        paintHarbour(bitmap, {0, 0, 78, 78});
        return bitmap.image();
    }

    static void look(const char* name) {
        const char* folder = std::getenv("GALLERY");
        const auto file =
            std::filesystem::path(folder ? folder : std::getenv("HOME")) / (std::string(name) + ".png");
        // The size is a rough check: a picture of an empty screen would compress to far less than
        // 10000 bytes.
        EXPECT_TRUE(savePicture(file));
        EXPECT_GT(std::filesystem::file_size(file), 10000u) << "there is something in it";
    }
};

TEST_F(Gallery, WorksWithMouseAndKeys) {
    look("windows");

    // From field to field by Tab; what is typed replaces what was selected.
    click(control(settings, 1), 2);
    type(L"Chalk");
    // A double click selects one word, so "Soft " stays in front of what was typed.
    EXPECT_EQ(control(settings, 1).text(), L"Soft Chalk");
    for (const int next : {2, 3, 4}) {
        key(KeyChar::Tab);
        EXPECT_EQ(settings.focus(), control(settings, next));
    }
    type(L"64");
    EXPECT_EQ(control(settings, 4).text(), L"64");

    // Set before the click, since the choice has to be made while the menu is open.
    whenAsked([] {
        look("popup");
        EXPECT_TRUE(chooseFromOpenMenu(L"Bristles"));
    });
    click(control(settings, 2));
    EXPECT_EQ(control(settings, 2).value(), 3);
    // Exactly one command: neither typing nor tabbing has sent any.
    EXPECT_EQ(commands, std::vector{"shBr"_code});

    const Control tabs = control(settings, 10);
    // The point is given within the tabs and has to be converted, as click takes a place in the
    // workspace. It falls on the second tab, hence the value 2.
    click(tabs.convert(Point{131, 12}, Coordinates::View, Coordinates::Workspace));
    EXPECT_EQ(tabs.value(), 2);
    showHelpTag({300, 200, 1, 1}, L"Red 217, green 115, blue 64");
    look("notes");
    hideHelpTag();

    click(control(tools, 3));
    EXPECT_EQ(control(tools, 3).value(), 1);
    EXPECT_EQ(settings.isActive(), true) << "a palette leaves the others active";

    commands.clear();
    whenAsked([] { look("menu"); });
    EXPECT_TRUE(chooseFromMenuBar("zIn "_code));
    key('s', CommandKey);
    // Function keys are numbered one after the other, so this is F5.
    key(KeyChar::F1 + 4);
    // A menu item, a Command key and a function key all arrive as commands, in the order they were
    // used.
    EXPECT_EQ(commands, (std::vector{"zIn "_code, "save"_code, "sTbx"_code}));

    // The contextual menu of the picture, under its overlay.
    handlers.push_back(
        Handler::install(picture, {Events::ControlContextualClick}, [&](HandlerCall&, const Event& event) {
            // Made for each click and disposed of as soon as popUp returns, by which time the
            // choice has been made.
            Menu menu;
            EXPECT_EQ(file.createMenu("Context", menu), NoError);
            menu.popUp(event.valueOr(Params::MouseLocation, {}));
            menu.dispose();
            return NoError;
        }));
    commands.clear();
    whenAsked([] {
        look("contextual");
        EXPECT_TRUE(chooseFromOpenMenu(L"Depth"));
    });
    const Control canvas = control(picture, 1);
    // One click without modifier keys, with button 2. Only the picture window has the handler, so
    // the command below shows that the overlay let the click through.
    click(canvas.convert(Point{60, 60}, Coordinates::View, Coordinates::Workspace), 1, 0, 2);
    EXPECT_EQ(commands, std::vector{"cDEP"_code});
}

TEST_F(Gallery, AsksWithAlertsAndFileDialogs) {
    whenAsked([] {
        look("alert");
        key(KeyChar::Escape);
    });
    // Escape stands for the cancel button, and 2 is the answer for that.
    EXPECT_EQ(runAlert({.kind = Alert::Kind::Caution,
                        .message = L"Do you want to delete the brush “Soft chalk”?",
                        .explanation = L"Three styles use it. They keep a copy, which you can still change.",
                        .defaultText = L"Delete",
                        .cancel = true,
                        .otherText = L"Keep a Copy"}),
              2);
    FileDialogOptions options{.title = L"Export", .fileName = L"Harbour.jpg"};
    options.formats = {L"JPEG picture", L"PNG picture"};
    options.folder = std::filesystem::path(TEST_DATA);
    whenAsked([] {
        look("export");
        key(KeyChar::Escape);
    });
    FileDialog::saveFile(options).run();
    options.sheetParent = picture;
    FileDialog sheet = FileDialog::askSaveChanges(options, false);
    // Unlike the dialog before, the sheet needs no answer in advance: run returns while it is
    // still open, so it is pictured afterwards and closed by hand.
    sheet.run();
    look("sheet");
    sheet.close();
}

}  // namespace
}  // namespace Platform
