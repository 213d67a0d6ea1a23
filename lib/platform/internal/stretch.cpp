#include "platform/internal/stretch.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "zuvcore/parallel.h"

namespace Platform::Internal {

namespace {

// What each device pixel along one axis takes from the image: `taps` neighbouring pixels with their weights.
struct Axis {
    int taps = 1;
    std::vector<int> first;
    std::vector<float> weights;

    int lowest() const { return *std::ranges::min_element(first); }
    int end() const { return *std::ranges::max_element(first) + taps; }
};

Axis axis(double start, double length, int count, int from, int devicePixels, bool reversed,
          Interpolation how) {
    Axis axis;
    const double ratio = count / length;  // image pixels to a device pixel
    const bool nearest = how == Interpolation::None || ratio == 1;
    const bool average = !nearest && ratio > 1;
    if (!nearest) axis.taps = std::min(count, average ? static_cast<int>(std::ceil(ratio)) + 1 : 2);
    axis.first.resize(devicePixels);
    axis.weights.assign(static_cast<std::size_t>(devicePixels) * axis.taps, 0);
    for (int i = 0; i < devicePixels; i++) {
        double begin = (from + i - start) * ratio;
        if (reversed) begin = count - begin - ratio;
        float* weights = &axis.weights[static_cast<std::size_t>(i) * axis.taps];
        if (nearest) {
            axis.first[i] = std::clamp(static_cast<int>(std::floor(begin + ratio / 2)), 0, count - 1);
            weights[0] = 1;
            continue;
        }
        // Enlarged, a pixel is mixed from the two whose centres lie around its own.
        if (!average) begin += ratio / 2 - 0.5;
        const double end = std::clamp(begin + (average ? ratio : 1), 0.0, double(count));
        begin = std::clamp(begin, 0.0, double(count));
        const int first = std::clamp(static_cast<int>(begin), 0, count - axis.taps);
        axis.first[i] = first;
        double sum = 0;
        for (int tap = 0; tap < axis.taps; tap++) {
            const double share = std::min(end, first + tap + 1.0) - std::max(begin, double(first + tap));
            weights[tap] = static_cast<float>(std::max(share, 0.0));
            sum += weights[tap];
        }
        if (sum > 0)
            for (int tap = 0; tap < axis.taps; tap++) weights[tap] = static_cast<float>(weights[tap] / sum);
        else
            weights[begin > first ? axis.taps - 1 : 0] = 1;
    }
    return axis;
}

// The weights in 256ths. What one loses to rounding the next one gets.
std::vector<std::uint16_t> wholeShares(const Axis& axis) {
    std::vector<std::uint16_t> shares(axis.weights.size());
    for (std::size_t i = 0; i < shares.size(); i += axis.taps) {
        float sum = 0;
        int given = 0;
        for (int tap = 0; tap < axis.taps; tap++) {
            sum += axis.weights[i + tap] * 256;
            const int share = static_cast<int>(sum + 0.5F) - given;
            shares[i + tap] = static_cast<std::uint16_t>(share);
            given += share;
        }
    }
    return shares;
}

// The four channels of a pixel, which the processor works on together.
using Channels = float __attribute__((vector_size(16)));
using Bytes = std::uint8_t __attribute__((vector_size(4)));

// A stretch of columns on which rows are added up; short enough for the processor's nearest memory.
class Stretch {
public:
    static constexpr int length = 512;

    explicit Stretch(int itsCount) : count(itsCount) { std::fill_n(sums, 4 * count, std::uint16_t(0)); }

    void add(const ImageReader& image, int x, int y, std::uint16_t share) {
        image.readPremultiplied(x, y, count, row);
        const auto* bytes = reinterpret_cast<const std::uint8_t*>(row);
        for (int i = 0; i < 4 * count; i++) sums[i] = static_cast<std::uint16_t>(sums[i] + bytes[i] * share);
    }
    void get(Channels* columns) const {
        auto* values = reinterpret_cast<float*>(columns);
        for (int i = 0; i < 4 * count; i++) values[i] = static_cast<float>(sums[i]) * (1 / 256.F);
    }

private:
    const int count;
    std::uint16_t sums[4 * length];
    QRgb row[length];
};

// The rows of the result, to be written on any core. QImage's own functions would look each time whether
// somebody else holds the pixels.
struct Rows {
    explicit Rows(QImage& image)
        : bits(image.bits()), bytes(image.bytesPerLine()), width(image.width()), height(image.height()) {}
    QRgb* row(int y) const { return reinterpret_cast<QRgb*>(bits + y * bytes); }

    uchar* bits;
    qsizetype bytes;
    int width, height;
};

void copyNearest(const ImageReader& image, const Axis& across, const Axis& down, const Rows& result,
                 int firstRow, int endRow) {
    const int left = across.lowest(), count = across.end() - left, width = result.width;
    const bool direct = count == width && across.first.front() == left &&
                        (width == 1 || across.first.back() == left + width - 1);
    std::vector<QRgb> row(direct ? 0 : count);
    for (int y = firstRow; y < endRow; y++) {
        QRgb* const out = result.row(y);
        if (direct) {
            image.readPremultiplied(left, down.first[y], width, out);
        } else if (y > firstRow && down.first[y] == down.first[y - 1]) {
            std::copy_n(result.row(y - 1), width, out);
        } else {
            image.readPremultiplied(left, down.first[y], count, row.data());
            for (int x = 0; x < width; x++) out[x] = row[across.first[x] - left];
        }
    }
}

// Down first: that works on whole rows at a time, and nearly all the work is there. A pixel's weights are
// whole numbers that make 256 together, so that 16 bits hold a sum, and the processor does many at once.
void mix(const ImageReader& image, const Axis& across, const Axis& down,
         const std::vector<std::uint16_t>& shares, const Rows& result, int firstRow, int endRow) {
    const int left = across.lowest(), count = across.end() - left;
    std::vector<Channels> columns(count);
    for (int y = firstRow; y < endRow; y++) {
        const std::uint16_t* share = &shares[static_cast<std::size_t>(y) * down.taps];
        for (int x = 0; x < count; x += Stretch::length) {
            Stretch stretch(std::min(count - x, Stretch::length));
            for (int tap = 0; tap < down.taps; tap++)
                if (share[tap] != 0) stretch.add(image, left + x, down.first[y] + tap, share[tap]);
            stretch.get(&columns[x]);
        }
        QRgb* out = result.row(y);
        const float* weight = across.weights.data();
        for (const int first : across.first) {
            const Channels* from = &columns[static_cast<std::size_t>(first - left)];
            Channels sum = {0.5F, 0.5F, 0.5F, 0.5F};  // for rounding
            for (int tap = 0; tap < across.taps; tap++) sum += *weight++ * *from++;
            const auto bytes = __builtin_convertvector(sum, Bytes);
            std::memcpy(out++, &bytes, sizeof bytes);
        }
    }
}

}  // namespace

QImage stretched(const ImageReader& image, const Placement& placement, const QRect& part,
                 Interpolation interpolation) {
    const Axis across = axis(placement.on.x(), placement.on.width(), image.width(), part.x(), part.width(),
                             placement.mirrored, interpolation);
    const Axis down = axis(placement.on.y(), placement.on.height(), image.height(), part.y(), part.height(),
                           placement.upsideDown, interpolation);
    QImage result(part.size(), QImage::Format_ARGB32_Premultiplied);
    if (result.isNull()) throw std::bad_alloc();

    const bool copies = across.taps == 1 && down.taps == 1;
    const std::vector<std::uint16_t> shares = copies ? std::vector<std::uint16_t>() : wholeShares(down);
    const Rows rows(result);
    constexpr int together = 16;
    const std::int64_t read = std::int64_t(across.end() - across.lowest()) * rows.height * down.taps;
    SharePixelsAmongCores(read, (rows.height + together - 1) / together, [&](int band) {
        const int first = band * together, end = std::min(first + together, rows.height);
        copies ? copyNearest(image, across, down, rows, first, end)
               : mix(image, across, down, shares, rows, first, end);
    });
    return result;
}

}  // namespace Platform::Internal
