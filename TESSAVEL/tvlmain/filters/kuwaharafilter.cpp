#include "tvlmain/filters/kuwaharafilter.h"

#include <cstdint>

namespace {

// What the visible pixels of a window add up to.
struct Sums {
    std::uint32_t count = 0, red = 0, green = 0, blue = 0, squares = 0;

    void operator+=(const Sums& b) {
        count += b.count, red += b.red, green += b.green, blue += b.blue, squares += b.squares;
    }
    void operator-=(const Sums& b) {
        count -= b.count, red -= b.red, green -= b.green, blue -= b.blue, squares -= b.squares;
    }
};

Sums sumsOf(RgbaPixel p) {
    if (p.alpha == 0) return {};
    const std::uint32_t all = p.red + p.green + p.blue;
    return {1, p.red, p.green, p.blue, all * all};
}

struct Window {
    RgbaPixel mean;
    std::uint32_t variance = UINT32_MAX;  // stays so when it holds no pixel
};

Window windowOf(const Sums& sums) {
    if (sums.count == 0) return {};
    const std::uint32_t all = sums.red + sums.green + sums.blue;
    return {{std::uint8_t(sums.red / sums.count), std::uint8_t(sums.green / sums.count),
             std::uint8_t(sums.blue / sums.count), 255},
            sums.squares - all * all / sums.count};
}

}  // namespace

void KuwaharaFilter::filter(const Area& area, RgbaPixel* to) const {
    // Every window with a corner in the area, by its upper left pixel.
    const int reach = traits.reach, across = area.width + reach, down = area.height + reach;
    std::vector<Window> windows(std::size_t(across) * down);
    std::vector<Sums> columns(area.sourceWidth);
    for (int y = 0; y < reach; ++y)
        for (int x = 0; x < area.sourceWidth; ++x) columns[x] += sumsOf(area.sourceRow(y)[x]);
    for (int y = 0; y < down; ++y) {
        for (int x = 0; x < area.sourceWidth; ++x) columns[x] += sumsOf(area.sourceRow(y + reach)[x]);
        Sums sums;
        for (int x = 0; x < reach; ++x) sums += columns[x];
        for (int x = 0; x < across; ++x) {
            sums += columns[x + reach];
            windows[std::size_t(y) * across + x] = windowOf(sums);
            sums -= columns[x];
        }
        for (int x = 0; x < area.sourceWidth; ++x) columns[x] -= sumsOf(area.sourceRow(y)[x]);
    }

    for (int y = 0; y < area.height; ++y, to += traits.blockSize)
        for (int x = 0; x < area.width; ++x) {
            const Window* const upper = &windows[std::size_t(y) * across + x];
            const Window* const lower = upper + std::ptrdiff_t(reach) * across;
            const Window* best = upper;
            for (const Window* other : {upper + reach, lower, lower + reach})
                if (other->variance < best->variance) best = other;
            to[x] = best->mean;
        }
}
