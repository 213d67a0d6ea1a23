/*
 * Runs the palette inside the program and works it as a user does, with clicks, keys and drags,
 * then compares the document's view, the size of the picture or the height of the window with what
 * these should give. use() unfolds one section and opens the sample before it calls the test's
 * body; find() gets controls by section and number, and enter() types into them. Within a body the
 * steps build on each other: most start from the view the step before has left, so their order
 * matters.
 */
#include <cmath>
#include <numbers>

#include "platform/control.h"
#include "platform/workspace.h"
#include "tarvek/palette/rollupwindow.h"
#include "tarvek/palette/viewparampanel.h"
#include "tarvek/testing/session.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class SettingsPalette : public ::Testing::Session {
protected:
    // With the sample room, and only this section unfolded.
    void use(PaletteSection section, std::function<void(CTarvekDoc&)> user) {
        runProgram([&] {
            // The other sections are folded expressly, so a test does not depend on what was
            // unfolded before it.
            for (int i = 0; i < 5; ++i) palette().expand(PaletteSection(i), PaletteSection(i) == section);
            user(openSample());
        });
    }

    // The same object the palette's own functions use, so calls such as ReloadViewParamPanel() and
    // these tests deal with one window.
    RollupWindowImp& palette() { return app->lasting<RollupWindowImp>(); }

    // What a section shows, by the numbers of its interface file.
    View find(PaletteSection section, int id) {
        const auto views = palette().window.contentView().subviews();
        // Relies on the panes being the last five subviews of the window, in the order of
        // PaletteSection: Thumbnails, number 2, is the third from the end.
        return findIn(views[views.size() - 5 + std::size_t(section)], id);
    }
    // Goes down into each view before its next sibling and returns the first match. The parent's
    // own number is not compared; without a match the result is an empty View.
    static View findIn(View parent, int id) {
        for (const View view : parent.subviews()) {
            if (view.controlId().id == id) return view;
            if (const View found = findIn(view, id)) return found;
        }
        return {};
    }
    // Selecting everything first makes the typed text replace the old one, and Return hands it
    // over. An empty text leaves the selection as it is before Return.
    void enter(PaletteSection section, int id, const std::wstring& text) {
        const View field = find(section, id);
        click(field);
        Control(field).selectText(0, 1000);
        type(text);
        key(KeyChar::Return);
    }
    std::wstring text(PaletteSection section, int id) { return Control(find(section, id)).text(); }
};

TEST_F(SettingsPalette, FieldsShowTheViewInTheModelsUnitAndChangeIt) {
    constexpr auto view = PaletteSection::ViewParams;
    use(view, [&](CTarvekDoc& room) {
        // One unit of the model is 0.001 metres, so the 3.6 typed below has to arrive as 3600 in
        // the model's coordinates.
        room.model->setUnits({0.001, Zuv::Metre});
        ReloadViewParamPanel();
        EXPECT_EQ(text(view, 201), L"2.60");

        const auto before = room.view;
        enter(view, 201, L"3.6");
        EXPECT_NEAR(room.place.toModel(room.view.target).x, 3600, 1e-6);
        // Only the one coordinate may change, hence the exact comparisons with the copy taken
        // before.
        EXPECT_EQ(room.view.target.y, before.target.y);
        EXPECT_EQ(room.view.eye, before.eye);

        enter(view, 6, L"45");
        // The lens is the tangent of half the angle in the field: 45 degrees give tan 22.5, about
        // 0.414.
        EXPECT_NEAR(room.view.lens, std::tan(22.5 * std::numbers::pi / 180), 1e-9);
        // Text that is no number is dropped, and the field shows the last valid angle again.
        for (const wchar_t* nonsense : {L"", L"wide"}) enter(view, 6, nonsense);
        EXPECT_EQ(text(view, 6), L"45");

        click(find(view, 10));
        EXPECT_TRUE(room.view.shadows);
        enter(view, 13, L"20");
        // A width of 20 is too small and is raised to 100.
        EXPECT_EQ(app->renderSize(), (::PictureSize{100, 600}));

        // Of a model's own camera: narrower than one can type, or no whole number of degrees.
        for (const double lens : {0.05, 0.9014}) {
            // These lenses are angles of about 5.7 and 84.06 degrees. Clicking the shadows must
            // not write the field's text back into the view, so the lens is compared exactly.
            const bool hadShadows = room.view.shadows;
            room.view.lens = lens;
            ReloadViewParamPanel();
            click(find(view, 10));
            EXPECT_NE(room.view.shadows, hadShadows);
            EXPECT_EQ(room.view.lens, lens);
        }
    });
}

TEST_F(SettingsPalette, ViewsAreLookedForWhereTheyWereSaved) {
    constexpr auto view = PaletteSection::ViewParams;
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "views";
    std::filesystem::create_directories(folder);
    use(view, [&](CTarvekDoc& room) {
        const ViewParameters saved = room.view;
        // The answer is arranged before the click that brings up the question; the same holds for
        // opening below.
        whenAsked([&] { EXPECT_TRUE(answer(std::vector{folder / "door.tvp"})); });
        click(find(view, 18));
        // Turns the view away from the saved one, as otherwise the comparison at the end would
        // hold without anything being read.
        room.view.orbitTo({10, 10});
        room.showNewView();
        // Only the name is typed, without a folder, so the file is found only if the dialog starts
        // where the view was saved.
        whenAsked([] { type(L"door.tvp\r"); });
        click(find(view, 17));
        EXPECT_TRUE(room.view.looksLike(saved));
    });
}

TEST_F(SettingsPalette, PickTogglesExcludeEachOtherAndEndWithThePick) {
    constexpr auto view = PaletteSection::ViewParams;
    use(view, [&](CTarvekDoc& room) {
        const View pickEye = find(view, 19), pickTarget = find(view, 20);
        click(pickEye);
        EXPECT_EQ(ViewParamPickMode(), PickMode::Eye);
        // While one pick is on, the other button has no effect; the first has to be switched off
        // by a second click.
        click(pickTarget);
        EXPECT_EQ(ViewParamPickMode(), PickMode::Eye);
        click(pickEye);
        EXPECT_EQ(ViewParamPickMode(), PickMode::None);

        click(pickTarget);
        const auto eye = room.view.eye, target = room.view.target;
        const Rect window = room.window.bounds(WindowPart::Content).rect();
        // A click into the picture, at half its width and three quarters of its height, in whole
        // pixels. It sets the target, leaves the eye alone and ends the pick.
        click({window.x + std::floor(window.width * 0.5), window.y + std::floor(window.height * 0.75)});
        EXPECT_EQ(ViewParamPickMode(), PickMode::None);
        EXPECT_EQ(room.view.eye, eye);
        EXPECT_NE(room.view.target, target);

        openSample("room.3ds");
        // The second document's window comes to the front, so that Command-W closes this one while
        // its pick is still on.
        room.window.select();
        click(pickEye);
        key('w', CommandKey);
        EXPECT_EQ(ViewParamPickMode(), PickMode::None) << "its model is closed";
    });
}

TEST_F(SettingsPalette, UnitThatWasChosenStaysWhenTheFileIsReadAnew) {
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "unit.3ds";
    // Works on a copy, because the test changes the time of the file.
    copy_file(sample("room.3ds"), file, std::filesystem::copy_options::overwrite_existing);
    use(PaletteSection::Info, [&](CTarvekDoc&) {
        CTarvekDoc* room = app->openDocumentFile(file);
        ASSERT_TRUE(room);
        // If the file came in feet by itself, the comparison after the second reading would prove
        // nothing.
        EXPECT_NE(room->model->units().unit, Zuv::Foot);
        const Control unit(find(PaletteSection::Info, 5));
        room->model->setUnits({3, Zuv::Foot});
        // A later time makes the file count as changed, so opening it again reads it anew instead
        // of just returning to the open document.
        last_write_time(file, last_write_time(file) + std::chrono::seconds(2));
        // The document is taken from this call again; the pointer from the first opening is not
        // used any further.
        room = app->openDocumentFile(file);
        ASSERT_TRUE(room);
        EXPECT_EQ(room->model->units(), (Zuv::ModelUnits{3, Zuv::Foot}));
        // The menu's items count from 1 and the units from 0, hence the one more. The control was
        // looked up before the second reading and has to show the unit still.
        EXPECT_EQ(unit.value(), Zuv::Foot + 1);
    });
    remove(file);
}

TEST_F(SettingsPalette, PlanMovesEyeAndTarget) {
    use(PaletteSection::Thumbnails, [&](CTarvekDoc& room) {
        const View plan = find(PaletteSection::Thumbnails, 3);
        room.view.eye = {0.5, -0.5, 0.3};
        room.showNewView();
        // The plan's scale and its conversion to pixels are used from here on, so its picture has
        // to be finished first.
        finishPictures();
        ASSERT_TRUE(room.thumbnails.plan.shown);
        // From a point of the scene to the plan's own pixels, and from there to the coordinates
        // the mouse functions take.
        const auto pixel = [&](const Zuv::Point<3>& p) {
            return View::convert(room.thumbnails.toPixel(ThumbnailKind::Plan, p), plan, {});
        };
        const auto east = [](Point p) { return Point{p.x + 20, p.y}; };
        // What 20 pixels on the plan are in the scene: at a scale of 100 pixels per unit, 0.2.
        const double step = 20 / room.thumbnails.plan.scale;

        auto before = room.view;
        drag(pixel(before.eye), east(pixel(before.eye)));
        EXPECT_NEAR(room.view.eye.x, before.eye.x + step, 0.02);
        // A plan shows no heights, so dragging in it must leave z exactly as it was.
        EXPECT_EQ(room.view.eye.z, before.eye.z);
        EXPECT_EQ(room.view.target, before.target);

        before = room.view;
        holdModifiers(ShiftKey);
        drag(pixel(before.target), east(pixel(before.target)), ShiftKey);
        holdModifiers(0);
        EXPECT_NEAR(room.view.target.x, before.target.x + step, 0.02);
        // With Shift the target takes the eye along by the same amount. The two moves are compared
        // far more strictly than either with the step, which depends on whole pixels.
        EXPECT_NEAR(room.view.eye.x - before.eye.x, room.view.target.x - before.target.x, 1e-9);

        EXPECT_EQ(room.view.target.z, before.target.z);

        before = room.view;
        drag(pixel(before.target), east(pixel(before.target)));
        EXPECT_NEAR(room.view.target.x, before.target.x + step, 0.02);
        EXPECT_EQ(room.view.target.z, before.target.z);

        before = room.view;
        // After this button a single click on the plan puts the eye there, without a drag.
        click(find(PaletteSection::Thumbnails, 9));
        click(pixel({0.2, 0.3, 0}));
        EXPECT_NEAR(room.view.eye.x, 0.2, 0.02);
        EXPECT_NEAR(room.view.eye.y, 0.3, 0.02);

        // The camera stays while the picture is framed or moved.
        before = room.view;
        const double scale = room.thumbnails.plan.scale;
        const Point corner = pixel({0, 0, 0});
        drag(corner, {corner.x + 44, corner.y + 10}, 0, 2);
        // The frame is 44 wide and 10 high, so its width decides the scale: on a plan 220 wide,
        // the scale would grow fivefold.
        EXPECT_NEAR(room.thumbnails.plan.scale, scale * plan.bounds().width / 44, 0.5);
        const auto offset = room.thumbnails.offset;
        drag(middleOf(plan), east(middleOf(plan)), 0, 3);
        // The third button moves the picture by the 20 pixels, converted with the scale that the
        // framing has just set.
        EXPECT_NEAR(room.thumbnails.offset.x - offset.x, 20 / room.thumbnails.plan.scale, 1e-6);
        EXPECT_TRUE(room.view.looksLike(before));
    });
}

TEST_F(SettingsPalette, SkyChartTurnsTheViewAndMovesLights) {
    use(PaletteSection::Stereogram, [&](CTarvekDoc& room) {
        const View chart = find(PaletteSection::Stereogram, 1);
        // Works out the chart's measures anew: 8 units of margin on each side, and eight rings
        // across the rest.
        const double ring = (chart.bounds().width - 16) / 8;
        const auto at = [&](double azimuth, double elevation) {
            // Unlike the chart's own conversion this one keeps the sign of the elevation, so -40
            // lies 130 / 22.5, about 5.8 rings from the centre and outside the rim at 4.
            const double angle = azimuth * std::numbers::pi / 180, distance = (90 - elevation) * ring / 22.5;
            return View::convert({chart.bounds().width / 2 + std::sin(angle) * distance,
                                  chart.bounds().height / 2 - std::cos(angle) * distance},
                                 chart, {});
        };
        room.view.orbitTo({90, 45});
        room.showNewView();
        const double distance = room.view.eye.distance(room.view.target);

        drag(at(90, 45), at(0, 30));
        EXPECT_NEAR(room.view.orbitAngles().azimuth, 0, 2);
        EXPECT_NEAR(room.view.orbitAngles().elevation, 30, 2);
        // Dragging the eye turns it about the target, so their distance must not change.
        EXPECT_NEAR(room.view.eye.distance(room.view.target), distance, 1e-9);
        drag(at(0, 30), at(90, -40));
        EXPECT_NEAR(room.view.orbitAngles().elevation, 0, 1e-6) << "beyond the horizon";

        const ViewLight light = room.view.lights[0];
        // The eye is at azimuth 90 on the horizon by now. It would be grabbed before a light close
        // to it, so the light has to stand clear of it.
        drag(at(light.azimuth, light.elevation), at(270, 50));
        // The left half of the chart gives negative azimuths, here about -90, which a light stores
        // as 270.
        EXPECT_NEAR(room.view.lights[0].azimuth, 270, 2);
        EXPECT_NEAR(room.view.lights[0].elevation, 50, 2);
    });
}

TEST_F(SettingsPalette, LightsCanBeTakenBackAtOnce) {
    use(PaletteSection::Lights, [&](CTarvekDoc& room) {
        const ViewParameters first = room.view;
        const View slider = find(PaletteSection::Lights, 6);
        const Point left = View::convert({10, slider.bounds().height / 2}, slider, {});
        drag(middleOf(slider), left);
        const ViewParameters darker = room.view;
        EXPECT_LT(darker.ambientUp, first.ambientUp);
        // One step back has to undo the whole drag, not just its last movement, and one step
        // forward has to bring it back.
        key('[', CommandKey);
        EXPECT_TRUE(room.view.looksLike(first));
        key(']', CommandKey);
        EXPECT_TRUE(room.view.looksLike(darker));
    });
}

TEST_F(SettingsPalette, SliderOfTheLensLeavesOneViewToReturnTo) {
    use(PaletteSection::ViewParams, [&](CTarvekDoc& room) {
        const ViewParameters first = room.view;
        const View field = find(PaletteSection::ViewParams, 6);
        const Rect bounds = field.bounds();
        // The arrow beside the field is no part of it, so its place is reckoned from the field's
        // right edge, 12 units on.
        const Point arrow = View::convert({bounds.width + 12, bounds.height / 2}, field, {});
        drag(arrow, {arrow.x - 40, arrow.y});
        EXPECT_FALSE(room.view.looksLike(first));
        // However many lenses the drag went through, a single step back returns to the view before
        // it.
        key('[', CommandKey);
        EXPECT_TRUE(room.view.looksLike(first));
    });
}

TEST_F(SettingsPalette, PreviousViewComesBackInItsOwnShape) {
    constexpr auto section = PaletteSection::ViewParams;
    use(section, [&](CTarvekDoc& room) {
        Zuv::NamedView plan, south;
        plan.name = L"Plan";
        plan.eye = {0, 0, 9000};
        // Twice as wide as high, while the other is half as wide as high, so each change of view
        // shows in the picture's size.
        plan.aspect = 2;
        south.name = L"South";
        south.eye = {0, -9000, 0};
        south.aspect = 0.5;
        room.model->views = {plan, south};
        const auto choose = [&](const wchar_t* name) {
            whenAsked([=] { EXPECT_TRUE(chooseFromOpenMenu(name)); });
            click(find(section, 9));
            return app->renderSize();
        };
        const auto previous = [&] {
            key('[', CommandKey);
            return app->renderSize();
        };
        // The three are initialised from left to right, so this also makes the history: the first
        // view, then Plan, then South.
        const ::PictureSize first = app->renderSize(), wide = choose(L"Plan"), tall = choose(L"South");
        EXPECT_GT(wide.width, wide.height);
        EXPECT_GT(tall.height, tall.width);
        EXPECT_EQ(previous(), wide);
        EXPECT_EQ(previous(), first);
        key(']', CommandKey);
        EXPECT_EQ(app->renderSize(), wide);
        // Plan is the current view here. Going back and forward again has to return to it with the
        // typed width of 1600, not with the one it had when chosen.
        enter(section, 13, L"1600");  // which no view has chosen
        key('[', CommandKey);
        key(']', CommandKey);
        EXPECT_EQ(app->renderSize().width, 1600);
    });
}

TEST_F(SettingsPalette, IsAsHighAsItsSectionsUnlessTheWorkspaceEnds) {
    use(PaletteSection::Info, [&](CTarvekDoc&) {
        const auto height = [&] { return palette().window.bounds(WindowPart::Content).height(); };
        // A folded section's views exist as well, so its pane can be found before it is unfolded.
        const View pane = find(PaletteSection::ViewParams, 100).parent();
        const int before = height();
        palette().expand(PaletteSection::ViewParams, true);
        EXPECT_EQ(height(), before + int(pane.bounds().height));
        const int width = palette().window.bounds(WindowPart::Content).width();

        for (int i = 0; i < 5; ++i) palette().expand(PaletteSection(i), true);
        // The frame counts for reaching the workspace's end, so the outer bounds are compared.
        // This needs a workspace too low for all five sections.
        EXPECT_EQ(palette().window.bounds(WindowPart::Structure).bottom, Workspace::usableBounds().bottom);
        const View bar = findIn(palette().window.contentView(), 7);
        EXPECT_TRUE(bar.isVisible());
        EXPECT_EQ(palette().window.bounds(WindowPart::Content).width(), width) << "a window beside it";
        const double y = pane.frame().y;
        wheel(middleOf(pane), -1);
        // One notch of the wheel scrolls by a tenth of the window's height, in whole pixels: 80
        // for a height of 800.
        EXPECT_EQ(pane.frame().y, y - height() / 10);

        // Starts at 1, so Info stays unfolded as it was when the first height was taken.
        for (int i = 1; i < 5; ++i) palette().expand(PaletteSection(i), false);
        EXPECT_FALSE(bar.isVisible());
        EXPECT_EQ(height(), before);
        EXPECT_EQ(palette().window.bounds(WindowPart::Content).width(), width);
    });
}

}  // namespace
