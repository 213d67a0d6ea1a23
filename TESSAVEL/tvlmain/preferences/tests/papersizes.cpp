/*
 * Checks that ReadPaperSizes appends the usable lines of the user's file to four sizes of its own,
 * and that the supplied resources can be read without loss.
 */
#include "tvlmain/preferences/papersizes.h"

#include <gtest/gtest.h>

#include "platform/locale.h"
#include "platform/safefile.h"
#include "platform/texts.h"

namespace fs = std::filesystem;

TEST(PaperSizes, TakesTheSoundLinesOfTheUsersFile) {
    Platform::setUpLocale();
    EXPECT_EQ(ReadPaperSizes().size(), 4u);
    fs::create_directories(PaperSizesFile().parent_path());
    // Only the first two lines count. The others have a field too few, a word for a number, an
    // empty field, and margins that use up the width: 10 - 5 - 5 = 0.
    ASSERT_EQ(Platform::replaceFile(PaperSizesFile(),
                                    "A4,MM,297,210,5,5,10,0\n"
                                    " \"Photo, \"\"large\"\"\" old, in,7,5,0,0,0,0\n"
                                    "Seven,mm,1,1,0,0,0\n"
                                    "Word,mm,1,1,0,0,0,none\n"
                                    "Empty,mm,,1,0,0,0,0\n"
                                    "Margins,mm,10,10,5,5,0,0\n"),
              Platform::NoError);
    const auto sizes = ReadPaperSizes();
    ASSERT_EQ(sizes.size(), 6u);
    EXPECT_EQ(sizes[4].name, L"A4");
    // The margins are taken off: 297 - 5 - 5 = 287, and below 210 - 10 - 0 = 200.
    EXPECT_EQ(sizes[4].width, 287);
    EXPECT_EQ(sizes[4].height, 200);
    EXPECT_EQ(sizes[4].unit, PaperSize::Millimetres);
    // Doubled quotes become single ones, and what follows the closing quote is dropped.
    EXPECT_EQ(sizes[5].name, L"Photo, \"large\"");
    EXPECT_EQ(sizes[5].unit, PaperSize::Inches);
}

TEST(Resources, AreSound) {
    const fs::path resources = fs::path(TEST_DATA) / "../../../resources";
    Platform::TextTable texts;
    EXPECT_EQ(texts.load(resources / "texts/en.strings"), Platform::NoError) << "line " << texts.errorLine();

    fs::create_directories(PaperSizesFile().parent_path());
    fs::copy_file(resources / "Paper sizes.csv", PaperSizesFile(), fs::copy_options::overwrite_existing);
    // Each of the ten supplied lines must be accepted, as a rejected one would lower the sum.
    EXPECT_EQ(ReadPaperSizes().size(), 4u + 10u);
}
