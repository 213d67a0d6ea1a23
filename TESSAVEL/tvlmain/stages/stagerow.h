#pragma once

#include <cstdint>

#include "zuvvumo/pixel.h"

class VumoDocument;

// What some stage of a run asks of the others. The applicator ors the stages' flags together.
enum StageRequirement : std::uint8_t {
    NeedsDepthRow = 1,  // a stage reads StageRow::depthRow, which the effect fills with the working depth
    GoesByPicture = 2,  // the coverage depends on what the stroke finds; the same one gives another later
    SeesPaint = 4,      // the stage looks at the picture's colours, and so at what earlier marks have painted
};

// Part of one document row on its way through the stages. Index i of every row is document pixel (x + i, y),
// valid for 0 <= i < count; a row never crosses a tile edge.
struct StageRow {
    VumoDocument* document = nullptr;
    int x = 0, y = 0;
    int count = 0;  // pixels from x to the right edge of its tile

    const RgbaPixel* base = nullptr;       // the document's base colour
    const RgbaPixel* composite = nullptr;  // the composite as it was when the run began
    const RgbaPixel* layer = nullptr;      // the current layer as it was when the run began
    const std::uint32_t* depth = nullptr;  // the composite's depth codes when the run began

    // To be laid: the effect writes it, later stages change it, the blend reads it.
    RgbPixel* colour = nullptr;
    float* coverage = nullptr;          // 0 untouched to 1 covered; stages may lower it
    std::uint32_t* depthRow = nullptr;  // see NeedsDepthRow
    // How opaque the colours are that take the place of what is there (EffectTool::replacesPaint). 255 until
    // the effect says something else. Null for paint, which lies on it.
    std::uint8_t* alpha = nullptr;
    std::uint8_t requirements = 0;
    RgbaPixel* target = nullptr;  // the current layer, if it has been looked up already
};
