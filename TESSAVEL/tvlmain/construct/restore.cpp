#include "tvlmain/construct/restore.h"

#include <algorithm>

#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"

namespace {

// Whether the plane holds anything where the row lies: what isn't there can't be taken away.
template <class Plane>
bool holdsPixels(const Zuv::Handle<Plane>& plane, const StageRow& row) {
    return plane && !plane->isEmptyTile(plane->geometry().tileAt(row.x, row.y));
}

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
    constexpr float Solid = 0.5f;
    const auto isSolid = [](float coverage) { return coverage > Solid; };
    VumoDocument& document = *row.document;
    const Zuv::SharedInterlock reading(document.layerInterlock);
    const DocumentLayer* const layer = document.currentLayerRecord();
    if (!layer || std::none_of(row.coverage + first, row.coverage + end, isSolid)) return;

    TileHandle tiles[2];
    std::uint8_t* masks[2] = {};
    if (holdsPixels(layer->depthMask, row)) masks[0] = document.layerDepthAlphaPixel(row.x, row.y, tiles[0]);
    if (holdsPixels(layer->materialMask, row))
        masks[1] = document.layerMaterialAlphaPixel(row.x, row.y, tiles[1]);
    for (std::uint8_t* const mask : masks)
        for (int i = first; mask && i < end; ++i)
            if (isSolid(row.coverage[i])) mask[i] = 0;
}

void RestoreBlend::processRow(StageRow& row, int first, int end) {
    VumoDocument& document = *row.document;
    const Zuv::SharedInterlock reading(document.layerInterlock);
    const DocumentLayer* const layer = document.currentLayerRecord();
    if (!layer || !holdsPixels(layer->colour, row)) return;

    const float share = std::clamp(opacity, 0.01f, 1.0f);
    TileHandle tile;
    RgbaPixel* const pixels = document.layerColourPixel(row.x, row.y, tile);
    for (int i = first; i < end; ++i) {
        // From what was there when the stroke began: passing twice fades no more.
        const int before = row.layer[i].alpha;
        if (row.coverage[i] != 0)
            pixels[i].alpha =
                std::uint8_t(before - Zuv::RoundToPixel(float(before) * row.coverage[i] * share));
    }
}
