#pragma once

#include <cstdint>

#include "zuvcore/filestamp.h"
#include "zuvvumo/pixel.h"

// A texture that can be written as a picture: its texels in full size, top row first.
class ExportTexture {
public:
    virtual ~ExportTexture() = default;
    virtual int width() const = 0;
    virtual int height() const = 0;
    virtual float xResolution() const = 0;  // pixels per metre
    virtual float yResolution() const = 0;
    virtual const RgbPixel* colourPixels() const = 0;     // null when it has no colour
    virtual const std::uint8_t* alphaPixels() const = 0;  // null when it has no alpha
    virtual unsigned exportChannels() const = 0;          // TextureChannels: colour and alpha

    Zuv::FileStamp fileStamp;  // of the file that has the same texels, if there is one
};
