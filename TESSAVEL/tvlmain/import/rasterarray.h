#pragma once

#include <cstdint>
#include <vector>

#include "zuvcore/filestamp.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"

// A picture that was read from a file.
class RasterArray : public Zuv::Handlable {
public:
    int width = 0, height = 0;
    std::vector<RgbPixel> colour;                              // top row first
    std::vector<std::uint8_t> alpha;                           // empty: opaque
    float xResolution = 2834.6458f, yResolution = 2834.6458f;  // pixels per metre
    bool greyScale = false;
    bool centred = true;       // goes to the middle of a document of another size
    int left = 0, top = 0;     // where else it goes in the document
    Zuv::FileStamp fileStamp;  // of the file when it was read
};
