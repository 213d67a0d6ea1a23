/*
 * Turns a document, an image file or the first image of a PDF into the same plain string, three
 * bytes a pixel, so that CountOthers can compare them byte by byte. A file that can't be read as
 * such gives an empty string.
 */
#include "tessavel/journeys/painting/tests/exported.h"

#include <zlib.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "tvlmain/document/document.h"

using namespace Platform;

std::string ColoursShown(VumoDocument& document) {
    std::string colours;
    for (int y = 0; y < document.height(); ++y)
        for (int x = 0; x < document.width(); ++x) {
            const RgbaPixel c = document.compositeColourAt(x, y);
            colours += {char(c.red), char(c.green), char(c.blue)};
        }
    return colours;
}

std::string ColoursInImage(const std::filesystem::path& file) {
    ImageFile picture;
    std::string colours;
    if (readImageFile(file, picture) != NoError) return colours;
    const std::vector<std::uint8_t> pixels = picture.image.pixels(PixelForm::Rgba);
    for (std::size_t i = 0; i < pixels.size(); i += 4)
        colours.append(pixels.begin() + i, pixels.begin() + i + 3);
    return colours;
}

std::string ColoursInPdf(const std::filesystem::path& file) {
    std::string pdf;
    readFile(file, pdf);
    const std::size_t image = pdf.find("/Subtype /Image");
    // Looks from the image's own entry on, so numbers of earlier objects don't count. A missing
    // key gives 0, and with it an empty result.
    const auto number = [&](const char* key) -> uLongf {
        const std::size_t at = pdf.find(key, image);
        return at == pdf.npos ? 0 : std::strtoul(pdf.c_str() + at + std::strlen(key), nullptr, 10);
    };
    const std::string start = "stream\n";
    const std::size_t data = image == pdf.npos ? pdf.npos : pdf.find(start, image);
    if (data == pdf.npos) return {};
    std::string colours(3 * number("/Width ") * number("/Height "), 0);
    uLongf length = colours.size();
    const auto* packed = reinterpret_cast<const Bytef*>(pdf.data()) + data + start.size();
    const int status = uncompress(reinterpret_cast<Bytef*>(colours.data()), &length, packed,
                                  pdf.size() - data - start.size());
    // A stream that unpacks to fewer bytes than width and height ask for isn't taken for the
    // picture: 10 by 10 pixels need 300.
    return status == Z_OK && length == colours.size() ? colours : std::string();
}

int CountOthers(const std::string& colours, const std::string& from, int levels) {
    if (colours.size() != from.size()) return int(std::max(colours.size(), from.size()));
    int count = 0;
    // The casts keep a colour of 200 from becoming -56 where char is signed. Parts are counted,
    // not pixels: one pixel can add 3.
    for (std::size_t i = 0; i < colours.size(); ++i)
        count += std::abs(std::uint8_t(colours[i]) - std::uint8_t(from[i])) > levels;
    return count;
}
