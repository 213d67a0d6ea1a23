/*
 * Drives the recorder with mouse, pen, key and menu input, then compares pixels, stroke counts and
 * undone marks with what is expected. The tests of the fixture work inside runProgram: they make
 * blank documents, switch recording on, paint, and often paint the record again in another
 * document. Input and repainting go to the front document, so the order in which documents are
 * made or shown matters. The last test needs no program and checks the scaling of points alone.
 */
#include "tessavel/stylerecorder/stylerecorder.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "platform/control.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/testing/driver.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/stylerecorder/saverecordedstyles.h"
#include "tessavel/stylerecorder/stylerecorderimp.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/pen/setpen.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/document/documentoperation.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

class StrokeRecorder : public testing::Test, protected ::Testing::Session {
protected:
    static Zuv::Handle<MacVumoDocument> blank(int width, int height, int kind = NewDocumentParams::Plan) {
        const auto document = Zuv::MakeHandle<MacVumoDocument>();
        document->createNew(BlankParams(width, height, kind));
        document->layers.clear();
        document->prepareForEditing();
        ::Testing::openInWindow(document);
        // The new document is now the front one, so the strokes and repainting that follow go to
        // it until another is shown.
        return document;
    }
    RgbaPixel colourAt(const Zuv::Handle<MacVumoDocument>& document, int x, int y) {
        return *document->compositeColourPixel(x, y, tile);
    }
    void stroke(double x1, double y1, double x2, double y2) {
        const VumoView& view = *app.frontDocumentView();
        drag(::Testing::onWorkspace(view, x1, y1), ::Testing::onWorkspace(view, x2, y2));
    }
    std::wstring recorded() {
        std::wstring all;
        // Gives the last four characters of each name and the number of strokes, as in "0001:2
        // 0002:1 ". Undone strokes are counted too. A name must have at least four characters,
        // which the four-digit numbers of the recorder ensure.
        for (const auto& style : recorder().recording().recorded().styles())
            all += style->name().substr(style->name().size() - 4) + L':' +
                   std::to_wstring(style->strokes.size()) + L' ';
        return all;
    }
    StyleRecorderImp& recorder() { return app.lasting<StyleRecorderImp>(); }
    // The numbers are those the palette attaches its controls to: 2 is the check box for
    // recording, 4 saves and 8 paints again.
    void press(int button) { click(recorder().window().findControl({program().signature, button})); }
    static void keepPicture(const char* name) {
        // Pictures are written only when the environment variable PICTURES names a folder.
        if (const char* folder = std::getenv("PICTURES")) savePicture(fs::path(folder) / name);
    }

    TileHandle tile;
};

constexpr RgbaPixel Red{255, 0, 0, 255}, Blue{0, 0, 255, 255};

TEST_F(StrokeRecorder, StrokesArePaintedAgainInPicturesOfOtherSizes) {
    runProgram([&] {
        const auto first = blank(200, 100);
        recorder().show();
        press(2);
        ASSERT_TRUE(IsStyleRecording());
        ChooseTool(ToolMode::Brush);
        stroke(20, 20, 60, 20);
        stroke(20, 40, 60, 40);
        EXPECT_EQ(recorded(), L"0001:2 ") << "the same settings";
        // Another colour means other settings, so the next stroke starts style 0002, and the one
        // after it joins that style.
        SetRecolourColour({0, 0, 255});
        stroke(20, 60, 60, 60);
        stroke(20, 80, 60, 80);
        EXPECT_EQ(recorded(), L"0001:2 0002:2 ");
        // Takes back the stroke at y = 80. It stays in the record with its mark, so the counts
        // don't change, but it must not be painted again.
        ASSERT_TRUE(chooseFromMenuBar("undo"_code));
        keepPicture("recorder.png");

        for (const int kind : {+NewDocumentParams::Plan, +NewDocumentParams::CubeMap}) {
            const auto other = blank(kind == NewDocumentParams::CubeMap ? 1200 : 400, 200, kind);
            // Positions grow with the document: at 400 by 200 both factors are 2, so the stroke
            // through (40, 20) is looked for at (80, 40).
            const double x = other->width() / 200.0, y = other->height() / 100.0;
            const RgbaPixel before = colourAt(other, int(40 * x), int(80 * y));
            press(8);
            EXPECT_EQ(colourAt(other, int(40 * x), int(20 * y)), Red);
            EXPECT_EQ(colourAt(other, int(40 * x), int(60 * y)), Blue);
            EXPECT_EQ(colourAt(other, int(40 * x), int(80 * y)), before) << "was undone";
            keepPicture(kind == NewDocumentParams::Plan ? "flat.png" : "panorama.png");
        }
        // Recording was on while the strokes were painted again, yet none of them was recorded a
        // second time.
        EXPECT_EQ(recorded(), L"0001:2 0002:2 ");
        EXPECT_TRUE(IsStyleRecording());
        const View again = recorder().window().findControl({program().signature, 8});
        EXPECT_TRUE(Control(again).isEnabled());
        // Marked as unmodified, so that closing them doesn't stop to ask about changes.
        for (const auto& document : app.documents()) document->setModified(false);
        ASSERT_TRUE(chooseFromMenuBar("cloA"_code));
        EXPECT_FALSE(Control(again).isEnabled()) << "there is no picture left";
        EXPECT_EQ(Toolbox().recolourColour.blue, 255) << "the tools are as before";
    });
}

TEST_F(StrokeRecorder, StrokesOfThePensOtherEndTakePaintAwayAgain) {
    runProgram([&] {
        blank(200, 100);
        recorder().show();
        SetStyleRecording(true);
        ChooseTool(ToolMode::Brush);
        stroke(20, 20, 60, 20);
        // The pen is turned round for the second stroke, which goes over the first and takes its
        // paint away. The third, lower down, is made with the usual end again.
        holdPen(1, true);
        stroke(20, 20, 60, 20);
        holdPen({});
        stroke(20, 80, 60, 80);
        const auto other = blank(200, 100);
        const RgbaPixel before = colourAt(other, 40, 20);
        press(8);
        // The two strokes at y = 20 cancel out in the other document as well, so the pixel there
        // looks as it did before. The one at y = 80 remains.
        EXPECT_EQ(colourAt(other, 40, 20), before);
        EXPECT_NE(colourAt(other, 40, 80), before);
        // Storing the turned pen's stroke switches the effect for a moment, and painting again
        // applies styles with either effect; neither may leave a trace in the user's tools.
        EXPECT_EQ(Toolbox().effectType, EffectType::Paint);
    });
}

TEST_F(StrokeRecorder, StrokesOfThePensOtherEndAreAsWideAgainWithEachTool) {
    runProgram([&] {
        const auto unpainted = [&](const Zuv::Handle<MacVumoDocument>& document) {
            int count = 0;
            for (int y = 0; y < 100; ++y)
                for (int x = 0; x < 200; ++x) count += colourAt(document, x, y) != Red;
            // Counts the pixels that aren't pure red, of 20000 in all: 0 after the fill, and
            // afterwards as many as the turned pen has laid bare, even in part.
            return count;
        };
        SetRecolourColour({255, 0, 0});
        for (const ToolMode tool : {ToolMode::Brush, ToolMode::Pen, ToolMode::Painter, ToolMode::Stamp}) {
            recorder().show();
            SetStyleRecording(true);
            const auto first = blank(200, 100);
            ChooseTool(ToolMode::Fill);
            click(::Testing::onWorkspace(*app.frontDocumentView(), 100, 50));
            EXPECT_EQ(unpainted(first), 0);
            ChooseTool(tool);
            holdPen(1, true);
            stroke(60, 50, 140, 50);
            holdPen({});
            const int wide = unpainted(first);
            EXPECT_GT(wide, 50) << int(tool);
            const auto other = blank(200, 100);
            // Styles of the tools tried before are still in the recorder and get painted too. That
            // does no harm, because the fill recorded for this tool covers them before its own
            // stroke comes.
            press(8);
            // A fifth either way is allowed: if 500 pixels were laid bare at first, 400 to 600
            // will do.
            EXPECT_NEAR(unpainted(other), wide, wide / 5) << int(tool);
        }
    });
}

// Each click makes it longer, and Return or another tool end it.
TEST_F(StrokeRecorder, APolygonIsOneStroke) {
    runProgram([&] {
        recorder().show();
        SetStyleRecording(true);
        SetPenType(PenPanel()->settings, PenPolyline);
        SetPenFilled(PenPanel()->settings, true);
        // At half strength, a shape laid down twice looks different from one laid down once, so
        // the comparison at the end would show a repeated click.
        SetFade(50);
        for (const int kind : {+NewDocumentParams::Plan, +NewDocumentParams::CubeMap})
            for (const bool closes : {true, false}) {
                const int width = kind == NewDocumentParams::Plan ? 200 : 600;
                // Two equal documents: the first is painted by hand, the second by the recorder.
                // The second was opened last, so the first has to be brought to the front before
                // the clicks.
                const auto first = blank(width, 100, kind), second = blank(width, 100, kind);
                first->showWindow();
                ChooseTool(ToolMode::Pen);
                const VumoView& view = *app.frontDocumentView();
                // Corners of a square of 50 by 50. Its right side, with (80, 50), is there after
                // the third click; its middle, (55, 45), is filled only when Return closes the
                // shape.
                for (const auto& [x, y] : {std::pair{30, 20}, {80, 20}, {80, 70}, {30, 70}})
                    click(::Testing::onWorkspace(view, x, y));
                if (closes)
                    key(KeyChar::Return);
                else
                    ChooseTool(ToolMode::Brush);
                // Four clicks have made one style with one stroke: record replaced the points of
                // that stroke as the polygon grew.
                EXPECT_EQ(recorded(), L"0001:1 ");
                EXPECT_NE(colourAt(first, 80, 50), colourAt(second, 80, 50));
                EXPECT_EQ(colourAt(first, 55, 45) != colourAt(second, 55, 45), closes);

                second->showWindow();
                press(8);
                int different = 0;
                for (int y = 0; y < 100; ++y)
                    for (int x = 0; x < width; ++x)
                        different += colourAt(first, x, y) != colourAt(second, x, y);
                EXPECT_EQ(different, 0) << kind << closes;

                // The polygon drawn by hand belongs to the first document, so that one must be in
                // front for undo to reach it and mark the recorded stroke.
                first->showWindow();
                ASSERT_TRUE(chooseFromMenuBar("undo"_code));
                const StyleCat& all = recorder().recording().recorded();
                EXPECT_TRUE(all.styles()[0]->strokes[0].undone);
                // Empties the recorder, so the next round starts at 0001 again and finds the same
                // text as this one.
                recorder().recording().recorded().removeStyle(*all.styles()[0]);
            }
    });
}

TEST_F(StrokeRecorder, EscapeWhileAStyleReadsItsPictureEndsPaintingAgain) {
    runProgram([&] {
        blank(200, 100);
        SetStyleRecording(true);
        SetTexture& texture = *TexturePanel();
        texture.settings.texture.type = TextureSettings::Image;
        texture.settings.texture.mode = TextureSettings::TwoD;
        texture.settings.texture.filename =
            Zuv::TextFromPath(fs::path(TEST_DATA) / "../../../../samples/styles/leaf.png");
        EnableTexture(true);
        texture.apply();
        ChooseTool(ToolMode::Fill);
        click(::Testing::onWorkspace(*app.frontDocumentView(), 20, 20));
        ASSERT_EQ(recorded(), L"0001:1 ");
        // Puts the texture back to its defaults, so that applying the recorded style has to bring
        // the picture in again.
        texture.reset(true);
        texture.apply();

        const auto other = blank(200, 100);
        const StyleItems styles{recorder().recording().recorded().styles()[0]};
        // Escape comes first on purpose: both rounds use the same document, and after a completed
        // painting there would be something to undo in either case.
        for (const bool escape : {true, false}) {
            std::this_thread::sleep_for(
                std::chrono::milliseconds(250));  // the key is looked for now and then
            if (escape) keyAhead(KeyChar::Escape);
            ReapplyRecordedStyles(styles);
            // After Escape nothing was painted, so there is nothing to undo; without it the fill
            // went through.
            EXPECT_EQ(other->paintingState.undoBuffer()->canUndo(), !escape);
            EXPECT_FALSE(Views().showsMessage(*other->views()[0])) << "what the fill has told is over";
        }
    });
}

TEST_F(StrokeRecorder, AsksOnceForTheFileOfATextureThatWasCutOut) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        EnableTexture(true);
        SetTexture& texture = *TexturePanel();
        texture.settings.texture.type = TextureSettings::Image;
        texture.apply();
        // The texture is picked up from the picture by dragging over it, so it has no file of its
        // own when the style is about to be stored.
        texture.clonePicker.toggle();
        stroke(100, 100, 200, 180);
        ChooseTool(ToolMode::Fill);
        SetStyleRecording(true);
        int dialogs = 0;
        // Looks for a dialog a hundred times a second and answers it with button 2. It has to run
        // on a timer, as the click below doesn't return while a dialog waits.
        Timer user([&] { dialogs += answer(2); });
        user.fireEvery(0.01);
        click(::Testing::onWorkspace(*app.frontDocumentView(), 80, 100));
        EXPECT_EQ(dialogs, 1);
        EXPECT_EQ(recorded(), L"0001:1 ");
        // Other settings, so the next click makes a second style with the same texture. The file
        // named for the first must serve again, without another question.
        SetFade(50);
        click(::Testing::onWorkspace(*app.frontDocumentView(), 80, 100));
        EXPECT_EQ(dialogs, 1) << "for another style";
        EXPECT_EQ(recorded(), L"0001:1 0002:1 ");
        ResetAllTools();
        room->setModified(false);
    });
}

TEST_F(StrokeRecorder, UndoOfSomethingElseLeavesTheStrokeRecorded) {
    runProgram([&] {
        const auto document = blank(200, 100);
        SetStyleRecording(true);
        ChooseTool(ToolMode::Brush);
        stroke(20, 20, 60, 20);
        const auto& strokes = recorder().recording().recorded().styles()[0]->strokes;
        // An undo step that isn't a stroke. The first undo takes back this one and must leave the
        // stroke's mark alone; the second reaches the stroke.
        DoDocumentOperation(document->paintingState, DocumentOperation::AutoLevels);
        ASSERT_TRUE(chooseFromMenuBar("undo"_code));
        EXPECT_FALSE(strokes[0].undone);
        ASSERT_TRUE(chooseFromMenuBar("undo"_code));
        EXPECT_TRUE(strokes[0].undone);
        ASSERT_TRUE(chooseFromMenuBar("redo"_code));
        EXPECT_FALSE(strokes[0].undone);
    });
}

TEST_F(StrokeRecorder, AnEditedTextTakesThePlaceOfTheFirst) {
    runProgram([&] {
        const auto document = blank(400, 200);
        SetStyleRecording(true);
        ChooseTool(ToolMode::Cutout);
        SetCutoutKind(true);
        const auto write = [](const wchar_t* text) {
            CutoutPanel()->settings.setText(text);
            CutoutPanel()->settings.setSize(100);
            CutoutPanel()->apply();
        };
        // One sign for each recorded stroke, in the order of the styles: plus for a live one,
        // minus for one that is undone.
        const auto live = [&] {
            std::wstring all;
            for (const auto& style : recorder().recording().recorded().styles())
                for (const StrokeRecord& stroke : style->strokes) all += stroke.undone ? L'-' : L'+';
            return all;
        };
        const VumoView& view = *app.frontDocumentView();
        write(L"Other");
        click(::Testing::onWorkspace(view, 100, 50));
        write(L"One");
        click(::Testing::onWorkspace(view, 200, 150));
        // Moving a text that was placed must not count as a stroke; the record still shows two.
        TheCutoutManager().moveSelectedCutout({10, 10, 0});
        ASSERT_EQ(live(), L"++");

        TheCutoutManager().editSelectedCutout();
        write(L"Two");
        ASSERT_TRUE(chooseFromMenuBar("reAp"_code));
        // "Other" stays, "One" is marked as undone because "Two" has replaced it, and "Two" is
        // added at the end.
        EXPECT_EQ(live(), L"+-+");
        ASSERT_TRUE(chooseFromMenuBar("undo"_code));
        // One undo turns both marks round: "One" is back and "Two" is gone.
        EXPECT_EQ(live(), L"++-");
        ASSERT_TRUE(chooseFromMenuBar("redo"_code));
        EXPECT_EQ(live(), L"+-+");
        write(L"Three");
        ASSERT_TRUE(chooseFromMenuBar("reAp"_code));
        // "One" and "Two" are both replaced by now; "Other" and "Three" are live, which agrees
        // with the two cutouts counted in the document.
        EXPECT_EQ(live(), L"+--+");
        EXPECT_EQ(PlacedCutouts(*document)->cutoutCount(), 2);
        ResetAllTools();
    });
}

TEST_F(StrokeRecorder, SavedStylesTakeFreeNumbersAndLeaveTheRecorder) {
    const fs::path file = fs::temp_directory_path() / "recorded.xml";
    runProgram([&] {
        auto& libraries = app.lasting<StyleLibraries>();
        // The other libraries are closed, so that the styles can't end up in one of them.
        for (StyleLib* const other : libraries.openLibraries()) libraries.close(*other);
        StyleLib& library = *libraries.create(file);
        StyleCat& category = *library.categories()[0];
        // Takes number 2 in small letters, while "Take" is typed below: names that differ only in
        // case count as the same.
        category.addStyle(L"take 0002");
        blank(200, 100);
        SetStyleRecording(true);
        ChooseTool(ToolMode::Brush);
        recorder().show();
        // Three opacities give three styles with one stroke each, at heights 50, 30 and 15. The
        // undo that follows leaves the third without a live stroke.
        for (const int opacity : {100, 60, 30}) {
            SetFade(opacity);
            stroke(20, opacity / 2, 60, opacity / 2);
        }
        ASSERT_TRUE(chooseFromMenuBar("undo"_code));
        // Set up before the button is pressed, since the press returns only when the dialog has
        // been dealt with.
        whenAsked([&] {
            type(L"Take");
            keepPicture("saving.png");
            key(KeyChar::Return);
        });
        press(4);
        std::wstring names;
        for (const auto& style : category.styles())
            names += style->name() + L':' + std::to_wstring(style->strokes.size()) + L' ';
        // Number 2 is skipped, so the three become 1, 3 and 4. The last has no strokes, as its
        // only one was undone.
        EXPECT_EQ(names, L"take 0002:0 Take 0001:1 Take 0003:1 Take 0004:0 ");
        EXPECT_EQ(recorded(), L"");
        // Opens the file a second time, which shows that the styles and their strokes were written
        // to disk and aren't just in memory. Style 1 is "Take 0001".
        EXPECT_EQ(StyleLib(file, StyleLib::Quiet).categories()[0]->styles()[1]->strokes.size(), 1);
    });
    fs::remove(file);
}

TEST(StrokeRecords, AreScaledToTheOtherDocument) {
    StrokeRecord stroke{{{0, 0}, {99, 99}, {2000000000, -7}}, 100, 100};
    // At double size the middle of a pixel is what counts: 0 becomes 0.5 * 2 = 1, and 99 becomes
    // 99.5 * 2 = 199. Points outside are brought to the edge, 2000000000 to 199 and -7 to 0,
    // without overflow.
    EXPECT_EQ(stroke.pointsIn(200, 200), (std::vector<StrokePoint>{{1, 1}, {199, 199}, {199, 0}}));
    // A width of 0 leaves nothing to scale by, so the result is no points at all.
    stroke.width = 0;  // from a file
    EXPECT_TRUE(stroke.pointsIn(200, 200).empty());
}

}  // namespace
