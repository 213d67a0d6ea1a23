/*
 * Tests the picker's geometry, its window under mouse and keyboard, and how the palette outlasts
 * the program. The geometry is checked by sending markers back through the hit functions. The
 * window tests run within runProgram, find controls by their ids and compare the toolbox colour or
 * the palette. Since a PickerPalette loads when made and saves when destroyed, one after another
 * stands for a restart. Preferences outlive these objects, so the tests that leave a palette
 * file's name there empty it at the end.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/runloop.h"
#include "platform/testing/driver.h"
#include "tessavel/colourpicker/colourpickerwindow.h"
#include "tessavel/colourpicker/hueimage.h"
#include "tessavel/colourpicker/pickerpalette.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/settingswindows.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rounding.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

TEST(HueImage, MarkersStandWhereAClickGivesTheirColour) {
    constexpr double size = 200;
    for (const int degrees : {0, 37, 60, 90, 120, 180, 240, 300, 359}) {
        const HueHit hit = HueRingHit(HueMarker(Zuv::Angle::fromDegrees(degrees), size), size);
        EXPECT_TRUE(hit.isOnRing) << degrees;
        // A hue of 0 may come back as just under 360, which rounds to 360; the remainder makes it
        // 0 again.
        EXPECT_EQ((Zuv::RoundToPixel(hit.hue.degrees()) + 360) % 360, degrees);
    }
    // Lightness 0 and 1 are left out: they are the corners, where every saturation has the same
    // place. Saturation 0 lies on the triangle's edge and must still count as inside.
    for (const double lightness : {0.1, 0.5, 0.8})
        for (const double saturation : {0.0, 0.4, 0.99}) {
            const TriangleHit hit = TriangleHitAt(TriangleMarker(lightness, saturation, size), size);
            EXPECT_TRUE(hit.isInside);
            EXPECT_NEAR(hit.lightness, lightness, 1e-9);
            EXPECT_NEAR(hit.saturation, saturation, 1e-9);
        }
}

TEST(HueImage, PointsBesideTheTriangleGiveItsNearestColour) {
    constexpr double size = 200;
    // Above the triangle the nearest colour is the pure hue, below it the middle grey, and far to
    // the left and right the black and the white corner.
    const struct {
        Zuv::Point<2> at;
        double lightness, saturation;
    } cases[] = {{{100, -50}, 0.5, 1}, {{100, 190}, 0.5, 0}, {{-100, 190}, 0, 0}, {{400, 190}, 1, 0}};
    for (const auto& c : cases) {
        const TriangleHit hit = TriangleHitAt(c.at, size);
        EXPECT_FALSE(hit.isInside);
        EXPECT_DOUBLE_EQ(hit.lightness, c.lightness);
        EXPECT_DOUBLE_EQ(hit.saturation, c.saturation);
    }
    // 80 * 0.866 is 69.28, so x is 30.72 + 5 = 35.72: close to black, at a height where the
    // saturation is 0.
    const TriangleHit blackCorner = TriangleHitAt({100 - 80 * 0.86602540378443865 + 5, 140}, size);
    EXPECT_EQ(blackCorner.saturation, 0) << "no division by the room that black leaves";
}

class ColourPicker : public testing::Test, protected ::Testing::Session {
protected:
    // Goes through the whole tree, also below hidden views, and takes the last visible view with
    // the id. The lambda is handed to itself, as it can't call itself by name.
    static Control control(int id) {
        View found;
        const auto look = [&](auto& self, View in) -> void {
            for (const View view : in.subviews()) {
                if (view.controlId().id == id && view.isVisible()) found = view;
                self(self, view);
            }
        };
        look(look, TheApp().lasting<ColourTexture>().window().contentView());
        return Control(found);
    }
};

TEST_F(ColourPicker, RingNumbersAndPaletteChangeWhatOnePaintsWith) {
    runProgram([&] {
        ShowColourTexture();
        const View picker = control(1);
        ASSERT_TRUE(picker);
        const double size = picker.bounds().width;
        const Zuv::Point<2> green = HueMarker(Zuv::Angle::fromDegrees(120), size);
        click(View::convert({green.x, green.y}, picker, {}));
        // A single click on the ring changes only the hue, so this also relies on the window
        // starting with a colour of lightness 0.5 and full saturation.
        EXPECT_EQ(Toolbox().recolourColour, (RgbPixel{0, 255, 0}));

        click(control(6), 2);  // red, as a number
        type(L"300\r");
        // Red stops at 255, and the green from the ring stays, which makes yellow.
        EXPECT_EQ(Toolbox().recolourColour, (RgbPixel{255, 255, 0})) << "brought into its range";

        PickerPalette& palette = app.lasting<PickerPalette>();
        ASSERT_GT(palette.colours.entries.size(), 10u);
        const std::size_t before = palette.colours.entries.size();
        const Control swatch = control(2), kept = control(15);
        // Let go over the picker and not over a colour of the palette, so it is added and replaces
        // none.
        drag(middleOf(swatch), middleOf(picker));
        EXPECT_EQ(palette.colours.entries.size(), before + 1);
        EXPECT_TRUE(palette.has({255, 255, 0}));
        // With cells of 17 the point 8, 8 is in the first one, which is entry 0.
        click(View::convert({8, 8}, kept, {}));
        EXPECT_EQ(Toolbox().recolourColour, ColourEx::toRgbBytes(palette.colours.colourAt(0)));

        ASSERT_FALSE(palette.isList);
        // Set up before the click, which opens the menu.
        whenAsked([] {
            EXPECT_TRUE(chooseFromOpenMenu(L"View"));
            EXPECT_TRUE(chooseFromOpenMenu(L"List"));
        });
        click(control(14));
        EXPECT_TRUE(palette.isList);
    });
}

TEST_F(ColourPicker, AsksBeforeColoursAreLostThatNoFileHolds) {
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "own.palette";
    std::filesystem::remove(file);
    runProgram([&] {
        ShowColourTexture();
        const auto command = [](Code id) {
            send(Event(Events::CommandProcess).set(Params::Command, {.id = id}), control(14));
        };
        int questions = 0;
        // Clearing may or may not ask, so a timer tries to answer while the command runs, and only
        // an answer that found a question is counted. Answer 2 keeps the colours.
        Timer user([&] { questions += answer(2); });
        const auto isAskedWhenClearing = [&] {
            const int before = questions;
            user.fireEvery(0.01);
            command("cpCl"_code);
            user.stop();
            return questions > before;
        };
        PickerPalette& palette = app.lasting<PickerPalette>();
        // Without this mark, the question can only come from there being no file that has the
        // colours.
        palette.colours.modified = false;  // as when they were collected on earlier days
        const std::size_t before = palette.colours.entries.size();
        EXPECT_TRUE(isAskedWhenClearing());
        ASSERT_EQ(palette.colours.entries.size(), before);

        const auto save = [&] {
            whenAsked([&] { answer({file}); });
            command("cpSa"_code);
        };
        save();
        EXPECT_EQ(palette.colours.path, Zuv::TextFromPath(file));
        EXPECT_FALSE(isAskedWhenClearing()) << "the file has them";
        // Clearing leaves one entry, and clearing once more doesn't ask about it.
        EXPECT_EQ(palette.colours.entries.size(), 1u);
        EXPECT_FALSE(isAskedWhenClearing()) << "there are none";

        palette.add(ColourEx(RgbPixel{1, 2, 3}));
        for (const bool agrees : {false, true}) {
            command("cpOp"_code);
            // Set up before the file is chosen, as that is what brings the question. Refusing
            // keeps the added colour; agreeing replaces the palette with the file's, which lacks
            // it.
            whenAsked([=] { EXPECT_TRUE(answer(agrees ? 1 : 2)); });
            EXPECT_TRUE(answer({file}));
            EXPECT_EQ(palette.has({1, 2, 3}), !agrees);
        }
        EXPECT_EQ(palette.colours.entries.size(), before);
    });
    std::filesystem::remove(file);
    // The file's colours now have to come from the copy in the preferences.
    EXPECT_GT(PickerPalette().colours.entries.size(), 10u) << "with the file gone";
    SetPrefPaletteFile(L"");
}

TEST_F(ColourPicker, KeepsTheUsersColoursAndTheNameOfAMissingPalette) {
    const RgbPixel own{12, 34, 56};
    const std::filesystem::path damaged = std::filesystem::temp_directory_path() / "damaged.aco";
    // A single byte is no palette. Reading it must fail and leave the colours alone, or the
    // destructor would save the loss.
    std::ofstream(damaged) << 'x';
    {
        PickerPalette palette;
        palette.add(ColourEx(own));
        PreferenceDomain onDisk(program().identifier);
        // Each byte is stored widened to 16 bits, times 257: 12 gives 3084, 34 gives 8738 and 56
        // gives 14392.
        EXPECT_NE(onDisk.get<std::wstring>(L"Settings:PaletteColoursRGB")->find(L"3084,8738,14392"),
                  std::wstring::npos)
            << "also when the program is killed";
        EXPECT_FALSE(palette.colours.ReadPaletteFile(damaged.wstring(), PaletteFileFormat::Aco, false));
    }
    EXPECT_TRUE(PickerPalette().has(own)) << "at the next start";

    const RgbPixel added{65, 43, 21};
    const std::wstring opened = (std::filesystem::temp_directory_path() / "opened.palette").wstring();
    ASSERT_TRUE(PickerPalette().colours.WritePaletteFile(opened));
    SetPrefPaletteFile(opened);
    // This object loads the file, adds the colour and saves at the end of the statement. Being
    // modified, it stores no file name, so the next one reads the preferences.
    PickerPalette().add(ColourEx(added));
    EXPECT_TRUE(PickerPalette().has(added)) << "though its file lacks it";

    const std::wstring away = L"/media/away/mine.palette";  // the drive is back tomorrow
    SetPrefPaletteFile(away);
    // The file can't be read, so the colours come from the preferences. The object still keeps the
    // name and writes it back when destroyed, which the next lines check.
    EXPECT_FALSE(PickerPalette().colours.entries.empty());
    std::wstring kept;
    GetPrefPaletteFile(kept);
    EXPECT_EQ(kept, away);
    SetPrefPaletteFile(L"");
}

}  // namespace
