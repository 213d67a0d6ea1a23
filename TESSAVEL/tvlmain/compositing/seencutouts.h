#pragma once

#include <vector>

#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/compositing/layertile.h"

// A cutout's pixel as it is to lie over all layers below the cutouts.
struct SeenCutout {
    std::uint32_t depth;
    RgbaPixel pixel;
    const CutoutTileEntry* of;
    bool isBehind = false;  // something else: its own depth would hide it there
};

// The cutouts of one tile as pictures that lie over the layers below them. They show what the document does:
// what stands before a cutout hides it, or shines over its colours.
class SeenCutouts {
public:
    SeenCutouts(const VumoDocument& document, int tile, std::vector<CutoutTileEntry> cutouts);

    struct AtPixel {
        std::vector<SeenCutout> seen, hidden;  // by the layers; each from the nearest to the farthest
    };
    const AtPixel& at(std::size_t p, int x, int y);  // until it is asked again

    const std::vector<CutoutTileEntry> entries;

private:
    bool look(SeenCutout& cutout, std::size_t p, int x, int y) const;

    const DepthTolerance tolerance;
    std::vector<LayerTile> layers;
    AtPixel here;
};
