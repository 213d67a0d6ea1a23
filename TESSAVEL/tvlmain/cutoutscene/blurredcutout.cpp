/*
 * Blurs a cutout that was drawn alone and lays it over what is farther away. A caller sets the
 * size, fills colours and depths, calls one of the two blurs and then layOver. Each blur swaps the
 * drawn planes for the sharp ones, reads from those and writes the averages back, so that no pixel
 * is read after it was blurred. The shifts of slanting lines leave small errors in the depths,
 * which are kept in asides for layOver to even out.
 */
#include "tvlmain/cutoutscene/blurredcutout.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "tvlmain/filters/fourfloats.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"

namespace {

// Of all pixels that a line runs through at once.
struct Sum {
    void add(RgbaPixel p) { channels += ChannelsOf(p); }
    void remove(RgbaPixel p) { channels -= ChannelsOf(p); }
    int alpha() const { return channels[3]; }
    RgbaPixel average(int count) const {
        using Unsigned = std::uint32_t __attribute__((vector_size(16)));
        // Multiplies by 2^24 / count instead of dividing, and half rounds. A sum of 300 over 3
        // pixels gives 100. As a sum is at most 255 times count, the product stays below 2^32.
        const std::uint32_t share = (1u << 24) / unsigned(count), half = 1u << 23;
        return PixelOfChannels(FourInts((Unsigned(channels) * share + half) >> 24));
    }

private:
    FourInts channels{};
};

// From the sum of depths by their alpha, as keepSharp has left them.
float averageDepth(const Sum& sum, double depths, double endless) {
    // A clear pixel gets 1, the farthest depth.
    if (sum.alpha() == 0) return 1;
    // With perspective the sums are of distances, which must be turned back. With endless 1,
    // depths of 0.5 and 0.75 became 2 and 4; their average 3 gives 1 - 1/3 = 0.667, while
    // averaging the depths themselves would give 0.625.
    return float(endless > 0 ? endless - sum.alpha() / depths : depths / sum.alpha());
}

// How far the average of the shifts around each one lies from it.
std::vector<float> middlesOf(const std::vector<int>& shifts, int reach) {
    std::vector<float> result;
    const int length = int(shifts.size());
    for (int i = 0; i < length; ++i) {
        // Near the ends the stretch narrows on both sides alike, down to the pixel itself. With
        // shifts 0, 0, 1 and a reach of 1, the middle one gets 1/3.
        const int around = std::min({reach, i, length - 1 - i});
        double sum = 0;
        for (int k = i - around; k <= i + around; ++k) sum += shifts[std::size_t(k)] - shifts[std::size_t(i)];
        result.push_back(float(sum / (2 * around + 1)));
    }
    return result;
}

}  // namespace

void DrawnCutout::setSize(int itsWidth, int itsHeight) {
    width = itsWidth;
    height = itsHeight;
    for (auto* plane : {&colours, &sharpColours}) plane->resize(std::size_t(width) * std::size_t(height));
    for (auto* plane : {&depths, &sharpDepths}) plane->resize(std::size_t(width) * std::size_t(height));
}

void DrawnCutout::keepSharp(bool isFlat, double endless) {
    // Swapping spares a copy, but leaves old values in colours, so the blur has to write the
    // pixels anew. Flat cutouts keep their depths as drawn.
    std::swap(colours, sharpColours);
    if (isFlat) return;
    std::swap(depths, sharpDepths);
    if (endless > 0)
        for (float& depth : sharpDepths) depth = 1 / (float(endless) - depth);
}

void DrawnCutout::blur(std::span<const BlurStep> steps, bool isFlat, double endless) {
    asides.clear();
    keepSharp(isFlat, endless);
    SharePixelsAmongCores(std::int64_t(colours.size()) * int(steps.size()), height, [&](int y) {
        for (int x = 0; x < width; ++x) {
            Sum sum;
            double depth = 0;
            int count = 0;
            for (const BlurStep& step : steps) {
                const PixelPoint from = step.from(x, y);
                // As unsigned numbers negative places are too large as well. What lies outside
                // isn't counted either, so the edges don't grow darker.
                if (unsigned(from.x) >= unsigned(width) || unsigned(from.y) >= unsigned(height)) continue;
                const std::size_t at = std::size_t(from.y) * std::size_t(width) + std::size_t(from.x);
                const RgbaPixel p = sharpColours[at];
                sum.add(p);
                // Weighted by alpha, so that clear pixels have no say in the distance.
                if (!isFlat) depth += p.alpha * double(sharpDepths[at]);
                ++count;
            }
            const std::size_t at = std::size_t(y) * std::size_t(width) + std::size_t(x);
            colours[at] = sum.average(count);
            if (!isFlat) depths[at] = averageDepth(sum, depth, endless);
        }
    });
}

// Along lines that lie beside each other and together meet every pixel once, so that each pixel costs as much
// for a long blur as for a short one.
void DrawnCutout::blur(const Zuv::Vector<2>& toEachSide, bool isFlat, double endless) {
    // Lines go along the longer direction, one pixel at a time, so that they move aside by at most
    // one pixel at each.
    isLevel = std::abs(toEachSide.x) >= std::abs(toEachSide.y);
    const double forwards = isLevel ? toEachSide.x : toEachSide.y,
                 aside = isLevel ? toEachSide.y : toEachSide.x;
    const int reach = Zuv::RoundToPixel(std::abs(forwards));
    asides.clear();
    // Colours and depths stay as drawn, and with asides cleared depthAt reads the depths
    // unchanged.
    if (reach < 1) return;
    keepSharp(isFlat, endless);

    const int length = isLevel ? width : height, lines = isLevel ? height : width;
    const std::ptrdiff_t step = isLevel ? 1 : width, toNextLine = isLevel ? width : 1;
    std::vector<int> shifts;
    std::vector<std::ptrdiff_t> places;  // of the pixels of line 0
    for (int i = 0; i < length; ++i) {
        shifts.push_back(Zuv::RoundToPixel(aside / forwards * i));
        places.push_back(i * step + shifts.back() * toNextLine);
    }
    if (!isFlat) asides = middlesOf(shifts, reach);
    // Shifts go one way all along the line, so its ends hold the extremes, and what is inside the
    // window is one unbroken stretch.
    const auto [lowest, highest] = std::minmax(shifts.front(), shifts.back());
    const auto blurLine = [&](int line) {
        const auto isThere = [&](int i) { return unsigned(line + shifts[std::size_t(i)]) < unsigned(lines); };
        int first = 0, end = length;
        while (first < end && !isThere(first)) ++first;
        while (first < end && !isThere(end - 1)) --end;
        const auto at = [&](int i) { return std::size_t(line * toNextLine + places[std::size_t(i)]); };
        Sum sum;
        double depth = 0;
        const auto depthOf = [&](int i) { return sharpColours[at(i)].alpha * double(sharpDepths[at(i)]); };
        const auto add = [&](int i) {
            sum.add(sharpColours[at(i)]);
            if (!isFlat) depth += depthOf(i);
        };
        const auto remove = [&](int i) {
            sum.remove(sharpColours[at(i)]);
            if (!isFlat) depth -= depthOf(i);
        };
        // A running sum: each step takes in one pixel ahead and drops one behind. With a reach of
        // 2 from pixel 0, 0 and 1 are there beforehand; pixel 0 averages 0 to 2, and pixel 3
        // averages 1 to 5.
        for (int i = first; i < std::min(first + reach, end); ++i) add(i);
        for (int i = first; i < end; ++i) {
            const int next = i + reach, last = i - reach - 1;
            if (next < end) add(next);
            if (last >= first) remove(last);
            colours[at(i)] = sum.average(std::min(next + 1, end) - std::max(last + 1, first));
            if (!isFlat) depths[at(i)] = averageDepth(sum, depth, endless);
        }
    };
    // Slanting lines also enter from beyond the window. With 100 rows and shifts from 0 to 50 the
    // lines run from -50 to 99, 150 in all. No two share a pixel, so the bands can be worked on at
    // once.
    const int count = lines - lowest + highest;
    constexpr int together = 16;
    ShareAmongCores((count + together - 1) / together, [&](int band) {
        for (int i = band * together; i < std::min((band + 1) * together, count); ++i) blurLine(i - highest);
    });
}

// Lines go in whole pixels, and so their averages belong a little beside them: on a floor that one sees from
// the side, that is another depth. The neighbour beyond the pixel makes up for it.
float DrawnCutout::depthAt(int x, int y) const {
    const float* const depth = &depths[std::size_t(y) * std::size_t(width) + std::size_t(x)];
    if (asides.empty()) return *depth;
    const float aside = asides[std::size_t(isLevel ? x : y)];
    // An average that belongs 0.25 farther on is mended by taking a quarter of the neighbour on
    // the other side. A neighbour with depth 1 is clear and is left out.
    const int towards = aside > 0 ? -1 : 1, place = (isLevel ? y : x) + towards;
    if (place < 0 || place >= (isLevel ? height : width)) return *depth;
    const float neighbour = depth[isLevel ? towards * width : towards];
    return neighbour < 1 ? *depth + std::abs(aside) * (neighbour - *depth) : *depth;
}

void DrawnCutout::layOver(RgbaPixel* farther, const std::vector<float>& surface) const {
    SharePixelsAmongCores(std::int64_t(colours.size()), height, [&](int y) {
        std::size_t i = std::size_t(y) * std::size_t(width);
        for (int x = 0; x < width; ++x, ++i) {
            const RgbaPixel over = colours[i];
            // Both depths have to come from the same slab to be compared.
            if (over.alpha == 0 || depthAt(x, y) >= surface[i]) continue;
            RgbaPixel& p = farther[i];
            const auto channel = [&](int near, int far) {
                return std::uint8_t(std::min(near + far * (255 - over.alpha) / 255, 255));
            };
            // Where nothing lies farther away the pixel is taken as it is. Otherwise the farther
            // one shows through by what alpha leaves: at alpha 128, a 200 adds 200 * 127 / 255 =
            // 99.
            p = p.alpha == 0 ? over
                             : RgbaPixel{channel(over.red, p.red), channel(over.green, p.green),
                                         channel(over.blue, p.blue), channel(over.alpha, p.alpha)};
        }
    });
}
