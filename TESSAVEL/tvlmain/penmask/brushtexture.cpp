#include "tvlmain/penmask/brushtexture.h"

#include <algorithm>
#include <cstring>

#include "tvlmain/penmask/sharedtextures.h"
#include "zuvcore/newerprocessors.h"
#include "zuvcore/rounding.h"

namespace {

using Boxes = Brush3DTexture::Boxes;

constexpr float Nothing = 1e-6f;  // less is what rounding leaves of it

// Sum (i, j) holds the texels left of i and above j. One more column and row repeat the last ones, so that
// there is always a next sum to interpolate with.
int rowLength(int width) { return width + 2; }

// Turns a table that holds each texel's value, at (x + 1, y + 1), into its sums.
void accumulate(std::vector<double>& table, int width, int height) {
    const std::ptrdiff_t stride = rowLength(width);
    double* row = table.data() + stride;
    for (int y = 0; y < height; ++y, row += stride) {
        double left = 0;
        for (int x = 1; x <= width; ++x) {
            left += row[x];
            row[x] = left + row[x - stride];
        }
        row[width + 1] = row[width];
    }
    std::copy_n(row - stride, stride, row);
}

std::vector<double> emptyTable(int width, int height) {
    return std::vector<double>(std::size_t(rowLength(width)) * (std::size_t(height) + 2));
}

// The boxes cut to the texture: between which sums their sides lie, and how far from the first to the second.
struct Sides {
    alignas(16) int column[2][Boxes::Capacity], row[2][Boxes::Capacity];
    alignas(16) float across[2][Boxes::Capacity], down[2][Boxes::Capacity];

    Sides(const Boxes& boxes, int count, int width, int height) {
        for (const int side : {0, 1}) {
            cut(boxes.x, boxes.width, side - 0.5f, count, width, column[side], across[side]);
            cut(boxes.y, boxes.height, side - 0.5f, count, height, row[side], down[side]);
        }
    }

private:
    static void cut(const float* centre, const float* size, float side, int count, int texels, int* whole,
                    float* part) {
        const float last = float(texels);
        for (int i = 0; i < count; ++i) {
            const float at = std::max(std::min(last, centre[i] + 0.5f + size[i] * side), 0.0f);
            whole[i] = int(at);
            part[i] = at - float(whole[i]);
        }
    }
};

// Two neighbouring sums, which the processor works on at once.
using Pair = double __attribute__((vector_size(16)));

inline Pair pairAt(const double* sums) {
    Pair pair;
    std::memcpy(&pair, sums, sizeof pair);
    return pair;
}

// What the sums say of the first boxes.
inline void sumBoxes(const double* sums, std::ptrdiff_t stride, const Sides& sides, int count, double* to) {
    double left[2 * Boxes::Capacity], right[2 * Boxes::Capacity];
    for (int i = 0; i < count; ++i) {
        const double *top = sums + sides.row[0][i] * stride, *bottom = sums + sides.row[1][i] * stride;
        const double topPart = sides.down[0][i], bottomPart = sides.down[1][i];
        // Of all texels between the box's top and bottom, up to the column and up to the next one.
        const auto columns = [&](int x, double* both) {
            const Pair t = pairAt(top + x), b = pairAt(bottom + x);
            const Pair between = (b + (pairAt(bottom + x + stride) - b) * bottomPart) -
                                 (t + (pairAt(top + x + stride) - t) * topPart);
            std::memcpy(both, &between, sizeof between);
        };
        columns(sides.column[0][i], left + 2 * i);
        columns(sides.column[1][i], right + 2 * i);
    }
    for (int i = 0; i < count; ++i) {
        const double *l = left + 2 * i, *r = right + 2 * i;
        to[i] = (r[0] + (r[1] - r[0]) * sides.across[1][i]) - (l[0] + (l[1] - l[0]) * sides.across[0][i]);
    }
}

FOR_NEWER_PROCESSORS void scaleByAverage(const double* sums, int width, int height, const Boxes& boxes,
                                         float* row, int count) {
    double covered[Boxes::Capacity];
    sumBoxes(sums, rowLength(width), Sides(boxes, count, width, height), count, covered);
    for (int i = 0; i < count; ++i) {
        const float average = float(covered[i]) / (boxes.width[i] * boxes.height[i]);
        // Nothing and all are exact: later stages skip the one and take short cuts for the other.
        row[i] *= average < Nothing ? 0 : average > 1 - Nothing ? 1 : average;
    }
}

}  // namespace

Brush3DTexture::Brush3DTexture(const Zuv::Handle<RasterTexture>& image)
    : width_(image->width()),
      height_(image->height()),
      coloured_(image->channels() & RasterTexture::HasColour),
      image_(image) {}

Brush3DTexture::Brush3DTexture(std::span<const float> coverage, int width, int height)
    : width_(width), height_(height), coverage_(emptyTable(width, height)) {
    for (int y = 0; y < height; ++y)
        std::copy_n(coverage.data() + std::size_t(y) * width, width,
                    coverage_.data() + (std::size_t(y) + 1) * rowLength(width) + 1);
    accumulate(coverage_, width, height);
}

void Brush3DTexture::readImage() const {
    if (!image_) return;
    coverage_ = emptyTable(width_, height_);
    if (coloured_) red_ = green_ = blue_ = coverage_;
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x) {
            RgbPixel colour;
            float covered = 0;
            image_->sample(colour, covered, x + 0.5, y + 0.5, 0);
            const std::size_t at = (std::size_t(y) + 1) * rowLength(width_) + x + 1;
            coverage_[at] = covered;
            if (!coloured_) continue;
            red_[at] = colour.red * covered;
            green_[at] = colour.green * covered;
            blue_[at] = colour.blue * covered;
        }
    for (Sums* table : {&coverage_, &red_, &green_, &blue_})
        if (!table->empty()) accumulate(*table, width_, height_);
    image_ = nullptr;
}

void Brush3DTexture::scaleCoverage(const Boxes& boxes, float* row, int count) const {
    readImage();
    scaleByAverage(coverage_.data(), width_, height_, boxes, row, count);
}

void Brush3DTexture::readColours(const Boxes& boxes, RgbPixel* row, int count) const {
    std::fill_n(row, count, RgbPixel{});
    if (!coloured_) return;
    readImage();
    const Sides sides(boxes, count, width_, height_);
    double covered[Boxes::Capacity], colours[3][Boxes::Capacity];
    const auto sum = [&](const Sums& table, double* to) {
        sumBoxes(table.data(), rowLength(width_), sides, count, to);
    };
    sum(coverage_, covered);
    sum(red_, colours[0]);
    sum(green_, colours[1]);
    sum(blue_, colours[2]);
    for (int i = 0; i < count; ++i) {
        const auto channel = [&](int c) { return Zuv::RoundToByte(colours[c][i] / covered[i]); };
        if (covered[i] > Nothing) row[i] = {channel(0), channel(1), channel(2)};
    }
}

Zuv::Handle<Brush3DTexture> SharedImageTexture(const Zuv::Handle<RasterTexture>& image) {
    static SharedTextures<Zuv::Handle<RasterTexture>> textures;
    return textures.find(image, [&] { return Zuv::MakeHandle<Brush3DTexture>(image); });
}
