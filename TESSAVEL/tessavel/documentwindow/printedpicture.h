#pragma once

#include <cstdint>
#include <vector>

#include "platform/context.h"
#include "zuvvumo/pixel.h"

class VumoDocument;
namespace Platform {
class PrintSession;
}

// The picture of a printed page: what drawing puts into it lies on white paper.
class PrintedPicture {
public:
    PrintedPicture(int width, int height);  // white all over. Throws when there is no memory for it

    // A row of pixels, which must lie inside.
    void put(int x, int y, int count, const RgbaPixel* pixels);
    // Stretched over the rectangle, smoothly if the user likes it so. Leaves nothing behind.
    void draw(Platform::Context& context, const Platform::Rect& on);

private:
    int width, height;
    std::vector<std::uint8_t> rgb;
};

// Where the document goes, from the corner of what can be printed on: all over that. But into a file, a sheet
// as large as the paper goes as it is: it may be drawn to scale, and a file has no margins.
Platform::Rect PlaceOnPaper(const VumoDocument& document, const Platform::PrintSession& session);

// A picture of 3 bytes a pixel in the colours of documents.
Platform::Image MakeRGBImage(int width, int height, std::vector<std::uint8_t> rgb);
