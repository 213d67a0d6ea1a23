#include "platform/imagefile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>
#include <fstream>

#include "platform/files.h"
#include "platform/testing/profiles.h"

namespace Platform {
namespace {

using Bytes = std::vector<std::uint8_t>;

std::filesystem::path home() { return std::getenv("HOME"); }

Image picture(bool alpha) {
    Bytes pixels;
    for (int y = 0; y < 16; y++)
        for (int x = 0; x < 16; x++)
            for (const int byte : {x * 16, y * 16, 80, alpha && x == 0 ? 0 : 255})
                pixels.push_back(static_cast<std::uint8_t>(byte));
    return Image::owning(pixels, {.width = 16, .height = 16});
}

TEST(ImageFile, EveryExporterWritesWhatTheReaderReads) {
    const ColourSpace profile = *ColourSpace::fromProfile(Testing::swappedRgbProfile());
    EXPECT_GE(exportFormats().size(), 4u);
    for (const ExportFormat& format : exportFormats()) {
        EXPECT_FALSE(format.kind.empty());
        const bool keepsAlpha = format.extension == L".png" || format.extension == L".tif";
        const auto file = home() / (L"picture" + format.extension);
        ImageExporter exporter(format.code, file);
        exporter.setResolution(3780, 5000);  // the first is what a screen has
        exporter.setProfile(profile);
        exporter.setQuality(100);
        ASSERT_EQ(exporter.write(picture(true)), NoError);

        EXPECT_TRUE(isImageFile(file));
        ImageFile read;
        ASSERT_EQ(readImageFile(file, read), NoError);
        EXPECT_NEAR(read.pixelsPerMetreX, 3780, 25);
        EXPECT_NEAR(read.pixelsPerMetreY, 5000, 25);
        EXPECT_EQ(read.image.colourSpace(), format.extension == L".bmp" ? ColourSpace() : profile);
        const Bytes got = read.image.pixels(PixelForm::Rgba), wanted = picture(true).pixels(PixelForm::Rgba);
        ASSERT_EQ(got.size(), wanted.size());
        double difference = 0;
        for (std::size_t i = 0; i < got.size(); i += 4) {
            if (wanted[i + 3])
                difference += std::abs(got[i] - wanted[i]) + std::abs(got[i + 1] - wanted[i + 1]);
            else if (keepsAlpha)
                EXPECT_EQ(got[i + 3], 0);
            else
                difference += 255 - got[i];  // on white
        }
        EXPECT_LE(difference / 256, format.extension == L".jpg" ? 9 : 0);
    }
}

TEST(ImageFile, WithoutResolutionItHas72DotsPerInch) {
    const auto file = home() / "plain.ppm";
    std::ofstream(file, std::ios::binary) << "P6 1 1 255 abc";
    ImageFile read;
    ASSERT_EQ(readImageFile(file, read), NoError);
    EXPECT_EQ(read.image.pixels(PixelForm::Rgb), (Bytes{'a', 'b', 'c'}));
    EXPECT_NEAR(read.pixelsPerMetreX, 2834.6458, 0.001);
    EXPECT_TRUE(read.image.colourSpace().isDeviceRgb());
}

TEST(ImageFile, BrokenFilesAreReportedAndLeaveTheResultAlone) {
    ImageFile read;
    const Image before = read.image = picture(false);
    EXPECT_EQ(readImageFile(home() / "missing.png", read), FileNotFound);
    for (const ExportFormat& format : exportFormats()) {
        const auto file = home() / "cut";
        ASSERT_EQ(ImageExporter(format.code, file).write(picture(true)), NoError);
        std::filesystem::resize_file(file, 60);
        EXPECT_EQ(readImageFile(file, read), DamagedContents)
            << std::string(format.extension.begin(), format.extension.end());
    }
    std::ofstream(home() / "drawing.svg") << "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>";
    EXPECT_FALSE(isImageFile(home() / "drawing.svg"));
    mkfifo((home() / "pipe.png").c_str(), 0600);  // nobody ever writes into it
    EXPECT_FALSE(isImageFile(home() / "pipe.png"));
    EXPECT_EQ(readImageFile(home() / "pipe.png", read), NoPermission);
    EXPECT_EQ(read.image, before);
}

TEST(ImageFile, TellsThatTheEndIsMissing) {
    const auto photo = TEST_DATA / "photo-cut-short.jpg";
    ImageFile read;
    ASSERT_EQ(readImageFile(photo, read), NoError);
    EXPECT_TRUE(read.isCutShort);
    std::string whole;
    ASSERT_EQ(ImageExporter("JPEG"_code, {}).encode(picture(false), whole), NoError);
    for (const char* behind : {"", "\n", "more of the camera's own"}) {
        ASSERT_EQ(readImage(whole + behind, read), NoError);
        EXPECT_FALSE(read.isCutShort) << behind;
    }

    std::string animation("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2D\1\0;", 35);
    ASSERT_EQ(readImage(animation, read), NoError);
    EXPECT_FALSE(read.isCutShort);
    animation.resize(animation.size() - 2);
    if (readImage(animation, read) == NoError) {
        EXPECT_TRUE(read.isCutShort);
    }
}

TEST(ImageFile, NumbersOfAnotherColourSpaceAreConverted) {
    ImageFile read;
    ASSERT_EQ(readImageFile(TEST_DATA / "orange-display-p3.png", read), NoError);
    const Bytes screen = read.image.convertedTo({}, RenderingIntent::Default).pixels(PixelForm::Rgb);
    for (const auto& [at, value] : {std::pair(0, 230), {1, 90}, {2, 60}})
        EXPECT_NEAR(screen[std::size_t(at)], value, 2) << at;
}

TEST(ImageFile, OffersNothingThatCantBeRead) { EXPECT_FALSE(isImageFile(TEST_DATA / "bricks.tga")); }

TEST(ImageFile, LongWorkEndsWhenTheUserWants) {
    Bytes noise(std::size_t(3) * 800 * 800);
    std::uint32_t seed = 1;
    for (std::uint8_t& byte : noise) byte = std::uint8_t((seed = seed * 1664525 + 1013904223) >> 24);
    const Image large =
        Image::owning(std::move(noise), {.width = 800, .height = 800, .form = PixelForm::Rgb});
    for (const ExportFormat& format : exportFormats()) {
        const auto file = home() / (L"long" + format.extension);
        std::filesystem::remove(file);
        ImageExporter exporter(format.code, file);
        int asked = 0;
        exporter.setKeepsGoing([&] { return ++asked < 2; });
        EXPECT_EQ(exporter.write(large), UserCancelled);
        EXPECT_FALSE(std::filesystem::exists(file));
        if (format.extension == L".tif") continue;  // is read at once
        exporter.setKeepsGoing({});
        ASSERT_EQ(exporter.write(large), NoError);
        ImageFile read;
        asked = 0;
        // Whoever is asked may look at other files, as an open file dialog does.
        EXPECT_EQ(readImageFile(file, read, [&] { return isImageFile(file) && ++asked < 20; }),
                  UserCancelled);
    }
}

TEST(ImageExporter, ReportsWhatCannotBeWritten) {
    EXPECT_EQ(ImageExporter("none"_code, home() / "x").write(picture(false)), BadParameter);
    for (const ExportFormat& format : exportFormats())
        EXPECT_NE(ImageExporter(format.code, home() / "no such folder" / "x").write(picture(false)), NoError);
}

}  // namespace
}  // namespace Platform
