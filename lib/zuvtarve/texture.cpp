/*
 * Turns a picture into rows of 32-bit texels and looks them up by texture coordinates that wrap
 * around. The constructor from a file goes through the one from an image, which leaves the members
 * at their defaults when there is no image.
 */
#include "zuvtarve/texture.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/imagefile.h"

namespace Zuv {

namespace {

// The column or row where a texture coordinate lies, or -1.
int Place(double coordinate, int size) {
    // With a size of 4, -0.25 becomes 0.75 and gives 3. What is not a number fails both
    // comparisons and ends as -1.
    const double place = (coordinate - std::floor(coordinate)) * size;
    return place >= size ? 0 : place >= 0 ? static_cast<int>(place) : -1;
}

bool IsOpaque(const std::vector<std::uint32_t>& pixels) {
    return std::ranges::all_of(pixels, [](std::uint32_t pixel) { return CoverOf(pixel) == 255; });
}

// No image when the file isn't one.
Platform::Image ReadFile(const std::filesystem::path& file) {
    Platform::ImageFile read;
    if (Platform::readImageFile(file, read)) return {};
    return read.image;
}

}  // namespace

RasterData::RasterData(const std::filesystem::path& file) : RasterData(ReadFile(file)) {}

RasterData::RasterData(const Platform::Image& image) {
    if (!image) return;
    const std::vector<std::uint8_t> bytes =
        image.convertedTo({}, Platform::RenderingIntent::Default).pixels(Platform::PixelForm::Rgba);
    width_ = image.width();
    height_ = image.height();
    pixels_.resize(std::size_t(width_) * height_);
    const std::size_t rowBytes = std::size_t(width_) * 4;
    // The image has its top row first, so row 0 here takes its last one.
    for (int y = 0; y < height_; ++y)
        std::memcpy(&pixels_[std::size_t(y) * width_], &bytes[(height_ - 1 - y) * rowBytes], rowBytes);
    opaque_ = IsOpaque(pixels_);
}

// There have to be width times height pixels. opaque_ looks at the member, as the parameter has
// been moved from.
RasterData::RasterData(int width, int height, std::vector<std::uint32_t> pixels)
    : width_(width), height_(height), pixels_(std::move(pixels)), opaque_(IsOpaque(pixels_)) {}

std::uint32_t RasterData::texelAt(const Point<2>& uv) const {
    const int x = Place(uv.x, width_), y = Place(uv.y, height_);
    // A size of 0 gives place 0, so an empty raster has to be ruled out too.
    return x < 0 || y < 0 || isEmpty() ? 0 : pixels_[std::size_t(y) * width_ + x];
}

}  // namespace Zuv
