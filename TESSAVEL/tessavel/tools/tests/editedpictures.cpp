/*
 * Checks when tools read a picture file again, and when they leave the file alone. Both tests
 * write one shared file in the temporary folder. The first gives it a new width with each change,
 * so that the width of a tool's picture tells which state of the file it was read from, and takes
 * every tool in its table through the same series of changes. The second saves three panels, loads
 * them as a new start would, and watches which pictures get read as the tools come into use.
 */
#include <gtest/gtest.h>

#include <array>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "tessavel/stylebrowser/applystyle.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/painter/setpainter.h"
#include "tessavel/tools/stamp/setstamp.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/brush/brushimage.h"
#include "tvlmain/brush/marklist.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/styles/toolskept.h"
#include "zuvcore/pathtext.h"

using namespace Platform;

namespace {

const std::filesystem::path file = std::filesystem::temp_directory_path() / "edited.png";
std::wstring path() { return Zuv::TextFromPath(file); }

// Width is the one thing that varies. A width of 10 makes 10 × 8 × 4 = 320 bytes, each of them
// 128, so the pixels are half transparent too. A failed ASSERT returns from this function, and the
// caller goes on.
void write(int width) {
    const std::vector<std::uint8_t> pixels(std::size_t(width) * 8 * 4, 128);
    ASSERT_EQ(ImageExporter("PNGf"_code, file).write(Image::owning(pixels, {width, 8})), NoError);
}

// A function that returns a value can't use ASSERT, so after a failed load the caller still gets a
// mark, whatever state it is in.
MultiMarkSettings mark() {
    MultiMarkSettings loaded;
    EXPECT_TRUE(LoadMarkImage(loaded, path(), false));
    return loaded;
}

// These three return references to the live settings of the panels, so assigning to them changes
// the tool itself.
BrushSettings& brush() { return BrushPanel()->settings.brush; }
std::vector<MultiMarkSettings>& stamps() { return StampPanel()->settings.brush.marks; }
PainterSettings& painter() { return PainterPanel()->settings.painter; }

class EditedPictures : public testing::Test, protected ::Testing::Session {};

// The user edits a picture with another program, comes back, and clicks his style.
TEST_F(EditedPictures, AreUsedOnceTheyAreWhole) {
    // Lambdas without captures convert to plain function pointers, which lets the table hold them.
    // The setUp function makes a tool use the file, and picture returns the handle that the tool
    // holds at the time of the call.
    const struct {
        const char* tool;
        void (*setUp)();
        Zuv::Handle<RasterTexture> (*picture)();
    } cases[] = {
        {"texture",
         [] {
             // Texture and grain get just the file's name here, whereas the brush, the marks and
             // the cutout below load their picture at once.
             EnableTexture();
             TexturePanel()->settings.texture.type = TextureSettings::Image;
             TexturePanel()->settings.texture.filename = path();
         },
         [] { return TexturePanel()->image(); }},
        {"grain",
         [] {
             EnableGrain();
             GrainPanel()->settings.grain.type = GrainSettings::Raster;
             GrainPanel()->settings.grain.filename = path();
         },
         [] { return GrainPanel()->image(); }},
        {"brush",
         [] {
             brush().type = ImageBrush;
             LoadBrushImage(brush(), path(), false);
         },
         [] { return brush().image; }},
        {"stamp",
         [] {
             ChooseTool(ToolMode::Stamp);
             stamps() = {mark()};
         },
         [] { return stamps().at(0).image; }},
        {"painter",
         [] {
             ChooseTool(ToolMode::Painter);
             // With its first shape the painter draws lines and needs no images, so the shape has
             // to be set along with the marks.
             painter().shape = PainterSettings::Images;
             painter().multiMarks = {mark()};
         },
         [] { return painter().multiMarks.at(0).image; }},
        {"cutout",
         [] {
             ChooseTool(ToolMode::Cutout);
             CutoutSettings settings;
             settings.fileName = path();
             const CutoutSource source = LoadCutoutSource(settings, nullptr, false);
             CutoutPanel()->settings.installSource(path(), source, settings.sourceInfo);
         },
         [] { return CutoutPanel()->image(); }},
    };
    runProgram([&] {
        for (const auto& c : cases) {
            // The style is a reference into this library, so the handle has to stay in scope for
            // the whole turn of the loop.
            const auto library = Zuv::MakeHandle<StyleLib>(L"*");
            TsvStyle& style = *library->addCategory(nullptr, L"All")->addStyle(L"One");
            // This comes before setUp, so that the tool of the previous case doesn't get into the
            // new style.
            ResetAllTools();
            write(10);
            c.setUp();
            // The style is saved once. From here on it stays the same, and what changes is the
            // file.
            SaveToolsWithoutPictures(style);
            // Applies the style as a click on it would, then measures what the tool holds. A tool
            // without a picture gives 0, which fails the comparison instead of crashing.
            const auto widthNow = [&] {
                ApplyChosenStyle(style);
                const auto picture = c.picture();
                return picture ? picture->width() : 0;
            };
            EXPECT_EQ(widthNow(), 10) << c.tool;
            // Equal widths wouldn't show a needless second read. Equal handles do, because a fresh
            // read would make another object.
            const auto before = c.picture();
            EXPECT_EQ(widthNow(), 10) << c.tool;
            EXPECT_EQ(c.picture(), before) << c.tool << ": read again for nothing";
            write(20);
            EXPECT_EQ(widthNow(), 20) << c.tool;

            // The picture is written whole first, to get valid bytes, and then cut to its first
            // half. The half file can't be used, so the tool must keep the picture of width 20.
            write(30);
            std::string contents;
            ASSERT_EQ(readFile(file, contents), NoError);
            ASSERT_EQ(replaceFile(file, contents.substr(0, contents.size() / 2)), NoError);
            EXPECT_EQ(widthNow(), 20) << c.tool << ": half written";
            // The failed attempt mustn't count as having read the file, or the whole picture would
            // be missed now.
            ASSERT_EQ(replaceFile(file, contents), NoError);
            EXPECT_EQ(widthNow(), 30) << c.tool;
            std::filesystem::remove(file);
            EXPECT_EQ(widthNow(), 30) << c.tool << ": gone";

            write(40);
            // The tool under test is put away. Texture and grain work along with whatever tool is
            // chosen, so they are switched off separately.
            ChooseTool(ToolMode::Pen);
            if (Toolbox().textureOn) ToggleTexture();
            if (Toolbox().grainOn) ToggleGrain();
            // No style is applied this time. The new width of 40 has to come from this call alone,
            // even for tools that aren't in use.
            ReadToolFilesAgain();
            EXPECT_EQ(c.picture()->width(), 40) << c.tool << ": not in hand";
        }
        ResetAllTools();
    });
}

// Photos take long: the program starts without those of other tools.
TEST_F(EditedPictures, OfTheLastRunAreReadWhenTheyAreNeeded) {
    runProgram([&] {
        write(10);
        LoadBrushImage(brush(), path(), false);
        // The value 2 is a mark of the user's own settings. The late read of the file must leave
        // it as it was stored, which is checked once the three pictures are there.
        brush().hookX = 2;
        stamps() = painter().multiMarks = {mark()};
        stamps()[0].hookX = painter().multiMarks[0].hookX = 2;
        const PanelIndex panels[] = {PanelIndex::Brush, PanelIndex::Stamp, PanelIndex::Painter};
        for (const PanelIndex index : panels) ToolPanel(index)->save();
        // The live settings are emptied after saving, so what start brings back can come only from
        // what was stored.
        ResetAllTools();
        const auto start = [&] {
            for (const PanelIndex index : panels) {
                ToolPanel(index)->load();
                ToolPanel(index)->apply();
            }
        };
        // The order is brush, stamp, painter. The function at() throws if a list came back empty,
        // so a lost mark can't pass for an unread one.
        const auto read = [] {
            return std::array{bool(brush().image), bool(stamps().at(0).image),
                              bool(painter().multiMarks.at(0).image)};
        };
        start();
        EXPECT_EQ(read(), (std::array{false, false, false}));
        // The brush is the tool in hand after a reset, and the change to images makes its picture
        // necessary. The other two stay unread.
        SetBrushType(BrushPanel()->settings, ImageBrush);
        EXPECT_EQ(read(), (std::array{true, false, false}));
        ChooseTool(ToolMode::Stamp);
        EXPECT_EQ(read(), (std::array{true, true, false}));
        ChooseTool(ToolMode::Painter);
        EXPECT_EQ(read(), (std::array{true, true, false})) << "it draws lines";
        // Now the painter, already chosen, needs its images, and the change of shape alone has to
        // fetch them.
        PainterPanel()->settings.change(&PainterSettings::shape, int(PainterSettings::Images));
        EXPECT_EQ(read(), (std::array{true, true, true}));
        for (const double hook : {brush().hookX, stamps()[0].hookX, painter().multiMarks[0].hookX})
            EXPECT_EQ(hook, 2);

        std::filesystem::remove(file);
        // The stored settings are still there, so the second start names the same file, which no
        // longer exists.
        ResetAllTools();
        start();
        int alerts = 0;
        Platform::Testing::whenAsked([&] {
            ++alerts;
            Platform::Testing::key(KeyChar::Return);
        });
        ChooseTool(ToolMode::Stamp);
        // A change of the settings after the failed read gives the program a second occasion to
        // ask, and the count shows that it doesn't take it.
        StampPanel()->settings.setScale(0.5);
        EXPECT_EQ(alerts, 1) << "the file has gone: once is enough";
        ResetAllTools();
    });
}

}  // namespace
