/*
 * Serves a document's planes by channel code, as whole bitmaps, blocks, single pixels or drawn
 * regions. Each route finds its plane through planeOf, and composite channels are flattened before
 * their pixels are read: the whole picture for a bitmap, one tile for a block, the region for flat
 * drawing. Cubic drawing fetches its pixels through the block query, so its tiles are composed as
 * they are asked for.
 */
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "zuvvumo/cubicdrawable.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/drawable.h"

namespace {

bool isComposite(int channel) {
    return channel == CompositeColour || channel == CompositeDepth || channel == CompositeMaterial;
}

// The channel's plane as it is: a composite one may be out of date.
Zuv::Handle<TileBitmap> planeOf(const VumoDocument& document, int channel) {
    switch (channel) {
        case CompositeColour:
            return document.compositeColour;
        case CompositeDepth:
            return document.compositeDepth;
        case CompositeMaterial:
            return document.compositeMaterial;
        case BaseColour:
            return document.baseColour;
        case BaseDepth:
            return document.baseDepth;
        case BaseMaterial:
            return document.baseMaterial;
    }
    // Without floating cutouts the cutout channels end at the empty handle below, just as unknown
    // codes do, so callers must test for null.
    if (const auto& cutouts = document.floatingCutouts) switch (channel) {
            case CutoutColour:
                return cutouts->selectedColourPlane();
            case CutoutDepth:
                return cutouts->selectedDepthPlane();
            case CutoutMaterial:
                return cutouts->selectedMaterialPlane();
            case CutoutCoverage:
                return cutouts->selectedCoveragePlane();
            case CutoutShadow:
                return cutouts->selectedShadowPlane();
        }
    return {};
}

}  // namespace

Zuv::Handle<TileBitmap> VumoDocument::channelBitmap(int channel) {
    if (isComposite(channel)) flattenAll();
    return planeOf(*this, channel);
}

const RgbPixel* VumoDocument::channelBlockRGB(int channel, int x, int y, int width, int height,
                                              TileHandle& holder) {
    // Only the tile at (x, y) is composed. A block that reached into the next tile could show
    // pixels that are out of date.
    if (isComposite(channel)) FlattenDocumentLayers(*this, tiles.tileAt(x, y));
    const Zuv::Handle<TileBitmap> plane = planeOf(*this, channel);
    return plane ? plane->rgbBlock(x, y, width, height, holder) : nullptr;
}

const RgbaPixel* VumoDocument::channelBlockRGBA(int channel, int x, int y, int width, int height,
                                                TileHandle& holder) {
    if (isComposite(channel)) FlattenDocumentLayers(*this, tiles.tileAt(x, y));
    const Zuv::Handle<TileBitmap> plane = planeOf(*this, channel);
    return plane ? plane->rgbaBlock(x, y, width, height, holder) : nullptr;
}

RgbPixel VumoDocument::channelColourAt(int channel, int x, int y) {
    // The block query doesn't test coordinates itself, so a pixel outside the image ends here with
    // a default value. A channel without a plane gets the same further down.
    if (!tiles.contains(x, y)) return {};
    TileHandle holder;
    const RgbPixel* pixel = channelBlockRGB(channel, x, y, 1, 1, holder);
    return pixel ? *pixel : RgbPixel{};
}

RgbaPixel VumoDocument::channelPixelAt(int channel, int x, int y) {
    if (!tiles.contains(x, y)) return {};
    TileHandle holder;
    const RgbaPixel* pixel = channelBlockRGBA(channel, x, y, 1, 1, holder);
    return pixel ? *pixel : RgbaPixel{};
}

int VumoDocument::drawFlat(ScaledDrawable& target, int channel, const Zuv::IntExtent& first,
                           const Zuv::IntExtent& second, std::span<const Zuv::IntExtent> further,
                           const std::atomic<bool>* cancel) {
    Zuv::IntExtent region = first;
    // A target that takes only the first extent has the others ignored. For the rest, further
    // extents are refused and the overlap is drawn: columns 0 to 100 and 60 to 200 leave 60 to
    // 100.
    if (!target.takesFirstExtentOnly()) {
        if (!further.empty()) return NotPossible;
        region &= second;
    }
    // Only colour planes show the pixels that they store. Other pixels lie in a buffer that the next block
    // reuses.
    const bool ownPixels = channel == CompositeColour || channel == BaseColour;
    const Zuv::Handle<TileBitmap> plane = planeOf(*this, channel);
    // Must come before the blocks are read, since the loop below doesn't look at the tile flags.
    if (isComposite(channel) && !FlattenDocumentLayers(*this, region, cancel)) return Cancelled;
    const bool done = ForEachBlock(tiles, region, [&](const TileArea& part, int rowLength) {
        // Tested before each block, so a cancelled drawing leaves the blocks drawn so far in the
        // target.
        if (cancel && *cancel) return false;
        TileHandle holder;
        const RgbaPixel* pixels =
            plane ? plane->rgbaBlock(part.x, part.y, part.width, part.height, holder) : nullptr;
        // A channel without a plane draws nothing, but that is no error: the walk goes on.
        if (pixels)
            target.drawBlock(part.x, part.y, part.width, part.height, rowLength, pixels,
                             ownPixels ? holder : TileHandle());
        return true;
    });
    return done ? 0 : Cancelled;
}

int VumoDocument::drawCubic(CubicDrawable& target, int channel, const FaceRects& rects,
                            const Zuv::IntExtent& output, const std::atomic<bool>* cancel) {
    // The holder comes from the caller, because the pixels must outlast this call.
    const auto block = [&](int x, int y, int width, int height, TileHandle& tile) {
        return channelBlockRGBA(channel, x, y, width, height, tile);
    };
    return target.drawRows(rects, output, {tiles, block}, cancel) ? 0 : Cancelled;
}
