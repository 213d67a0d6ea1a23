/*
 * Takes painting away from the current layer, in two tools: Restore handles depth and material,
 * RestoreBlend the colour. In upper layers they clear masks and lower alpha, so that what lies
 * below shows again; in the lowest layer they bring back the base picture's values instead. Both
 * hold the layer interlock for reading while they use the layer's record, and leave upper layers
 * alone where these hold nothing.
 */
#include "tvlmain/construct/restore.h"

#include <algorithm>

#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/rounding.h"

namespace {

constexpr float Solid = 0.5f;  // from where on a pixel's depth and material follow
bool isSolid(float coverage) { return coverage > Solid; }

// Whether the plane holds anything where the row lies: what isn't there can't be taken away.
template <class Plane>
bool holdsPixels(const Zuv::Handle<Plane>& plane, const StageRow& row) {
    // The row's first pixel stands for all of it, so a row must lie within one tile.
    return plane && !plane->isEmptyTile(plane->geometry().tileAt(row.x, row.y));
}

// Nothing lies below the lowest layer. It began as a copy of the picture, and gets that back.
bool paintsLowestLayer(const VumoDocument& document) { return document.currentLayer == 0; }

}  // namespace

void Restore::processRow(StageRow& row, int first, int end) {
    for (int i = first; i < end; ++i) row.colour[i] = OverWhite(row.base[i]);
    if (row.requirements & NeedsDepthRow) {
        TileHandle tile;
        const std::uint32_t* const depths = row.document->baseDepthPixel(row.x, row.y, tile);
        std::copy(depths + first, depths + end, row.depthRow + first);
    }
}

void Restore::finishRow(StageRow& row, int first, int end) {
    VumoDocument& document = *row.document;
    const Zuv::SharedInterlock reading(document.layerInterlock);
    const DocumentLayer* const layer = document.currentLayerRecord();
    // Checked before any pixels are asked for writing. A coverage of exactly 0.5 isn't solid yet.
    if (!layer || std::none_of(row.coverage + first, row.coverage + end, isSolid)) return;

    const auto copyBack = [&](auto* to, const auto* from, std::uint8_t* mask) {
        for (int i = first; i < end; ++i)
            if (isSolid(row.coverage[i])) to[i] = from[i], mask[i] = 255;
    };
    // Clearing the mask is enough: when layers are composed, a pixel with mask 0 neither hides,
    // nor is hidden, nor gives its material. The old values stay in place beneath it.
    const auto takeAway = [&](std::uint8_t* mask) {
        for (int i = first; i < end; ++i)
            if (isSolid(row.coverage[i])) mask[i] = 0;
    };
    const int x = row.x, y = row.y;
    TileHandle own, masks, base;
    if (paintsLowestLayer(document)) {
        // This copy is finished before the next one uses the same handles again.
        copyBack(document.layerDepthPixel(x, y, own), document.baseDepthPixel(x, y, base),
                 document.layerDepthAlphaPixel(x, y, masks));
        copyBack(document.layerMaterialPixel(x, y, own), document.baseMaterialPixel(x, y, base),
                 document.layerMaterialAlphaPixel(x, y, masks));
    } else {
        if (holdsPixels(layer->depthMask, row)) takeAway(document.layerDepthAlphaPixel(x, y, masks));
        if (holdsPixels(layer->materialMask, row)) takeAway(document.layerMaterialAlphaPixel(x, y, masks));
    }
}

void RestoreBlend::processRow(StageRow& row, int first, int end) {
    VumoDocument& document = *row.document;
    const Zuv::SharedInterlock reading(document.layerInterlock);
    const DocumentLayer* const layer = document.currentLayerRecord();
    const bool isLowest = paintsLowestLayer(document);
    // An empty tile has no colour to fade, but the lowest layer is filled from the base even
    // there.
    if (!layer || !(isLowest || holdsPixels(layer->colour, row))) return;

    const float share = std::clamp(opacity, 0.01f, 1.0f);
    TileHandle tile;
    RgbaPixel* const pixels = document.layerColourPixel(row.x, row.y, tile);
    for (int i = first; i < end; ++i) {
        if (row.coverage[i] == 0) continue;
        // From what was there when the stroke began: passing twice fades no more.
        const RgbaPixel before = row.layer[i];
        // The lowest layer moves towards the base picture, the others lose only alpha and keep
        // their colour. An alpha of 200 with coverage 0.5 and opacity 0.5 loses 50 and becomes
        // 150.
        if (isLowest)
            pixels[i] = PixelTowards(before, row.base[i], row.coverage[i] * share);
        else
            pixels[i].alpha =
                std::uint8_t(before.alpha - Zuv::RoundToPixel(float(before.alpha) * row.coverage[i] * share));
    }
}
