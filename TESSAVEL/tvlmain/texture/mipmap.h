#pragma once

#include <cstdint>
#include <vector>

#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"

// An image at one size. Planes that it lacks are empty.
struct Raster {
    int width = 0, height = 0;
    std::vector<RgbPixel> colour;
    std::vector<std::uint8_t> alpha;
};

// Colours multiplied by the coverage, as averages need them.
struct WeightedTexel {
    float alpha = 0, red = 0, green = 0, blue = 0;

    friend WeightedTexel operator+(const WeightedTexel& a, const WeightedTexel& b) {
        return {a.alpha + b.alpha, a.red + b.red, a.green + b.green, a.blue + b.blue};
    }
    friend WeightedTexel operator*(const WeightedTexel& t, float weight) {
        return {t.alpha * weight, t.red * weight, t.green * weight, t.blue * weight};
    }
    RgbPixel colour() const;  // black where nothing is covered
};

// An image in its own size and in all halved ones, so that a pixel that covers much of it costs as little as
// one that covers a texel. One that repeats tiles the plane without seams; another is clear all around.
// Positions and footprints are in texels of the full size.
class MipMap : public Zuv::Handlable {
public:
    // The alpha is 255 where none is given or, on demand, what the colour's red lacks. An image of grey
    // tones becomes a mask that way.
    MipMap(std::vector<RgbPixel> colour, std::vector<std::uint8_t> alpha, bool alphaFromColour, int width,
           int height, bool repeats);

    int width() const { return width_; }
    int height() const { return height_; }
    bool hasColour() const { return hasColour_; }
    bool hasAlpha() const { return hasAlpha_; }
    bool repeats() const { return repeats_; }
    const std::vector<Raster>& levels() const { return levels_; }  // the full size first

    // The average over about a footprint's width around (x, y). Colours count by what they cover, and are
    // black where nothing is. In picture space an image is sharp at its edges; else it fades over a texel.
    void sample(RgbPixel& colour, float& alpha, double x, double y, double footprint,
                bool pictureSpace = false) const;

    // Whether a repeating image does so across and down, or is there only once: where a stroke began.
    bool repeatsAcross = true, repeatsDown = true;
    void anchor(double x, double y);
    Zuv::Point<2> anchoredAt() const { return {cellX_ + width_ / 2.0, cellY_ + height_ / 2.0}; }
    // Whether it covers the whole plane, with nothing that could show through.
    bool coversAll() const { return !hasAlpha_ && repeatsAcross && repeatsDown; }

private:
    struct Axis;
    WeightedTexel texelAt(const Raster& level, std::size_t at, float weight) const;
    WeightedTexel sampleLevel(int level, double x, double y, bool pictureSpace) const;

    int width_, height_;
    bool hasAlpha_, hasColour_, repeats_;
    double cellX_ = 0, cellY_ = 0;  // the corner of the one copy that shows
    std::vector<Raster> levels_;
};
