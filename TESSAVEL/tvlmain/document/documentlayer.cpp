/*
 * Fills layer records from another layer or from a document's base picture, and draws a layer's
 * thumbnail. Both ways of filling go plane by plane through copyFor, which shares tiles with the
 * source instead of writing pixels one by one. Filling sets the changed flag; the thumbnail code
 * builds a new image from averaged samples when it finds the flag set, and clears it once that
 * image is stored.
 */
#include "tvlmain/document/documentlayer.h"

#include <algorithm>
#include <cstring>

#include "tvlmain/document/document.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

namespace {

constexpr std::uint32_t BaseLayerName = 10628;

// A plane of the target with the source's pixels; null for none.
template <class Plane>
Zuv::Handle<Plane> copyFor(const VumoDocument& target, const Zuv::Handle<Plane>& source) {
    if (!source) return {};
    auto plane = Zuv::MakeHandle<Plane>(target);
    if (source->geometry() == target.tiles) {
        plane->shareAllTiles(*source, true);
    } else {
        // The new plane takes on the source's grid for a moment, so that tiles match one to one
        // when they are shared, and then goes back to the target's. The corners are inclusive. A
        // source of 300 × 200 in a target of 400 × 100 keeps its top left 300 × 100.
        const TileGeometry& from = source->geometry();
        plane->regrid(from, {{0, 0}, {target.width() - 1, target.height() - 1}}, false);  // nothing in it yet
        plane->shareAllTiles(*source, true);
        plane->regrid(target.tiles, {{0, 0}, {from.width - 1, from.height - 1}}, false);
    }
    return plane;
}

// Of a square with that corner and side, from a few pixels all over it: thin strokes show too.
RgbaPixel meanOf(const RgbaBitmap& plane, double left, double top, double side, int width, int height) {
    // At most nine samples: a side of 2.56 gives 2 × 2 of them, 0.64 and 1.92 from the corner. A
    // side below 1, from a picture smaller than the thumbnail, still gives one.
    const int across = std::clamp(int(side), 1, 3);
    unsigned red = 0, green = 0, blue = 0, alpha = 0;
    TileHandle holder;
    for (int row = 0; row < across; ++row)
        for (int column = 0; column < across; ++column) {
            const int x = std::min(int(left + (column + 0.5) * side / across), width - 1);
            const int y = std::min(int(top + (row + 0.5) * side / across), height - 1);
            const RgbaPixel& pixel = *plane.pixelForRead(x, y, holder);
            // Weighted by alpha, so that clear pixels don't tint the mean: one opaque red among
            // three clear ones gives red 255 with alpha (255 + 2) / 4 = 64.
            red += pixel.red * pixel.alpha;
            green += pixel.green * pixel.alpha;
            blue += pixel.blue * pixel.alpha;
            alpha += pixel.alpha;
        }
    if (alpha == 0) return {};
    const auto mean = [alpha](unsigned sum) { return std::uint8_t((sum + alpha / 2) / alpha); };
    const unsigned samples = unsigned(across * across);
    return {mean(red), mean(green), mean(blue), std::uint8_t((alpha + samples / 2) / samples)};
}

}  // namespace

void DocumentLayer::copyInto(const DocumentLayer& source, VumoDocument& target) {
    colour = copyFor(target, source.colour);
    depth = copyFor(target, source.depth);
    depthMask = copyFor(target, source.depthMask);
    material = copyFor(target, source.material);
    materialMask = copyFor(target, source.materialMask);
    opacity = source.opacity;
    blendType = source.blendType;
    visible = source.visible;
    name = source.name;
    secondText = source.secondText;
    changed = true;
}

void DocumentLayer::fromBasePlanes(VumoDocument& target, const VumoDocument& source) {
    colour = copyFor(target, source.baseColour);
    depth = copyFor(target, source.baseDepth);
    material = copyFor(target, source.baseMaterial);

    // Full coverage as far as the source reaches.
    auto full = Zuv::MakeHandle<ByteAlphaBitmap>(source);
    full->fill(255);
    depthMask = copyFor(target, full);
    // The mask has the target's geometry by now, so this takes the short way and shares its tiles.
    materialMask = copyFor(target, depthMask);

    opacity = 1;
    blendType = 0;
    visible = true;
    name = Zuv::MessageText(BaseLayerName);
    secondText.clear();
    changed = true;
}

Platform::Image LayerThumbnailImage(DocumentLayer& layer, const VumoDocument& document) {
    constexpr int size = 100;
    if (!layer.colour) return {};
    if (layer.thumbnail && !layer.changed) return layer.thumbnail->image();

    const int height = layer.colour->height();
    const int width = document.isCubeMap() ? height : layer.colour->width();
    // The longer side fills the square: 400 × 200 gives a scale of 4, a picture of 100 × 50 and 25
    // rows left free above it.
    const double scale = std::max(width, height) / double(size);
    const int thumbWidth = Zuv::RoundToPixel(width / scale), thumbHeight = Zuv::RoundToPixel(height / scale);
    const int left = (size - thumbWidth) / 2, top = (size - thumbHeight) / 2;

    // Starts as zeros, so the margins beside the picture stay clear.
    std::vector<std::uint8_t> bytes(size * size * sizeof(RgbaPixel));
    for (int y = 0; y < thumbHeight; ++y)
        for (int x = 0; x < thumbWidth; ++x) {
            const RgbaPixel pixel = meanOf(*layer.colour, x * scale, y * scale, scale, width, height);
            std::memcpy(&bytes[((top + y) * size + left + x) * sizeof(RgbaPixel)], &pixel, sizeof(RgbaPixel));
        }
    layer.thumbnail = Zuv::MakeHandle<ImageThumb>(
        Platform::Image::owning(std::move(bytes), {size, size, Platform::PixelForm::Rgba}));
    layer.changed = false;
    return layer.thumbnail->image();
}
