/*
 * Turns a cutout drawn in one colour into an opaque shape with a line just inside its edge.
 * distancesToEdge measures in `whole` how deep each pixel lies, and DrawCutoutLine recolours
 * `pixels` by that. Both must have the same layout, and width must be above 0.
 */
#include "tvlmain/cutoutscene/outlinedcutout.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace {

constexpr int Inside = 128;             // from this alpha on a pixel belongs to the silhouette
constexpr int Straight = 3, Askew = 4;  // a step to a neighbour, in thirds of a pixel

// How far each pixel lies from the next one outside. What lies beyond the window doesn't count: the cutout
// may go on there.
std::vector<std::uint16_t> distancesToEdge(std::span<const RgbaPixel> whole, int width) {
    // A cutout that fills the window keeps this everywhere, as there is no outside to measure
    // from.
    constexpr std::uint16_t far = 0x7FFF;
    std::vector<std::uint16_t> distances(whole.size());
    std::ranges::transform(whole, distances.begin(),
                           [](RgbaPixel p) { return p.alpha < Inside ? std::uint16_t(0) : far; });
    const int height = int(whole.size()) / width;
    const auto pass = [&](int step) {  // over the rows, and back along each
        for (int i = 0; i < height; ++i) {
            const int y = step > 0 ? i : height - 1 - i, before = y - step;
            std::uint16_t* const row = &distances[std::size_t(y) * std::size_t(width)];
            const std::uint16_t* const last = before >= 0 && before < height
                                                  ? &distances[std::size_t(before) * std::size_t(width)]
                                                  : nullptr;
            for (int k = 0; k < width; ++k) {
                const int x = step > 0 ? k : width - 1 - k;
                int nearest = row[x];
                // `from` is null before a sweep's first row. The unsigned comparison turns away
                // both -1 and width.
                const auto by = [&](const std::uint16_t* from, int dx, int way) {
                    if (from && unsigned(x + dx) < unsigned(width))
                        nearest = std::min(nearest, from[x + dx] + way);
                };
                by(row, -step, Straight);
                by(last, 0, Straight);
                by(last, -1, Askew);
                by(last, 1, Askew);
                row[x] = std::uint16_t(nearest);
            }
        }
    };
    // The first sweep brings distances from above and the left, the second from below and the
    // right.
    pass(1);
    pass(-1);
    return distances;
}

}  // namespace

void DrawCutoutLine(std::span<RgbaPixel> pixels, std::span<const RgbaPixel> whole, int width,
                    double lineWidth, RgbPixel line) {
    const std::vector<std::uint16_t> distances = distancesToEdge(whole, width);
    // A width of 1 gives 4: pixels at 3, right beside the outside, get the line, while those at 4,
    // which touch it only at a corner, don't.
    const double reach = std::max(lineWidth, 1.0) * Straight + 1;
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        RgbaPixel& p = pixels[i];
        if (p.alpha == 0) continue;
        const int alpha = p.alpha;
        const bool isInside = distances[i] > 0;
        const auto channel = [&](int own, int ofLine) {
            // Takes the multiplied alpha out again, since the pixel becomes opaque: 100 at alpha
            // 200 gives 127.
            if (distances[i] >= reach) return std::uint8_t(own * 255 / alpha);
            // The soft rim outside the silhouette keeps its alpha, so the line's colour must be
            // multiplied by it.
            return std::uint8_t(isInside ? ofLine : ofLine * alpha / 255);
        };
        p = {channel(p.red, line.red), channel(p.green, line.green), channel(p.blue, line.blue),
             std::uint8_t(isInside ? 255 : alpha)};
    }
}
