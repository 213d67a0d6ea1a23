#include "tvlmain/texture/noisetexture.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

#include "zuvcore/random.h"

namespace {

constexpr int One = 8192;  // 1.0 in the tables' fixed point

int roundAway(float v) { return static_cast<int>(v < 0 ? v - 0.5f : v + 0.5f); }

struct NoiseTables {
    std::array<std::uint8_t, 256> permutation;
    std::array<std::int16_t, 256> corners;  // the lattice's values, by the number that is permuted last
    std::array<std::int16_t, 513> fade;

    NoiseTables() {
        Zuv::RandomGenerator random(1234567);  // always the same noise
        for (int i = 0; i < 256; ++i) permutation[i] = static_cast<std::uint8_t>(i);
        for (auto& entry : permutation) std::swap(entry, permutation[random.next() & 255]);
        std::array<std::int16_t, 256> lattice;
        for (auto& entry : lattice)
            entry = static_cast<std::int16_t>(roundAway(static_cast<float>(random.next()) * 0x1p-31f * One));
        for (int i = 0; i < 256; ++i) corners[i] = lattice[permutation[i]];
        for (int i = 0; i <= 512; ++i) {
            const float c = static_cast<float>(i) / 512;
            fade[i] = static_cast<std::int16_t>(roundAway((3 * c * c - 2 * c * c * c) * One));
        }
    }
};

const NoiseTables& tables() {
    static const NoiseTables made;
    return made;
}

// One coordinate: its cell of the lattice and how far it is faded over to the next.
struct Cell {
    int index;
    int weight;

    Cell(float coordinate, const NoiseTables& t) {
        if (!(std::abs(coordinate) < 0x1p62f)) coordinate = 0;
        // Not std::floor: that is a call, and this runs a hundred times for a pixel.
        std::int64_t floor = static_cast<std::int64_t>(coordinate);
        floor -= coordinate < static_cast<float>(floor);
        index = static_cast<int>(floor & 255);
        weight = t.fade[static_cast<int>((coordinate - static_cast<float>(floor)) * 512 + 0.5f)];
    }
};

constexpr double Near = 0x1p16;  // in cells: up to here a float is fine enough

// Surveyed sites lie thousands of kilometres from the origin, where a float would tell no more than the cell.
// But after 256 cells the lattice begins anew.
float placeInLattice(double cells) {
    constexpr double period = 256, farthest = 0x1p38;
    const double way = std::abs(cells);
    const bool stays = way < Near || !(way < farthest);
    return static_cast<float>(stays ? cells : cells - period * static_cast<int>(cells / period));
}

int between(int a, int b, int weight) { return a + (b - a) * weight / One; }

// Neighbours in a row that are worked on together. The processor takes eight 16-bit numbers at once.
constexpr int Together = 32;
template <class T>
using Neighbours = std::array<T, Together>;

// As above, for numbers from 0 to One: the product's upper half is the quotient.
std::int16_t quickBetween(std::int16_t a, std::int16_t b, std::uint16_t weight) {
    const auto way = static_cast<std::int16_t>(b - a), sign = static_cast<std::int16_t>(way >> 15);
    const auto length = static_cast<std::uint16_t>(((way ^ sign) - sign) * 4);
    const auto doubled = static_cast<std::uint16_t>(weight * 2);
    const auto part = static_cast<std::int16_t>((std::uint32_t{length} * doubled) >> 16);
    return static_cast<std::int16_t>(a + ((part ^ sign) - sign));
}

// The noise along a line in x, between the lattice's four rows that run beside it.
class LatticeLine {
public:
    LatticeLine(const NoiseTables& itsTables, float y, float z) : t(itsTables), cy(y, t), cz(z, t) {
        for (int layer = 0; layer < 2; ++layer)
            for (int row = 0; row < 2; ++row)
                rows[layer][row] =
                    t.permutation[(t.permutation[(cz.index + layer) & 255] + cy.index + row) & 255];
    }
    int at(float x) const {
        const Cell cx(x, t);
        const auto row = [&](int start) {
            const int first = start + cx.index;
            return between(t.corners[first & 255], t.corners[(first + 1) & 255], cx.weight);
        };
        const auto layer = [&](const std::array<int, 2>& of) {
            return between(row(of[0]), row(of[1]), cy.weight);
        };
        return between(layer(rows[0]), layer(rows[1]), cz.weight);
    }
    // The same for each x, none of which is beyond the range of int.
    Neighbours<std::int16_t> at(const Neighbours<float>& x) const {
        Neighbours<int> index, place;
        for (int i = 0; i < Together; ++i) {
            int floor = static_cast<int>(x[i]);
            floor -= x[i] < static_cast<float>(floor);
            index[i] = floor;
            place[i] = static_cast<int>((x[i] - static_cast<float>(floor)) * 512 + 0.5f);
        }
        Neighbours<std::uint16_t> weight;
        for (int i = 0; i < Together; ++i) weight[i] = static_cast<std::uint16_t>(t.fade[place[i]]);
        const auto row = [&](int start) {
            Neighbours<std::int16_t> from, to;
            for (int i = 0; i < Together; ++i) {
                from[i] = t.corners[(start + index[i]) & 255];
                to[i] = t.corners[(start + index[i] + 1) & 255];
            }
            for (int i = 0; i < Together; ++i) from[i] = quickBetween(from[i], to[i], weight[i]);
            return from;
        };
        const auto mix = [](Neighbours<std::int16_t> a, const Neighbours<std::int16_t>& b, int share) {
            for (int i = 0; i < Together; ++i)
                a[i] = quickBetween(a[i], b[i], static_cast<std::uint16_t>(share));
            return a;
        };
        return mix(mix(row(rows[0][0]), row(rows[0][1]), cy.weight),
                   mix(row(rows[1][0]), row(rows[1][1]), cy.weight), cz.weight);
    }

private:
    const NoiseTables& t;
    const Cell cy, cz;
    std::array<std::array<int, 2>, 2> rows;
};

}  // namespace

AlphaNoiseTexture::AlphaNoiseTexture(float roughness, float frequencyOfCells, float bias, bool invert)
    : valueCurve(bias, invert), frequency(frequencyOfCells) {
    octaveCount = roughness <= 0.5f ? MaxOctaves
                                    : std::clamp(static_cast<int>(std::ceil(10 / roughness)), 1, MaxOctaves);
    weights[0] = 1;
    float exponent = 0;
    for (int k = 1; k < octaveCount; ++k) {
        exponent -= roughness;
        weights[k] = static_cast<float>(std::pow(2.0, exponent));
    }
}

float AlphaNoiseTexture::value(double x, double y, double z, double sampleSize) const {
    float one;
    values(x, y, z, sampleSize, {&one, 1});
    return one;
}

void AlphaNoiseTexture::values(double x, double y, double z, double sampleSize, std::span<float> row) const {
    const NoiseTables& t = tables();
    const double scale = frequency;
    const auto cellsAt = [&](std::size_t i) { return scale * (x + static_cast<double>(i)); };
    const bool isNear = std::abs(cellsAt(0)) < Near && std::abs(cellsAt(row.size())) < Near;
    // Octaves that the sample can show.
    const auto resolved = static_cast<float>(-std::log2(scale * sampleSize));
    float total = 0, fineness = 1;
    for (int k = 0; k < octaveCount; ++k, fineness *= 2) {
        const float share = k == 0 ? 1 : std::min(resolved + 1 - static_cast<float>(k), 1.0f);
        if (!(share > 0)) break;
        const float weight = weights[k] * share;
        const LatticeLine line(t, placeInLattice(scale * y) * fineness, placeInLattice(scale * z) * fineness);
        const auto coordinate = [&](std::size_t i) {
            return (isNear ? static_cast<float>(cellsAt(i)) : placeInLattice(cellsAt(i))) * fineness;
        };
        const auto add = [&](std::size_t i, int noise) {
            const float part = weight * static_cast<float>(noise);
            row[i] = k == 0 ? part : row[i] + part;
        };
        constexpr float farthest = 0x1p30f;
        std::size_t i = 0;
        const bool fits = isNear || Near * fineness < farthest;  // also what lies near between far ends
        if (fits && std::abs(coordinate(0)) < farthest && std::abs(coordinate(row.size())) < farthest)
            for (; i + Together <= row.size(); i += Together) {
                Neighbours<float> at;
                for (int n = 0; n < Together; ++n) at[n] = coordinate(i + n);
                const Neighbours<std::int16_t> noise = line.at(at);
                for (int n = 0; n < Together; ++n) add(i + n, noise[n]);
            }
        for (; i < row.size(); ++i) add(i, line.at(coordinate(i)));
        total += weight;
        if (share < 1) break;
    }
    for (float& value : row) value = std::clamp(value / total / One, 0.0f, 1.0f);
}

namespace {

// The mean over v - w to v + w of a wave that rises from 0 to 1 in each unit.
double sawtooth(double v, double w) {
    const double a = v - w, b = v + w, floorA = std::floor(a), floorB = std::floor(b);
    if (floorA >= floorB) return v - floorA;
    const double restA = a - floorA, restB = b - floorB;
    return (floorB - floorA + restB * restB - restA * restA) / (4 * w);
}

// The same of one that rises in even units and falls in odd ones.
double triangleWave(double u, double w) {
    const auto isOdd = [](double floor) { return std::fmod(floor, 2) != 0; };
    const double a = u - w, b = u + w, floorA = std::floor(a), floorB = std::floor(b);
    const double restA = a - floorA, restB = b - floorB;
    if (floorA >= floorB) return isOdd(floorA) ? 1 - (u - floorA) : u - floorA;
    const double first = isOdd(floorA) ? (1 - restA) * (1 - restA) : 1 - restA * restA;
    const double last = isOdd(floorB) ? (2 - restB) * restB : restB * restB;
    return (first + (floorB - floorA - 1) + last) / (4 * w);
}

}  // namespace

float PlaneNoise::alpha(double x, double y, double z, double sampleSize) const {
    const double place = dot(normal, Zuv::Vector<3>{x, y, z}) + offset;
    const double v = value(x, y, z, sampleSize) * amplitude + place;
    return curveAt(static_cast<float>(triangle ? triangleWave(2 * v, sampleSize) : sawtooth(v, sampleSize)));
}

const DissolveNoise& DissolveNoise::shared() {
    static const Zuv::Handle<DissolveNoise> noise(new DissolveNoise);
    return *noise;
}
