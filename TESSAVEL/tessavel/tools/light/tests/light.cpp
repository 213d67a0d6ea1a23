/*
 * Drives the light tool with mouse and keys in a running program, on a picture of a room with
 * depth. Strokes, handles and picks all end in the settings of the one light panel, and the tests
 * compare these with world points computed from the room's own depth. How the picture itself is
 * lit is read from the green of single pixels: unlit ones are 255, and the light paints black, so
 * lower means more light. Each test runs inside work(), which opens the room and chooses the tool
 * first.
 */
#include <gtest/gtest.h>

#include "platform/input.h"
#include "platform/testing/driver.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylerecorder/strokerecording.h"
#include "tessavel/stylerecorder/stylerecorder.h"
#include "tessavel/stylerecorder/stylerecorderimp.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/light/setlight.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/document/documentoperation.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

using Light = LightParameters;
using Zuv::Point;

class LightTool : public testing::Test, protected ::Testing::Session {
protected:
    // The steps run while the program does, so the room exists only in them. It is marked as
    // unmodified before it is let go, so that no changes are left to save.
    void work(const std::function<void()>& steps) {
        runProgram([&] {
            HideStyleBrowser();  // it may lie over the picture
            room = ::Testing::openRoom();
            ChooseTool(ToolMode::Light);
            SetRecolourColour({0, 0, 0});
            steps();
            room->setModified(false);
            room = nullptr;
        });
    }
    Platform::Point at(PixelPoint p) { return ::Testing::onWorkspace(*app.frontDocumentView(), p.x, p.y); }
    Light& light() { return LightPanel()->settings.light; }
    // Begins with default settings, in which strokes set the light's place. Tests that want it
    // fixed must turn dynamicPosition off afterwards. changed() is needed because writing to the
    // record alone doesn't reach the applicator.
    void choose(int kind) {
        light() = {};
        light().dirMode = kind;
        LightPanel()->settings.changed();
    }
    // The point of the room's surface that is seen at this pixel.
    Point<3> worldAt(PixelPoint p) { return room->pixelToWorld(p.x, p.y, room->baseDepthAt(p.x, p.y)); }
    // Rounds to the nearest pixel: 119.6 becomes 120. The mouse can then be put on a handle whose
    // place is known only in the world.
    PixelPoint pixelOf(const Point<3>& p) {
        const Point<3> pixel = room->projection()->worldToPixel(p);
        return {int(pixel.x + 0.5), int(pixel.y + 0.5)};
    }
    int greenAt(PixelPoint p) { return room->compositeColourAt(p.x, p.y).green; }
    // Searches depth first and passes over hidden views with all that is in them. An empty result
    // therefore also means that a control isn't shown, which the test of the sections relies on.
    static View find(View in, int id) {
        for (const View view : in.subviews()) {
            if (!view.isVisible()) continue;
            if (view.controlId().id == id) return view;
            if (const View inside = find(view, id)) return inside;
        }
        return {};
    }
    void undo() { DoDocumentOperation(room->paintingState, DocumentOperation::Undo); }

    Zuv::Handle<MacVumoDocument> room;
};

// Follows one light through a click, two drags, repetitions and undoing. All of them must act on
// the same single stroke.
TEST_F(LightTool, ItsHandlesMoveTheLightThatWasSetLast) {
    work([&] {
        const PixelPoint floor{320, 400}, wall{120, 120}, other{250, 420};
        SetLight& panel = *LightPanel();
        choose(Light::Point);
        light().centrePickOffset = 800;
        panel.settings.changed();
        EXPECT_FALSE(panel.canTweak());
        drag(at(floor), at(wall));
        EXPECT_TRUE(panel.canTweak());
        const double range = light().dirRange;
        EXPECT_GT(range, 1000);
        // Measured before the light is moved away, for the comparison after the drag.
        const int lit = greenAt(floor);
        EXPECT_LT(lit, 200);

        // Each drag lights the picture in the old light's place.
        panel.beginPick("LiTw"_code);
        ASSERT_TRUE(panel.isTweaking());
        const Point<3> before = light().dirCentre;
        click(at(pixelOf(before)));
        EXPECT_EQ(light().dirCentre, before) << "a click moves nothing";
        drag(at(pixelOf(before)), at(other));
        // The light keeps its distance from the surface: it hangs 800 before the place where the
        // mouse let go, along z.
        EXPECT_LT(light().dirCentre.distance(worldAt(other) + Zuv::Vector<3>{0, 0, 800}), 30);
        EXPECT_EQ(light().dirRange, range);
        EXPECT_TRUE(light().dynamicPosition) << "the next stroke sets its place again";
        EXPECT_GT(greenAt(floor), lit);
        // The press is away from the light's centre and so takes hold of its range. Letting go 60
        // pixels from the centre makes the light small enough to leave the wall unlit.
        drag(at({500, 100}), at({pixelOf(light().dirCentre).x + 60, pixelOf(light().dirCentre).y}));
        EXPECT_LT(light().dirRange, range / 2);
        EXPECT_EQ(greenAt(wall), 255) << "out of its reach";
        ASSERT_TRUE(panel.isTweaking());
        key(KeyChar::Escape);
        EXPECT_FALSE(panel.isTweaking());

        // Repeated, it hangs where it was moved to.
        const Point<3> moved = light().dirCentre;
        // Each change makes the panel forget the last light, yet the repeated stroke has to find
        // the moved place again. The second round shows that a repetition keeps it for the next
        // one.
        for (const int intensity : {50, 70}) {
            light().intensity = intensity;
            panel.settings.changed();
            app.frontDocumentView()->reapplyLastOperation();
            EXPECT_EQ(light().dirCentre, moved);
            EXPECT_EQ(GetLastLightParameters().intensity, intensity);
            EXPECT_TRUE(light().dynamicPosition);
        }

        // One step back removes everything, because neither the drags nor the repetitions added
        // steps of their own.
        undo();
        EXPECT_EQ(greenAt(floor), 255);
        EXPECT_FALSE(room->paintingState.canUndo());
        EXPECT_FALSE(panel.canTweak());

        // What came after the light isn't taken back for it.
        click(at(floor));
        // Another operation is the last one now, so moving the light would have to take that back
        // too.
        DoDocumentOperation(room->paintingState, DocumentOperation::AutoLevels);
        EXPECT_FALSE(panel.canTweak());
    });
}

// The settings are shared by all pictures, but a moved light belongs to the stroke of one. Work in
// a second picture changes the settings in between, and the first must still get its own light
// back.
TEST_F(LightTool, MovedLightsHangWhereTheyDoAfterWorkInAnotherPicture) {
    work([&] {
        const PixelPoint floor{320, 400}, wall{120, 120}, other{250, 420};
        SetLight& panel = *LightPanel();
        choose(Light::Point);
        StrokeRecording& recording = app.lasting<StyleRecorderImp>().recording();
        SetStyleRecording(true);
        drag(at(floor), at(wall));
        panel.toggleTweak();
        drag(at(pixelOf(light().dirCentre)), at(other));
        key(KeyChar::Escape);
        const Point<3> moved = light().dirCentre;
        EXPECT_LT(moved.distance(worldAt(other)), 30);
        // Stands for a user who changes the brightness and applies it to the last stroke, in
        // whichever picture is in front.
        const auto repeatStronger = [&] {
            light().intensity += 10;
            panel.settings.changed();
            app.frontDocumentView()->reapplyLastOperation();
        };

        const auto second = ::Testing::openRoom();
        const auto& styles = recording.recorded().styles();
        // Leaving the handles with Escape recorded the moved light. Painted in the other picture,
        // it must hang where it was moved to and not where the stroke's points would put it.
        ReapplyRecordedStyles({styles.begin(), styles.end()});
        repeatStronger();
        EXPECT_EQ(light().dirCentre, moved) << "as it was painted again";
        // Puts another place into the shared settings, so that the first picture can't find its
        // own there by chance.
        click(at(wall));
        EXPECT_NE(light().dirCentre, moved);

        room->views()[0]->window().select();
        ShowAdvancedSettings();
        repeatStronger();
        EXPECT_EQ(light().dirCentre, moved);
        constexpr int strokesSetPlace = 1;
        const View check = find(app.lasting<AdvancedSettings>().window().contentView(), strokesSetPlace);
        // The flag is turned off for a moment while the stroke is repeated. The box must show that
        // it is on again, not what it was in between.
        EXPECT_EQ(Control(check).value(), 1);
        // work() does this for the first room only.
        second->setModified(false);
    });
}

TEST_F(LightTool, HandlesOfConesAndTubes) {
    work([&] {
        const PixelPoint floor{320, 400}, wall{150, 120};
        SetLight& panel = *LightPanel();
        choose(Light::Cone);
        light().centrePickOffset = 1200;
        panel.settings.changed();
        drag(at(floor), at(wall));
        panel.toggleTweak();
        const Light before = light();
        // A point on the cone's axis: 0 is the apex and 1 the end of its reach. It reads the
        // settings at each call and so follows the cone from drag to drag.
        const auto onAxis = [&](double part) {
            return pixelOf(light().dirCentre + light().normal * (light().dirRange * part));
        };
        // The end of the axis sets the reach, and going back to 0.6 of the way leaves 0.6 of the
        // range.
        drag(at(onAxis(1)), at(onAxis(0.6)));
        EXPECT_NEAR(light().dirRange / before.dirRange, 0.6, 0.03);
        const PixelPoint there{420, 420};
        // Held in the middle, the axis turns about the apex until it points at the place under the
        // mouse.
        drag(at(onAxis(0.5)), at(there));
        EXPECT_LT((light().normal - (worldAt(there) - light().dirCentre).unit()).length(), 0.02);
        const PixelPoint apex = pixelOf(light().dirCentre);
        // Away from the axis the drag opens the cone. The mouse ends 40 pixels above the apex
        // while the cone points down to the floor, so it must open beyond 90 degrees.
        drag(at({30, 30}), at({apex.x, apex.y - 40}));
        EXPECT_GT(light().coneAngle.degrees(), 90);
        drag(at(apex), at({200, 400}));
        EXPECT_GT(light().dirCentre.distance(before.dirCentre), 100);
        panel.toggleTweak();

        choose(Light::Line);
        // A stroke begins at the dark end of the tube, so nonePoint lies at its first pixel. The
        // pick for the start of the light goes the other way round.
        const PixelPoint from{200, 400}, to{420, 400};
        drag(at(from), at(to));
        EXPECT_LT(light().nonePoint.distance(worldAt(from)), 20);
        panel.toggleTweak();
        const Light tube = light();
        // Pixel 310 is midway between the ends at 200 and 420. Held there the tube moves as a
        // whole, so the vector between its ends must stay the same while both move.
        drag(at({310, 400}), at({310, 430}));
        EXPECT_LT(((light().fullPoint - light().nonePoint) - (tube.fullPoint - tube.nonePoint)).length(), 1);
        EXPECT_LT(light().nonePoint.distance(tube.nonePoint), 3000);
        EXPECT_GT(light().nonePoint.distance(tube.nonePoint), 50);
        drag(at(pixelOf(light().fullPoint)), at(to));
        EXPECT_LT(light().fullPoint.distance(worldAt(to)), 20);
        // Beside the tube the drag sets how far it reaches, here down to 30 pixels from one end.
        drag(at({100, 100}), at({pixelOf(light().nonePoint).x, pixelOf(light().nonePoint).y - 30}));
        EXPECT_LT(light().dirRange, 1000);
        panel.toggleTweak();
        // One step for the cone and one for the tube: the drags of their handles replaced these
        // strokes and added none.
        undo();
        undo();
        EXPECT_EQ(greenAt(floor), 255);
    });
}

TEST_F(LightTool, ShowsTheSettingsOfTheKindThatIsChosen) {
    work([&] {
        ShowAdvancedSettings();
        choose(Light::Directional);
        LightPanel()->updateControls();
        const View pane = app.lasting<AdvancedSettings>().window().contentView(),
                   toolbar = app.lasting<CToolbarContainer>().window().contentView();
        constexpr int kinds = 4, centre = 100, direction = 500;
        EXPECT_FALSE(find(pane, centre));
        // The keys are laid ready before the click that opens the menu. One step down leads from
        // the directional light to the point.
        whenAsked([] {
            key(KeyChar::Down);
            key(KeyChar::Return);
        });
        click(find(toolbar, kinds));
        EXPECT_EQ(light().dirMode, Light::Point);
        EXPECT_TRUE(find(pane, centre));
        EXPECT_FALSE(find(pane, direction));
    });
}

TEST_F(LightTool, PicksSetEachPartByItself) {
    work([&] {
        const PixelPoint floor{320, 400}, wall{120, 120};
        SetLight& panel = *LightPanel();
        // Unlike the handles, a pick is over after a single drag, so the panel must be idle again
        // without Escape.
        const auto show = [&](Code command, PixelPoint a, PixelPoint b) {
            panel.beginPick(command);
            EXPECT_FALSE(panel.isIdle());
            drag(at(a), at(b));
            EXPECT_TRUE(panel.isIdle());
        };
        choose(Light::Cone);
        light().dynamicPosition = false;
        // One drag from the centre sets three parts of a cone: where it hangs, how far it reaches
        // and where it points.
        show("LiCn"_code, floor, wall);
        EXPECT_LT(light().dirCentre.distance(worldAt(floor)), 20);
        EXPECT_NEAR(light().dirRange, worldAt(floor).distance(worldAt(wall)), 30);
        EXPECT_LT((light().normal - (worldAt(wall) - worldAt(floor)).unit()).length(), 0.02);
        // Without a drag the direction comes from the surface alone, and for a cone it leads into
        // it.
        show("LiDi"_code, floor, floor);
        EXPECT_LT((light().normal - Zuv::Vector<3>{0, 0, -1}).length(), 0.01) << "into the surface";
        // A direction that is plainly wrong, so that the next check can't pass on what the last
        // pick left.
        light().normal = {1, 0, 0};
        VumoView& view = *app.frontDocumentView();
        const ZoomRatio zoom = view.zoom();
        const Zuv::Point<2> there{double(floor.x), double(floor.y)};
        view.setZoom(view.maxZoom(), &there, false, true);
        panel.beginPick("LiDi"_code);
        // At the largest zoom 0.8 of a picture's pixel is a visible way on the screen. It must
        // still count as a click, since a direction between two such places would mean nothing.
        drag(::Testing::onWorkspace(view, floor.x - 0.4, floor.y - 0.4),
             ::Testing::onWorkspace(view, floor.x + 0.4, floor.y + 0.4));
        EXPECT_LT((light().normal - Zuv::Vector<3>{0, 0, -1}).length(), 0.01)
            << "the hand trembles in a pixel";
        view.setZoom(zoom, nullptr, false, true);
        choose(Light::Directional);
        // The direction of a directional light has the opposite sign for the same surface: it
        // points out of it.
        show("LiDi"_code, floor, floor);
        EXPECT_LT((light().normal - Zuv::Vector<3>{0, 0, 1}).length(), 0.01);
        choose(Light::Line);
        show("LiSt"_code, floor, wall);
        EXPECT_LT(light().fullPoint.distance(worldAt(floor)), 20);
        EXPECT_LT(light().nonePoint.distance(worldAt(wall)), 20);
        // The range is measured from the tube to the picked place. fullPoint was just put there,
        // so nearly nothing remains.
        show("LiRa"_code, floor, floor);
        EXPECT_LT(light().dirRange, 30) << "on the line";

        const Light before = light();
        // Escape comes while the button is still down. Neither that nor the release afterwards may
        // change the end that was there.
        panel.beginPick("LiEn"_code);
        press(at(floor));
        moveTo(at({330, 330}));
        key(KeyChar::Escape);
        release(at({330, 330}));
        EXPECT_EQ(light().nonePoint, before.nonePoint);

        // choose() left the place to the strokes, and then canPick() refuses both ends of the
        // tube.
        light().dynamicPosition = false;
        whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(L"Show End of the Light’s Tube")); });
        click(at(floor), 1, 0, 2);
        click(at(floor));
        EXPECT_LT(light().nonePoint.distance(worldAt(floor)), 20);
    });
}

}  // namespace
