#include "tessavel/documentwindow/backingstore.h"

#include <algorithm>

#include "toolkit/colourmanagement.h"
#include "zuvcore/errors.h"

BackingStore::BackingStore(int width, int height)
    : width_(width), height_(height), pixels_(std::size_t(width) * std::size_t(height)) {}

Zuv::Handle<BackingStore> BackingStore::create(int width, int height) {
    if (width < 0 || height < 0) Zuv::ThrowIntegerOutOfRange();
    return new BackingStore(width, height);
}

Platform::Image BackingStore::createImage() const {
    const ColourManagement& colours = ColourManagement::instance();
    const auto image = Platform::Image::over(
        pixels_.data(), {width_, height_, Platform::PixelForm::Rgba},
        [held = Zuv::Handle<const BackingStore>(this)] {}, colours.createWorkingColourSpace(),
        colours.renderingIntent());
    return colours.convertImage(image);
}

void BackingStore::copyPixels(const RgbaPixel* source, int x, int y, int width, int height,
                              int sourceRowLength) {
    // Wide enough for any block.
    const std::int64_t left = std::max(x, 0), right = std::min<std::int64_t>(std::int64_t(x) + width, width_);
    const std::int64_t top = std::max(y, 0),
                       bottom = std::min<std::int64_t>(std::int64_t(y) + height, height_);
    if (left >= right) return;
    for (std::int64_t row = top; row < bottom; ++row)
        std::copy_n(source + (row - y) * sourceRowLength + (left - x), right - left,
                    pixels_.data() + row * width_ + left);
}

bool BackingStore::needsCopy(const TileGeometry& document, int x, int y, int width, int height,
                             const TileHandle& tile) {
    const int index = document.tileAt(x, y);
    copied_.resize(std::size_t(document.tileCount()));
    if (index < 0) return true;
    TileHandle& last = copied_[std::size_t(index)];
    if (tile && tile == last) return false;
    const TileArea whole = document.area(index);
    if (width < 0 || height < 0) Zuv::ThrowIntegerOutOfRange();
    const bool isWhole = width == whole.width && height == whole.height;
    last = isWhole ? tile : TileHandle();
    return true;
}
