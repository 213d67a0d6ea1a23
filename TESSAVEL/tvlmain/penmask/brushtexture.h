#pragma once

#include <span>
#include <vector>

#include "tvlmain/document/pixel.h"
#include "tvlmain/texture/rastertexture.h"
#include "zuvcore/handle.h"

// The coverage of a brush, and the colours of a coloured one, as sums over all texels above and to the left,
// so that the average over a box costs the same whatever its size. Texel (x, y) has its centre at (x, y).
class Brush3DTexture : public Zuv::Handlable {
public:
    explicit Brush3DTexture(const Zuv::Handle<RasterTexture>& source);  // which is read when first sampled
    Brush3DTexture(std::span<const float> coverage, int width, int height);

    int width() const { return width_; }
    int height() const { return height_; }
    bool isColoured() const { return coloured_; }

    // The average coverage in a box around (x, y), or in a texel's size when the box is smaller. Outside the
    // texture it is 0.
    float sampleCoverage(double x, double y, double boxWidth, double boxHeight) const;
    // The average colour of what is covered there; black when nothing is.
    RgbPixel sampleColour(double x, double y, double boxWidth, double boxHeight) const;

private:
    void buildTables() const;

    int width_, height_;
    bool coloured_ = false;
    mutable Zuv::Handle<RasterTexture> source_;  // until it has been read
    mutable std::vector<double> coverageSums_, redSums_, greenSums_, blueSums_;
};
