/*
 * Makes the first strokes and clicks that a user might make on a page, and checks what the
 * document window's status line says about them. Most tests follow one path: choose a tool, draw
 * near the middle of the view, and compare the status text with a message looked up by its number.
 * Blank pages come from openPage and show strokes that change nothing, while the room of openRoom
 * has things that can hide a cutout. The order counts within a test, since undoing and repeating
 * refer to the last stroke.
 */
#include <gtest/gtest.h>

#include "platform/testing/driver.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/fade/setfade.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/light/setlight.h"
#include "tessavel/tools/multicutout/setmulticutout.h"
#include "tessavel/tools/pen/setpen.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/water/setwater.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/messages.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class FirstStrokes : public testing::Test, protected ::Testing::Session {
protected:
    // The text is looked up in the window of the view that is passed, so with two documents open
    // each is asked for its own message.
    static std::wstring status(const VumoView& view) {
        constexpr int position = 3;
        return Control(view.window().findControl({"TSVL"_code, position})).text();
    }
    // Just inside the edge of a letter.
    static PixelPoint pixelOfText(const VumoDocument& document) {
        // Rows are searched from the top and each from the left, so the first hit lies on the
        // upper edge of a letter. One pixel further right and down is inside it.
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                // A new handle for each pixel starts out empty, so a set one means that there is a
                // cutout at this very pixel.
                Zuv::Handle<CFloatingCutoutItem> text;
                document.floatingCutouts->cutoutAt(text, {x, y}, 0, true);
                if (text) return {x + 1, y + 1};
            }
        return {};
    }
    // Below its middle: in panoramas that is the ground.
    static void drawIn(const VumoView& view) {
        // The stroke starts 60 below the middle and runs 40 to the right and 10 down.
        const Point middle = middleOf(view.contentView());
        drag({middle.x, middle.y + 60}, {middle.x + 40, middle.y + 70});
    }
    static Zuv::Handle<MacVumoDocument> openPage(int kind) {
        const auto document = Zuv::MakeHandle<MacVumoDocument>();
        // A cube map has six square faces in a row, and 6 × 128 gives the width of 768.
        document->createNew(kind == NewDocumentParams::CubeMap ? BlankParams(768, 128, kind)
                                                               : BlankParams(320, 240, kind));
        ::Testing::openInWindow(document);
        return document;
    }
};

// The kind is a template argument and not a parameter, so that each instance fits the table's
// pointer to a function without arguments.
template <int kind>
void setLight() {
    ChooseTool(ToolMode::Light);
    LightPanel()->settings.light.dirMode = kind;
    // Writing to the settings isn't enough by itself. The panel has to apply them before the next
    // stroke.
    LightPanel()->apply();
}
template <int kind>
void filter() {
    ChooseEffect(EffectType::Filter);
    FilterPanel()->settings.filter.kind = kind;
    FilterPanel()->apply();
}

// On pages without depth many tools find nothing to do as they stand at first.
TEST_F(FirstStrokes, SayWhyThePictureStaysAsItWas) {
    // Names without a number count on from the one before: Edges is 90211, Filter 90214, Smear
    // 90223 and Grain 90226. A name put in between would shift those after it up to the next
    // number given.
    enum : std::uint32_t {
        Nothing = 90210,
        Edges,
        Lamp = 90213,
        Filter,
        Paint,
        Light = 90222,
        Smear,
        Mixing,
        Fade,
        Grain,
        LampReach = 90229,
        NoColour = 90231,
    };
    const struct {
        const char* what;
        void (*choose)();
        std::uint32_t reason;
    } cases[] = {
        {"white paint on white",
         [] {
             SetRecolourColour({255, 255, 255});
         },
         Nothing},
        {"the picture's own colours", [] { SetRecolourAmount(0); }, NoColour},
        {"edges", [] { ChooseEffect(EffectType::Edge); }, Edges},
        {"parallel light", setLight<LightParameters::Directional>, Light},
        {"lamp", setLight<LightParameters::Point>, Lamp},
        {"cone", setLight<LightParameters::Cone>, Lamp},
        {"tube", setLight<LightParameters::Line>, Lamp},
        {"brightness", filter<FilterSettings::Brightness>, Filter},
        {"hue", filter<FilterSettings::Hue>, Filter},
        {"own filter", filter<FilterSettings::Custom>, Filter},
        {"restore", [] { ChooseEffect(EffectType::Restore); }, Paint},
        {"smear",
         [] {
             // Without pigment the stroke can only smear what is there, and on an evenly white
             // page that changes nothing.
             WaterPanel()->settings.water = {.smear = 95, .pigment = 0};
             ChooseEffect(EffectType::Water);
         },
         Smear},
        {"screen", [] { SetBlendMode(int(BlendType::Screen)); }, Mixing},
        {"lamp that hangs high",
         [] {
             // This is set before setLight, which changes the kind of light, leaves the height
             // alone and then applies both.
             LightPanel()->settings.light.centrePickOffset = 1e6;
             setLight<LightParameters::Point>();
         },
         LampReach},
        {"light on white",
         [] {
             // Screen can only brighten, and white has no room for that: 255 stays 255 under
             // whatever light. So the mixing is named as the reason, not the lamp.
             SetBlendMode(int(BlendType::Screen));
             LightParameters& light = LightPanel()->settings.light;
             light.centrePickOffset = 300;
             light.fixedRange = true;
             setLight<LightParameters::Point>();
         },
         Mixing},
        {"mist",
         [] {
             // The fade begins at 1e6, far beyond anything on a flat page, so no pixel is touched
             // by it.
             FogPanel()->settings.fog.none = 1e6;
             FogPanel()->settings.fog.full = 2e6;
             ToggleFog(0, true);
         },
         Fade},
        {"dark places",
         [] {
             // Inverted, the grain takes effect in the dark places, and a white page has none.
             GrainPanel()->settings.grain = {.type = GrainSettings::Rgb, .invert = true};
             EnableGrain();
         },
         Grain},
    };
    runProgram([&] {
        for (const int kind : {NewDocumentParams::Plan, NewDocumentParams::CubeMap}) {
            const auto document = openPage(kind);
            const VumoView& view = *document->views()[0];
            for (const auto& c : cases) {
                SCOPED_TRACE(std::string(c.what) + " in " + std::to_string(kind));
                // Cases set only what they need and take the rest from the defaults, so the traces
                // of the case before have to go first.
                ResetAllTools();
                c.choose();
                drawIn(view);
                EXPECT_EQ(status(view), Zuv::MessageText(c.reason));
                // A stroke without effect mustn't leave an empty step to undo, nor make the
                // document ask to be saved.
                EXPECT_FALSE(document->paintingState.canUndo());
                EXPECT_FALSE(document->isModified());
                // Should a case have painted after all, its stroke is taken back before the next
                // one starts.
                key(U'z', CommandKey);
            }
        }
    });
}

TEST_F(FirstStrokes, SayWhereCutoutsHaveGone) {
    constexpr std::uint32_t behind = 90216, dragThem = 90218, tooSmall = 90219, covered = 90227;
    // The drags below reach 150 to either side of the middle, so the workspace gets a fixed size
    // before the program runs.
    setWorkspaceSize(1280, 800);
    runProgram([&] {
        ResetAllTools();
        ChooseTool(ToolMode::Cutout);
        SetCutoutKind(true);
        CutoutPanel()->settings.setText(L"Palm");
        CutoutPanel()->settings.setSize(300);
        CutoutPanel()->apply();
        const auto room = ::Testing::openRoom(), panorama = openPage(NewDocumentParams::CubeMap);
        const struct {
            const VumoDocument& document;
            double up;
            std::uint32_t reason;
        } cases[] = {{*panorama, 150, tooSmall}, {*room, 20, behind}, {*room, 150, behind}};
        for (const auto& [document, up, reason] : cases) {
            const VumoView& view = *static_cast<const MacVumoDocument&>(document).views()[0];
            // The panorama was opened last and lies in front, so the window that is meant has to
            // be selected for the mouse and the keys.
            view.window().select();
            const Point middle = middleOf(view.contentView());
            // The drag ends above its start. The larger the value of up, the further it goes: 150
            // gives a drag of 300 in height.
            drag({middle.x, middle.y + 150}, {middle.x, middle.y - up});
            EXPECT_EQ(PlacedCutouts(document)->cutoutCount(), 1);
            EXPECT_EQ(status(view), Zuv::MessageText(reason));
            // A click where the drag began places a second cutout, one that can be seen, so the
            // message has to go away.
            click({middle.x, middle.y + 150});
            EXPECT_EQ(PlacedCutouts(document)->cutoutCount(), 2);
            EXPECT_NE(status(view), Zuv::MessageText(reason));
            // One undo for each of the two cutouts brings the count back to 0, which the next case
            // in the same document relies on.
            key(U'z', CommandKey);
            key(U'z', CommandKey);
        }
        const VumoView& view = *room->views()[0];
        // The cutout tool is still in hand, so this stroke places one cutout. The grid below adds
        // four to it, which makes 5.
        drawIn(view);
        MultiCutoutPanel()->settings.record.mode = MultiCutoutSettings::Grid;
        ChooseTool(ToolMode::MultiCutout);
        drawIn(view);
        EXPECT_EQ(PlacedCutouts(*room)->cutoutCount(), 5);
        // The four cutouts of the grid go in a single step. One is left, and the click that
        // follows adds none, since a grid has to be dragged.
        key(U'z', CommandKey);
        click(middleOf(view.contentView()));
        EXPECT_EQ(PlacedCutouts(*room)->cutoutCount(), 1);
        EXPECT_EQ(status(view), Zuv::MessageText(dragThem));

        // The remaining cutout is the one whose letters are searched for here.
        const PixelPoint onText = pixelOfText(*room);
        ChooseTool(ToolMode::Brush);
        click(::Testing::onWorkspace(view, onText.x, onText.y));
        EXPECT_EQ(status(view), Zuv::MessageText(covered));
        // At position 0 the cutouts lie below the layer that is painted on, so the same click now
        // shows.
        room->cutoutLayerPosition = 0;
        click(::Testing::onWorkspace(view, onText.x, onText.y));
        EXPECT_NE(status(view), Zuv::MessageText(covered)) << "now the layer lies above them";
    });
}

TEST_F(FirstStrokes, ThatHaveLeftNothingAreDoneAgainWithOtherSettings) {
    runProgram([&] {
        constexpr std::uint32_t keepsPicture = 90214;
        const auto document = openPage(NewDocumentParams::Plan);
        VumoView& view = *document->views()[0];
        ResetAllTools();
        filter<FilterSettings::Brightness>();
        // At its first setting the filter changes nothing, yet the stroke has to be remembered, or
        // the command to repeat it would have nothing to work on.
        drawIn(view);
        FilterPanel()->settings.filter.brightness = -50;
        FilterPanel()->apply();
        key(U'r', CommandKey);
        // This pixel lies on the path of the stroke. The page is white there, and a brightness of
        // -50 takes its red below 200.
        const auto isDarkened = [&] { return document->compositeColourAt(167, 145).red < 200; };
        EXPECT_TRUE(isDarkened());
        EXPECT_NE(status(view), Zuv::MessageText(keepsPicture));
        FilterPanel()->settings.filter.brightness = 0;
        FilterPanel()->apply();
        // Repeating first takes back the stroke that darkened, then paints with a brightness of 0.
        // That leaves nothing, so the page is white again.
        key(U'r', CommandKey);
        EXPECT_FALSE(isDarkened());
        EXPECT_EQ(status(view), Zuv::MessageText(keepsPicture)) << "in place of the one that darkened it";
        // The empty stroke made no step of its own, so the one it replaced can still be redone. A
        // single undo then empties the list, which shows that the repeats haven't piled up.
        key(U'z', CommandKey | ShiftKey);
        EXPECT_TRUE(isDarkened());
        key(U'z', CommandKey);
        EXPECT_FALSE(isDarkened());
        EXPECT_FALSE(document->paintingState.canUndo());
    });
}

TEST_F(FirstStrokes, TellWhatTheUserCantSee) {
    constexpr std::uint32_t keepsPicture = 90214, clickToEnd = 90228, noColour = 90231;
    runProgram([&] {
        const auto document = openPage(NewDocumentParams::Plan);
        const VumoView& view = *document->views()[0];
        ResetAllTools();
        click(named(L"New layer"));
        filter<FilterSettings::Brightness>();
        drawIn(view);
        EXPECT_EQ(status(view), Zuv::MessageText(keepsPicture)) << "but the layer has a copy of it now";
        // The filter would still be on, so the ordinary paint is put back before the pen is tried.
        ChooseEffect(EffectType::Paint);
        ChooseTool(ToolMode::Pen);
        SetPenType(PenPanel()->settings, PenRectangle);
        // The first click only starts the rectangle, and the message tells how to end it. Escape
        // then drops it, so that it doesn't run into the next tool.
        click(middleOf(view.contentView()));
        EXPECT_EQ(status(view), Zuv::MessageText(clickToEnd));
        key(KeyChar::Escape);

        ChooseTool(ToolMode::Cutout);
        SetCutoutKind(true);
        CutoutPanel()->settings.setText(L"Palm");
        CutoutPanel()->apply();
        for (const int amount : {0, 100}) {
            SetRecolourAmount(amount);
            click(middleOf(view.contentView()));
            // Both turns are checked in one line: at 0 the message about colour has to appear, and
            // at 100 it mustn't.
            EXPECT_EQ(status(view) == Zuv::MessageText(noColour), amount == 0);
        }
    });
}

// A page counts in pixels. A drawing without a unit may be as narrow, but shows something larger.
TEST_F(FirstStrokes, HaveAUnitBesideTheirLengths) {
    runProgram([&] {
        openPage(NewDocumentParams::Plan);
        EXPECT_EQ(FrontLengthSymbol(), L"px");
        // The room opens in front of the page, so the same call now answers for another document.
        const auto drawing = ::Testing::openRoom({.kind = CameraKind::Parallel});
        EXPECT_EQ(FrontLengthSymbol(), L"mm");
        ProjectionParams camera = drawing->camera;
        // The unit is changed in a copy of the camera and handed back as a whole. Which symbol
        // follows is left open, as long as it isn't pixels.
        camera.lengthUnit = Zuv::NoLengthUnit;
        drawing->setProjectionParams(camera);
        EXPECT_NE(FrontLengthSymbol(), L"px");
    });
}

}  // namespace
