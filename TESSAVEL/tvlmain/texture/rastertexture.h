#pragma once

#include <optional>
#include <vector>

#include "tvlmain/import/rasterimport.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"

// A picture that brushes and marks are made from. Positions in it are in its pixels, the first of which
// covers 0 to 1.
class RasterTexture : public Zuv::Handlable {
public:
    enum Channels : unsigned { HasColour = 1, HasCoverage = 2, HasAlpha = 4 };

    // As a mask the picture covers by its alpha or, without one, the more the darker it is; and it has no
    // colour.
    RasterTexture(const Zuv::Handle<RasterArray>& image, bool asMask);

    int width() const;
    int height() const;
    unsigned channels() const;

    // The average over a square around (x, y), as wide as the size but at least a pixel. Outside the picture
    // nothing is covered.
    void sample(RgbPixel& colour, float& coverage, double x, double y, double size) const;

    // Outlines along the edges of the pixels that are covered by more than 0.05, or 0.5 when strict. Each
    // ends where it began. The last ones are kept: a brush asks for them with each of its masks.
    const std::vector<std::vector<PixelPoint>>& outline(bool strict) const;

    bool reflectX = false, reflectY = false;  // mirrored left to right, and top to bottom

private:
    std::vector<std::vector<PixelPoint>> traceOutline(bool strict) const;

    Zuv::Handle<RasterArray> image_;
    std::vector<std::uint8_t> coverage_;  // empty: all is covered
    bool hasColour_;
    struct Traced {
        bool strict, reflectX, reflectY;
        std::vector<std::vector<PixelPoint>> outlines;
    };
    mutable std::optional<Traced> traced_;
};
