/*
 * Gives access to single pixels of a document's base, working, composite and current layer planes,
 * and keeps account of which tiles must be composed anew. Reading the composite composes the tile
 * first; asking for a layer pixel to write marks the rest of that tile row as outdated. Working
 * pixels come from the painting state, which holds its own planes. The flags in tileFlags and the
 * areas in outdatedParts share one index, the tile number, and are changed under
 * tileFlagInterlock.
 */
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/document/document.h"
#include "zuvvumo/paintspan.h"

namespace {

template <class Plane>
const typename Plane::Pixel* pixelOf(const Zuv::Handle<Plane>& plane, int x, int y, TileHandle& holder) {
    return plane ? plane->pixelForRead(x, y, holder) : nullptr;
}

// Copies the pixel while the local holder still exists, so the caller has no tile to hold on to. A
// missing plane gives a zero pixel.
template <class Plane>
typename Plane::Pixel valueOf(const Zuv::Handle<Plane>& plane, int x, int y) {
    TileHandle holder;
    const auto* pixel = pixelOf(plane, x, y, holder);
    return pixel ? *pixel : typename Plane::Pixel{};
}

// The pixel of a plane of the current layer, which gets one if it has none.
template <class Plane>
typename Plane::Pixel* layerPixel(VumoDocument& document, Zuv::Handle<Plane> DocumentLayer::*plane, int x,
                                  int y, TileHandle& holder) {
    const Zuv::SharedInterlock reading(document.layerInterlock);
    DocumentLayer* layer = document.currentLayerRecord();
    if (!layer || !document.tiles.contains(x, y)) return nullptr;
    if (!(layer->*plane)) layer->*plane = Zuv::MakeHandle<Plane>(document);
    // The caller may write on from x to the end of the tile's row, so that whole stretch is
    // marked, but nothing left of x. With a maskX of 63 and a full row of 64, x = 70 gives 70 - 6
    // + 64 - 1 = 127; in a picture 100 wide that tile's row has 36 pixels and the result is 99.
    const int lastOfRow = x - (x & document.tiles.maskX) + document.tiles.rowLengthAt(x) - 1;
    // Only a write to the colour plane is marked as onlyColour; depth, material and both masks
    // clear it for the tile.
    document.markTilePart(document.tiles.tileAt(x, y), {.pixels = {{x, y}, {lastOfRow, y}},
                                                        .onlyColour = std::is_same_v<Plane, RgbaBitmap>});
    return (layer->*plane)->pixelForWrite(x, y, holder);
}

}  // namespace

// ---- Base ----

const RgbaPixel* VumoDocument::baseColourPixel(int x, int y, TileHandle& holder) const {
    return pixelOf(baseColour, x, y, holder);
}
const std::uint32_t* VumoDocument::baseDepthPixel(int x, int y, TileHandle& holder) const {
    return pixelOf(baseDepth, x, y, holder);
}
const std::uint16_t* VumoDocument::baseMaterialPixel(int x, int y, TileHandle& holder) const {
    return pixelOf(baseMaterial, x, y, holder);
}
RgbaPixel VumoDocument::baseColourAt(int x, int y) const { return valueOf(baseColour, x, y); }
std::uint32_t VumoDocument::baseDepthAt(int x, int y) const { return valueOf(baseDepth, x, y); }
std::uint16_t VumoDocument::baseMaterialAt(int x, int y) const { return valueOf(baseMaterial, x, y); }

// ---- Working buffers ----

const RgbaPixel* VumoDocument::workingColourPixel(int x, int y, TileHandle& holder) {
    return paintingState.colourPixel(x, y, holder);
}
const std::uint32_t* VumoDocument::workingDepthPixel(int x, int y, TileHandle& holder) {
    return paintingState.depthPixel(x, y, holder);
}
const std::uint16_t* VumoDocument::workingMaterialPixel(int x, int y, TileHandle& holder) {
    return paintingState.materialPixel(x, y, holder);
}
RgbaPixel VumoDocument::workingColourAt(int x, int y) {
    TileHandle holder;
    const RgbaPixel* pixel = paintingState.colourPixel(x, y, holder);
    return pixel ? *pixel : RgbaPixel{};
}
std::uint32_t VumoDocument::workingDepthAt(int x, int y) {
    TileHandle holder;
    const std::uint32_t* pixel = paintingState.depthPixel(x, y, holder);
    return pixel ? *pixel : 0;
}
std::uint16_t VumoDocument::workingMaterialAt(int x, int y) {
    TileHandle holder;
    const std::uint16_t* pixel = paintingState.materialPixel(x, y, holder);
    return pixel ? *pixel : 0;
}

// ---- Composite ----

const RgbaPixel* VumoDocument::compositeColourPixel(int x, int y, TileHandle& holder) {
    FlattenDocumentLayers(*this, tiles.tileAt(x, y));
    return pixelOf(compositeColour, x, y, holder);
}
const std::uint32_t* VumoDocument::compositeDepthPixel(int x, int y, TileHandle& holder) {
    // Depth and material are brought up to date by FlattenDocumentSurfaces, colour by
    // FlattenDocumentLayers. Each query therefore makes its own call before it reads.
    FlattenDocumentSurfaces(*this, tiles.tileAt(x, y));
    return pixelOf(compositeDepth, x, y, holder);
}
const std::uint16_t* VumoDocument::compositeMaterialPixel(int x, int y, TileHandle& holder) {
    FlattenDocumentSurfaces(*this, tiles.tileAt(x, y));
    return pixelOf(compositeMaterial, x, y, holder);
}
RgbaPixel VumoDocument::compositeColourAt(int x, int y) {
    FlattenDocumentLayers(*this, tiles.tileAt(x, y));
    return valueOf(compositeColour, x, y);
}
std::uint32_t VumoDocument::compositeDepthAt(int x, int y) {
    FlattenDocumentSurfaces(*this, tiles.tileAt(x, y));
    return valueOf(compositeDepth, x, y);
}
std::uint16_t VumoDocument::compositeMaterialAt(int x, int y) {
    FlattenDocumentSurfaces(*this, tiles.tileAt(x, y));
    return valueOf(compositeMaterial, x, y);
}

void VumoDocument::flattenAll() { FlattenDocumentLayers(*this, Zuv::IntExtent::wholeSpace); }

// ---- Current layer ----

DocumentLayer* VumoDocument::currentLayerRecord() {
    // The index may be -1 or lie past the end once layers have been deleted. The pointer leads
    // into the layer list itself, so fetch it again after layers are inserted or removed.
    return currentLayer >= 0 && currentLayer < int(layers.size()) ? &layers[currentLayer] : nullptr;
}

RgbaPixel* VumoDocument::layerColourPixel(int x, int y, TileHandle& holder) {
    return layerPixel(*this, &DocumentLayer::colour, x, y, holder);
}
std::uint32_t* VumoDocument::layerDepthPixel(int x, int y, TileHandle& holder) {
    return layerPixel(*this, &DocumentLayer::depth, x, y, holder);
}
std::uint8_t* VumoDocument::layerDepthAlphaPixel(int x, int y, TileHandle& holder) {
    return layerPixel(*this, &DocumentLayer::depthMask, x, y, holder);
}
std::uint16_t* VumoDocument::layerMaterialPixel(int x, int y, TileHandle& holder) {
    return layerPixel(*this, &DocumentLayer::material, x, y, holder);
}
std::uint8_t* VumoDocument::layerMaterialAlphaPixel(int x, int y, TileHandle& holder) {
    return layerPixel(*this, &DocumentLayer::materialMask, x, y, holder);
}

// Fills the span for one row of one tile and returns how many pixels can be used from x on, or 0
// outside the picture. With a maskX of 63 and a row of 64, x = 70 gives 64 - 6 = 58; the caller
// then asks again for the next tile. The coverage bitmap must have been set beforehand, as must
// the caches and the colour alpha when they are asked for.
int VumoDocument::paintSpanPointers(int x, int y, PaintSpan& span, bool withCaches, bool withPicture,
                                    bool withAlphas) {
    const int tile = tiles.tileAt(x, y);
    if (tile < 0) {
        span = {};
        return 0;
    }
    // The holders are part of the span, so the tiles are held for as long as the span keeps them
    // and not just during this call.
    auto& [base, composite, layer, depth, coverage, cacheAlpha, colourCache, colourAlpha] = span.tiles;
    span.base = baseColourPixel(x, y, base);
    // Without the picture, composite and base are the same pointer, and the depth is that of the
    // base too.
    span.composite = withPicture ? paintingState.colourPixel(x, y, composite) : span.base;
    span.layer = paintingState.layerColourPixel(x, y, layer);
    span.depth = withPicture ? paintingState.depthPixel(x, y, depth) : baseDepthPixel(x, y, depth);
    span.coverage = paintingState.coverageBitmap()->pixelForWrite(x, y, coverage);
    // A span may be used again for the next tile, so pointers that aren't asked for are cleared
    // and can't lead to the previous one.
    span.cacheAlpha = nullptr;
    span.colourCache = nullptr;
    span.colourAlpha = nullptr;
    if (withCaches) {
        span.cacheAlpha = paintingState.cacheAlphaBitmap()->pixelForWrite(x, y, cacheAlpha);
        span.colourCache = paintingState.rgbCacheBitmap()->pixelForWrite(x, y, colourCache);
    }
    if (withAlphas) span.colourAlpha = paintingState.colourAlphaBitmap()->pixelForWrite(x, y, colourAlpha);
    return tiles.rowLength(tile) - (x & tiles.maskX);
}

// ---- Tiles to compose anew ----

void VumoDocument::resizeTileFlags(int width, int height) {
    const TileGeometry geometry(width, height);
    // Every tile starts as outdated. The new flags are made before the interlock is taken;
    // geometry, flags and parts are then replaced together, since a tile number must mean the same
    // in all three.
    std::vector<std::uint8_t> flags(geometry.tileCount(), 1);
    const Zuv::ExclusiveInterlock writing(tileFlagInterlock);
    tiles = geometry;
    tileFlags = std::move(flags);
    outdatedParts.assign(tileFlags.size(), {});
}

void VumoDocument::markTileDirty(int tile) {
    if (tile < 0 || tile >= int(tileFlags.size()) || tileFlags[tile] == TileOutdated) return;
    const Zuv::ExclusiveInterlock writing(tileFlagInterlock);
    // The area in outdatedParts can stay as it is: markTilePart returns early for a tile that is
    // outdated as a whole.
    tileFlags[tile] = TileOutdated;
}

void VumoDocument::markTilePart(int tile, const OutdatedPart& part) {
    if (tile < 0 || tile >= int(tileFlags.size()) || tileFlags[tile] == TileOutdated) return;
    const Zuv::ExclusiveInterlock writing(tileFlagInterlock);
    OutdatedPart& known = outdatedParts[tile];
    if (tileFlags[tile] == TileUpToDate) {
        // Replaces the area instead of adding to it, because what is stored for an up-to-date tile
        // is left over from before.
        known = part;
        tileFlags[tile] = TilePartlyOutdated;
    } else if (tileFlags[tile] == TilePartlyOutdated) {
        // The area grows to take in both parts, while a restriction survives only if both have it:
        // a colour mark followed by a depth mark leaves onlyColour false.
        known.pixels |= part.pixels;
        known.onlyColour &= part.onlyColour;
        known.onlyShadows &= part.onlyShadows;
    } else {
        tileFlags[tile] = TileOutdated;
    }
}

void VumoDocument::invalidateLayer(const DocumentLayer& layer, bool onlyColour) {
    // Depth or material counts here only together with its mask; one without the other doesn't
    // outdate a tile.
    const bool depth = layer.depth && layer.depthMask, material = layer.material && layer.materialMask;
    for (int tile = 0; tile < int(tileFlags.size()); ++tile) {
        // A plane may have fewer slots than the document has tiles, so the number is checked
        // before the slot is looked at.
        const auto paints = [tile](const TileBitmap& plane) {
            return tile < plane.slotCount() && !plane.isEmptyTile(tile);
        };
        // Tiles where the layer has nothing are left alone, which spares composing them. Depth
        // needs content in both its plane and its mask, whereas for material the mask's tile
        // decides. A tile that qualifies is marked over its whole extent. Whether the layer is
        // visible isn't looked at here; that is up to the caller.
        if ((layer.colour && paints(*layer.colour)) ||
            (!onlyColour && ((depth && paints(*layer.depth) && paints(*layer.depthMask)) ||
                             (material && paints(*layer.materialMask)))))
            markTilePart(tile, {tiles.extent(tile), onlyColour});
    }
}
