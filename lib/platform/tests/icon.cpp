/*
 * Checks where icons come from and how they are fitted into a place. Numbered ones are read from
 * the "icons" folder of the program's resources, as SVG or PNG; others are known by a four-letter
 * code or found for a file.
 */
#include "platform/icon.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "platform/imagefile.h"
#include "platform/program.h"

namespace Platform {
namespace {

TEST(Icon, ComesFromTheProgramsResourcesByNumber) {
    const auto folder = std::filesystem::path(std::getenv("HOME")) / "resources";
    std::filesystem::create_directories(folder / "icons");
    std::ofstream(folder / "icons/7.svg") << "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 4 4'>"
                                             "<rect width='4' height='4' fill='#f00'/></svg>";
    // Two blue pixels side by side. Fitted into 4 by 4 they become 4 wide and 2 high, in rows 1
    // and 2: pixel 0 stays clear, and pixel 4, the first of row 1, is blue.
    const Image strip =
        Image::owning({0, 0, 255, 0, 0, 255}, {.width = 2, .height = 1, .form = PixelForm::Rgb});
    ASSERT_EQ(ImageExporter("PNGf"_code, folder / "icons/8.png").write(strip), NoError);
    // The identity belongs to the whole process, so it is put back at the end for the tests that
    // follow.
    const ProgramIdentity before = program();
    ProgramIdentity identity = before;
    identity.resources = folder;
    setProgram(identity);
    EXPECT_EQ(Icon::numbered(7).image(1).pixels(PixelForm::Rgb), (std::vector<std::uint8_t>{255, 0, 0}));
    EXPECT_EQ(Icon::numbered(8).image(4).pixels(PixelForm::Rgba)[3], 0) << "not stretched to a square";
    EXPECT_EQ(Icon::numbered(8).image(4).pixels(PixelForm::Rgba)[4 * 4 + 2], 255);
    EXPECT_FALSE(Icon::numbered(9));
    EXPECT_EQ(Icon::numbered(7), Icon::numbered(7));
    setProgram(before);
}

TEST(Icon, StandsUprightAndCentredAtAnyScale) {
    BitmapContext bitmap(40, 20, PixelForm::RgbaPremultiplied);
    bitmap.scale(2, 2);
    Icon::stock("caut"_code).draw(bitmap, {0, 0, 20, 10});
    const auto alpha = [pixels = bitmap.image().pixels(PixelForm::Rgba)](int x, int y) {
        return pixels[(y * 40 + x) * 4 + 3];
    };
    // Scaled by 2, the place is 40 by 20 pixels and the square icon takes columns 10 to 30 of it.
    // Column 5 is therefore empty.
    EXPECT_GT(alpha(13, 16), 200) << "a triangle, broad at its foot";
    EXPECT_EQ(alpha(12, 3), 0);
    EXPECT_EQ(alpha(20, 5), 255);
    EXPECT_EQ(alpha(5, 16), 0);
}

TEST(Icon, TellsWhatAFileIs) {
    EXPECT_EQ(Icon::ofFile("/"), Icon::stock("disk"_code));
    EXPECT_EQ(Icon::ofFile(std::getenv("HOME")), Icon::stock("fldr"_code));
    EXPECT_EQ(Icon::ofFile("/no/such/file"), Icon::stock("nfil"_code));
    EXPECT_EQ(Icon::ofFile("/proc/self/exe"), Icon::stock("docu"_code));
    EXPECT_FALSE(Icon::stock("????"_code));
}

}  // namespace
}  // namespace Platform
