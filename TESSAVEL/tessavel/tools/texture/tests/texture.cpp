/*
 * Works the texture panel, its pane and its handles with simulated clicks, keys and dropped files,
 * then checks settings, painted pixels and recorded styles. The fixture writes a picture of 40 by
 * 20 pixels, red on the left and blue on the right, so that one colour tells which half has landed
 * on a pixel. useFile lays it 320 pixels wide, which puts the change from red to blue at x = 160,
 * and the handle tests measure from that edge. TexturedBand adds a brush stroke from x = 60 to 300
 * that can be moved, repeated or left alone. Panel and tools are reached through global functions,
 * so the tests set up the state they need themselves.
 */
#include <gtest/gtest.h>

#include "platform/context.h"
#include "platform/imagefile.h"
#include "platform/input.h"
#include "platform/program.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "tessavel/stylerecorder/stylerecorder.h"
#include "tessavel/stylerecorder/stylerecorderimp.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/testing/shownview.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/fade/setfade.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/document/enginecontext.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class TexturePane : public testing::Test, protected ::Testing::Session {
protected:
    TexturePane() {
        BitmapContext picture(40, 20, PixelForm::Rgbx);
        picture.setFillColour(Colour(0, 0, 1));
        picture.fillRect({0, 0, 40, 20});
        picture.setFillColour(Colour(1, 0, 0));
        picture.fillRect({0, 0, 20, 20});
        // An ASSERT returns from its function in a way a constructor doesn't allow, so a failed
        // write is reported with EXPECT.
        EXPECT_EQ(ImageExporter("PNGf"_code, file).write(picture.image()), NoError);
    }
    ~TexturePane() override { std::filesystem::remove(file); }

    // The colours above have controls with the same numbers.
    static View paneControl(int id) {
        View found;
        // The search goes two levels down and doesn't stop at a match, so the last control with
        // the number wins. That is what passes over the colours' controls; without a match the
        // view stays empty.
        for (const View pane : TheApp().lasting<ColourTexture>().window().contentView().subviews())
            for (const View view : pane.subviews())
                if (view.controlId().id == id) found = view;
        return found;
    }
    // Paints with the picture, flat and 320 pixels wide.
    SetTexture& useFile() const {
        // The false doesn't switch the texture off: IsThereAgainAfterARestart expects a tool after
        // the same call. Tests that drop files on the pane pass true instead.
        EnableTexture(false);
        SetTexture& panel = *TexturePanel();
        // The reset comes before the settings below, or it would wipe them out again.
        panel.reset(true);
        panel.settings.texture.type = TextureSettings::Image;
        panel.settings.texture.filename = Zuv::TextFromPath(file);
        panel.settings.texture.mode = TextureSettings::TwoD;
        // A scale of 1 means 640 pixels across, so 0.5 gives 320, of which x = 0 to 160 is red and
        // 160 to 320 is blue.
        panel.settings.texture.hScale = panel.settings.texture.vScale = 0.5f;
        panel.apply();
        return panel;
    }
    static RgbPixel painted(int x, int y) {  // by the stage, as its swatch shows it
        // The swatch is stored row by row, 64 pixels to a row: painted(30, 10) reads element 10 *
        // 64 + 30 = 670. Both coordinates must stay below 64.
        std::vector<RgbPixel> pixels(64 * 64);
        if (const auto tool = GetCurrentTextureTool()) tool->drawSwatch(64, 64, pixels.data(), {}, {});
        return pixels[std::size_t(y) * 64 + std::size_t(x)];
    }

    const std::filesystem::path file = std::filesystem::temp_directory_path() / "texture.png";
};

TEST_F(TexturePane, DroppedPictureIsPaintedAsThePanelSays) {
    runProgram([&] {
        EnableTexture(true);
        SetTexture& panel = *TexturePanel();
        // Converting to an empty view gives screen coordinates, which dropFiles takes as the place
        // of the drop.
        dropFiles(View::convert({5, 5}, paneControl(1), {}), {file});
        EXPECT_EQ(panel.settings.texture.type, TextureSettings::Image);
        EXPECT_EQ(panel.settings.texture.filename, Zuv::TextFromPath(file));
        panel.settings.texture.mode = TextureSettings::TwoD;
        // 40 / 640 = 0.0625 makes the picture 40 pixels wide, so x = 10 falls in the red half and
        // x = 30 in the blue one.
        panel.settings.texture.hScale = panel.settings.texture.vScale = 40.0f / 640;  // pixel on pixel
        panel.apply();
        constexpr RgbPixel red{255, 0, 0}, blue{0, 0, 255};
        EXPECT_EQ(painted(10, 10), red);
        EXPECT_EQ(painted(30, 10), blue);

        // The picture is now 40 pixels high. It still repeats sideways, so x = 50 shows its column
        // 10, which is red; y = 50 lies below its end, where nothing repeats any more.
        panel.settings.texture.vScale *= 2;
        panel.settings.texture.repeatY = false;
        panel.apply();
        EXPECT_EQ(painted(50, 30), red);
        EXPECT_NE(painted(10, 50), red);

        // Mirrored about a hook at 0, the halves change places: x = 10 is blue and x = 30 is red.
        panel.settings.setReflectX(true);
        panel.settings.texture.hookX = 0;
        panel.apply();
        EXPECT_EQ(painted(10, 10), blue);
        EXPECT_EQ(painted(30, 10), red);

        ToggleTexture();
        // Applying settings must not make a tool again once the switch is off.
        panel.apply();
        EXPECT_FALSE(GetCurrentTextureTool()) << "a change while the switch is off";
    });
}

TEST_F(TexturePane, WhileALevelOfBrightnessIsPickedOneCanChangeOverToTheOther) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        SetTexture& panel = useFile();
        panel.settings.texture.threshold = true;
        panel.apply();
        ShowColourTexture();
        const Window window = TheApp().lasting<ColourTexture>().window();
        const auto control = [&](int id) { return ::Testing::shownControl(window.contentView(), id); };
        constexpr int dark = 705, light = 706, softness = 702;
        // The first click starts the pick for the dark level. The click on the other button then
        // goes through toggle, which turns the running pick over instead of ending it; a second
        // click on the same button ends it.
        click(control(dark));
        ASSERT_TRUE(panel.picks.isPicking(TexturePicks::Sample::Dark));
        // Controls that have nothing to do with the pick are locked while it runs, but the button
        // for the other level has to stay usable.
        EXPECT_FALSE(control(softness).isEnabled());
        click(control(light));
        EXPECT_TRUE(panel.picks.isPicking(TexturePicks::Sample::Light));
        EXPECT_TRUE(control(dark).isEnabled());
        click(control(light));
        EXPECT_FALSE(panel.isPicking());
    });
}

TEST_F(TexturePane, HandlesMoveWhatWasPaintedLast) {
    runProgram([&] {
        SetTexture& panel = useFile();
        // Handles need a document that has been painted with the texture, and none is open yet.
        EXPECT_FALSE(panel.picks.canShowHandles()) << "there is nothing yet";

        const auto room = ::Testing::openRoom();
        const VumoView& view = *app.frontDocumentView();
        const auto at = [&](int x, int y) { return ::Testing::onWorkspace(view, x, y); };
        // A limit of 128 leaves room for blending at the edges of the picture.
        const auto isRed = [&](int x) { return room->compositeColourAt(x, 100).red > 128; };
        ChooseTool(ToolMode::Fill);
        click(at(80, 100));
        // The edge between red and blue is at 160, between the two places looked at.
        ASSERT_TRUE(isRed(150) && !isRed(170));
        // The label of the undo step shows whether a step was added: moving the handles paints the
        // last stroke again, which must not count as new work.
        const auto steps = [&] { return room->paintingState.undoBuffer()->undoLabel(); };
        const int label = steps();

        ASSERT_TRUE(panel.beginPick("Ttwe"_code));
        // Nothing has been moved, so the handles have no earlier placement to go back to.
        EXPECT_FALSE(TextureHandles::current().canUndo());
        // A drag of 40 pixels takes the edge from 160 to 200, so 190 turns red. The copy of the
        // picture to the left now ends at 40, and its blue half covers 30.
        drag(at(220, 40), at(260, 40));
        EXPECT_TRUE(isRed(190) && !isRed(30)) << "the stroke follows";
        EXPECT_TRUE(panel.picks.areShown()) << "for the next drag";
        // The arrow key moves it on from there by one step, which brings the edge from 200 to
        // somewhere between 205 and 215.
        key(KeyChar::Right);
        EXPECT_TRUE(isRed(205) && !isRed(215));
        EXPECT_EQ(steps(), label);

        // Undo takes back all that they have done, and only that.
        ASSERT_TRUE(chooseFromMenuBar("undo"_code));
        // One undo takes back the drag and the arrow key together, since the handles keep the
        // placement from before their first move.
        EXPECT_TRUE(isRed(150) && !isRed(170));

        // What is broken off counts for nothing.
        press(at(220, 40));
        moveTo(at(300, 40));
        key(KeyChar::Escape);
        // The button is let go after Escape, and this late release must not lay the picture
        // either.
        release(at(300, 40));
        EXPECT_FALSE(panel.picks.areShown());
        EXPECT_TRUE(isRed(150) && !isRed(170));

        // Nor does a handle take back other work.
        ASSERT_TRUE(chooseFromMenuBar("auCo"_code));
        const int levels = steps();
        ASSERT_TRUE(panel.beginPick("Ttwe"_code));
        drag(at(220, 40), at(260, 40));
        EXPECT_EQ(steps(), levels);
        room->setModified(false);
    });
}

// The brush paints a band across the room.
class TexturedBand : public TexturePane {
protected:
    // Runs the test body with the picture as texture, a brush of size 40 and a new room. The room
    // is kept in a member, so that colourAt can read it and a test can put another in its place.
    void withBrush(const std::function<void(SetTexture& panel)>& user) {
        runProgram([&] {
            SetTexture& panel = useFile();
            BrushPanel()->settings.brush.size = 40;
            BrushPanel()->apply();
            room = ::Testing::openRoom();
            user(panel);
            room->setModified(false);
            // The fixture outlives the run, so the handle is let go while the program is still
            // there.
            room = nullptr;
        });
    }
    void stroke(int y) const {
        const VumoView& view = *app.frontDocumentView();
        drag(::Testing::onWorkspace(view, 60, y), ::Testing::onWorkspace(view, 300, y));
    }
    RgbPixel colourAt(int x, int y) const {
        // The alpha value is dropped, so that colours can be compared with the plain constants
        // below.
        const RgbaPixel p = room->compositeColourAt(x, y);
        return {p.red, p.green, p.blue};
    }
    static constexpr RgbPixel red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255};

    Zuv::Handle<MacVumoDocument> room;
};

TEST_F(TexturedBand, LosesItsHandlesWithTheToolsThatPaintedIt) {
    withBrush([&](SetTexture& panel) {
        // The brush colour is neither red nor blue, which tells a stroke without texture from a
        // textured one.
        SetRecolourColour(green);
        stroke(100);
        ASSERT_TRUE(panel.beginPick("Ttwe"_code));
        ToggleTexture();
        EXPECT_FALSE(panel.isPicking());
        stroke(200);
        // With the texture off the second stroke is plain green, and the first keeps its halves,
        // red at 100 and blue at 250, on both sides of 160.
        EXPECT_EQ(colourAt(250, 200), green);
        EXPECT_EQ(colourAt(100, 100), red);
        EXPECT_EQ(colourAt(250, 100), blue);

        // The true is needed here, because the picture is dropped on a control of the pane.
        EnableTexture(true);
        stroke(100);
        ASSERT_TRUE(panel.beginPick("Ttwe"_code));
        dropFiles(View::convert({5, 5}, paneControl(1), {}), {file});
        EXPECT_FALSE(panel.isPicking()) << "another picture";
        stroke(100);
        ASSERT_TRUE(panel.beginPick("Ttwe"_code));
        ChooseEffect(EffectType::Restore);
        EXPECT_FALSE(panel.isPicking());
    });
}

// They would paint the old stroke again with the new tools, which undo doesn't take back.
TEST_F(TexturedBand, StaysAsItWasWhenTheToolsChangeWhileItsHandlesShow) {
    withBrush([&](SetTexture& panel) {
        // These changes reach the tools by different ways, by key, by switch, by panel and by
        // direct call, and they must all end the handles.
        const std::function<void()> changes[] = {[] { key(']'); },      [] { ToggleLock(MaterialLock); },
                                                 [] { ToggleGrain(); }, [] { GrainPanel()->apply(); },
                                                 [] { ToggleFog(0); },  [] { FogPanel()->apply(); },
                                                 [] { SetFade(50); }};
        for (std::size_t i = 0; i < std::size(changes); ++i) {
            // A new stroke for each change gives the handles something that can still be painted
            // again.
            stroke(100);
            ASSERT_TRUE(panel.beginPick("Ttwe"_code)) << i;
            // The move matters: it makes the handles keep an earlier placement, the state in which
            // a change of tools could do harm. An arrow key by itself leaves them showing.
            key(KeyChar::Right);
            EXPECT_TRUE(panel.isPicking()) << i;
            changes[i]();
            EXPECT_FALSE(panel.isPicking()) << i;
        }
    });
}

TEST_F(TexturedBand, IsFollowedByTheNextFromWhereItWasMoved) {
    withBrush([&](SetTexture& panel) {
        stroke(100);
        ASSERT_TRUE(panel.beginPick("Ttwe"_code));
        // Three steps bring the edge from 160 to between 180 and 200. The second stroke has to
        // show the same edge, though it was painted after the handles had gone.
        for (int i = 0; i < 3; ++i) key(KeyChar::Right);
        key(KeyChar::Escape);
        stroke(200);
        for (const int y : {100, 200}) {
            EXPECT_GT(colourAt(180, y).red, 128) << y;
            EXPECT_LT(colourAt(200, y).red, 128) << y;
        }
    });
}

TEST_F(TexturedBand, IsPaintedAgainWhereItWasMoved) {
    using Settings = TextureSettings;
    // The flat mode is tried with both values of hookFloat, the other two modes with one each.
    const struct {
        int mode;
        bool hookFloat;
    } cases[] = {{Settings::TwoD, false},
                 {Settings::TwoD, true},
                 {Settings::Tangent, true},
                 {Settings::Autowrapped, false}};
    withBrush([&](SetTexture& panel) {
        const auto band = [&] {
            std::vector<int> reds;
            // The 220 samples stay 10 pixels inside both ends of the stroke, which runs from 60 to
            // 300.
            for (int x = 70; x < 290; ++x) reds.push_back(colourAt(x, 100).red);
            return reds;
        };
        // Recording must be on before the strokes, as the styles are compared at the end of each
        // case.
        SetStyleRecording(true);
        for (const auto& c : cases) {
            panel.settings.texture.mode = c.mode;
            panel.settings.texture.hookFloat = c.hookFloat;
            // Otherwise a case would begin with the placement that the one before it was moved to.
            panel.settings.forgetPlacement();
            panel.apply();
            stroke(100);
            const std::vector<int> before = band();
            ASSERT_TRUE(panel.beginPick("Ttwe"_code));
            for (int i = 0; i < 3; ++i) key(KeyChar::Right, ShiftKey);
            // Escape ends the handles, and with that the moved stroke is recorded as a style.
            key(KeyChar::Escape);
            const std::vector<int> moved = band();
            EXPECT_NE(moved, before) << c.mode << ' ' << c.hookFloat;

            room->setModified(false);
            // The band now reads from the new, unpainted room, so the comparison below can succeed
            // only if the recorded style carries the moved placement.
            room = ::Testing::openRoom();
            const auto& recorded = app.lasting<StyleRecorderImp>().recording().recorded().styles();
            // The last style is the one recorded when the handles ended, after the stroke had been
            // moved.
            ReapplyRecordedStyles({recorded.back()});
            EXPECT_EQ(band(), moved) << c.mode << ' ' << c.hookFloat;
        }
    });
}

TEST_F(TexturePane, TakesAPictureFromItsBeginningAndNoPlainOneAsAPanorama) {
    runProgram([&] {
        SetTexture& panel = useFile();
        EnableTexture(true);
        panel.settings.texture.hookX = panel.settings.texture.hookY = 7;  // where another one was cut out
        panel.apply();
        dropFiles(View::convert({5, 5}, paneControl(1), {}), {file});
        EXPECT_EQ(panel.settings.texture.hookX, 0);
        EXPECT_EQ(panel.settings.texture.hookY, 0);

        panel.settings.texture.type = TextureSettings::CubeMap;
        panel.apply();
        int alerts = 0;
        // The timer stands in for the user: it answers an alert if one is up and counts it, since
        // the drop itself can't go on until then.
        Timer user([&] { alerts += answer(1); });
        user.fireEvery(0.01);
        const std::filesystem::path strip = file.string() + ".strip.png";
        // A strip of 60 by 10 is six times as wide as high and is taken as a panorama. The plain
        // picture of 40 by 20 is refused with the one alert counted, and the strip's name remains.
        ASSERT_EQ(ImageExporter("PNGf"_code, strip).write(BitmapContext(60, 10, PixelForm::Rgbx).image()),
                  NoError);
        for (const auto& dropped : {strip, file})
            dropFiles(View::convert({5, 5}, paneControl(1), {}), {dropped});
        settle();
        EXPECT_EQ(alerts, 1);
        EXPECT_EQ(panel.settings.texture.cubeFilename, Zuv::TextFromPath(strip)) << "stays";
        std::filesystem::remove(strip);
        ResetAllTools();
    });
}

TEST_F(TexturePane, DamagedPictureIsNotOpenedAsADocumentToo) {
    runProgram([&] {
        EnableTexture(true);
        const std::filesystem::path damaged = std::filesystem::temp_directory_path() / "damaged.psd";
        // The file holds the signature of a PSD file and nothing after it, enough to be recognised
        // but not to be read.
        ASSERT_EQ(replaceFile(damaged, "8BPS"), NoError);
        int alerts = 0;
        Timer user([&] { alerts += answer(1); });
        user.fireEvery(0.01);
        dropFiles(View::convert({5, 5}, paneControl(1), {}), {damaged});
        settle();
        // One alert comes from the texture. A second would mean that the drop had been handed on
        // and opened as a document.
        EXPECT_EQ(alerts, 1);
        std::filesystem::remove(damaged);
        ResetAllTools();
    });
}

TEST_F(TexturePane, PictureThatWasMissingIsReadOnceItIsBack) {
    runProgram([&] {
        EnableTexture(true);
        SetTexture& panel = *TexturePanel();
        panel.settings.texture.type = TextureSettings::Image;
        panel.settings.texture.filename = Zuv::TextFromPath(file);
        // Saved first, because isThere loads the settings again each time.
        panel.save();
        const QuietApp quiet;
        const auto isThere = [&] {
            panel.load();
            panel.apply();
            return bool(panel.image());
        };
        const std::filesystem::path elsewhere = file.string() + ".away";
        std::filesystem::rename(file, elsewhere);
        EXPECT_FALSE(isThere());
        std::filesystem::rename(elsewhere, file);
        // The path is the same as in the failed attempt, so that failure must not be remembered
        // for it.
        EXPECT_TRUE(isThere());
        ResetAllTools();
    });
}

TEST_F(TexturePane, PreviewShowsWhereNoiseRuns) {
    runProgram([&] {
        EnableTexture(true);
        SetTexture& panel = *TexturePanel();
        panel.settings.texture.type = TextureSettings::PlaneNoise;
        // Gives the middle row of the preview as it stands on the screen, three bytes to a pixel.
        // It has to settle first, or the screen would still show the former noise.
        const auto previewOf = [&](const Zuv::Vector<3>& normal) {
            panel.settings.texture.planeNormal = normal;
            panel.apply();
            settle();
            const View preview = paneControl(3);
            const Point left = View::convert({0, preview.bounds().height / 2}, preview, {});
            const Image all = screen();
            const auto pixels = all.pixels(PixelForm::Rgb);
            // On a screen 1000 pixels wide, the place 10, 2 begins at byte 3 * (2 * 1000 + 10) =
            // 6030.
            const auto row = pixels.begin() + 3 * (int(left.y) * all.width() + int(left.x));
            return std::vector(row, row + 3 * int(preview.bounds().width));
        };
        EXPECT_NE(previewOf({0, 0, 1}), previewOf({0, 1, 0}));
        ResetAllTools();
    });
}

TEST_F(TexturePane, IsThereAgainAfterARestart) {
    runProgram([&] {
        EnableTexture(true);
        dropFiles(View::convert({5, 5}, paneControl(1), {}), {file});
        TexturePanel()->settings.texture.mode = TextureSettings::Autoplane;
        // Nothing here saves the panel, so the end of the run has to keep these settings.
        TexturePanel()->settings.setHScale(2);
    });
    // The first session must be over before another can start within the same test.
    endSession();
    // The using declaration makes runProgram public, so that the test can call it on an object of
    // its own.
    struct NextRun : ::Testing::Session {
        using Session::runProgram;
    };
    NextRun().runProgram([&] {
        const TextureSettings& texture = TexturePanel()->settings.texture;
        EXPECT_EQ(texture.type, TextureSettings::Image);
        EXPECT_EQ(texture.filename, Zuv::TextFromPath(file));
        EXPECT_EQ(texture.mode, TextureSettings::Autoplane);
        EXPECT_EQ(texture.vScale, 2) << "both scales change together";
        EnableTexture(false);
        EXPECT_TRUE(GetCurrentTextureTool());
        ResetAllTools();
    });
}

}  // namespace
