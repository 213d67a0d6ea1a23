/*
 * Works the viewer as a user would, through menus, controls and clicks in the picture, until a
 * saved file lies in the home folder. The body of a test runs inside the application's loop
 * through runProgram, and its steps build on each other: a model is opened, its view and light
 * set, the size entered, and then it is saved. Between them, see() waits for the render queue and
 * keeps a numbered picture of the screen.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "platform/control.h"
#include "platform/files.h"
#include "platform/testing/driver.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/testing/session.h"

// From a model to a picture that can be painted. Tessavel's tests take it from there: the picture stays in
// the home folder, and what the screen showed in the build folder, under journey/.

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

class Journey : public ::Testing::Session {
protected:
    // The base class has created the app by now. at() and slide() work with fractions of a view,
    // so a fixed workspace makes them hit the same pixels in each run.
    Journey() { setWorkspaceSize(1280, 800); }

    // From the room's door.
    void openModel(const char* file) {
        // The answer is set up before the command that asks for it. saveAs() can do it the other
        // way round, as its dialog is still open when the command has returned.
        whenAsked([=] { EXPECT_TRUE(answer({sample(file)})); });
        EXPECT_TRUE(chooseFromMenuBar("open"_code));
        see("model");
        whenAsked([] { EXPECT_TRUE(answer({sample("room.tvp")})); });
        click(named(L"Load View…"));
        see("view");
    }
    // Colours come from the painter: light and shadow are all that the render gives.
    void drawAllWhite() {
        whenAsked([&] {
            click(named(L"Draw all surfaces white"));
            see("white");
            key(KeyChar::Return);
        });
        EXPECT_TRUE(chooseFromMenuBar("pref"_code));
    }
    void saveAs(Code command, const fs::path& picture) {
        fs::remove(picture);  // of an earlier run
        EXPECT_TRUE(chooseFromMenuBar(command));
        see("save-dialog");
        EXPECT_TRUE(answer({picture}));
        see("saved");
        // The file was removed above, so finding it here proves that this run wrote it.
        EXPECT_TRUE(fs::exists(picture));
    }

    void see(const std::string& step) {
        app->renderQueue().waitIdle();
        const fs::path folder = fs::path(BUILD_FOLDER) / "journey";
        fs::create_directories(folder);
        // Counting up before use gives Model-1-start.png, then Model-2-model.png. The count begins
        // anew in each test, as each gets its own fixture, and the name keeps their pictures
        // apart.
        EXPECT_TRUE(savePicture(folder / (name + "-" + std::to_string(++steps) + "-" + step + ".png")));
    }
    static void enter(const std::wstring& field, const std::wstring& text) {
        click(named(field), 2);
        type(text);
        key(KeyChar::Return);
    }
    // To a part of the slider's length.
    static void slide(const std::wstring& slider, double to) {
        const View view = named(slider);
        const Rect bounds = view.bounds();
        // Taken as a part of the maximum, in floating point, so that the drag begins where the
        // slider stands now.
        const double from = double(Control(view).value()) / Control(view).maximum();
        // The track ends 8 short of either side: in a slider 116 wide, 0 is at 8, 0.5 at 58 and 1
        // at 108.
        const auto at = [&](double part) {
            return View::convert({8 + (bounds.width - 16) * part, bounds.height / 2}, view, {});
        };
        drag(at(from), at(to));
    }

    std::string name;  // of the pictures of the screen
    // HOME must be set, since a path can't be made from a null pointer.
    const fs::path home = std::getenv("HOME");

private:
    int steps = 0;
};

TEST_F(Journey, FromAModelToADepthImage) {
    name = "Model";
    runProgram([&] {
        see("start");
        openModel("room.3ds");
        for (int i = 0; i < 5; ++i) key(KeyChar::Down, CommandKey);
        see("step-out");
        enter(L"From corner to corner of the picture, in degrees", L"70");
        click(at(*app->documentOf(Window::activeDocument()), 0.693, 0.645));
        see("place");
        slide(L"Where the light comes from: north, east, south, west", 0.56);
        slide(L"How high the light stands, from below to overhead", 0.72);
        slide(L"The light from all around on what faces up", 0.6);
        slide(L"The light from all around on what faces down", 0.55);
        click(named(L"Smooth"));
        see("sun");
        whenAsked([&] {
            type(L"5000");  // to the horizon
            see("ground");
            key(KeyChar::Return);
        });
        EXPECT_TRUE(chooseFromMenuBar("aGnd"_code));
        drawAllWhite();
        enter(L"Width of saved pictures, in pixels", L"780");
        enter(L"Height of saved pictures, in pixels", L"520");
        see("size");
        saveAs("VUMO"_code, home / "Rendered room.vmx");
    });
}

TEST_F(Journey, FromADrawingToAPanorama) {
    name = "Drawing";
    runProgram([&] {
        openModel("room.dxf");
        slide(L"The light from all around on what faces up", 0.6);
        slide(L"The light from all around on what faces down", 0.55);
        drawAllWhite();
        enter(L"Width of each of a panorama's six faces, in pixels", L"400");
        see("size");
        saveAs("VUMP"_code, home / "Drawn room.vmp");
    });
}

}  // namespace
