/*
 * Keeps a picture at half size up to date with little work. sourceChanged gathers the changed area
 * in outdated_, and refresh remakes just that area from the source, in bands of rows that the
 * cores share. Both must be told of the same source size that the constructor was given.
 */
#include "tessavel/documentwindow/reducedpicture.h"

#include <algorithm>
#include <utility>

#include "platform/image.h"
#include "zuvcore/parallel.h"

namespace {

// All four channels at once, two in each half of the work.
std::uint32_t average(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    // Each channel gets 16 bits to itself, and four times 255 plus 2 is 1022, so no sum runs into
    // its neighbour. The 2 rounds to the nearest: 10, 11, 11 and 11 give 45 / 4, which is 11.
    constexpr std::uint32_t every2nd = 0x00FF00FF, rounding = 0x00020002;
    const std::uint32_t even = (a & every2nd) + (b & every2nd) + (c & every2nd) + (d & every2nd) + rounding;
    const std::uint32_t odd =
        (a >> 8 & every2nd) + (b >> 8 & every2nd) + (c >> 8 & every2nd) + (d >> 8 & every2nd) + rounding;
    // The mask drops the bits that the shift brings down from the upper channel.
    return (even >> 2 & every2nd) | (odd >> 2 & every2nd) << 8;
}

void averageRows(const std::uint32_t* upper, const std::uint32_t* lower, std::uint32_t* out, int count) {
    for (int x = 0; x < count; ++x)
        out[x] = average(upper[2 * x], upper[2 * x + 1], lower[2 * x], lower[2 * x + 1]);
}

}  // namespace

// Odd sizes are rounded up, 5 to 3, so the last column or row has a pixel too. All of it begins as
// outdated, hence the first refresh makes the whole.
ReducedPicture::ReducedPicture(int sourceWidth, int sourceHeight)
    : width_((sourceWidth + 1) / 2),
      height_((sourceHeight + 1) / 2),
      pixels_(std::size_t(width_) * std::size_t(height_)),
      outdated_({0, 0}, {width_ - 1, height_ - 1}) {}

void ReducedPicture::sourceChanged(const Zuv::IntExtent& part) {
    // Both ends are inclusive: source columns 3 to 6 touch columns 1 to 3 here.
    if (!part.isEmpty()) outdated_ |= {{part.min.x / 2, part.min.y / 2}, {part.max.x / 2, part.max.y / 2}};
}

Zuv::IntExtent ReducedPicture::refresh(const Source& source) {
    const Zuv::IntExtent part = std::exchange(outdated_, {});
    if (part.isEmpty()) return part;
    const int count = part.max.x - part.min.x + 1, first = 2 * part.min.x;
    // For a source 5 wide, count is 3 and 6 pixels are wanted, but 5 are there; the last is
    // repeated below.
    const int there = std::min(2 * count, source.width - first);
    const auto makeRows = [&](int top, int bottom) {
        // Each band has its own rows, so the cores don't write to the same memory.
        std::vector<std::uint32_t> rows[2];
        for (auto& row : rows) row.resize(2 * std::size_t(count));
        for (int y = top; y < bottom; ++y) {
            for (int i = 0; i < 2; ++i) {
                const int from = std::min(2 * y + i, source.height - 1);  // an odd last one counts twice
                std::uint32_t* row = rows[i].data();
                std::copy_n(source.pixels + std::size_t(from) * std::size_t(source.width) + first, there,
                            row);
                if (there < 2 * count) row[there] = row[there - 1];
                // Done on the copy, which leaves the source as it is, and before averaging, so
                // that the colour of transparent pixels doesn't count.
                if (!source.multiplied) Platform::multiplyAlphaIn(row, 2 * count);
            }
            averageRows(rows[0].data(), rows[1].data(),
                        &pixels_[std::size_t(y) * std::size_t(width_) + std::size_t(part.min.x)], count);
        }
    };
    // What a brush changes is too little to share.
    constexpr int PixelsAtOnce = 1 << 16;
    // With 1000 columns a band has 65 rows, and 200 rows make 4 bands, the last with 5. The max
    // keeps at least one row for very wide pictures.
    const int rowsAtOnce = std::max(PixelsAtOnce / count, 1), end = part.max.y + 1;
    ShareAmongCores((end - part.min.y + rowsAtOnce - 1) / rowsAtOnce, [&](int i) {
        const int top = part.min.y + i * rowsAtOnce;
        makeRows(top, std::min(top + rowsAtOnce, end));
    });
    return part;
}
