#pragma once

#include <span>
#include <vector>

#include "tvlmain/texture/rastertexture.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"

// The coverage of a brush, and the colours of a coloured one, as sums over all texels above and to the left:
// so the average over a box costs the same whatever its size. Texel (x, y) reaches half a texel to all sides
// of (x, y); outside the texture nothing is covered.
class Brush3DTexture : public Zuv::Handlable {
public:
    explicit Brush3DTexture(const Zuv::Handle<RasterTexture>& image);  // which is read when first needed
    Brush3DTexture(std::span<const float> coverage, int width, int height);

    // Is done when needed. Before several threads look at the texture, it must have been.
    void readImage() const;

    int width() const { return width_; }
    int height() const { return height_; }
    bool isColoured() const { return coloured_; }

    // What some pixels see of the texture: boxes around texel positions, at least one texel wide and high.
    struct Boxes {
        static constexpr int Capacity = 256;
        float x[Capacity], y[Capacity], width[Capacity], height[Capacity];
    };
    // Multiplies the average coverage of each box into the row.
    void scaleCoverage(const Boxes& boxes, float* row, int count) const;
    // The average colour of what is covered in each box; black where nothing is, or without colours.
    void readColours(const Boxes& boxes, RgbPixel* row, int count) const;

private:
    using Sums = std::vector<double>;

    int width_, height_;
    bool coloured_ = false;
    mutable Zuv::Handle<RasterTexture> image_;  // until it is read
    mutable Sums coverage_, red_, green_, blue_;
};

// The texture of an image: brushes are made anew during a stroke, from the same images.
Zuv::Handle<Brush3DTexture> SharedImageTexture(const Zuv::Handle<RasterTexture>& image);
