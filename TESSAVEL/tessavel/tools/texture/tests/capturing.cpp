/*
 * Tests textures that are taken from a document with the mouse, one by a click and one by a drag,
 * and then kept as files. The fixture opens a room, switches the texture on and sets its type; the
 * tests then work the panel's pickers and the settings behind them. A fresh CSetTexture that loads
 * what the panel saved stands for the next run of the program. Replies to a file question are
 * arranged with whenAsked before the call that asks, because the lines after that call already
 * rely on the reply.
 */
#include <gtest/gtest.h>

#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/document/enginecontext.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class CapturingTextures : public testing::Test, protected ::Testing::Session {
protected:
    // A test can stop before it has written the file; remove accepts a missing one.
    ~CapturingTextures() override { std::filesystem::remove(file); }

    void openRoomWithTexture(int type) {
        document = ::Testing::openRoom();
        EnableTexture(true);
        TexturePanel()->settings.texture.type = type;
        TexturePanel()->apply();
    }
    static Point at(double x, double y) {
        return ::Testing::onWorkspace(*TheApp().frontDocumentView(), x, y);
    }

    // How far the texture covers a pixel in a stroke that begins elsewhere.
    float strengthAt(PixelPoint pixel, PixelPoint start) {
        TextureTool& tool = *GetCurrentTextureTool();
        tool.beginStroke(start.x, start.y, *document);
        RgbPixel colour;
        // Full coverage goes in, so what comes back is the texture's own share: 1 leaves the paint
        // as it is, 0 lets nothing through.
        float coverage = 1;
        StageRow row;
        row.document = document.get();
        row.x = pixel.x, row.y = pixel.y, row.count = 1;
        row.colour = &colour, row.coverage = &coverage;
        tool.processRow(row, 0, 1);
        tool.endStroke();
        return coverage;
    }

    const std::filesystem::path file = std::filesystem::temp_directory_path() / "taken.png";
    Zuv::Handle<MacVumoDocument> document;
};

TEST_F(CapturingTextures, ReflectionIsSavedAndUsedFromItsFile) {
    runProgram([&] {
        openRoomWithTexture(TextureSettings::Captured);
        EXPECT_FALSE(GetCurrentTextureTool());
        SetTexture& panel = *TexturePanel();
        CSetTexture& settings = panel.settings;

        // Escape has to leave the capture empty, so that the image found after the click below can
        // only come from that click.
        panel.reflectionPicker.toggle();
        moveTo(at(320, 440));
        key(KeyChar::Escape);
        EXPECT_FALSE(panel.reflectionPicker.isPicking());
        EXPECT_TRUE(settings.captured().isEmpty()) << "broken off";

        panel.reflectionPicker.toggle();
        click(at(320, 440));
        ASSERT_TRUE(settings.captured().image);
        EXPECT_TRUE(GetCurrentTextureTool());

        whenAsked([&] { answer({file}); });
        settings.saveCapture();
        ASSERT_TRUE(settings.isCaptureSaved());
        EXPECT_TRUE(std::filesystem::exists(file));
        RasterImport saved(ImportPurpose::Texture);
        ASSERT_TRUE(saved.load(Zuv::TextFromPath(file)));
        const auto again = saved.makeTexture(TextureKind::Tiled);
        // The widths must agree first, since the alpha values are compared as one run and would
        // otherwise fall out of step.
        ASSERT_EQ(again->width(), settings.captured().image->width());
        ASSERT_TRUE(again->alphaPixels());
        const int count = again->width() * again->height();
        EXPECT_TRUE(std::equal(again->alphaPixels(), again->alphaPixels() + count,
                               settings.captured().image->alphaPixels()));

        // This turns the capture into an ordinary image texture that names the saved file.
        settings.useCapture();
        EXPECT_EQ(settings.texture.type, TextureSettings::Image);
        EXPECT_EQ(settings.texture.filename, Zuv::TextFromPath(file));
        {
            panel.save();
            CSetTexture nextRun;
            nextRun.load();
            nextRun.apply();
            // Both strokes begin at 10, 10. Were the image laid from the start of the stroke, the
            // strong spot would not stay at 320, 440.
            EXPECT_EQ(strengthAt({320, 440}, {10, 10}), 1) << "where it was taken, wherever strokes begin";
            EXPECT_EQ(strengthAt({10, 10}, {10, 10}), 0);
        }

        ToggleTexture();
        settings.texture.type = TextureSettings::Captured;
        // Taking a new capture must not bring back the tool that the switch has put away.
        settings.capture(*document, {320, 440});
        EXPECT_FALSE(GetCurrentTextureTool()) << "while the switch is off";
        ResetAllTools();
    });
}

TEST_F(CapturingTextures, StylesAskOnceForTheFileOfWhatWasCutOut) {
    runProgram([&] {
        openRoomWithTexture(TextureSettings::Image);
        SetTexture& panel = *TexturePanel();
        CSetTexture& settings = panel.settings;
        panel.clonePicker.toggle();
        drag(at(100, 100), at(200, 180));
        const std::wstring id = settings.texture.filename;
        ASSERT_TRUE(CapturedTextures::isId(id));
        ASSERT_TRUE(panel.image());
        // The hook is the middle of what was cut out: an image 100 pixels wide has it at 50.
        EXPECT_EQ(settings.texture.hookX, float(panel.image()->width()) / 2);

        // An id this session doesn't know gives no path, while a real path that merely contains
        // the same signs comes back unchanged.
        EXPECT_EQ(settings.cloned().pathForStyle(L"<<7>>"), L"") << "of an earlier run";
        EXPECT_EQ(settings.cloned().pathForStyle(L"/<<0>>.png"), L"/<<0>>.png");
        // The question is turned down once. The second call has no reply arranged, so it must give
        // the empty path without asking again.
        whenAsked([] { answer(2); });
        EXPECT_EQ(settings.cloned().pathForStyle(id), L"");
        EXPECT_EQ(settings.cloned().pathForStyle(id), L"") << "he has answered";
        // saveForStyle asks in spite of the earlier refusal. From then on the id leads to the
        // file, without further questions.
        whenAsked([&] { answer({file}); });
        EXPECT_TRUE(settings.saveForStyle()) << "now he is asked once more";
        EXPECT_EQ(settings.cloned().pathForStyle(id), Zuv::TextFromPath(file));
        EXPECT_EQ(settings.cloned().pathForStyle(id), Zuv::TextFromPath(file));
        EXPECT_TRUE(std::filesystem::exists(file));

        // The settings still hold the id here, but an id means nothing to a later run, so the path
        // has to be saved in its place.
        panel.save();
        CSetTexture nextRun;
        nextRun.load();
        EXPECT_EQ(nextRun.texture.filename, Zuv::TextFromPath(file));
        ResetAllTools();
    });
}

}  // namespace
