#pragma once

#include <cstdint>
#include <limits>

#include "tvlmain/document/documentlayer.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvvumo/pixelkinds.h"

inline constexpr std::uint8_t FullMask = 128;  // from here on a mask lets depth or material be written

// One tile of a layer, for reading. Planes that have nothing there are null; depth and material count only
// together with their masks. No material is one, too: where the mask says so, it covers what lies below. The
// pixels stay as they are while this lives, whatever is painted meanwhile.
struct LayerTile {
    LayerTile(const DocumentLayer& layer, int tile) : opacity(layer.opacity), blendType(layer.blendType) {
        colour = read(layer.colour, tile, colourTile);
        if (hasContent(layer.depth, tile) && hasContent(layer.depthMask, tile)) {
            depth = read(layer.depth, tile, depthTile);
            depthMask = read(layer.depthMask, tile, depthMaskTile);
        }
        if (layer.material && hasContent(layer.materialMask, tile)) {
            material = layer.material->tileForRead(tile, materialTile);
            materialMask = read(layer.materialMask, tile, materialMaskTile);
        }
    }

    bool isEmpty() const { return !colour && !depth && !material; }
    // Over nothing: its own pixels are what is to be seen.
    bool isAsPainted() const {
        return opacity == 1.0f && blendType >= 0 && blendType < BlendTypeCount &&
               blendType != int(BlendType::Dissolve);
    }
    // Opaque paint of the plainest kind, which hides all that lies below it.
    bool covers(std::size_t p) const {
        return colour && colour[p].alpha == 255 && opacity == 1.0f && blendType == 0;
    }

    const RgbaPixel* colour = nullptr;
    const std::uint32_t* depth = nullptr;
    const std::uint8_t* depthMask = nullptr;
    const std::uint16_t* material = nullptr;
    const std::uint8_t* materialMask = nullptr;
    float opacity;
    int blendType;

    template <class Plane>
    static bool hasContent(const Zuv::Handle<Plane>& plane, int tile) {
        return plane && !plane->isEmptyTile(tile);
    }

private:
    template <class Plane>
    static const typename Plane::Pixel* read(const Zuv::Handle<Plane>& plane, int tile, TileHandle& holder) {
        return hasContent(plane, tile) ? plane->tileForRead(tile, holder) : nullptr;
    }

    TileHandle colourTile, depthTile, depthMaskTile, materialTile, materialMaskTile;
};
