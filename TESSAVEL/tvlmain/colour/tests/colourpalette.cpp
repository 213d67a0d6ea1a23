/*
 * Tests reading, writing and sorting of palettes. The fixture writes given bytes to a temporary
 * file, reads them into a fresh palette and turns the entries into one line of text, so that a
 * whole result is compared at once. The tests without the fixture work on palettes in memory and
 * look at file extensions, the order after edits, and sorting.
 */
#include "tvlmain/colour/colourpalette.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace {

using enum PaletteSortOrder;

class PaletteFiles : public testing::Test {
protected:
    void TearDown() override { std::filesystem::remove(file); }
    // "255 0 0 Red;" for each colour.
    std::wstring read(PaletteFileFormat format, const std::string& bytes, bool expected = true) {
        // The stream is a temporary that closes at the end of this statement, so the bytes are in
        // the file before it is read.
        std::ofstream(file, std::ios::binary) << bytes;
        palette = {};
        EXPECT_EQ(palette.ReadPaletteFile(path, format, false), expected);
        return shown();
    }
    std::wstring shown() const {
        std::wstring text;
        for (const PaletteEntry& e : palette.entries) {
            const RgbPixel c = ColourEx::toRgbBytes(e.colour);
            text += std::to_wstring(c.red) + L" " + std::to_wstring(c.green) + L" " +
                    std::to_wstring(c.blue) + (e.name.empty() ? L"" : L" " + e.name) + L";";
        }
        return text;
    }

    // The process number keeps tests that run at the same time off each other's file. It must be
    // declared before path, which is made from it.
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("palette" + std::to_string(getpid()));
    const std::wstring path = file.wstring();
    ColourPalette palette;
};

// Taking the array keeps zero bytes inside the text, where a plain pointer would stop at the
// first; the literal's own closing zero is left off.
template <std::size_t size>
std::string bytes(const char (&text)[size]) {
    return {text, size - 1};
}

}  // namespace

TEST_F(PaletteFiles, EachFormatGivesItsColours) {
    using enum PaletteFileFormat;
    const std::string red = bytes("\0\0\xFF\xFF\0\0\0\0\0\0");
    // The second record is grey: 0x1388 is 5000 of 10000, so 0.5, which rounds to 128.
    EXPECT_EQ(read(Aco, bytes("\0\1\0\2") + red + bytes("\0\x8\x13\x88\0\0\0\0\0\0")),
              L"255 0 0;128 128 128;");
    EXPECT_EQ(read(Aco, bytes("\0\1\0\0"), false), L"");
    const std::string inks = bytes("\0\2\0\0\0\0\0\0\0\0"), redsName = bytes("\0\0\0\4\0R\0e\0d\0\0");
    // The unusable first record has a name too, which must be skipped for the red one to be found.
    EXPECT_EQ(read(Aco, bytes("\0\2\0\2") + inks + bytes("\0\0\0\2\0C\0\0") + red + redsName),
              L"255 0 0 Red;");
    EXPECT_EQ(read(Aco, bytes("\0\1\0\1") + inks, false), L"");
    // The length is 0x0100 = 256 units. Reading fails, but the colour before the name stays.
    EXPECT_EQ(read(Aco, bytes("\0\2\0\1") + red + bytes("\0\0\1\0"), false), L"255 0 0;");  // too long a name
    // 256 colours take 768 bytes; the 4 left over must not add another.
    read(Act, std::string(772, '\x40'));
    EXPECT_EQ(palette.entries.size(), 256u);
    // 300 and -5 are brought to 255 and 0, the second line does without the HV part, and the third
    // has too few numbers.
    EXPECT_EQ(read(Colors, "R: 300, G: -5, B: 10 HV: 1.0, SV: 2.0, VV: 3.0 Sky\nR: 1, G: 2, B: 3\nR: 1\n"),
              L"255 0 10 Sky;1 2 3;");
    EXPECT_EQ(read(Pal, bytes("RIFF\0\0\0\0PAL data\0\0\0\0\0\3\1\0\1\2\3\0\4\5\6\0")), L"1 2 3;4 5 6;");
    EXPECT_EQ(read(Pal, "JASC-PAL\n0100\n2\n1 2 3\n4 5 6\n"), L"1 2 3;4 5 6;");
    EXPECT_EQ(read(PaletteText, "6.0 0\n65535     0     0 Red\n"), L"255 0 0 Red;");
    EXPECT_EQ(read(PaletteText, "no palette\n1 2 3\n", false), L"");
}

TEST_F(PaletteFiles, WrittenPalettesComeBack) {
    palette.add(ColourEx::fromRgb(1, 0, 0), L"Größe %d");
    palette.add(ColourEx::fromRgb(0, 0.5, 1));
    ASSERT_TRUE(palette.WritePaletteFile(path));
    const std::wstring before = shown();
    ASSERT_TRUE(palette.ReadPaletteFile(path, PaletteFileFormat::PaletteText, false));
    // Compared as bytes, so the rounding of 0.5 to a whole number of 65535 steps doesn't show.
    EXPECT_EQ(shown(), before);
    EXPECT_FALSE(palette.modified);
    EXPECT_EQ(palette.path, path);

    palette.add(ColourEx::fromLab(50, -20, 30), L"Moss");
    palette.hasLab = true;
    ASSERT_TRUE(palette.WritePaletteFile(path));
    ASSERT_TRUE(palette.ReadPaletteFile(path, PaletteFileFormat::PaletteText, true));
    // Three entries were written and the same three are added to them, so index 5 is Moss again.
    EXPECT_EQ(palette.entries.size(), 6u);
    EXPECT_NEAR(palette.colourAt(5).labA(), -20, 0.01);
    EXPECT_TRUE(palette.modified);
    EXPECT_TRUE(palette.path.empty());
    EXPECT_FALSE(palette.WritePaletteFile(L"/nowhere/palette"));
    // A failed read must change nothing, whether the file is missing or merely holds no such
    // colours, and whether it would replace or add.
    for (const bool append : {false, true}) {
        EXPECT_FALSE(palette.ReadPaletteFile(L"/nowhere/palette", PaletteFileFormat::Colors, append));
        EXPECT_FALSE(palette.ReadPaletteFile(path, PaletteFileFormat::Colors, append)) << "none in it";
        EXPECT_EQ(palette.entries.size(), 6u);
        EXPECT_TRUE(palette.modified);
        EXPECT_TRUE(palette.path.empty()) << "the user's own colours aren't that file's";
    }
}

TEST(ColourPalette, KnowsItsFilesByTheirExtension) {
    PaletteFileFormat format{};
    EXPECT_TRUE(ColourPalette::formatOf(L"/a/b.PAL", format));
    EXPECT_EQ(format, PaletteFileFormat::Pal);
    EXPECT_FALSE(ColourPalette::formatOf(L"/a/b.gpl", format));
    EXPECT_FALSE(ColourPalette::formatOf(L"", format));
}

// Each edit starts from a freshly sorted palette. The order is given up even where a single entry
// couldn't be out of place; what counts is whether the edit touches what is sorted by.
TEST(ColourPalette, ForgetsItsOrderWhenAnEditBreaksIt) {
    const struct {
        PaletteSortOrder order, afterAdd, afterName, afterColour;
    } cases[] = {{Insertion, Insertion, Insertion, Insertion},
                 {Hls, Unsorted, Hls, Unsorted},
                 {Name, Unsorted, Unsorted, Name}};
    for (const auto& c : cases) {
        ColourPalette palette;
        palette.add({}, L"a");
        const auto after = [&](auto edit) {
            palette.sort(c.order);
            edit();
            return palette.sortOrder;
        };
        EXPECT_EQ(after([&] { palette.setColour(ColourEx::fromRgb(1, 1, 1), 0); }), c.afterColour);
        EXPECT_EQ(after([&] { palette.setName(L"b", 0); }), c.afterName);
        EXPECT_EQ(after([&] { palette.add({}); }), c.afterAdd);
        // No entry has index 9, so these edits do nothing and the order must survive.
        EXPECT_EQ(after([&] { palette.setName(L"c", 9), palette.setColour({}, 9), palette.remove(9); }),
                  c.order);
    }
}

TEST(ColourPalette, SortsByWhatLooksDifferent) {
    ColourPalette palette;
    // 0.501 and 0.5 both round to a red of 128, so green decides and b comes before c; by the
    // exact values c would be first.
    palette.add(ColourEx::fromRgb(0.501, 0.2, 0), L"b");
    palette.add(ColourEx::fromRgb(0.5, 0.9, 0), L"c");
    palette.add(ColourEx::fromRgb(0.1, 0, 0), L"a");
    const auto names = [&](PaletteSortOrder order) {
        palette.sort(order);
        std::wstring text;
        for (const auto& entry : palette.entries) text += entry.name;
        return text;
    };
    EXPECT_EQ(names(Rgb), L"abc");
    EXPECT_EQ(names(Name), L"abc");
    // The order of adding is still known after two other sorts.
    EXPECT_EQ(names(Insertion), L"bca");
    // The hues are about 0, 24 and 87 degrees for a, b and c.
    EXPECT_EQ(names(Hls), L"abc");
}
