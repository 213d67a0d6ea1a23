/*
 * Runs categories whose styles include commands, that are broken off halfway, or that paint on a
 * cube map. The tables of cases each open a fresh document, run a category by a click, check the
 * outcome, undo once and close the document again. Questions that come up during a run are
 * answered by a timer, because the click doesn't return until the run is over. The global run
 * flags, the tool and the brush have to be back in their resting state afterwards.
 */
#include <functional>

#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/multifill/tests/multifilltool.h"
#include "tessavel/tools/texture/settexture.h"
#include "toolkit/progress.h"
#include "tvlmain/compositing/currentlayer.h"
#include "tvlmain/multifill/multifill.h"
#include "tvlmain/multifill/runflags.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/testing/flatcutout.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

TEST_F(MultiFillTool, CommandsWorkOnLayersAndPicture) {
    // The two points keep the checks apart: sign lies within the cutout that is laid for command
    // 4, wall lies outside it.
    constexpr PixelPoint wall{5, 50}, sign{15, 15};
    constexpr RgbaPixel grey{192, 192, 192, 255}, white{255, 255, 255, 255};
    using Room = MacVumoDocument;
    // The returned lambda outlives this call, so it holds the layer number by value.
    const auto isCurrent = [](int layer) { return [=](Room& room) { return room.currentLayer == layer; }; };
    // Each row has the commands to run and a check of the document after them. Rows with two
    // commands test the second on what the first has left: after 6 the top layer is current and 8
    // leaves it so, and 10 shows again what 11 has hidden. The unknown command -1 has to leave the
    // layers as they are.
    const struct {
        std::vector<int> commands;
        std::function<bool(Room&)> isDone;
    } cases[] = {
        // They begin with three layers. All is grey on the one in the middle, which is the current one.
        {{1}, [=](Room& room) { return room.compositeColourAt(wall.x, wall.y) == grey; }},
        {{2}, [=](Room& room) { return room.compositeColourAt(wall.x, wall.y) == white; }},
        {{3}, [](Room&) { return bool(TexturePanel()->settings.captured().image); }},
        {{4},
         [=](Room& room) {
             return room.layers.size() > 3 && room.floatingCutouts->isEmpty() &&
                    room.compositeColourAt(sign.x, sign.y).red == 200;
         }},
        {{5}, [](Room& room) { return room.layers.size() == 4 && room.currentLayer == 3; }},
        {{6}, isCurrent(2)},
        {{6, 8}, isCurrent(2)},
        {{7}, isCurrent(0)},
        {{7, 9}, isCurrent(0)},
        {{8}, isCurrent(2)},
        {{9}, isCurrent(0)},
        {{11}, [](Room& room) { return !room.layers[1].visible; }},
        {{11, 10}, [](Room& room) { return room.layers[1].visible; }},
        {{12},
         [](Room& room) {
             // The amount 25 in the style is a percentage, hence the opacity 0.25.
             return room.layers[1].blendType == int(BlendType::Multiply) && room.layers[1].opacity == 0.25f;
         }},
        {{13}, [](Room& room) { return room.layers.size() == 5; }},
        {{14, -1}, [](Room& room) { return room.layers.size() == 3 && room.currentLayer == 1; }},
    };
    runProgram([&] {
        openLibrary();
        for (const auto& c : cases) {
            // Each case has a category of its own, so styles from earlier rows don't run again.
            const std::wstring name = L"Case " + std::to_wstring(&c - cases);
            SCOPED_TRACE(testing::Message() << "command " << c.commands.front());
            const auto room = ::Testing::openRoom({.width = 80, .height = 60});
            AppendNewLayer(*room);
            AppendNewLayer(*room);
            // With the middle one of three layers current, a step up gives 2 and a step down gives
            // 0.
            room->currentLayer = 1;
            // The undo buffer is made after the two layers are appended, so they belong to the
            // starting state: undoing the run must lead back to three layers, not to one.
            room->paintingState.setUndoBuffer(NewUndoBuffer(*room));
            const auto cutouts = Zuv::MakeHandle<Cutouts>();
            if (c.commands.front() == 4) {
                // The square from (10, 10) to (20, 20) encloses the point sign at (15, 15), where
                // red 200 is expected once the cutout is part of the picture.
                const Zuv::IntExtent place({10, 10}, {20, 20});
                cutouts->all.insert(Zuv::MakeHandle<FlatCutout>(
                    1, Zuv::MakeHandle<FlatData>(*room, place, RgbPixel{200, 0, 0}, 0, 0)));
                room->floatingCutouts = cutouts;
            }

            // 0xC0 is 192 in each channel, the grey that the checks compare with.
            addStyle(name.c_str(), L"0", Fill, 0xC0C0C0);
            for (const int& command : c.commands) {
                // The position in the vector plus one gives the name: {6, 8} becomes "1" and "2"
                // after the fill "0".
                const std::wstring place = std::to_wstring(&command - c.commands.data() + 1);
                TsvStyle& style = addCommand(name.c_str(), place.c_str(), command);
                // Every command gets the blend keys, though only the check for 12 looks at them.
                // They come after addCommand's own reading, so the keys are read once more.
                style.setInt(L"LayerBlendType", int(BlendType::Multiply));
                style.setInt(L"LayerBlendAmount", 25);
                style.readStyleKeys();
            }
            choose(name.c_str());
            clickMiddle(*app.frontDocumentView());
            EXPECT_TRUE(c.isDone(*room));
            // One undo must take back the fill and all commands together.
            key('z', CommandKey);
            EXPECT_EQ(room->layers.size(), 3u);
            EXPECT_FALSE(room->paintingState.canUndo());
            room->setModified(false);
            room->closeWindows();
        }
    });
}

// Taking textures from the picture lasts until the user breaks it off.
struct EscapePressed final : MultiFillTools {
    EscapePressed() { install(); }
    void captureTexture(VumoDocument&, PixelPoint) override {
        // The key is put in the queue first and the loop then waits until the program notices it.
        // Without the key the loop would never end.
        keyAhead(KeyChar::Escape);
        while (!::UserCancelled()) {
        }
    }
};

TEST_F(MultiFillTool, GoesOnOrEndsAsTheUserSaysWhenBrokenOff) {
    constexpr int yes = 1, no = 2;
    // The first style paints red, the second is where the run is interrupted, the third paints
    // blue. So red at the end means that the run stopped, and blue that it went on.
    const struct {
        bool byMissingPicture;  // else by Escape
        int answer;
        RgbaPixel colour;
    } cases[] = {{false, no, {255, 0, 0, 255}},
                 {false, yes, {0, 0, 255, 255}},
                 {true, no, {255, 0, 0, 255}},
                 {true, yes, {0, 0, 255, 255}}};
    runProgram([&] {
        openLibrary();
        addStyle(L"Escape", L"1", Fill, Red);
        addCommand(L"Escape", L"2", 3);
        addStyle(L"Escape", L"3", Fill, Blue);
        addStyle(L"Missing", L"1", Fill, Red);
        TsvStyle& grain = addStyle(L"Missing", L"2", L"2003,0,1,0,1,0", Green);
        grain.setInt(L"Grain\\Type", 2);
        // No such file exists, so loading this style raises the question about the missing
        // picture.
        grain.setString(L"Grain\\CubeFilename", L"/nowhere/grain.png");
        grain.readStyleKeys();
        addStyle(L"Missing", L"3", Fill, Blue);

        // Stays in place for all rows, but matters only for the category with command 3, which
        // takes a texture.
        const EscapePressed escape;
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message() << (c.byMissingPicture ? "missing, " : "Escape, ") << c.answer);
            const auto room = ::Testing::openRoom({.width = 80, .height = 60});
            SetBrushSize(BrushPanel()->settings, 33);
            choose(c.byMissingPicture ? L"Missing" : L"Escape");
            MultiFillPanel()->settings.setOption(&MultiFillSettings::suspendDrawing, true);
            // Switched on just where the run is stopped: even then the tool must stay the
            // multi-fill tool, since the last style was never reached.
            MultiFillPanel()->settings.setOption(&MultiFillSettings::selectLast, c.answer == no);
            std::vector<int> answers{c.answer};             // from the last question on
            if (c.byMissingPicture) answers.push_back(no);  // to the name of the file that isn't there
            // Answers are taken from the back and dropped only once one was accepted, so a
            // question that isn't ready is tried again at the next tick. For the missing picture
            // with yes the list is {1, 2}: 2 answers the file question, then 1 lets the run go on.
            Timer user([&] {
                if (!answers.empty() && isAsking() && answer(answers.back())) answers.pop_back();
            });
            user.fireEvery(0.01);
            clickMiddle(*app.frontDocumentView());
            user.stop();
            // An answer left over would mean that a question never came.
            EXPECT_TRUE(answers.empty());
            EXPECT_EQ(room->compositeColourAt(5, 50), c.colour);
            EXPECT_EQ(Toolbox().toolMode, ToolMode::MultiFill);
            EXPECT_EQ(BrushPanel()->settings.brush.size, 33);
            // All three flags are global and have to be down whether the run finished or was
            // stopped.
            EXPECT_FALSE(MultiFillRunning || MultiFillSuspendDrawing || MultiFillAlertsCancellable);
            key('z', CommandKey);
            EXPECT_EQ(room->compositeColourAt(5, 50), (RgbaPixel{255, 255, 255, 255}));
            room->setModified(false);
            room->closeWindows();
        }
    });
}

TEST_F(MultiFillTool, PaintsPanoramas) {
    runProgram([&] {
        openLibrary();
        constexpr int side = 256;
        // The six faces lie side by side, so the picture is 1536 by 256 pixels.
        const auto room = ::Testing::openRoom({CameraKind::CubeMap, 0, side});
        addStyle(L"Walls", L"1 ground", Fill, Red);
        TsvStyle& line = addStyle(L"Walls", L"2 line", Brush, Green);
        // The stroke is recorded for 768 by 128, half the picture each way. Its points (50, 64)
        // and (90, 64) therefore land at (100, 128) and (180, 128), and the check at (150, 129)
        // falls on the line.
        line.setStrokes(L"Stroke", {{{{50, 64, 1, 0}, {50, 64, 1, 0}, {90, 64, 1, 0}}, 3 * side, side / 2}});
        line.readStyleKeys();
        choose(L"Walls");
        click(middleOf(app.frontDocumentView()->contentView()));
        // Looks at one pixel near the left edge of each face, at x 5, 261 and so on up to 1285:
        // the fill has to cover all faces, not just the one that was clicked.
        for (int face = 0; face < 6; ++face)
            EXPECT_EQ(room->compositeColourAt(face * side + 5, 250), (RgbaPixel{255, 0, 0, 255})) << face;
        EXPECT_GT(room->compositeColourAt(150, 129).green, 200) << "the line spans the larger picture";
        key('z', CommandKey);
        EXPECT_EQ(room->compositeColourAt(5, 250), (RgbaPixel{255, 255, 255, 255}));
    });
}

}  // namespace
