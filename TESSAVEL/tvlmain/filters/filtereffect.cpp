#include "tvlmain/filters/filtereffect.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

bool isOpaque(std::span<const RgbaPixel> pixels) {
    std::uint8_t all = 255;  // without an early end, the loop runs over many pixels at once
    for (const RgbaPixel p : pixels) all &= p.alpha;
    return all == 255;
}

double softDiscWeight(int radius, int x, int y) {
    const double h = std::hypot(x, y) / std::max(radius, 1) / 1.5;
    return h >= 1 ? 0 : (std::cos(std::numbers::pi * h) + 1) / 2;
}

}  // namespace

Kernel Kernel::fromTable(const FilterSettings::Weights& table, double divisor) {
    constexpr int Middle = 2, Side = 5;
    int left = Side, top = Side, right = -1, bottom = -1;
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x)
            if (table[y][x] != 0) {
                left = std::min(left, x), right = std::max(right, x);
                top = std::min(top, y), bottom = std::max(bottom, y);
            }
    if (right < 0) left = right = top = bottom = Middle;

    Kernel kernel{right - left + 1, bottom - top + 1, Middle - left, Middle - top, {}};
    for (int y = top; y <= bottom; ++y)
        for (int x = left; x <= right; ++x) kernel.weights.push_back(float(table[y][x] / divisor));
    return kernel;
}

Kernel Kernel::softDisc(int radius) {
    Kernel kernel{2 * radius + 1, 2 * radius + 1, radius, radius, {}};
    double sum = 0;
    for (int y = -radius; y <= radius; ++y)
        for (int x = -radius; x <= radius; ++x) {
            const double weight = softDiscWeight(radius, x, y);
            kernel.weights.push_back(float(weight));
            sum += weight;
        }
    for (float& weight : kernel.weights) weight = float(weight / sum);
    return kernel;
}

int Kernel::reach() const {
    return std::max({centreX, centreY, width - 1 - centreX, height - 1 - centreY, 0});
}

FilterEffect::FilterEffect(const Kernel& kernel, int itsOffset, bool restore)
    : BlockFilter(restore, {.reach = kernel.reach()}), offset(float(itsOffset)) {
    for (int y = 0; y < kernel.height; ++y)
        for (int x = 0; x < kernel.width; ++x)
            if (const float weight = kernel.weights[std::size_t(y) * kernel.width + x]; weight != 0)
                taps.push_back(
                    {x - kernel.centreX + traits.reach, y - kernel.centreY + traits.reach, weight});
}

void FilterEffect::filter(const Area& area, RgbaPixel* to) const {
    constexpr int Together = 32;  // pixels, whose sums fit the processor's registers
    const std::span pixels(area.source, std::size_t(area.sourceWidth) * (area.height + 2 * traits.reach));
    std::array<std::vector<float>, 3> channels;  // of what is opaque around the area
    for (std::vector<float>& channel : channels) channel.resize(pixels.size() + Together);
    const bool allOpaque = isOpaque(pixels);
    const auto readChannel = [&](std::vector<float>& out, std::uint8_t RgbaPixel::*channel) {
        float* const values = out.data();
        if (allOpaque)
            for (std::size_t i = 0; i < pixels.size(); ++i) values[i] = float(pixels[i].*channel);
        else
            for (std::size_t i = 0; i < pixels.size(); ++i)
                values[i] = float(pixels[i].*channel) * float(pixels[i].alpha) / 255;
    };
    readChannel(channels[0], &RgbaPixel::red);
    readChannel(channels[1], &RgbaPixel::green);
    readChannel(channels[2], &RgbaPixel::blue);

    std::vector<std::pair<int, float>> steps;  // from the first pixel within reach to each tap
    for (const Tap& tap : taps) steps.emplace_back(tap.y * area.sourceWidth + tap.x, tap.weight);
    const auto sumUp = [&](const float* at, std::uint8_t(&bytes)[Together]) {
        FourFloats sums[Together / 4];
        for (FourFloats& sum : sums) sum = FourFloats{} + offset;
        for (const auto& [step, weight] : steps)
            for (int i = 0; i < Together / 4; ++i) sums[i] += LoadFour(at + step + 4 * i) * weight;
        for (int i = 0; i < Together / 4; ++i) {
            const FourInts rounded = ToByteRange(sums[i]);
            for (int k = 0; k < 4; ++k) bytes[4 * i + k] = std::uint8_t(rounded[k]);
        }
    };
    for (int y = 0; y < area.height; ++y, to += traits.blockSize)
        for (int x = 0; x < area.width; x += Together) {
            const std::size_t at = std::size_t(y) * area.sourceWidth + x;
            std::uint8_t red[Together], green[Together], blue[Together];
            sumUp(&channels[0][at], red);
            sumUp(&channels[1][at], green);
            sumUp(&channels[2][at], blue);
            const int count = std::min(Together, area.width - x);
            for (int i = 0; i < count; ++i) to[x + i] = {red[i], green[i], blue[i], 255};
        }

    if (steps.empty() || allOpaque) return;
    to -= std::ptrdiff_t(area.height) * traits.blockSize;
    for (int y = 0; y < area.height; ++y, to += traits.blockSize)
        for (int x = 0; x < area.width; ++x) {
            const RgbaPixel* const at = area.sourceRow(y) + x;
            if (std::ranges::none_of(steps, [&](const auto& step) { return at[step.first].alpha != 0; }))
                to[x].alpha = 0;
        }
}

// ---- The soft disc ----

namespace {

constexpr int Terms = 4;
using Matrix = std::array<std::array<double, Terms>, Terms>;

Matrix inverse(Matrix m) {
    Matrix result{};
    for (int i = 0; i < Terms; ++i) result[i][i] = 1;
    for (int i = 0; i < Terms; ++i) {
        int pivot = i;
        for (int k = i; k < Terms; ++k)
            if (std::abs(m[k][i]) > std::abs(m[pivot][i])) pivot = k;
        std::swap(m[i], m[pivot]), std::swap(result[i], result[pivot]);
        const double by = 1 / m[i][i];
        for (int j = 0; j < Terms; ++j) m[i][j] *= by, result[i][j] *= by;
        for (int k = 0; k < Terms; ++k) {
            if (k == i) continue;
            const double share = m[k][i];
            for (int j = 0; j < Terms; ++j) m[k][j] -= share * m[i][j], result[k][j] -= share * result[i][j];
        }
    }
    return result;
}

}  // namespace

// Window sums of colours times 1 and times the cosines and sines of their places.
struct SoftDiscFilter::Sliding {
    FourFloats plain{}, cosine[Terms - 1]{}, sine[Terms - 1]{};

    void add(FourFloats colour, const Phases& at) {
        plain += colour;
        for (int m = 0; m < Terms - 1; ++m) {
            cosine[m] += colour * at.cosine[m];
            sine[m] += colour * at.sine[m];
        }
    }
    // The sum with the cosine of the distance from a place.
    FourFloats around(int m, const Phases& at) const {
        return cosine[m] * at.cosine[m] + sine[m] * at.sine[m];
    }
};

SoftDiscFilter::SoftDiscFilter(int radius, bool restore)
    : BlockFilter(restore, {.reach = radius, .blockSize = 128}) {
    // Cosines of four times the radius fit best: their period must be longer than the window.
    const double step = std::numbers::pi / (2 * radius + 1);
    for (int i = 0; i < traits.blockSize + 2 * radius + 1; ++i) {
        Phases& phase = phases.emplace_back();
        for (int m = 1; m < Terms; ++m) {
            phase.cosine[m - 1] = float(std::cos(m * step * i));
            phase.sine[m - 1] = float(std::sin(m * step * i));
        }
    }

    // The least squares: factors = P · weights · Pᵀ, where P = (Bᵀ·B)⁻¹·Bᵀ and B holds the cosines.
    const auto cosine = [&](int m, int x) { return std::cos(m * step * x); };
    Matrix products{}, sums{};
    double total = 0;
    for (int i = 0; i < Terms; ++i)
        for (int j = 0; j < Terms; ++j)
            for (int x = -radius; x <= radius; ++x) products[i][j] += cosine(i, x) * cosine(j, x);
    for (int y = -radius; y <= radius; ++y) {
        std::array<double, Terms> row{};
        for (int x = -radius; x <= radius; ++x) {
            const double weight = softDiscWeight(radius, x, y);
            total += weight;
            for (int m = 0; m < Terms; ++m) row[m] += weight * cosine(m, x);
        }
        for (int m = 0; m < Terms; ++m)
            for (int n = 0; n < Terms; ++n) sums[m][n] += row[m] * cosine(n, y);
    }
    const Matrix solve = inverse(products);
    for (int m = 0; m < Terms; ++m)
        for (int n = 0; n < Terms; ++n) {
            double factor = 0;
            for (int i = 0; i < Terms; ++i)
                for (int j = 0; j < Terms; ++j) factor += solve[m][i] * sums[i][j] * solve[j][n];
            factors[m][n] = float(factor / total);
        }
}

void SoftDiscFilter::filter(const Area& area, RgbaPixel* to) const {
    const int reach = traits.reach, window = 2 * reach + 1, rows = area.height + 2 * reach;

    // Along the rows: for each pixel and each cosine across, what its colours add up to, already times the
    // factors that go with each cosine down.
    const auto across = std::make_unique_for_overwrite<FourFloats[]>(std::size_t(area.width) * rows * Terms);
    for (int y = 0; y < rows; ++y) {
        const RgbaPixel* const row = area.sourceRow(y);
        FourFloats* out = across.get() + std::size_t(y) * area.width * Terms;
        Sliding sums;
        for (int x = 0; x < window - 1; ++x) sums.add(OpaquePart(row[x]), phases[x]);
        for (int x = 0; x < area.width; ++x, out += Terms) {
            sums.add(OpaquePart(row[x + window - 1]), phases[x + window - 1]);
            for (int n = 0; n < Terms; ++n) out[n] = sums.plain * factors[0][n];
            for (int m = 1; m < Terms; ++m) {
                const FourFloats sum = sums.around(m - 1, phases[x + reach]);
                for (int n = 0; n < Terms; ++n) out[n] += sum * factors[m][n];
            }
            sums.add(-OpaquePart(row[x]), phases[x]);
        }
    }

    // And down the columns: as many at a time as the processor keeps at hand.
    std::vector<Sliding> columns(area.width);
    constexpr int Together = 16;
    const auto addRow = [&](int first, int end, int y, float sign) {
        const FourFloats* in = across.get() + (std::size_t(y) * area.width + first) * Terms;
        const Phases& at = phases[y];
        for (int x = first; x < end; ++x) {
            Sliding& sums = columns[x];
            sums.plain += in[0] * sign;
            for (int n = 1; n < Terms; ++n) {
                sums.cosine[n - 1] += in[n] * (at.cosine[n - 1] * sign);
                sums.sine[n - 1] += in[n] * (at.sine[n - 1] * sign);
            }
            in += Terms;
        }
    };
    for (int first = 0; first < area.width; first += Together) {
        const int end = std::min(first + Together, area.width);
        for (int y = 0; y < window - 1; ++y) addRow(first, end, y, 1);
        for (int y = 0; y < area.height; ++y) {
            addRow(first, end, y + window - 1, 1);
            RgbaPixel* const out = to + std::ptrdiff_t(y) * traits.blockSize;
            for (int x = first; x < end; ++x) {
                const Sliding& sums = columns[x];
                FourFloats colour = sums.plain;
                for (int n = 0; n < Terms - 1; ++n) colour += sums.around(n, phases[y + reach]);
                out[x] = ToOpaquePixel(colour);
            }
            addRow(first, end, y, -1);
        }
    }

    // Where all around is transparent, nothing is painted.
    const std::span pixels(area.source, std::size_t(area.sourceWidth) * rows);
    if (isOpaque(pixels)) return;
    std::vector<int> visible(area.sourceWidth);  // in each column of the window
    const auto countRow = [&](int y, int sign) {
        for (int x = 0; x < area.sourceWidth; ++x) visible[x] += (area.sourceRow(y)[x].alpha != 0) * sign;
    };
    for (int y = 0; y < window - 1; ++y) countRow(y, 1);
    for (int y = 0; y < area.height; ++y) {
        countRow(y + window - 1, 1);
        int count = 0;
        for (int x = 0; x < window - 1; ++x) count += visible[x];
        for (int x = 0; x < area.width; ++x) {
            count += visible[x + window - 1];
            if (count == 0) to[std::ptrdiff_t(y) * traits.blockSize + x].alpha = 0;
            count -= visible[x];
        }
        countRow(y, -1);
    }
}
