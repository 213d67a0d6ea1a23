#include "tvlmain/penmask/brushtexture.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "tvlmain/penmask/sharedtextures.h"
#include "zuvcore/newerprocessors.h"
#include "zuvcore/parallel.h"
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
    SharePixelsAmongCores(std::int64_t(width) * height, height, [&](int y) {
        double* const row = table.data() + (y + 1) * stride;
        std::partial_sum(row, row + width + 1, row);
        row[width + 1] = row[width];
    });
    constexpr int Strip = 256;
    const int strips = (int(stride) + Strip - 1) / Strip;
    SharePixelsAmongCores(std::int64_t(width) * height, strips, [&](int strip) {
        const std::ptrdiff_t from = std::ptrdiff_t(strip) * Strip, to = std::min(from + Strip, stride);
        double* row = table.data() + stride;
        for (int y = 0; y < height; ++y, row += stride)
            for (std::ptrdiff_t x = from; x < to; ++x) row[x] += row[x - stride];
        std::copy(row - stride + from, row - stride + to, row + from);
    });
}

std::vector<double> emptyTable(int width, int height) {
    return std::vector<double>(std::size_t(rowLength(width)) * (std::size_t(height) + 2));
}

// Some of the boxes, cut to the texture: between which sums their sides lie, and how far from the first to
// the second. There are so many sums for each texel.
struct Sides {
    alignas(16) int column[2][Boxes::Capacity], row[2][Boxes::Capacity];
    alignas(16) float across[2][Boxes::Capacity], down[2][Boxes::Capacity];

    Sides(const Boxes& boxes, int first, int count, int width, int height, float fineness) {
        for (const int side : {0, 1}) {
            cut(boxes.x + first, boxes.width + first, side - 0.5f, count, width, fineness, column[side],
                across[side]);
            cut(boxes.y + first, boxes.height + first, side - 0.5f, count, height, fineness, row[side],
                down[side]);
        }
    }

private:
    static void cut(const float* centre, const float* size, float side, int count, int sums, float fineness,
                    int* whole, float* part) {
        const float last = float(sums);
        for (int i = 0; i < count; ++i) {
            const float at = std::max(std::min(last, (centre[i] + 0.5f + size[i] * side) * fineness), 0.0f);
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

FOR_NEWER_PROCESSORS void scaleByAverage(const double* sums, int width, int height, float fineness,
                                         const Boxes& boxes, int first, int count, float* row) {
    double covered[Boxes::Capacity];
    sumBoxes(sums, rowLength(width), Sides(boxes, first, count, width, height, fineness), count, covered);
    const float *const across = boxes.width + first, *const down = boxes.height + first;
    for (int i = 0; i < count; ++i) {
        const float average = float(covered[i]) / (across[i] * fineness * down[i] * fineness);
        // Nothing and all are exact: later stages skip the one and take short cuts for the other.
        row[i] *= average < Nothing ? 0 : average > 1 - Nothing ? 1 : average;
    }
}

// How often an image's columns and rows are halved at most: until its tables have so many texels. That leaves
// them much finer than the usual mark.
int mostHalvings(int width, int height) {
    constexpr std::int64_t Many = 2'000'000;
    int halvings = 0;
    while ((std::int64_t(width) >> halvings) * (height >> halvings) > Many) ++halvings;
    return halvings;
}

int halved(int size, int times) { return (size + (1 << times) - 1) >> times; }

}  // namespace

Brush3DTexture::Brush3DTexture(const Zuv::Handle<RasterTexture>& image)
    : width_(image->width()),
      height_(image->height()),
      coloured_(image->channels() & RasterTexture::HasColour),
      image_(image),
      tables_(std::size_t(mostHalvings(width_, height_)) + 1) {}

Brush3DTexture::Brush3DTexture(std::span<const float> coverage, int width, int height)
    : width_(width), height_(height), tables_(1) {
    Tables& to = tables_[0];
    to.width = width, to.height = height;
    to.coverage = emptyTable(width, height);
    for (int y = 0; y < height; ++y)
        std::copy_n(coverage.data() + std::size_t(y) * width, width,
                    to.coverage.data() + (std::size_t(y) + 1) * rowLength(width) + 1);
    accumulate(to.coverage, width, height);
}

void Brush3DTexture::read(Tables& to, int halvings) const {
    const int side = 1 << halvings;
    const float part = 1 / float(side * side);
    to.width = halved(width_, halvings), to.height = halved(height_, halvings);
    to.coverage = emptyTable(to.width, to.height);
    if (coloured_) to.red = to.green = to.blue = to.coverage;
    const RgbPixel* const colours = image_->colourPixels();
    const std::uint8_t* const alphas = image_->alphaPixels();
    SharePixelsAmongCores(std::int64_t(width_) * height_, to.height, [&](int row) {
        std::size_t at = (std::size_t(row) + 1) * rowLength(to.width) + 1;
        for (int column = 0; column < to.width; ++column, ++at)
            for (int y = row * side; y < std::min((row + 1) * side, height_); ++y)
                for (int x = column * side; x < std::min((column + 1) * side, width_); ++x) {
                    const std::size_t pixel = std::size_t(image_->reflectY ? height_ - 1 - y : y) * width_ +
                                              (image_->reflectX ? width_ - 1 - x : x);
                    const float covered = alphas ? float(alphas[pixel]) / 255 * part : part;
                    to.coverage[at] += covered;
                    if (!coloured_) continue;
                    to.red[at] += colours[pixel].red * covered;
                    to.green[at] += colours[pixel].green * covered;
                    to.blue[at] += colours[pixel].blue * covered;
                }
    });
    for (Sums* table : {&to.coverage, &to.red, &to.green, &to.blue})
        if (!table->empty()) accumulate(*table, to.width, to.height);
}

const Brush3DTexture::Tables& Brush3DTexture::tables(int halvings) const {
    Tables& asked = tables_[std::size_t(halvings)];
    if (image_) std::call_once(asked.areRead, [&] { read(asked, halvings); });
    return asked;
}

// A box's sides lie between texels: the fewer it has, the more that blurs.
int Brush3DTexture::halvingsFor(float boxSize) const {
    constexpr float Texels = 2;
    int halvings = int(tables_.size()) - 1;
    while (halvings > 0 && !(boxSize >= Texels * float(1 << halvings))) --halvings;
    return halvings;
}

void Brush3DTexture::prepare(double boxSize) const { tables(halvingsFor(float(boxSize))); }

// Calls work(tables, fineness, first, count) for boxes side by side that are looked up in the same tables.
template <class Work>
void Brush3DTexture::forTables(const Boxes& boxes, int count, const Work& work) const {
    const auto halvings = [&](int i) { return halvingsFor(std::min(boxes.width[i], boxes.height[i])); };
    for (int first = 0, end; first < count; first = end) {
        const int own = halvings(first);
        for (end = first + 1; end < count && halvings(end) == own;) ++end;
        work(tables(own), 1 / float(1 << own), first, end - first);
    }
}

void Brush3DTexture::scaleCoverage(const Boxes& boxes, float* row, int count) const {
    forTables(boxes, count, [&](const Tables& from, float fineness, int first, int some) {
        scaleByAverage(from.coverage.data(), from.width, from.height, fineness, boxes, first, some,
                       row + first);
    });
}

void Brush3DTexture::readColours(const Boxes& boxes, RgbPixel* row, int count) const {
    std::fill_n(row, count, RgbPixel{});
    if (!coloured_) return;
    forTables(boxes, count, [&](const Tables& from, float fineness, int first, int some) {
        const Sides sides(boxes, first, some, from.width, from.height, fineness);
        double covered[Boxes::Capacity], colours[3][Boxes::Capacity];
        const auto sum = [&](const Sums& table, double* to) {
            sumBoxes(table.data(), rowLength(from.width), sides, some, to);
        };
        sum(from.coverage, covered);
        sum(from.red, colours[0]);
        sum(from.green, colours[1]);
        sum(from.blue, colours[2]);
        for (int i = 0; i < some; ++i) {
            const auto channel = [&](int c) { return Zuv::RoundToByte(colours[c][i] / covered[i]); };
            if (covered[i] > Nothing) row[first + i] = {channel(0), channel(1), channel(2)};
        }
    });
}

Zuv::Handle<Brush3DTexture> SharedImageTexture(const Zuv::Handle<RasterTexture>& image) {
    static SharedTextures<Zuv::Handle<RasterTexture>> textures;
    return textures.find(image, [&] { return Zuv::MakeHandle<Brush3DTexture>(image); });
}
