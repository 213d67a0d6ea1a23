/*
 * Smooths while keeping edges: each pixel gets the mean colour of the most even among the four
 * square windows that have it in a corner. filter first works out every window that the area
 * needs, by sliding sums over columns and rows, and windowOf turns each sum into a mean and a
 * measure of unevenness. A second pass then only compares four finished windows for each pixel.
 */
#include "tvlmain/filters/kuwaharafilter.h"

#include <cstdint>

namespace {

// What the pixels of a window add up to, as they look on white.
struct Sums {
    std::uint32_t count = 0, red = 0, green = 0, blue = 0, alpha = 0, squares = 0;

    void operator+=(const Sums& b) {
        count += b.count, red += b.red, green += b.green, blue += b.blue, alpha += b.alpha;
        squares += b.squares;
    }
    void operator-=(const Sums& b) {
        count -= b.count, red -= b.red, green -= b.green, blue -= b.blue, alpha -= b.alpha;
        squares -= b.squares;
    }
};

Sums sumsOf(RgbaPixel p) {
    const RgbPixel seen = p.alpha == 255 ? RgbPixel{p.red, p.green, p.blue} : OverWhite(p);
    const std::uint32_t all = seen.red + seen.green + seen.blue;
    // Unevenness is judged by the sum of the three channels, not by each channel.
    return {1, seen.red, seen.green, seen.blue, p.alpha, all * all};
}

struct Window {
    RgbaPixel mean;
    std::uint32_t variance = UINT32_MAX;  // stays so when it holds no pixel
};

Window windowOf(const Sums& sums) {
    if (sums.count == 0) return {};
    const std::uint32_t all = sums.red + sums.green + sums.blue;
    const RgbPixel mean{std::uint8_t(sums.red / sums.count), std::uint8_t(sums.green / sums.count),
                        std::uint8_t(sums.blue / sums.count)};
    const bool isOpaque = sums.alpha == 255 * sums.count;
    const auto alpha = std::uint8_t(isOpaque ? 255 : (sums.alpha + sums.count / 2) / sums.count);
    // The sum of squared deviations, not divided by the count: two pixels with sums 0 and 300 give
    // 90000 - 300² / 2 = 45000. The square of all fits 32 bits for up to 85 white pixels, so
    // larger windows would need wider sums.
    return {FromOverWhite(mean, alpha), sums.squares - all * all / sums.count};
}

}  // namespace

void KuwaharaFilter::filter(const Area& area, RgbaPixel* to) const {
    // Every window with a corner in the area, by its upper left pixel. What lies beyond the picture's border
    // isn't in them.
    const int reach = traits.reach, across = area.width + reach, down = area.height + reach;
    const PixelPoint first{area.at.x - reach, area.at.y - reach};
    // Counted from the first pixel of the source, like the rows and columns below. It is cut to
    // the picture only when faceSize is 0.
    Zuv::IntExtent inside({0, 0}, {area.sourceWidth - 1, down + reach - 1});
    if (area.picture.faceSize() == 0)
        inside = inside & Zuv::IntExtent({-first.x, -first.y}, {area.picture.width() - 1 - first.x,
                                                                area.picture.height() - 1 - first.y});
    std::vector<Window> windows(std::size_t(across) * down);
    std::vector<Sums> columns(area.sourceWidth);
    // Adding and taking away skip the same rows and columns, so the unsigned sums never go below
    // 0.
    const auto change = [&](int y, const auto& by) {
        if (y < inside.min.y || y > inside.max.y) return;
        const RgbaPixel* const row = area.sourceRow(y);
        for (int x = inside.min.x; x <= inside.max.x; ++x) by(columns[x], sumsOf(row[x]));
    };
    const auto add = [&](int y) { change(y, [](Sums& column, const Sums& of) { column += of; }); };
    for (int y = 0; y < reach; ++y) add(y);
    for (int y = 0; y < down; ++y) {
        // Now the columns hold the rows y to y + reach. Row y leaves them again after its windows
        // are done.
        add(y + reach);
        Sums sums;
        for (int x = 0; x < reach; ++x) sums += columns[x];
        for (int x = 0; x < across; ++x) {
            // The same along the row: the sums cover the columns x to x + reach, a window of side
            // reach + 1.
            sums += columns[x + reach];
            windows[std::size_t(y) * across + x] = windowOf(sums);
            sums -= columns[x];
        }
        change(y, [](Sums& column, const Sums& of) { column -= of; });
    }

    for (int y = 0; y < area.height; ++y, to += traits.blockSize)
        for (int x = 0; x < area.width; ++x) {
            // The window up and to the left, with the pixel in its lower right corner. The others
            // start reach further right, down, or both.
            const Window* const upper = &windows[std::size_t(y) * across + x];
            const Window* const lower = upper + std::ptrdiff_t(reach) * across;
            const Window* best = upper;
            // Only a smaller variance wins, so among equals the first stays, beginning with the
            // upper left.
            for (const Window* other : {upper + reach, lower, lower + reach})
                if (other->variance < best->variance) best = other;
            to[x] = best->mean;
        }
}
