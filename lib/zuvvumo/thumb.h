#pragma once

#include <cstdint>
#include <vector>

#include "platform/image.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"

// A small picture of a layer, a style or a cutout.
class Thumb : public Zuv::Handlable {
public:
    virtual Platform::Image image() = 0;  // may be none
};

class ImageThumb : public Thumb {
public:
    explicit ImageThumb(Platform::Image image) : image_(std::move(image)) {}
    Platform::Image image() override { return image_; }

private:
    Platform::Image image_;
};

// A thumb whose pixels somebody fills in, before its image is first asked for. The bottom row comes first.
// Pixels are one of
//
//     std::uint8_t     coverage: 0 nothing, 255 full
//     std::uint16_t    red, green and blue in 5, 6 and 5 bits, the high byte first in memory
//     RgbPixel
template <class Pixel>
class VectorThumb : public Thumb {
public:
    VectorThumb(int columns, int rows) : pixels(std::size_t(columns) * rows), width(columns), height(rows) {}
    Platform::Image image() override;

    std::vector<Pixel> pixels;
    const int width, height;

private:
    Platform::Image image_;
};

extern template class VectorThumb<std::uint8_t>;
extern template class VectorThumb<std::uint16_t>;
extern template class VectorThumb<RgbPixel>;

// What is wanted of a thumb, and what came out: tools that make one fill it in.
struct ThumbInfo {
    enum ColourType { Grey = 1, Colour = 2 };

    int width = 48, height = 48;
    int size = 0;  // bytes of pixel data, when it has any
    int colourType = Colour;
    RgbPixel foreground, background;
};
