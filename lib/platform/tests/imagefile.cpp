/*
 * Writes pictures with every exporter and reads them back, then feeds the reader files built byte
 * by byte: TGA, TIFF, BMP, and JPEG with segments put in. Small helpers build these files from
 * numbers written lowest byte first, so that a test can set a single field such as the orientation
 * or the profile. Other tests hold the reader and the exporters to their answers for damaged,
 * shortened and unreadable files and for work the user stops. Files are written to the home
 * folder; finished samples come from the test data.
 */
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

// Red grows by 16 with each column and green with each row, so a shifted or turned picture shows
// at once: column 2 of row 3 is 32, 48, 80. With alpha, the first column is fully transparent.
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
        // The other formats have no transparency, and the first column is expected to turn white
        // in them.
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
        // Formats may round to whole dots per inch. One of these is 39.37 per metre, so rounding
        // moves the value by up to 20, which 25 allows.
        EXPECT_NEAR(read.pixelsPerMetreX, 3780, 25);
        EXPECT_NEAR(read.pixelsPerMetreY, 5000, 25);
        EXPECT_EQ(read.image.colourSpace(), format.extension == L".bmp" ? ColourSpace() : profile);
        // The bytes are compared as stored, without conversion, because the picture was only
        // labelled with the profile.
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
        // The mean over 256 pixels. JPEG loses a little even at full quality; all others have to
        // match exactly.
        EXPECT_LE(difference / 256, format.extension == L".jpg" ? 9 : 0);
    }
}

TEST(ImageFile, WithoutResolutionItHas72DotsPerInch) {
    const auto file = home() / "plain.ppm";
    std::ofstream(file, std::ios::binary) << "P6 1 1 255 abc";
    ImageFile read;
    ASSERT_EQ(readImageFile(file, read), NoError);
    EXPECT_EQ(read.image.pixels(PixelForm::Rgb), (Bytes{'a', 'b', 'c'}));
    // 72 / 0.0254, the inch being 0.0254 metres.
    EXPECT_NEAR(read.pixelsPerMetreX, 2834.6458, 0.001);
    EXPECT_TRUE(read.image.colourSpace().isDeviceRgb());
}

TEST(ImageFile, BrokenFilesAreReportedAndLeaveTheResultAlone) {
    ImageFile read;
    // This picture has to survive every failed attempt below; the last line compares it.
    const Image before = read.image = picture(false);
    EXPECT_EQ(readImageFile(home() / "missing.png", read), FileNotFound);
    for (const ExportFormat& format : exportFormats()) {
        const auto file = home() / "cut";
        ASSERT_EQ(ImageExporter(format.code, file).write(picture(true)), NoError);
        // Sixty bytes hold little more than a header. As the name has no extension, the format
        // must be told from what is left of the contents.
        std::filesystem::resize_file(file, 60);
        EXPECT_EQ(readImageFile(file, read), DamagedContents)
            << std::string(format.extension.begin(), format.extension.end());
    }
    std::ofstream(home() / "drawing.svg") << "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>";
    EXPECT_FALSE(isImageFile(home() / "drawing.svg"));
    // Opening a pipe for reading normally waits for a writer, so a reader that simply opened it
    // would hang here instead of failing.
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
    // What follows the end of the JPEG data doesn't matter, so the end is not to be judged by the
    // last bytes of the file.
    for (const char* behind : {"", "\n", "more of the camera's own"}) {
        ASSERT_EQ(readImage(whole + behind, read), NoError);
        EXPECT_FALSE(read.isCutShort) << behind;
    }

    // The length is given because the text holds zero bytes, at which it would otherwise end.
    std::string animation("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2D\1\0;", 35);
    ASSERT_EQ(readImage(animation, read), NoError);
    EXPECT_FALSE(read.isCutShort);
    animation.resize(animation.size() - 2);
    // For the shortened animation an error will do as well. What must not happen is that it is
    // read and passes for whole.
    if (readImage(animation, read) == NoError) {
        EXPECT_TRUE(read.isCutShort);
    }
}

TEST(ImageFile, NumbersOfAnotherColourSpaceAreConverted) {
    ImageFile read;
    ASSERT_EQ(readImageFile(TEST_DATA / "orange-display-p3.png", read), NoError);
    // The stored numbers belong to another colour space. Only after conversion to the default one
    // does the first pixel show 230, 90, 60, give or take 2 for rounding.
    const Bytes screen = read.image.convertedTo({}, RenderingIntent::Default).pixels(PixelForm::Rgb);
    for (const auto& [at, value] : {std::pair(0, 230), {1, 90}, {2, 60}})
        EXPECT_NEAR(screen[std::size_t(at)], value, 2) << at;
}

// Bits that don't fit are dropped: number(0x1234, 1) is just 0x34. Once the value has been shifted
// out zeros follow, so number(0, 20) serves as padding.
std::string number(std::uint32_t value, int bytes) {  // the lowest first
    std::string text;
    for (; bytes > 0; bytes--, value >>= 8) text += char(value);
    return text;
}

TEST(ImageFile, ReadsTgaInAllItsForms) {
    // Two columns and two rows. The entries before the first one of the table don't count.
    const auto file = [](int type, int bits, int flags, const std::string& rest, int firstEntry = 0,
                         int entries = 0) {
        // The header of 18 bytes: no comment text, whether there is a table, the type, the table's
        // first entry, length and 24 bits for each entry, the origin, two by two pixels, bits per
        // pixel and flags.
        return number(0, 1) + number(entries > 0, 1) + number(std::uint32_t(type), 1) +
               number(std::uint32_t(firstEntry), 2) + number(std::uint32_t(entries), 2) + number(24, 1) +
               number(0, 4) + number(2, 2) + number(2, 2) + number(std::uint32_t(bits), 1) +
               number(std::uint32_t(flags), 1) + rest;
    };
    // Without the first flag the bottom row is stored first, as in the first case. The last is a
    // count: 8 bits of alpha.
    constexpr int fromTheTop = 32, fromTheRight = 16, alphaBits = 8;
    // Colours are stored blue first, so "cba" is read as a, b, c. In the packed case, \1 announces
    // two single pixels and \x81 one pixel to be repeated twice. The table starts at entry 5, so 5
    // means "abc" and 6 means "ABC"; as rows run from the right, the indices 5, 6 show as "ABC",
    // "abc". With five bits for each colour, the highest value 31 has to become 255.
    const struct {
        const char* what;
        std::string contents;
        Bytes pixels;  // top row first
    } cases[] = {
        {"true colour",
         file(2, 24, 0, "cbaCBAfedFED"),
         {'d', 'e', 'f', 255, 'D', 'E', 'F', 255, 'a', 'b', 'c', 255, 'A', 'B', 'C', 255}},
        {"packed, with alpha, a run over both rows",
         file(10, 32, fromTheTop | alphaBits, "\1cba1CBA2\x81gfe3"),
         {'a', 'b', 'c', '1', 'A', 'B', 'C', '2', 'e', 'f', 'g', '3', 'e', 'f', 'g', '3'}},
        {"a fourth byte that means nothing",
         file(2, 32, fromTheTop, std::string("cba\0CBA\0fed\0FED\0", 16)),
         {'a', 'b', 'c', 255, 'A', 'B', 'C', 255, 'd', 'e', 'f', 255, 'D', 'E', 'F', 255}},
        {"a table",
         file(1, 8, fromTheTop | fromTheRight, "cbaCBA\5\6\6\5", 5, 2),
         {'A', 'B', 'C', 255, 'a', 'b', 'c', 255, 'a', 'b', 'c', 255, 'A', 'B', 'C', 255}},
        {"grey",
         file(3, 8, fromTheTop, "1234"),
         {'1', '1', '1', 255, '2', '2', '2', 255, '3', '3', '3', 255, '4', '4', '4', 255}},
        {"five bits for each",
         file(2, 16, fromTheTop, number(0x7C00, 2) + number(0x3E0, 2) + "\x1F" + number(0, 3)),
         {255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 0, 0, 0, 255}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto path = home() / "picture.tga";
        std::ofstream(path, std::ios::binary) << c.contents;
        EXPECT_TRUE(isImageFile(path));
        ImageFile read;
        ASSERT_EQ(readImageFile(path, read), NoError);
        EXPECT_EQ(read.image.pixels(PixelForm::Rgba), c.pixels);
        // Every shorter beginning, from nothing at all to one byte less than the whole, has to
        // count as damage. This also guards the header and the table against being read past the
        // end.
        for (std::size_t size = 0; size < c.contents.size(); size++)
            EXPECT_EQ(readImage(c.contents.substr(0, size), read), DamagedContents) << size;
    }
    EXPECT_TRUE(isImageFile(TEST_DATA / "bricks.tga"));
}

TEST(ImageFile, AGammaAloneMeansAPlainPicture) {
    // The second one names the colours of the screen, too.
    for (const char* name : {"plain-gamma.png", "gamma-and-primaries.png"}) {
        ImageFile read;
        ASSERT_EQ(readImageFile(TEST_DATA / name, read), NoError);
        // The picture counts as one in the screen's colours, so its first pixel has to keep its
        // numbers even through the conversion.
        Bytes first = read.image.convertedTo({}, RenderingIntent::Default).pixels(PixelForm::Rgb);
        first.resize(3);
        EXPECT_EQ(first, (Bytes{10, 20, 30})) << name;
    }
}

// As cameras tell it: 6 means that the first row is the picture's right side.
std::string withOrientation(const std::string& photo, int orientation) {
    // A little TIFF directory with a single entry, tag 0x112, the orientation. The offset 8 counts
    // from "II", not from "Exif".
    const std::string exif = std::string("Exif\0\0II*\0", 10) + number(8, 4) + number(1, 2) +
                             number(0x112, 2) + number(3, 2) + number(1, 4) +
                             number(std::uint32_t(orientation), 4) + number(0, 4);
    // The segment goes right behind the two bytes that open a JPEG. Its length is written highest
    // byte first and includes itself: 32 + 2 = 34, so the high byte is 0.
    return photo.substr(0, 2) + "\xFF\xE1" + number(0, 1) + number(std::uint32_t(exif.size()) + 2, 1) + exif +
           photo.substr(2);
}

// One row after the other, in four inks, or red, green and blue.
std::string tiff(int width, int height, const std::string& pixels, int orientation, const Bytes& profile) {
    // Bytes for each pixel: 32 * 16 * 3 = 1536 bytes give 3, and four bytes for a single pixel
    // give 4.
    const int samples = int(pixels.size()) / (width * height);
    constexpr int word = 3, longWord = 4, bytes = 7, entries = 10, begin = 8;
    // Where the directory ends: 8 + 2 + 10 * 12 + 4 = 134. Sample sizes follow there, the pixels
    // at 142 and then the profile. Whoever adds an entry has to raise the number of entries too,
    // or all these offsets are wrong.
    const std::size_t behind = begin + 2 + entries * 12 + 4;
    std::string directory;
    const auto add = [&](int tag, int type, std::size_t count, std::size_t value) {
        directory += number(std::uint32_t(tag), 2) + number(std::uint32_t(type), 2) +
                     number(std::uint32_t(count), 4) + number(std::uint32_t(value), 4);
    };
    // TIFF wants its entries in ascending order of their tags.
    add(256, word, 1, std::size_t(width));
    add(257, word, 1, std::size_t(height));
    // Three or four sizes of two bytes don't fit into the four bytes of an entry, so it holds
    // their place instead.
    add(258, word, std::size_t(samples), behind);
    add(259, word, 1, 1);
    // 5 stands for separate inks, 2 for red, green and blue.
    add(262, word, 1, samples == 4 ? 5 : 2);
    add(273, longWord, 1, behind + 8);
    add(274, word, 1, std::size_t(orientation));
    add(277, word, 1, std::size_t(samples));
    add(279, longWord, 1, pixels.size());
    add(34675, bytes, profile.size(), behind + 8 + pixels.size());
    // Always four sizes, though only three are counted for RGB, so that the pixels begin 8 bytes
    // further on in either case.
    const std::string eightBits = number(8, 2) + number(8, 2) + number(8, 2) + number(8, 2);
    return std::string("II*\0", 4) + number(begin, 4) + number(entries, 2) + directory + number(0, 4) +
           eightBits + pixels + std::string(profile.begin(), profile.end());
}

TEST(ImageFile, TurnedPhotosKeepTheirColourSpace) {
    const Bytes profile = Testing::swappedRgbProfile();
    std::string photo;
    ImageExporter exporter("JPEG"_code, {});
    exporter.setProfile(*ColourSpace::fromProfile(profile));
    Bytes pixels(std::size_t(3) * 32 * 16, 0);  // white is its top left quarter
    // A row has 32 * 3 = 96 bytes. Byte 100, for example, lies in row 1, column 1, and is white.
    for (std::size_t i = 0; i < pixels.size(); i++) pixels[i] = i / 3 % 32 < 16 && i / 96 < 8 ? 255 : 0;
    const Image stored = Image::owning(pixels, {.width = 32, .height = 16, .form = PixelForm::Rgb});
    ASSERT_EQ(exporter.encode(stored, photo), NoError);

    // Where that quarter is to be seen: to the right, below.
    const std::pair<bool, bool> places[] = {{false, false}, {true, false}, {true, true}, {false, true},
                                            {false, false}, {true, false}, {true, true}, {false, true}};
    for (int orientation = 1; orientation <= 8; orientation++) {
        // Orientation 6 takes the sixth place, right and above: the stored top row becomes the
        // right side, and its left end comes to the top.
        const auto [right, below] = places[orientation - 1];
        for (const std::string& file :
             {withOrientation(photo, orientation),
              tiff(32, 16, std::string(pixels.begin(), pixels.end()), orientation, profile)}) {
            ImageFile read;
            ASSERT_EQ(readImage(file, read), NoError);
            const int width = read.image.width(), height = read.image.height();
            // From 5 on the picture is turned on its side, and width and height change places.
            EXPECT_EQ(width, orientation < 5 ? 32 : 16) << orientation;
            EXPECT_EQ(read.image.colourSpace(), *ColourSpace::fromProfile(profile)) << orientation;
            const Bytes got = read.image.pixels(PixelForm::Rgb);
            for (const bool x : {false, true})
                for (const bool y : {false, true}) {
                    // The middle of each quarter, columns 8 and 24 for a width of 32. This keeps
                    // away from the edges, where JPEG blurs black and white.
                    const int column = width / 4 + x * width / 2, row = height / 4 + y * height / 2;
                    EXPECT_EQ(got[std::size_t(3) * (row * width + column)] > 127, x == right && y == below)
                        << orientation << ' ' << x << y;
                }
        }
    }
}

// Magenta and yellow are red.
TEST(ImageFile, InksShowTheColoursThatTheirProfileNames) {
    const Bytes profile = Testing::cmykProfile();
    std::string photo;  // by an Adobe program, without a profile
    ASSERT_EQ(readFile(TEST_DATA / "inks.jpg", photo), NoError);
    std::string segments;
    constexpr std::size_t longest = 65000;
    // A JPEG segment can't be longer than 65535 bytes, so the profile is divided. The count is
    // rounded up: 150000 bytes would take 3 parts.
    const std::size_t count = (profile.size() + longest - 1) / longest;
    for (std::size_t i = 0; i < count; i++) {
        const std::string part = std::string(profile.begin(), profile.end()).substr(i * longest, longest);
        // Besides its part, the length covers 2 bytes for itself, 12 for the name and 2 for the
        // numbering, which starts at 1.
        const std::size_t size = part.size() + 16;
        segments += "\xFF\xE2" + number(std::uint32_t(size >> 8), 1) + number(std::uint32_t(size), 1) +
                    std::string("ICC_PROFILE\0", 12) + number(std::uint32_t(i + 1), 1) +
                    number(std::uint32_t(count), 1) + part;
    }
    // No cyan, full magenta, full yellow, no black.
    const std::string inks("\0\xFF\xFF\0", 4);
    for (const std::string& file :
         {photo.substr(0, 2) + segments + photo.substr(2), tiff(1, 1, inks, 1, profile)}) {
        ImageFile read;
        ASSERT_EQ(readImage(file, read), NoError);
        EXPECT_EQ(read.image.colourSpace(), *ColourSpace::fromProfile(profile));
        const Bytes screen = read.image.convertedTo({}, RenderingIntent::Default).pixels(PixelForm::Rgb);
        EXPECT_GT(screen[0], 240);
        EXPECT_LT(screen[1] + screen[2], 20);
    }
}

TEST(ImageFile, PixelsThatBeginBehindTheEndAreDamage) {
    constexpr int packed = 1;
    // The pixels are said to begin at byte 5000, but the whole file has 14 + 40 + 1024 = 1078. The
    // 1024 bytes leave room for a table of 256 colours, so that only the offset is wrong.
    const std::string bitmap = "BM" + number(60, 4) + number(0, 4) + number(5000, 4) + number(40, 4) +
                               number(4, 4) + number(4, 4) + number(1, 2) + number(8, 2) + number(packed, 4) +
                               number(0, 20) + std::string(1024, 'x');
    ImageFile read;
    EXPECT_EQ(readImage(bitmap, read), DamagedContents);
}

TEST(ImageFile, LongWorkEndsWhenTheUserWants) {
    Bytes noise(std::size_t(3) * 800 * 800);
    std::uint32_t seed = 1;
    // Noise hardly compresses, which keeps writer and reader busy. The seed is fixed, so every run
    // has the same picture. The top byte is taken because the low bits of such a generator repeat
    // soon.
    for (std::uint8_t& byte : noise) byte = std::uint8_t((seed = seed * 1664525 + 1013904223) >> 24);
    const Image large =
        Image::owning(std::move(noise), {.width = 800, .height = 800, .form = PixelForm::Rgb});
    for (const ExportFormat& format : exportFormats()) {
        const auto file = home() / (L"long" + format.extension);
        // A file left by an earlier run would spoil the check that a cancelled export leaves none
        // behind.
        std::filesystem::remove(file);
        ImageExporter exporter(format.code, file);
        int asked = 0;
        // Yes the first time, no the second, so the work is stopped after it has begun. An
        // exporter that asks only once would finish and fail the test.
        exporter.setKeepsGoing([&] { return ++asked < 2; });
        EXPECT_EQ(exporter.write(large), UserCancelled);
        EXPECT_FALSE(std::filesystem::exists(file));
        if (format.extension == L".tif") continue;  // is read at once
        exporter.setKeepsGoing({});
        ASSERT_EQ(exporter.write(large), NoError);
        ImageFile read;
        // The count starts again for the reader, which may go on until it asks for the twentieth
        // time.
        asked = 0;
        // Whoever is asked may look at other files, as an open file dialog does.
        EXPECT_EQ(readImageFile(file, read, [&] { return isImageFile(file) && ++asked < 20; }),
                  UserCancelled);
    }
}

TEST(ImageExporter, ReportsWhatCannotBeWritten) {
    EXPECT_EQ(ImageExporter("none"_code, home() / "x").write(picture(false)), BadParameter);
    // The folder doesn't exist and isn't to be created. Which error is reported is left open.
    for (const ExportFormat& format : exportFormats())
        EXPECT_NE(ImageExporter(format.code, home() / "no such folder" / "x").write(picture(false)), NoError);
}

}  // namespace
}  // namespace Platform
