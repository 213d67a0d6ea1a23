/*
 * Builds a chain of halved copies of an image and samples it smoothly at any scale. The
 * constructor settles which planes exist, stores the image as level 0, and lets Halving make each
 * further level from its own padded working copy. Sampling picks two neighbouring levels by the
 * footprint and blends up to four texels in each, with colours weighted by alpha throughout. An
 * image may repeat endlessly, along one axis only or as a single copy, whose place anchor()
 * chooses beforehand.
 */
#include "tvlmain/texture/mipmap.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "toolkit/progress.h"
#include "tvlmain/program.h"
#include "tvlmain/texture/halvingfilter.h"
#include "zuvcore/rounding.h"

// Divides out the alpha that the colours were multiplied by: a red of 100 at alpha 0.5 becomes
// 200. Where nothing covers, or alpha is NaN, the answer is the default colour.
RgbPixel WeightedTexel::colour() const {
    if (!(alpha > 0)) return {};
    const auto channel = [&](float c) { return Zuv::RoundToByte(c / alpha); };
    return {channel(red), channel(green), channel(blue)};
}

namespace {

// Divides by a power of two and rounds up: 5 halved twice is (5 + 3) >> 2 = 2. It works in 64 bits
// so that the addition can't overflow.
int halved(int size, int times) {
    return int((std::int64_t(size) + (std::int64_t(1) << times) - 1) >> times);
}

// Worked out at compile time, which saves a division for each texel that is sampled.
constexpr std::array<float, 256> ByteShares = [] {
    std::array<float, 256> shares{};
    for (int i = 0; i < 256; ++i) shares[i] = float(i) / 255;
    return shares;
}();

// Levels are halved copies of an image whose sides are powers of two: the image itself at its upper left, and
// there as often as it fits when it repeats.
class Halving {
public:
    // Pads both sides up to powers of two, so 5 by 3 becomes 8 by 4. The sizes must be set before
    // fill, which reads them. The pixels are copied and no reference to the image is kept, so the
    // caller's vector of levels may grow afterwards. Neither side may be 0.
    Halving(const Raster& image, bool repeats)
        : repeats_(repeats), width_(image.width), height_(image.height) {
        working_.width = int(std::bit_ceil(unsigned(image.width)));
        working_.height = int(std::bit_ceil(unsigned(image.height)));
        fill(working_.colour, image.colour);
        fill(working_.alpha, image.alpha);
    }

    // Makes the next level, and answers the part of it that the image takes.
    template <class RowDone>
    Raster next(RowDone rowDone) {
        // Comes first, because halved() counts from the original image and source() derives the
        // size of the working texels from this number.
        ++level_;
        Raster result;
        result.width = halved(width_, level_);
        result.height = halved(height_, level_);
        Raster smaller;
        smaller.width = std::max(working_.width / 2, 1);
        smaller.height = std::max(working_.height / 2, 1);
        const std::size_t count = std::size_t(smaller.width) * smaller.height;
        if (!working_.colour.empty()) smaller.colour.resize(count);
        if (!working_.alpha.empty()) smaller.alpha.resize(count);

        // One more column and row are made than the image takes, because the filter spreads it
        // that far and the next level reads them. An image 6 wide takes 3 columns of the next
        // level, but column 3 has taps 5 to 8 and still catches the last one.
        if (!repeats_ && working_.colour.empty()) {
            halveMask(smaller, std::min(smaller.width, result.width + 1),
                      std::min(smaller.height, result.height + 1), rowDone);
            working_ = std::move(smaller);
            copyPart(working_.alpha, result, result.alpha);
            return result;
        }
        HalvingFilter filter(working_.width, !working_.colour.empty(), !working_.alpha.empty());
        for (int y = 0; y < smaller.height; ++y) {
            // The columns add up over four taps, so they have to start from zero for every row.
            filter.clear();
            for (int tap = 0; tap < 4; ++tap) {
                // Row y is made of rows 2y - 1 to 2y + 2. A tap that falls on nothing is skipped
                // and so counts as clear.
                const int row = source(2 * y - 1 + tap, working_.height, height_);
                if (row < 0) continue;
                const std::size_t at = std::size_t(row) * working_.width;
                filter.addRow(tap, working_.colour.empty() ? nullptr : &working_.colour[at],
                              working_.alpha.empty() ? nullptr : &working_.alpha[at]);
            }
            const std::size_t to = std::size_t(y) * smaller.width;
            for (int x = 0; x < smaller.width; ++x)
                filter.put(
                    {source(2 * x - 1, working_.width, width_), source(2 * x, working_.width, width_),
                     source(2 * x + 1, working_.width, width_), source(2 * x + 2, working_.width, width_)},
                    smaller.colour.empty() ? nullptr : &smaller.colour[to + x],
                    smaller.alpha.empty() ? nullptr : &smaller.alpha[to + x]);
            rowDone(smaller.width);
        }
        // Has to come before copyPart, which reads the new level from working_ and takes its row
        // length from there.
        working_ = std::move(smaller);
        copyPart(working_.colour, result, result.colour);
        copyPart(working_.alpha, result, result.alpha);
        return result;
    }

private:
    // The same filter for what only covers, as texts do. Nothing lies beyond these columns and rows.
    template <class RowDone>
    void halveMask(Raster& smaller, int columns, int rows, RowDone rowDone) const {
        // Stands in for rows above and below the image, so that the inner loop needs no test.
        const std::vector<std::uint8_t> clear(std::size_t(working_.width));
        const auto row = [&](int y) {
            const bool isThere = y >= 0 && y < working_.height;
            return isThere ? &working_.alpha[std::size_t(y) * working_.width] : clear.data();
        };
        // Entry 0 is the column before the first and stays 0, as do the spare ones at the end. An
        // image one texel wide reads entries 0 to 3, which is why there are three more than
        // columns.
        std::vector<std::uint32_t> sums(std::size_t(working_.width) + 3);  // from the column before the first
        // The last texel made reads up to column 2 * columns, so sums beyond that aren't needed.
        const int used = std::min(working_.width, 2 * columns + 1);
        for (int y = 0; y < rows; ++y) {
            const std::uint8_t *a = row(2 * y - 1), *b = row(2 * y), *c = row(2 * y + 1), *d = row(2 * y + 2);
            // Rows are weighted first and columns after, which gives the same as sixteen taps. The
            // weights add up to 256: full coverage gives 255 * 256 = 65280, and with 128 for
            // rounding the division still yields 255.
            for (int x = 0; x < used; ++x) sums[std::size_t(x) + 1] = a[x] + 7 * (b[x] + c[x]) + d[x];
            std::uint8_t* const to = &smaller.alpha[std::size_t(y) * smaller.width];
            for (int x = 0; x < columns; ++x) {
                const std::uint32_t* const s = &sums[std::size_t(2) * x];
                to[x] = std::uint8_t((s[0] + 7 * (s[1] + s[2]) + s[3] + 128) / 256);
            }
            rowDone(smaller.width);
        }
    }

    template <class T>
    void fill(std::vector<T>& to, const std::vector<T>& from) const {
        // A plane that the image lacks stays empty, and next() tells by this what to filter.
        if (from.empty()) return;
        to.resize(std::size_t(working_.width) * working_.height);
        // A single copy leaves the rows below it at 0, which is clear. One that repeats starts
        // again from its top.
        const int rows = repeats_ ? working_.height : height_;
        for (int y = 0; y < rows; ++y) {
            const T* row = &from[std::size_t(y % height_) * width_];
            T* target = &to[std::size_t(y) * working_.width];
            std::copy_n(row, width_, target);
            // One further copy is enough, because the next power of two is less than twice the
            // width: 5 texels need only 3 more to make 8.
            if (repeats_) std::copy_n(row, working_.width - width_, target + width_);
        }
    }

    template <class T>
    void copyPart(const std::vector<T>& from, const Raster& part, std::vector<T>& to) const {
        if (from.empty()) return;
        to.resize(std::size_t(part.width) * part.height);
        for (int y = 0; y < part.height; ++y)
            std::copy_n(&from[std::size_t(y) * working_.width], part.width, &to[std::size_t(y) * part.width]);
    }

    // The texel that a filter's tap falls on; -1 for none. Beyond the borders of an image that repeats it is
    // the nearest to what lies there.
    int source(int at, int size, int imageSize) const {
        if (at >= 0 && at < size) return at;
        if (!repeats_) return -1;
        // Goes back to the place in the full-size image, takes off whole copies, and returns to
        // this level's texels. For an image 5 wide, padded to 8, tap 8 lies at 8.5, which is 3.5
        // within its copy, so texel 3 is taken; tap -1 becomes texel 4.
        const double texel = std::ldexp(1.0, level_ - 1), place = (at + 0.5) * texel;
        return std::clamp(int((place - imageSize * std::floor(place / imageSize)) / texel), 0, size - 1);
    }

    const bool repeats_;
    const int width_, height_;
    int level_ = 0;
    Raster working_;
};

}  // namespace

// A repeating image without alpha needs no such plane, as it leaves no gaps. A single copy gets
// one, opaque if need be, because the space around it has to fade to clear in the smaller levels.
MipMap::MipMap(std::vector<RgbPixel> colour, std::vector<std::uint8_t> alpha, bool alphaFromColour, int width,
               int height, bool repeats)
    : width_(std::max(width, 0)),
      height_(std::max(height, 0)),
      hasAlpha_(!alpha.empty() || !repeats || (alphaFromColour && !colour.empty())),
      hasColour_(!colour.empty() && !(alphaFromColour && alpha.empty())),
      repeats_(repeats) {
    const WaitCursorShown waiting;
    const std::size_t count = std::size_t(width_) * height_;
    if (hasAlpha_ && alpha.empty()) {
        alpha.assign(count, 255);
        if (alphaFromColour)
            for (std::size_t i = 0; i < std::min(count, colour.size()); ++i) alpha[i] = 255 - colour[i].red;
    }
    Raster image{width_, height_, {}, std::move(alpha)};
    if (hasColour_) image.colour = std::move(colour);
    // Planes that are too short are filled up here, so that later code can index every texel.
    if (hasColour_) image.colour.resize(count);
    if (hasAlpha_) image.alpha.resize(count);
    levels_.push_back(std::move(image));
    if (count == 0) return;

    // Enough levels to bring the longer side down to 1: for 5, bit_width(4) is 3, which makes four
    // levels of 5, 3, 2 and 1.
    const int levelCount = std::bit_width(unsigned(std::max(width_, height_) - 1)) + 1;
    if (levelCount == 1) return;
    Halving halving(levels_.front(), repeats_);
    // A quarter, a sixteenth and so on of the padded image add up to a third of it. Long narrow
    // images exceed that once their short side stays at 1, so progress is limited to 1.
    const double total = double(std::bit_ceil(unsigned(width_))) * std::bit_ceil(unsigned(height_)) / 3;
    double done = 0;
    while (int(levels_.size()) < levelCount)
        levels_.push_back(
            halving.next([&](int texels) { SetProgress(std::min((done += texels) / total, 1.0)); }));
}

// Chooses the copy that is shown along an axis that doesn't repeat. With a width of 100, x = 250
// picks the copy that begins at 200, and x = -30 the one at -100. Places that aren't finite leave
// the former choice.
void MipMap::anchor(double x, double y) {
    if (!std::isfinite(x) || !std::isfinite(y) || width_ == 0 || height_ == 0) return;
    cellX_ = width_ * std::floor(x / width_);
    cellY_ = height_ * std::floor(y / height_);
}

// The two texels of a level between which a position lies, along one axis, and how much each counts.
struct MipMap::Axis {
    // Both weights start at 0, so an axis that is returned early adds nothing to the sample.
    int texel[2] = {};
    float weight[2] = {};

    // Tiling the whole axis. The last texel may reach into the next copy: that begins where the copy does.
    static Axis endless(double at, int size, int texels, double texelSize) {
        Axis axis;
        // Measures from the first texel's centre, then wraps into one copy.
        double from = at - texelSize / 2;
        from -= size * std::floor(from / size);
        const int i = std::min(int(from / texelSize), texels - 1);
        // The way from the last texel to the next copy's first may be shorter. With size 5 and
        // texels of 2, the last begins at 4 and its gap is 1: at 5.5, from is 4.5, and texels 2
        // and 0 count half each.
        const double gap = i == texels - 1 ? size - i * texelSize : texelSize;
        axis.texel[0] = i;
        axis.texel[1] = i == texels - 1 ? 0 : i + 1;
        axis.weight[1] = float(std::clamp((from - i * texelSize) / gap, 0.0, 1.0));
        axis.weight[0] = 1 - axis.weight[1];
        return axis;
    }

    // A single copy, which begins at 0.
    static Axis single(double at, int size, int texels, double texelSize, bool repeats, bool sharp) {
        Axis axis;
        // A sharp copy ends exactly at its border. Inside it, a tap beyond the border is moved to
        // the border texel and keeps its weight, so the edge doesn't fade.
        if (sharp && !(at >= 0 && at < size)) return axis;
        const double from = at / texelSize - 0.5;
        if (!(from >= -1 && from < texels)) return axis;
        const int i = int(std::floor(from));
        const float part = float(from - i);
        for (const int side : {0, 1}) {
            const int texel = i + side;
            axis.weight[side] = side == 0 ? 1 - part : part;
            axis.texel[side] = std::clamp(texel, 0, texels - 1);
            if (sharp) continue;
            // Without sharp edges a tap outside the copy counts nothing, which fades the edge over
            // one texel.
            if (texel != axis.texel[side])
                axis.weight[side] = 0;
            else if (repeats)  // the last texel may hold some of the next copy
                axis.weight[side] *= float(std::min(size / texelSize - texel, 1.0));
        }
        return axis;
    }
};

inline WeightedTexel MipMap::texelAt(const Raster& level, std::size_t at, float weight) const {
    const float alpha = hasAlpha_ ? weight * ByteShares[level.alpha[at]] : weight;
    if (!hasColour_) return {alpha, 0, 0, 0};
    const RgbPixel c = level.colour[at];
    return {alpha, alpha * c.red, alpha * c.green, alpha * c.blue};
}

WeightedTexel MipMap::sampleLevel(int number, double x, double y, bool pictureSpace) const {
    const Raster& level = levels_[std::size_t(number)];
    // In texels of the full-size image, the unit that positions are given in.
    const double texelSize = double(std::uint64_t(1) << number);
    if (!repeats_) {
        // Most positions lie between four texels.
        const double left = x / texelSize - 0.5, top = y / texelSize - 0.5;
        if (!(left > -1 && left < level.width && top > -1 && top < level.height)) return {};
        // All four neighbours exist here, so they can be read without clamping; places at the
        // border go on to the general way below.
        if (left >= 0 && left < level.width - 1 && top >= 0 && top < level.height - 1) {
            const int column = int(left), row = int(top);
            const float right = float(left - column), below = float(top - row);
            const std::size_t at = std::size_t(row) * level.width + column;
            return texelAt(level, at, (1 - below) * (1 - right)) +
                   texelAt(level, at + 1, (1 - below) * right) +
                   texelAt(level, at + level.width, below * (1 - right)) +
                   texelAt(level, at + level.width + 1, below * right);
        }
    }
    // An axis tiles only if the image repeats and that direction is switched on. Otherwise there
    // is one copy, which begins at the anchored cell, or at 0 for an image that doesn't repeat.
    const auto axis = [&](double at, int size, int texels, bool endless, double cell) {
        return endless ? Axis::endless(at, size, texels, texelSize)
                       : Axis::single(at - cell, size, texels, texelSize, repeats_, pictureSpace);
    };
    const Axis across = axis(x, width_, level.width, repeats_ && repeatsAcross, repeats_ ? cellX_ : 0);
    const Axis down = axis(y, height_, level.height, repeats_ && repeatsDown, repeats_ ? cellY_ : 0);

    WeightedTexel sum;
    for (const int row : {0, 1})
        for (const int column : {0, 1}) {
            const float weight = down.weight[row] * across.weight[column];
            if (weight == 0) continue;
            const std::size_t at = std::size_t(down.texel[row]) * level.width + across.texel[column];
            sum = sum + texelAt(level, at, weight);
        }
    return sum;
}

void MipMap::sample(RgbPixel& colour, float& alpha, double x, double y, double footprint,
                    bool pictureSpace) const {
    // Set first, so that the early return answers clear instead of leaving old values.
    colour = {};
    alpha = 0;
    if (width_ == 0 || height_ == 0 || !std::isfinite(x) || !std::isfinite(y) || std::isnan(footprint))
        return;
    const int last = int(levels_.size()) - 1;
    // A footprint of 6 texels gives log2(6) = 2.58, so level 2 counts 0.42 and level 3 counts
    // 0.58. At the last level the fraction is 0, and no level beyond it is read.
    const double size = footprint > 1 ? std::min(std::log2(footprint), double(last)) : 0;
    const int level = int(size);
    WeightedTexel texel = sampleLevel(level, x, y, pictureSpace);
    if (const float next = float(size - level); next > 0)
        texel = texel * (1 - next) + sampleLevel(level + 1, x, y, pictureSpace) * next;
    alpha = coversAll() ? 1 : std::min(texel.alpha, 1.0f);
    colour = texel.colour();
}
