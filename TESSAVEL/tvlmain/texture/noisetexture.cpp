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
    std::array<std::int16_t, 256> lattice;
    std::array<std::int16_t, 513> fade;

    NoiseTables() {
        Zuv::RandomGenerator random(1234567);  // always the same noise
        for (int i = 0; i < 256; ++i) permutation[i] = static_cast<std::uint8_t>(i);
        for (auto& entry : permutation) std::swap(entry, permutation[random.next() & 255]);
        for (auto& entry : lattice)
            entry = static_cast<std::int16_t>(roundAway(static_cast<float>(random.next()) * 0x1p-31f * One));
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
        const float floor = std::floor(coordinate);
        // Only the low 8 bits count; far-out coordinates may exceed an int.
        index = static_cast<int>(static_cast<std::int64_t>(std::clamp(floor, -0x1p62f, 0x1p62f)) & 255);
        const float part = std::clamp(coordinate - floor, 0.0f, 1.0f);
        weight = t.fade[static_cast<int>(part * 512 + 0.5f)];
    }
};

int between(int a, int b, int weight) { return a + (b - a) * weight / One; }

int latticeNoise(float x, float y, float z) {
    const NoiseTables& t = tables();
    const Cell cx(x, t), cy(y, t), cz(z, t);
    const auto corner = [&](int ix, int iy, int iz) {
        const int plane = t.permutation[iz & 255];
        const int row = t.permutation[(plane + iy) & 255];
        return static_cast<int>(t.lattice[t.permutation[(row + ix) & 255]]);
    };
    const auto layer = [&](int iz) {
        const int upper =
            between(corner(cx.index, cy.index, iz), corner(cx.index + 1, cy.index, iz), cx.weight);
        const int lower =
            between(corner(cx.index, cy.index + 1, iz), corner(cx.index + 1, cy.index + 1, iz), cx.weight);
        return between(upper, lower, cy.weight);
    };
    return between(layer(cz.index), layer(cz.index + 1), cz.weight);
}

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
    const double scale = frequency;
    auto px = static_cast<float>(scale * x), py = static_cast<float>(scale * y),
         pz = static_cast<float>(scale * z);
    const auto resolved =
        static_cast<float>(-std::log2(scale * sampleSize));  // octaves that the sample can show
    float sum = static_cast<float>(latticeNoise(px, py, pz));
    float total = 1;
    for (int k = 1; k < octaveCount; ++k) {
        const float share = std::min(resolved + 1 - static_cast<float>(k), 1.0f);
        if (!(share > 0)) break;
        px *= 2, py *= 2, pz *= 2;
        const float weight = weights[k] * share;
        sum += weight * static_cast<float>(latticeNoise(px, py, pz));
        total += weight;
        if (share < 1) break;
    }
    return std::clamp(sum / total / One, 0.0f, 1.0f);
}

namespace {

// The mean over v - w to v + w of a wave that rises from 0 to 1 in each unit.
float sawtooth(float v, float w) {
    const float a = v - w, b = v + w, floorA = std::floor(a), floorB = std::floor(b);
    if (floorA >= floorB) return v - floorA;
    const float restA = a - floorA, restB = b - floorB;
    return (floorB - floorA + restB * restB - restA * restA) / (4 * w);
}

// The same of one that rises in even units and falls in odd ones.
float triangleWave(float u, float w) {
    const auto isOdd = [](float floor) { return std::fmod(floor, 2.0f) != 0; };
    const float a = u - w, b = u + w, floorA = std::floor(a), floorB = std::floor(b);
    const float restA = a - floorA, restB = b - floorB;
    if (floorA >= floorB) return isOdd(floorA) ? 1 - (u - floorA) : u - floorA;
    const float first = isOdd(floorA) ? (1 - restA) * (1 - restA) : 1 - restA * restA;
    const float last = isOdd(floorB) ? (2 - restB) * restB : restB * restB;
    return (first + (floorB - floorA - 1) + last) / (4 * w);
}

}  // namespace

float PlaneNoise::alpha(double x, double y, double z, double sampleSize) const {
    const auto distance = static_cast<float>(dot(normal, Zuv::Vector<3>{x, y, z}) + offset);
    const float v = value(x, y, z, sampleSize) * amplitude + distance, w = static_cast<float>(sampleSize);
    return curveAt(triangle ? triangleWave(2 * v, w) : sawtooth(v, w));
}

const DissolveNoise& DissolveNoise::shared() {
    static const Zuv::Handle<DissolveNoise> noise(new DissolveNoise);
    return *noise;
}
