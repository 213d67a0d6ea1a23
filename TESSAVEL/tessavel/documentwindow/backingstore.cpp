/*
 * Keeps a view's pixels in one buffer, row after row, and makes images that read straight from it
 * or from a chain of halved pictures. Copying clips each block to the buffer and tells the first
 * halved picture what changed. The further ones learn of it in createImage, which brings up to
 * date just as many as the image needs.
 */
#include "tessavel/documentwindow/backingstore.h"

#include <algorithm>
#include <cstring>

#include "toolkit/colourmanagement.h"
#include "zuvcore/errors.h"
#include "zuvcore/parallel.h"

using namespace Platform;

BackingStore::BackingStore(int width, int height)
    : width_(width), height_(height), pixels_(std::size_t(width) * std::size_t(height)) {}

Zuv::Handle<BackingStore> BackingStore::create(int width, int height) {
    // This has to come before the constructor, whose conversion to size_t would turn a negative
    // side into an enormous one.
    if (width < 0 || height < 0) Zuv::ThrowIntegerOutOfRange();
    return new BackingStore(width, height);
}

Image BackingStore::createImage(int halvings) {
    ReducedPicture::Source picture{pixels_.data(), width_, height_, false};
    for (std::size_t i = 0; i < std::size_t(halvings); ++i) {
        // A level is made when first asked for, from the size of the one before it, and kept for
        // later images.
        if (i == reduced_.size()) reduced_.emplace_back(picture.width, picture.height);
        const Zuv::IntExtent changed = reduced_[i].refresh(picture);
        // The next level is told even when this call stops short of it. Otherwise a later image
        // with more halvings would miss the change.
        if (i + 1 < reduced_.size()) reduced_[i + 1].sourceChanged(changed);
        picture = reduced_[i].asSource();
    }
    const ColourManagement& colours = ColourManagement::instance();
    // The image points into memory that this store owns, so it holds a handle that keeps the store
    // alive as long as it needs the pixels.
    return colours.convertImage(Image::over(
        picture.pixels,
        {picture.width, picture.height, picture.multiplied ? PixelForm::RgbaPremultiplied : PixelForm::Rgba},
        [held = Zuv::Handle<const BackingStore>(this)] {}, colours.createWorkingColourSpace(),
        colours.renderingIntent()));
}

void BackingStore::copyPixels(const RgbaPixel* source, int x, int y, int width, int height,
                              int sourceRowLength) {
    const Zuv::IntExtent changed = copyInside({source, x, y, width, height, sourceRowLength, {}});
    if (!reduced_.empty()) reduced_[0].sourceChanged(changed);
}

void BackingStore::copyBlocks(std::span<const Block> blocks) {
    // Each block writes to its own place here, so the cores need no lock. The halved picture hears
    // of the changes afterwards, from one thread.
    std::vector<Zuv::IntExtent> changed(blocks.size());
    std::int64_t pixels = 0;
    for (const Block& block : blocks) pixels += std::int64_t(block.width) * block.height;
    SharePixelsAmongCores(pixels, int(blocks.size()),
                          [&](int i) { changed[std::size_t(i)] = copyInside(blocks[std::size_t(i)]); });
    if (reduced_.empty()) return;
    for (const Zuv::IntExtent& part : changed) reduced_[0].sourceChanged(part);
}

Zuv::IntExtent BackingStore::copyInside(const Block& block) {
    // Wide enough for any block.
    const std::int64_t left = std::max(block.x, 0),
                       right = std::min<std::int64_t>(std::int64_t(block.x) + block.width, width_);
    const std::int64_t top = std::max(block.y, 0),
                       bottom = std::min<std::int64_t>(std::int64_t(block.y) + block.height, height_);
    if (left >= right || top >= bottom) return {};
    // With x = -3 and width 10, left is 0 and right is 7: the source is read from its fourth pixel
    // on, and 7 pixels are copied per row.
    for (std::int64_t row = top; row < bottom; ++row)
        std::memcpy(pixels_.data() + row * width_ + left,
                    block.source + (row - block.y) * block.sourceRowLength + (left - block.x),
                    std::size_t(right - left) * sizeof(RgbaPixel));
    // The extent includes its last pixel, hence the 1 taken off right and bottom.
    return {{int(left), int(top)}, {int(right) - 1, int(bottom) - 1}};
}

bool BackingStore::needsCopy(const TileGeometry& document, int x, int y, int width, int height,
                             const TileHandle& tile) {
    const int index = document.tileAt(x, y);
    copied_.resize(std::size_t(document.tileCount()));
    // Outside the document's tiles there is nothing to remember, so the block is copied each time.
    if (index < 0) return true;
    TileHandle& last = copied_[std::size_t(index)];
    if (tile && tile == last) return false;
    const TileArea whole = document.area(index);
    if (width < 0 || height < 0) Zuv::ThrowIntegerOutOfRange();
    const bool isWhole = width == whole.width && height == whole.height;
    // After a copy of just a part, the rest of the area may still come from another tile.
    // Forgetting the tile makes the next call copy again.
    last = isWhole ? tile : TileHandle();
    return true;
}
