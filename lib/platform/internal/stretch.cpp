#include "platform/internal/stretch.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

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

void copyNearest(const ImageReader& image, const Axis& across, const Axis& down, QImage& result) {
    const int left = across.lowest(), count = across.end() - left, width = result.width();
    const bool direct = count == width && across.first.front() == left &&
                        (width == 1 || across.first.back() == left + width - 1);
    std::vector<QRgb> row(direct ? 0 : count);
    for (int y = 0; y < result.height(); y++) {
        auto* out = reinterpret_cast<QRgb*>(result.scanLine(y));
        if (direct) {
            image.readPremultiplied(left, down.first[y], width, out);
        } else if (y > 0 && down.first[y] == down.first[y - 1]) {
            std::copy_n(reinterpret_cast<const QRgb*>(result.constScanLine(y - 1)), width, out);
        } else {
            image.readPremultiplied(left, down.first[y], count, row.data());
            for (int x = 0; x < width; x++) out[x] = row[across.first[x] - left];
        }
    }
}

// Rows of the image, stretched across already: four numbers a pixel. Neighbouring device rows share some.
class StretchedRows {
public:
    StretchedRows(const ImageReader& image, const Axis& across)
        : image_(image), across_(across), left_(across.lowest()), pixels_(across.end() - left_) {}

    const std::vector<float>& row(int y) {
        for (const Row& kept : kept_)
            if (kept.y == y) return kept.values;
        std::swap(kept_[0], kept_[1]);
        Row& row = kept_[0];
        row.y = y;
        row.values.resize(across_.first.size() * 4);
        image_.readPremultiplied(left_, y, static_cast<int>(pixels_.size()), pixels_.data());
        const float* weight = across_.weights.data();
        float* out = row.values.data();
        for (const int first : across_.first) {
            const auto* bytes = reinterpret_cast<const std::uint8_t*>(&pixels_[first - left_]);
            float sum[4] = {};
            for (int tap = 0; tap < across_.taps; tap++, weight++, bytes += 4)
                for (int c = 0; c < 4; c++) sum[c] += *weight * static_cast<float>(bytes[c]);
            out = std::copy_n(sum, 4, out);
        }
        return row.values;
    }

private:
    struct Row {
        int y = -1;
        std::vector<float> values;
    };
    const ImageReader& image_;
    const Axis& across_;
    int left_;
    std::vector<QRgb> pixels_;
    std::array<Row, 2> kept_;
};

}  // namespace

QImage stretched(const ImageReader& image, const Placement& placement, const QRect& part,
                 Interpolation interpolation) {
    const Axis across = axis(placement.on.x(), placement.on.width(), image.width(), part.x(), part.width(),
                             placement.mirrored, interpolation);
    const Axis down = axis(placement.on.y(), placement.on.height(), image.height(), part.y(), part.height(),
                           placement.upsideDown, interpolation);
    QImage result(part.size(), QImage::Format_ARGB32_Premultiplied);
    if (result.isNull()) throw std::bad_alloc();
    if (across.taps == 1 && down.taps == 1) {
        copyNearest(image, across, down, result);
        return result;
    }

    StretchedRows rows(image, across);
    std::vector<float> sum(static_cast<std::size_t>(part.width()) * 4);
    for (int y = 0; y < part.height(); y++) {
        std::ranges::fill(sum, 0.5F);  // for rounding
        for (int tap = 0; tap < down.taps; tap++) {
            const float weight = down.weights[static_cast<std::size_t>(y) * down.taps + tap];
            if (weight == 0) continue;
            const float* row = rows.row(down.first[y] + tap).data();
            for (std::size_t i = 0; i < sum.size(); i++) sum[i] += weight * row[i];
        }
        std::uint8_t* out = result.scanLine(y);
        for (std::size_t i = 0; i < sum.size(); i++)
            out[i] = static_cast<std::uint8_t>(std::min(sum[i], 255.F));
    }
    return result;
}

}  // namespace Platform::Internal
