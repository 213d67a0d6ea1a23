/*
 * Tests of model windows, worked through the same clicks, keys and menu commands that a user has,
 * and checked against the document's view, the model, the screen or the files on disk. Most run
 * their steps inside the application's loop through runProgram; the DepthImage tests use the file
 * writer alone. Questions that a command asks are answered by whenAsked, set up before the
 * command, or by answer() after it. Preferences outlast a test, so a test that changes one puts it
 * back for those that follow.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstring>
#include <fstream>
#include <set>

#include "dwg/testing/dxflines.h"
#include "platform/control.h"
#include "platform/files.h"
#include "platform/interfacefile.h"
#include "platform/safefile.h"
#include "platform/testing/finescreen.h"
#include "platform/testing/soon.h"
#include "platform/workspace.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/testing/session.h"
#include "zuvcore/messages.h"
#include "zuvcore/reporter.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/vumofile.h"
#include "zuvvumo/vumoformat.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

using ModelWindow = ::Testing::Session;

TEST_F(ModelWindow, UserWalksThroughTheSampleRoom) {
    runProgram([&] {
        CTarvekDoc& room = openSample();
        const ViewParameters first = room.view;

        // Heights in the picture count from the top, so 0.3 lies above the middle. The click turns
        // the view and leaves the eye where it is.
        click(at(room, 0.5, 0.3));  // look higher up
        EXPECT_GT(room.view.direction().z, first.direction().z);
        EXPECT_EQ(room.view.eye, first.eye);

        finishPictures();
        // The frame grows around the point where the drag began: 0.25 of the width to one side
        // makes 0.5 in all, while 0.1 of the height makes only 0.2. The larger part decides, so
        // the lens is halved.
        drag(at(room, 0.5, 0.5), at(room, 0.75, 0.6));  // a frame of half the size
        EXPECT_NEAR(room.view.lens, first.lens / 2, 0.01);

        const auto angles = room.view.orbitAngles();
        // A part of 1 is where the picture ends and the wheel begins, so 1.01 is just on the
        // wheel. Only the azimuth may change.
        drag(at(room, 0.5, 1.01), at(room, 0.55, 1.01));  // the wheel below
        EXPECT_NEAR(room.view.orbitAngles().azimuth, angles.azimuth + 12, 5);
        EXPECT_NEAR(room.view.orbitAngles().elevation, angles.elevation, 1e-6);

        const ViewParameters turned = room.view;
        // Escape has to arrive while the button is held, between press() and release(), so a timer
        // sends it from within the drag.
        Timer whilePressed([&] {
            if (isButtonDown()) keyAhead(KeyChar::Escape);
        });
        whilePressed.fireEvery(0.05);
        press(at(room, 0.5, 0.5));
        whilePressed.stop();
        release(at(room, 0.5, 0.5));
        EXPECT_TRUE(room.view.looksLike(turned)) << "a cancelled drag changes nothing";

        while (chooseFromMenuBar("pVue"_code)) settle();
        // The loop above went back until the command was refused, which is where the first view
        // must be.
        EXPECT_TRUE(room.view.looksLike(first));
        EXPECT_TRUE(chooseFromMenuBar("nVue"_code));
        EXPECT_FALSE(room.view.looksLike(first));
        // A new view made after going back drops the views that lay ahead, so there is no next one
        // any more.
        click(at(room, 0.3, 0.5));
        EXPECT_FALSE(chooseFromMenuBar("nVue"_code)) << "the way goes on from here";
    });
}

TEST_F(ModelWindow, StepsGoTowardsWhatWasClickedAndNeverThroughIt) {
    runProgram([&] {
        CTarvekDoc& room = openSample("room.3ds");
        const Point where = at(room, 0.4, 0.5);
        click(named(L"Pick the target in the picture"));
        click(where);
        const Zuv::Point<3> wall = room.view.target;
        // Going back and waiting for the picture puts the same wall under the same pixel again for
        // the second click.
        EXPECT_TRUE(chooseFromMenuBar("pVue"_code));
        finishPictures();

        click(where);
        EXPECT_NEAR(room.view.target.distance(wall), 0, 0.1) << "a pick may snap to a corner nearby";
        const double distance = room.view.eye.distance(room.view.target);
        for (int i = 0; i < 24; ++i) EXPECT_TRUE(chooseFromMenuBar("Nfwd"_code));
        // Each step covers a tenth of the distance that is left, so the target is approached but
        // not reached: 100 becomes 90, then 81, and about 8 after 24 steps.
        EXPECT_NEAR(room.view.eye.distance(room.view.target), distance * std::pow(0.9, 24), 1e-6);
    });
}

TEST_F(ModelWindow, ClickThatBringsAModelToTheFrontLeavesItsView) {
    runProgram([&] {
        CTarvekDoc& behind = openSample();
        CTarvekDoc& front = openSample("room.3ds");
        const Bounds all = Workspace::usableBounds();
        const int middle = all.width() / 2;
        // Side by side, neither window covers the other, so the click surely lands on the one
        // behind.
        behind.window.setBounds(WindowPart::Structure, {0, all.top, middle, all.bottom});
        front.window.setBounds(WindowPart::Structure, {middle, all.top, all.right, all.bottom});
        const ViewParameters before = behind.view;
        click(at(behind, 0.3, 0.3));
        EXPECT_EQ(Window::activeDocument(), behind.window);
        EXPECT_TRUE(behind.view.looksLike(before));
        // The same click again, now that the window is in front, must move the view. This shows
        // that the first one was held back, not aimed at nothing.
        click(at(behind, 0.3, 0.3));
        EXPECT_FALSE(behind.view.looksLike(before));

        // Turned well away first, so that an azimuth of -135 can only come from the button.
        front.view.orbitTo({10, 10});
        front.showNewView();
        const Bounds frame = front.window.bounds(WindowPart::Structure);
        click({frame.left + 100.0, front.window.bounds(WindowPart::Content).top - 25.0});
        EXPECT_NEAR(front.view.orbitAngles().azimuth, -135, 1) << "Whole Model, in the toolbar";
    });
}

TEST_F(ModelWindow, AtRestItUsesAllPixelsOfAFineScreen) {
    if (!isOnFineScreen()) return;
    runProgram([&] {
        CTarvekDoc& room = openSample();
        const Point from = at(room, 0.1, 0.1), to = at(room, 0.9, 0.9);
        const auto sharpness = [&] {  // 0.5 at hard edges, 0.3 at those of an enlarged picture
            finishPictures();
            const Image shown = fineScreen();
            const std::vector<std::uint8_t> rgb = shown.pixels(PixelForm::Rgb);
            double near = 0, far = 0;  // contrast between neighbours, and to the next but one
            // Points are doubled here because the fine screen has two pixels to each point in both
            // directions.
            for (int y = int(2 * from.y); y < int(2 * to.y); ++y)
                for (int x = int(2 * from.x); x < int(2 * to.x); ++x) {
                    const std::uint8_t* pixel =
                        &rgb[3 * (std::size_t(y) * std::size_t(shown.width()) + std::size_t(x))];
                    // Only red is compared. The area stops at 0.9 of the picture, which leaves
                    // room for the pixel two further on.
                    near += std::pow(pixel[3] - pixel[0], 2);
                    far += std::pow(pixel[6] - pixel[0], 2);
                }
            // A hard edge of height 1 counts once among neighbours and twice among the next but
            // one, so 1 / 2 = 0.5. Enlarged to double size with blending it becomes 0, 0.25, 0.75,
            // 1, which gives 0.375 / 1.25 = 0.3. The limit of 0.4 lies between them.
            return near / far;
        };
        EXPECT_TRUE(soon([&] {
            pass(0.3);  // each look draws the picture, which waits for rest after that
            return sharpness() > 0.4;
        }));
    });
}

TEST_F(ModelWindow, NewWindowsStayInsideTheProgram) {
    runProgram([&] {
        const Bounds room = Workspace::usableBounds();
        Bounds last;
        for (int i = 0; i < 8; ++i) {  // a file has one window
            const fs::path file = fs::temp_directory_path() / (std::to_string(i) + ".thf");
            fs::copy_file(sample("room.thf"), file, fs::copy_options::overwrite_existing);
            const Bounds frame = app->openDocumentFile(file)->window.bounds(WindowPart::Structure);
            // Compared with the window before it only: places may come round again later.
            EXPECT_NE(frame, last);
            last = frame;
            EXPECT_TRUE(frame.left >= room.left && frame.top >= room.top && frame.right <= room.right &&
                        frame.bottom <= room.bottom)
                << i;
        }
    });
}

// As when a modeller exports a room again in which something was moved.
TEST_F(ModelWindow, OpenedAgainAChangedFileIsReadAnewAndSeenFromTheSameSpot) {
    const fs::path file = fs::temp_directory_path() / "changed.dxf";
    // Writes a drawing with a square of 9 by 9 on layer a, and whatever is added to it. The layers
    // come back below as materials of the same names.
    const auto write = [&](const std::string& more) {
        std::ofstream(file) << Zuv::Testing::DxfDrawing(
            "0 3DFACE|8 a|10 0|20 0|30 0|11 9|21 0|31 0|12 9|22 9|32 0|13 0|23 9|33 0|" + more);
    };
    write("");
    runProgram([&] {
        CTarvekDoc* room = app->openDocumentFile(file);
        // A failed ASSERT leaves only this function, so runProgram still gets to end the loop.
        ASSERT_TRUE(room);
        room->model->setUnits({1, Zuv::Metre});
        room->model->materials().at(L"a").material->hidden = true;
        room->addGroundPlane(100, -1);
        // The ground is 100 wide, so its corner is 50 from the centre on both axes. It is worked
        // out now because the larger model read later has another centre.
        const Zuv::Point<3> groundCorner{room->place.centre.x - 50, room->place.centre.y - 50, -1};
        // Spots are kept in the model's own coordinates. Those of the view depend on the place's
        // centre and size, which change with the file, and couldn't be compared afterwards. The
        // lens of the parallel view is multiplied by the size for the same reason.
        const auto firstSpot = room->place.toModel(room->view.eye);
        room->view.parallel = true;
        room->view.orbitTo({30, 40});
        room->showNewView();
        const auto spot = room->place.toModel(room->view.eye);
        const auto target = room->place.toModel(room->view.target);
        const double shown = room->view.lens * room->place.size;
        const Bounds frame = room->window.bounds(WindowPart::Structure);
        // The file hasn't changed, so the document that is already open is returned.
        EXPECT_EQ(app->openDocumentFile(file), room);

        write("0 3DFACE|8 b|10 0|20 0|30 0|11 99|21 0|31 0|12 99|22 99|32 0|13 0|23 99|33 0|");
        // Two seconds are added so that the file counts as changed even where its time is kept
        // coarsely or both writes fall into one moment.
        fs::last_write_time(file, fs::last_write_time(file) + std::chrono::seconds(2));
        EXPECT_TRUE(chooseFromMenuBar("VUMO"_code));
        EXPECT_EQ(app->openDocumentFile(file), room) << "its sheet is to be answered first";
        EXPECT_TRUE(answer(2));
        // Kept to ask whether the old window is gone. The document itself is replaced, so the old
        // pointer must not be used after the next line.
        const Window before = room->window;
        room = app->openDocumentFile(file);
        ASSERT_TRUE(room);
        EXPECT_FALSE(before.exists());
        EXPECT_EQ(Window::activeDocument(), room->window);
        EXPECT_EQ(room->window.bounds(WindowPart::Structure), frame);
        EXPECT_TRUE(room->model->materials().at(L"a").material->hidden);
        EXPECT_FALSE(room->model->materials().at(L"b").material->hidden);
        EXPECT_EQ(room->model->units().unit, Zuv::Metre);
        EXPECT_TRUE(room->hasGroundPlane());
        EXPECT_NEAR(room->place.toModel(room->view.eye).distance(spot), 0, 1e-6);
        EXPECT_NEAR(room->place.toModel(room->view.target).distance(target), 0, 1e-6);
        EXPECT_NEAR(room->view.lens * room->place.size, shown, 1e-6);
        EXPECT_NEAR(room->place.sceneSize, room->place.centre.distance(groundCorner), 0.01);
        // The earlier views came along as well, and the oldest is still at its spot in the model.
        EXPECT_TRUE(chooseFromMenuBar("pVue"_code));
        EXPECT_FALSE(room->view.parallel) << "the first view";
        EXPECT_NEAR(room->place.toModel(room->view.eye).distance(firstSpot), 0, 1e-6);

        fs::remove(file);
        EXPECT_EQ(app->openDocumentFile(file), room) << "it still shows what there was";
    });
}

// All rows are written and the end is abandoned from within finish(). The old contents must
// survive, so the new file may take their place only after that call.
TEST(DepthImage, EndedAtTheLastMomentItLeavesTheOldFile) {
    const fs::path path = fs::path(std::getenv("HOME")) / "old.vmx";
    ASSERT_EQ(replaceFile(path, "old"), NoError);
    VumoFile file(path, {.width = 40, .height = 40});
    for (int row = 0; row < 40; ++row) file.writeLine();
    EXPECT_THROW(file.finish([] { throw Zuv::Reporter::Abandoned(); }), Zuv::Reporter::Abandoned);
    std::string contents;
    ASSERT_EQ(readFile(path, contents), NoError);
    EXPECT_EQ(contents, "old");
}

// It doesn't matter which of the three calls throws. FAIL is reached only when none does, and an
// exception of another type fails the test too.
TEST(DepthImage, ThatCantBeWrittenSaysWhy) {
    try {
        VumoFile file(fs::path(std::getenv("HOME")) / "missing" / "folder.vmx", {.width = 4, .height = 1});
        file.writeLine();
        file.finish();
        FAIL();
    } catch (const PStatusSet& failure) {
        EXPECT_EQ(failure.status, NoSuchFile);
    }
}

TEST_F(ModelWindow, GroundAndHiddenMaterialsChangeThePicture) {
    runProgram([&] {
        CTarvekDoc& room = openSample("room.3ds");
        // Waits for the picture first, so that no colour of an earlier state is read. Rows follow
        // each other with three bytes a pixel: on a screen 1280 wide, the pixel at 10, 2 begins at
        // (2 * 1280 + 10) * 3 = 7710.
        const auto colourAt = [&](double x, double y) {
            finishPictures();
            const Point p = at(room, x, y);
            const auto pixels = screen().pixels(PixelForm::Rgb);
            const auto* pixel =
                &pixels[(std::size_t(p.y) * std::size_t(screen().width()) + std::size_t(p.x)) * 3];
            return std::array{pixel[0], pixel[1], pixel[2]};
        };
        const std::array<std::uint8_t, 3> black{};
        EXPECT_EQ(colourAt(0.02, 0.9), black);
        // With a unit of a thousandth of a metre, the -0.5 typed below becomes -500 in the model.
        room.model->setUnits({0.001, Zuv::Metre});
        whenAsked([] {
            // The height is the second field, after the extent.
            key(KeyChar::Tab);
            type(L"-0.5");
            key(KeyChar::Return);
        });
        EXPECT_TRUE(chooseFromMenuBar("aGnd"_code));
        EXPECT_TRUE(room.hasGroundPlane());
        EXPECT_NE(colourAt(0.02, 0.9), black);
        click(named(L"Pick the target in the picture"));
        click(at(room, 0.02, 0.9));
        const double height = room.place.toModel(room.view.target).z;
        EXPECT_NEAR(height, -500, 0.1);
        // The ground goes slightly deeper than was typed, so that a floor at the same height
        // covers it.
        EXPECT_LT(height, -500) << "under a floor that lies there";
        EXPECT_TRUE(chooseFromMenuBar("pVue"_code));
        EXPECT_TRUE(chooseFromMenuBar("rGnd"_code));
        EXPECT_EQ(colourAt(0.02, 0.9), black);

        const auto floor = colourAt(0.5, 0.75);
        EXPECT_NE(floor, black);
        room.changeModel([](Zuv::SmoothModel& model) {
            for (const auto& [name, entry] : model.materials()) entry.material->hidden = true;
        });
        EXPECT_EQ(colourAt(0.5, 0.75), black);
        // The materials were hidden before this ground existed, so it must not inherit that.
        room.addGroundPlane(4 * room.place.size, 0);
        EXPECT_NE(colourAt(0.02, 0.9), black) << "a new ground shows";
    });
}

TEST_F(ModelWindow, ExportsUnderTheNameThatWasTypedAndReplacesNothingUnasked) {
    const fs::path folder = fs::temp_directory_path() / "exported";
    // When the model's name is typed, both files share one stem, and both get a number if either
    // name is taken. Otherwise the library keeps the typed stem and only the model gives way:
    // flat.xml beside an old flat.3ds gives flat 1.3ds and flat.xml.
    const struct {
        const char *typed, *old, *model, *library;
    } cases[] = {
        {"flat.3ds", "other", "flat.3ds", "flat.xml"},
        {"flat.3ds", "flat.3ds", "flat 1.3ds", "flat 1.xml"},
        {"flat.3ds", "flat.xml", "flat 1.3ds", "flat 1.xml"},
        {"flat.xml", "flat.3ds", "flat 1.3ds", "flat.xml"},
        {"flat", "flat.3ds", "flat 1.3ds", "flat.xml"},
    };
    Preferences().exportOneFile = true;
    runProgram([&] {
        openSample("room.3ds");
        for (const auto& c : cases) {
            SCOPED_TRACE(std::string(c.typed) + " beside " + c.old);
            fs::create_directories(folder);
            ASSERT_EQ(replaceFile(folder / c.old, "old"), NoError);
            EXPECT_TRUE(chooseFromMenuBar("XPRT"_code));
            whenAsked([] { key(KeyChar::Return); });
            EXPECT_TRUE(answer({folder / c.typed}));
            const std::set<std::string> expected{c.old, c.model, c.library};
            std::set<std::string> files;
            // The files may appear some time after the answer, so the folder is read until it
            // fits. The list is emptied for each look, and the result is left to the comparison
            // below, which shows both sets on failure.
            soon([&] {
                files.clear();
                for (const auto& entry : fs::directory_iterator(folder))
                    files.insert(entry.path().filename().string());
                return files == expected;
            });
            EXPECT_EQ(files, expected);
            std::string contents;
            EXPECT_EQ(readFile(folder / c.old, contents), NoError);
            EXPECT_EQ(contents, "old");
            // The next case must find nothing but its own old file.
            fs::remove_all(folder);
        }
    });
    Preferences().exportOneFile = false;
}

TEST_F(ModelWindow, GroundOfASurveyedPlanIsSuggestedUnderIt) {
    const Zuv::Testing::WrittenFile drawing(Zuv::Testing::DxfDrawing(
        "0 3DFACE|8 a|10 0|20 0|30 412.126|11 9|21 0|31 412.126|12 9|22 9|32 413|13 0|23 9|33 413|"));
    runProgram([&] {
        CTarvekDoc* terrain = app->openDocumentFile(drawing.path);
        ASSERT_TRUE(terrain);
        // The lowest corners count, not the 413 of the others: 412.126 is shown as 412.13, and
        // with a factor of 0.5 it is 206.063, shown as 206.06. Escape adds no ground, so the
        // second case starts from the same model.
        const struct {
            double factor;
            const wchar_t* height;
        } cases[] = {{1, L"412.13"}, {0.5, L"206.06"}};
        for (const auto& [factor, height] : cases) {
            terrain->model->setUnits({factor, Zuv::Metre});
            whenAsked([&] {
                EXPECT_EQ(Control(Window::first().findControl({program().signature, 3})).text(), height);
                key(KeyChar::Escape);
            });
            EXPECT_TRUE(chooseFromMenuBar("aGnd"_code));
        }
    });
}

TEST_F(ModelWindow, ModelsBringTheirOwnLightFromAllAround) {
    std::string contents;
    ASSERT_FALSE(readFile(sample("room.3ds"), contents));
    // A chunk more at the scene's start: two bytes of kind, four of length, and what it holds.
    constexpr char grey[] = "\x00\x21\x0F\0\0\0\x11\0\x09\0\0\0\x33\x33\x33";
    // Without the string's closing zero this is 15, as the chunk itself says: 6 for its head and 9
    // for the colour chunk inside, which is 6 and three bytes. Each of these is 0x33, and 51 / 255
    // = 0.2 is the light expected below.
    constexpr int length = sizeof grey - 1;
    const std::size_t scene = contents.find("==");
    // The new chunk lies inside the whole file's chunk and the scene's, so both lengths must grow
    // by 15. They stand after two bytes of kind, and are copied because they needn't be aligned.
    for (const std::size_t around : {std::size_t(0), scene}) {
        std::uint32_t size;
        std::memcpy(&size, &contents[around + 2], sizeof size);
        size += length;
        std::memcpy(&contents[around + 2], &size, sizeof size);
    }
    // Six bytes on is just past the scene's head, before its first inner chunk.
    contents.insert(scene + 6, grey, length);
    const fs::path file = fs::temp_directory_path() / "lit.3ds";
    std::ofstream(file) << contents;
    runProgram([&] {
        const CTarvekDoc* room = app->openDocumentFile(file);
        ASSERT_TRUE(room);
        EXPECT_NEAR(room->view.ambientUp, 0.2, 1e-6);
        EXPECT_NEAR(room->view.ambientDown, 0.2, 1e-6);
    });
    fs::remove(file);
}

// At noon of a summer's day in London.
TEST_F(ModelWindow, DrawingsBringTheirSunUnlessItIsOff) {
    runProgram([&] {
        for (const bool isOn : {true, false}) {
            // The two drawings have different names, so the second is opened as a document of its
            // own.
            const Zuv::Testing::WrittenFile drawing(
                Zuv::Testing::DxfDrawing(
                    "0 3DFACE|8 a|10 0|20 0|30 0|11 9|21 0|31 0|12 9|22 9|32 0|13 0|23 9|33 0|",
                    "0 SECTION|2 HEADER|9 $LATITUDE|40 51.5|9 $LONGITUDE|40 0|9 $TIMEZONE|70 0|0 ENDSEC|"
                    "0 SECTION|2 TABLES|0 VPORT|2 *Active|40 1|361 F|0 ENDSEC|"
                    "0 SECTION|2 OBJECTS|0 SUN|5 F|290 " +
                        std::to_string(isOn) + "|40 1|91 2460482|92 43200000|0 ENDSEC|"),
                isOn ? "day.dxf" : "night.dxf");
            const CTarvekDoc* square = app->openDocumentFile(drawing.path);
            ASSERT_TRUE(square);
            const ViewLight& first = square->view.lights[0];
            EXPECT_EQ(first.intensity, 1) << "shadows need one";
            // At midsummer the noon sun stands at 90 - 51.5 + 23.4 = 61.9 degrees, in the south. A
            // sun that is off leaves the light's defaults.
            EXPECT_NEAR(first.elevation, isOn ? 61.9 : ViewLight().elevation, 0.2);
            EXPECT_NEAR(first.azimuth, isOn ? 180 : ViewLight().azimuth, 2);
        }
    });
}

TEST_F(ModelWindow, WhatIsNoModelIsNamedAndTheProgramGoesOn) {
    const fs::path folder = fs::temp_directory_path() / "tarvek";
    fs::create_directories(folder);
    const struct {
        const char* name;
        const char* contents;
    } files[] = {{"empty.thf", ""}, {"damaged.3ds", "MM\x10"}, {"letter.txt", "Dear Sir"}};
    runProgram([&] {
        for (const auto& [name, contents] : files) {
            std::ofstream(folder / name) << contents;
            int alerts = 0;
            // Counts only an alert that could be answered, so a file refused in silence or with
            // two alerts fails.
            whenAsked([&] { alerts += answer(1); });
            EXPECT_FALSE(app->openDocumentFile(folder / name)) << name;
            EXPECT_EQ(alerts, 1) << name;
        }
        openSample();
    });
    fs::remove_all(folder);
}

TEST_F(ModelWindow, EveryCommandIsSafeWithNoModelOneAndTwo) {
    runProgram([&] {
        std::vector<Code> commands = menuBarCommands();
        // Quitting would end the loop before the other commands had their turn.
        std::erase(commands, "quit"_code);
        // A list that came back empty would let the loops below pass without trying anything.
        ASSERT_GT(commands.size(), 15u);
        Timer escape([] {  // from whatever a command asks
            if (isAsking()) key(KeyChar::Escape);
        });
        escape.fireEvery(0.05);
        for (int models = 0; models <= 2; ++models) {
            if (models > 0) openSample(models == 1 ? "room.thf" : "room.3ds");
            for (const Code command : commands) {
                if (command == "clos"_code || command == "aHlp"_code) continue;  // that opens a browser
                chooseFromMenuBar(command);
                while (answer(2)) settle();
            }
        }
        // Closing was left out above to keep the number of models. Now the first close must leave
        // the other model active, and the second none.
        EXPECT_TRUE(chooseFromMenuBar("clos"_code));
        EXPECT_TRUE(app->documentOf(Window::activeDocument()));
        EXPECT_TRUE(chooseFromMenuBar("clos"_code));
        EXPECT_FALSE(Window::activeDocument());
    });
}

TEST_F(ModelWindow, ToolbarStaysHiddenInNewWindows) {
    ASSERT_TRUE(Preferences().showToolbar);
    runProgram([&] {
        const auto height = [](Window window) { return window.bounds(WindowPart::Structure).height(); };
        const Window first = openSample().window;
        const Bounds whole = first.bounds(WindowPart::Structure), content = first.bounds(WindowPart::Content);
        EXPECT_TRUE(chooseFromMenuBar("tbar"_code));
        // The window loses the toolbar's height at its bottom edge: its top stays and the content
        // keeps its height.
        EXPECT_LT(height(first), whole.height() - 40);
        EXPECT_EQ(first.bounds(WindowPart::Structure).top, whole.top);
        EXPECT_EQ(first.bounds(WindowPart::Content).height(), content.height());

        const Window second = openSample("room.3ds").window;
        EXPECT_EQ(height(second), height(first));
        // Shown again here, which also restores the preference that the last line checks.
        EXPECT_TRUE(chooseFromMenuBar("tbar"_code));
        EXPECT_EQ(height(second), whole.height());
    });
    EXPECT_TRUE(Preferences().showToolbar);
}

TEST_F(ModelWindow, PreferencesLastWhenTheUserAgrees) {
    const auto wheels = [] { return Preferences().showThumbwheels; };
    ASSERT_TRUE(wheels());
    runProgram([&] {
        const auto clickWheels = [] { click(Window::first().findControl({program().signature, 9})); };
        // The same click twice: Escape must drop it and Return must keep it.
        whenAsked([&] {
            clickWheels();
            key(KeyChar::Escape);
        });
        chooseFromMenuBar("pref"_code);
        EXPECT_TRUE(wheels());
        whenAsked([&] {
            clickWheels();
            key(KeyChar::Return);
        });
        chooseFromMenuBar("pref"_code);
        EXPECT_FALSE(wheels());
        // Put back for the tests that follow, as at() counts on the wheels beside the picture.
        Preferences().showThumbwheels = true;
    });
}

}  // namespace
