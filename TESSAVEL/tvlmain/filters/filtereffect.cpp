/*
 * Computes weighted sums of the pixels around each pixel, in two ways. FilterEffect takes any
 * small kernel, turns its weights into a list of taps and adds them up for 32 pixels at a time.
 * SoftDiscFilter replaces the disc's weights by products of cosines, which its constructor fits,
 * and slides window sums first along the rows and then down the columns. Both weigh colours by
 * their alpha, so that clear pixels don't tint the result, and both hold nothing that changes
 * after construction, so blocks can be filtered in parallel.
 */
#include "tvlmain/filters/filtereffect.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "zuvcore/rounding.h"

namespace {

bool isOpaque(std::span<const RgbaPixel> pixels) {
    std::uint8_t all = 255;  // without an early end, the loop runs over many pixels at once
    for (const RgbaPixel p : pixels) all &= p.alpha;
    return all == 255;
}

// Half a cosine wave that reaches 0 at 1.5 times the radius, so it is cut off by the square and
// not by the circle. At a distance of one radius, h is 2/3 and the weight (cos 120° + 1) / 2 =
// 0.25; in the square's corners it is still about 0.008. For radius 0, the max avoids a division
// by zero and the weight is 1.
double softDiscWeight(int radius, int x, int y) {
    const double h = std::hypot(x, y) / std::max(radius, 1) / 1.5;
    return h >= 1 ? 0 : (std::cos(std::numbers::pi * h) + 1) / 2;
}

}  // namespace

Kernel Kernel::fromTable(const FilterSettings::Weights& table, double divisor) {
    constexpr int Middle = 2, Side = 5;
    // The box around the weights that aren't 0. It starts inside out, so that the first such
    // weight sets all four sides, and a table without one is known by right < 0.
    int left = Side, top = Side, right = -1, bottom = -1;
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x)
            if (table[y][x] != 0) {
                left = std::min(left, x), right = std::max(right, x);
                top = std::min(top, y), bottom = std::max(bottom, y);
            }
    if (right < 0) left = right = top = bottom = Middle;

    // The centre may lie outside the box: with weights in columns 3 and 4 alone, centreX is 2 - 3
    // = -1.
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
    // Scaled to the sum 1, so that an even area keeps its colour.
    for (float& weight : kernel.weights) weight = float(weight / sum);
    return kernel;
}

// The farthest side counts. For a width of 2 and centreX = -1, the right side is 2 - 1 + 1 = 2
// away.
int Kernel::reach() const {
    return std::max({centreX, centreY, width - 1 - centreX, height - 1 - centreY, 0});
}

FilterEffect::FilterEffect(const Kernel& kernel, int itsOffset, bool restore)
    : BlockFilter(restore, {.reach = kernel.reach()}), offset(float(itsOffset)) {
    for (int y = 0; y < kernel.height; ++y)
        for (int x = 0; x < kernel.width; ++x)
            if (const float weight = kernel.weights[std::size_t(y) * kernel.width + x]; weight != 0) {
                // The reach is added so that no tap has a negative place. Weights of 0 are left
                // out and cost no time.
                taps.push_back(
                    {x - kernel.centreX + traits.reach, y - kernel.centreY + traits.reach, weight});
                sum += weight;
                compares |= weight < 0;
            }
}

// From the sum of all opaque parts.
RgbaPixel FilterEffect::pixelOf(FourFloats part, std::uint8_t ownAlpha) const {
    // Part 3 is the weighted sum of the alphas. Where the weights cancel out or are negative in
    // sum, it says nothing about opacity, so the pixel keeps its own.
    float alpha = sum > 0 ? part[3] / sum : float(ownAlpha);
    if (!compares) {
        // This would round to a clear pixel, and alpha must not be 0 in the division that follows.
        if (alpha <= 0.5f) return {};
        // Takes the alpha out of the colour again. If half the weight lies on an opaque red of 200
        // and half on clear pixels, the sum is 100 and alpha 127.5, and 100 · 255 / 127.5 is 200
        // again.
        const FourInts colour = ToByteRange(part * (255 / alpha) + offset);
        return {std::uint8_t(colour[0]), std::uint8_t(colour[1]), std::uint8_t(colour[2]),
                Zuv::RoundToByte(alpha)};
    }
    // What is clear counts as the white that one sees there.
    const float white = offset + 255 * sum;
    // What the parts lack in alpha is filled up with white. Where everything around is clear, this
    // gives exactly the value white.
    const FourInts bytes = ToByteRange(part + (white - part[3]));
    const RgbPixel seen{std::uint8_t(bytes[0]), std::uint8_t(bytes[1]), std::uint8_t(bytes[2])};
    if (white <= 254.5f)  // it would be painted all over
        return ownAlpha == 0 ? RgbaPixel{} : RgbaPixel{seen.red, seen.green, seen.blue, ownAlpha};
    // Over white, a channel can't get darker than 255 - alpha. If the darkest is 55, the pixel
    // needs an alpha of at least 200 to look like that.
    const int least = 255 - std::min({seen.red, seen.green, seen.blue});
    return FromOverWhite(seen, Zuv::RoundToByte(std::max(alpha, float(least))));
}

void FilterEffect::filter(const Area& area, RgbaPixel* to) const {
    constexpr int Together = 32;  // pixels, whose sums fit the processor's registers
    const std::span pixels(area.source, std::size_t(area.sourceWidth) * (area.height + 2 * traits.reach));
    const bool allOpaque = isOpaque(pixels);
    std::array<std::vector<float>, 4> parts;  // of what lies around the area, as in OpaquePart
    const auto readPart = [&](std::vector<float>& out, const auto& channelOf) {
        // The sums read 32 values at a time even at the end of a row, up to 31 past the last
        // pixel. The extra room keeps those reads inside the buffer, and what they yield is not
        // written out.
        out.resize(pixels.size() + Together);
        float* const values = out.data();
        if (allOpaque)
            for (std::size_t i = 0; i < pixels.size(); ++i) values[i] = float(channelOf(pixels[i]));
        else
            for (std::size_t i = 0; i < pixels.size(); ++i)
                values[i] = float(channelOf(pixels[i])) * float(pixels[i].alpha) / 255;
    };
    readPart(parts[0], [](RgbaPixel p) { return p.red; });
    readPart(parts[1], [](RgbaPixel p) { return p.green; });
    readPart(parts[2], [](RgbaPixel p) { return p.blue; });
    if (!allOpaque) readPart(parts[3], [](RgbaPixel) { return 255; });

    std::vector<std::pair<int, float>> steps;  // from the first pixel within reach to each tap
    // With a reach of 1 and a width of 64, rows are 66 apart, so the tap at the pixel itself, (1,
    // 1), is 67 steps on.
    for (const Tap& tap : taps) steps.emplace_back(tap.y * area.sourceWidth + tap.x, tap.weight);
    using Sums = std::array<FourFloats, Together / 4>;
    const auto sumUp = [&](const float* at, float start) {
        Sums sums;
        sums.fill(FourFloats{} + start);
        for (const auto& [step, weight] : steps)
            for (int i = 0; i < Together / 4; ++i) sums[i] += LoadFour(at + step + 4 * i) * weight;
        return sums;
    };
    for (int y = 0; y < area.height; ++y, to += traits.blockSize)
        for (int x = 0; x < area.width; x += Together) {
            const std::size_t at = std::size_t(y) * area.sourceWidth + x;
            const int count = std::min(Together, area.width - x);
            // With all alphas at 255, the colour is just the sum plus the offset and the result is
            // opaque. So the fourth sum, which was not prepared, and pixelOf aren't needed.
            if (allOpaque) {
                std::array<std::array<std::uint8_t, Together>, 3> bytes;
                for (std::size_t channel = 0; channel < 3; ++channel) {
                    const Sums sums = sumUp(&parts[channel][at], offset);
                    for (int i = 0; i < Together / 4; ++i) {
                        const FourInts rounded = ToByteRange(sums[i]);
                        for (int k = 0; k < 4; ++k) bytes[channel][4 * i + k] = std::uint8_t(rounded[k]);
                    }
                }
                for (int i = 0; i < count; ++i) to[x + i] = {bytes[0][i], bytes[1][i], bytes[2][i], 255};
            } else {
                std::array<Sums, 4> sums;
                for (std::size_t part = 0; part < 4; ++part) sums[part] = sumUp(&parts[part][at], 0);
                // Unlike the taps, which include the reach, this pointer needs it added to get to
                // the pixel itself.
                const RgbaPixel* const own = area.sourceRow(y + traits.reach) + traits.reach + x;
                for (int i = 0; i < count; ++i) {
                    const auto of = [&](int part) { return sums[part][i / 4][i % 4]; };
                    to[x + i] = pixelOf(FourFloats{of(0), of(1), of(2), of(3)}, own[i].alpha);
                }
            }
        }
}

// ---- The soft disc ----

namespace {

constexpr int Terms = 4;
using Matrix = std::array<std::array<double, Terms>, Terms>;

// Gauss-Jordan elimination: the steps that turn m into the identity turn the identity into the
// inverse. The matrix must be invertible, as nothing here checks for a pivot of 0.
Matrix inverse(Matrix m) {
    Matrix result{};
    for (int i = 0; i < Terms; ++i) result[i][i] = 1;
    for (int i = 0; i < Terms; ++i) {
        // Dividing by the largest entry left in the column keeps rounding errors small.
        int pivot = i;
        for (int k = i; k < Terms; ++k)
            if (std::abs(m[k][i]) > std::abs(m[pivot][i])) pivot = k;
        std::swap(m[i], m[pivot]), std::swap(result[i], result[pivot]);
        const double by = 1 / m[i][i];
        for (int j = 0; j < Terms; ++j) m[i][j] *= by, result[i][j] *= by;
        for (int k = 0; k < Terms; ++k) {
            if (k == i) continue;
            // Copied first, because the loop sets m[k][i] itself to 0 on its way.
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

    // To take a pixel away, add its negated colour with the same phases as before.
    void add(FourFloats colour, const Phases& at) {
        plain += colour;
        for (int m = 0; m < Terms - 1; ++m) {
            cosine[m] += colour * at.cosine[m];
            sine[m] += colour * at.sine[m];
        }
    }
    // The sum with the cosine of the distance from a place.
    FourFloats around(int m, const Phases& at) const {
        // Uses cos(a - b) = cos a · cos b + sin a · sin b. The stored sums refer to fixed places,
        // so when the window moves on, no pixel already in it has to be weighed again.
        return cosine[m] * at.cosine[m] + sine[m] * at.sine[m];
    }
};

SoftDiscFilter::SoftDiscFilter(int radius, bool restore)
    : BlockFilter(restore, {.reach = radius, .blockSize = 128}) {
    // Cosines of four times the radius fit best: their period must be longer than the window.
    const double step = std::numbers::pi / (2 * radius + 1);
    // The last place read is 127 + 2 · radius, in a block of full width or height.
    for (int i = 0; i < traits.blockSize + 2 * radius + 1; ++i) {
        Phases& phase = phases.emplace_back();
        for (int m = 1; m < Terms; ++m) {
            phase.cosine[m - 1] = float(std::cos(m * step * i));
            phase.sine[m - 1] = float(std::sin(m * step * i));
        }
    }

    // The least squares: factors = P · weights · Pᵀ, where P = (Bᵀ·B)⁻¹·Bᵀ and B holds the cosines.
    const auto cosine = [&](int m, int x) { return std::cos(m * step * x); };
    // products becomes Bᵀ·B and sums Bᵀ·weights·B. For products to have an inverse, the radius
    // must be at least 3: the cosines are even, so a smaller one has fewer than four distinct
    // places for four terms.
    Matrix products{}, sums{};
    double total = 0;
    for (int i = 0; i < Terms; ++i)
        for (int j = 0; j < Terms; ++j)
            for (int x = -radius; x <= radius; ++x) products[i][j] += cosine(i, x) * cosine(j, x);
    for (int y = -radius; y <= radius; ++y) {
        // Summing each row over x first means that y adds one product for each factor and not one
        // for each pixel.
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
            // Dividing by the total makes the disc's weights add up to 1, as in Kernel::softDisc.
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
        // Starts anew in each row, so rounding errors from adding and taking away can't build up
        // across the picture.
        Sliding sums;
        // All but the last pixel of the first window; the loop below adds that one before it reads
        // the sums.
        for (int x = 0; x < window - 1; ++x) sums.add(OpaquePart(row[x]), phases[x]);
        for (int x = 0; x < area.width; ++x, out += Terms) {
            sums.add(OpaquePart(row[x + window - 1]), phases[x + window - 1]);
            // The term for m = 0 needs no phases, since its cosine is 1 everywhere.
            for (int n = 0; n < Terms; ++n) out[n] = sums.plain * factors[0][n];
            for (int m = 1; m < Terms; ++m) {
                // Pixel x of the area is at place x + reach, the middle of the window from x to x
                // + 2 · reach.
                const FourFloats sum = sums.around(m - 1, phases[x + reach]);
                for (int n = 0; n < Terms; ++n) out[n] += sum * factors[m][n];
            }
            // Comes after the output, for the pixel still belongs to this window but not to the
            // next.
            sums.add(-OpaquePart(row[x]), phases[x]);
        }
    }

    // And down the columns: as many at a time as the processor keeps at hand.
    std::vector<Sliding> columns(area.width);
    constexpr int Together = 16;
    // The sign 1 puts a row into the columns' sums and -1 takes it out. Each of the values in
    // in[n] goes with the n-th cosine down, which is why it is weighed by that phase alone.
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
    // Each strip of columns runs through the full height before the next one starts, with sums of
    // its own.
    for (int first = 0; first < area.width; first += Together) {
        const int end = std::min(first + Together, area.width);
        for (int y = 0; y < window - 1; ++y) addRow(first, end, y, 1);
        for (int y = 0; y < area.height; ++y) {
            addRow(first, end, y + window - 1, 1);
            RgbaPixel* const out = to + std::ptrdiff_t(y) * traits.blockSize;
            for (int x = first; x < end; ++x) {
                const Sliding& sums = columns[x];
                FourFloats colour = sums.plain;
                // Term n + 1 is at index n, as the constant term is kept in plain. The factors are
                // already in the values from the first pass, so the terms are simply added.
                for (int n = 0; n < Terms - 1; ++n) colour += sums.around(n, phases[y + reach]);
                out[x] = FromOpaquePart(colour);
            }
            addRow(first, end, y, -1);
        }
    }
}
