#pragma once

#include <mutex>
#include <span>
#include <vector>

#include "tvlmain/texture/rastertexture.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"

// The coverage of a brush, and the colours of a coloured one, as sums over all texels above and to the left:
// so the average over a box costs the same whatever its size. Texel (x, y) reaches half a texel to all sides
// of (x, y); outside the texture nothing is covered.
//
// An image is read when first needed. Photos are far finer than most marks: their texels are put together, as
// long as each box is much larger than what that makes of them.
class Brush3DTexture : public Zuv::Handlable {
public:
    explicit Brush3DTexture(const Zuv::Handle<RasterTexture>& image);
    Brush3DTexture(std::span<const float> coverage, int width, int height);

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
    // Reads the image now, for boxes of about this size. Threads that share the texture would wait for each
    // other.
    void prepare(double boxSize) const;

private:
    using Sums = std::vector<double>;
    struct Tables {
        int width = 0, height = 0;
        Sums coverage, red, green, blue;
        std::once_flag areRead;
    };

    const Tables& tables(int halvings) const;
    void read(Tables& to, int halvings) const;
    int halvingsFor(float boxSize) const;
    template <class Work>
    void forTables(const Boxes& boxes, int count, const Work& work) const;

    int width_, height_;
    bool coloured_ = false;
    Zuv::Handle<RasterTexture> image_;
    mutable std::vector<Tables> tables_;  // each has half the columns and rows of the one before
};

// The texture of an image: brushes are made anew during a stroke, from the same images.
Zuv::Handle<Brush3DTexture> SharedImageTexture(const Zuv::Handle<RasterTexture>& image);
