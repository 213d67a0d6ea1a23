#pragma once

#include "zuvvumo/pixel.h"

class MattingTool;
class VumoDocument;

// Finds the region around a pixel that a matte admits, also across the edges of a cube map.
namespace LocalFill {

class FillProcessor {
public:
    virtual ~FillProcessor() = default;
    // Takes the next run of the region: pixels [first, end) of a row. False stops the fill.
    virtual bool process(int first, int end, int y, VumoDocument& document) = 0;
};

// Hands over each pixel of the region once. False when the processor has stopped it.
bool fill(PixelPoint seed, VumoDocument& document, MattingTool& matte, FillProcessor& processor);

}  // namespace LocalFill
