// Going over all rows of a plane in tiles, against the same over one contiguous buffer; and turning rows of
// depth codes into world points, against the same arithmetic in a plain loop.
#include <algorithm>
#include <cstdint>
#include <numeric>
#include <span>
#include <vector>

#include "ratio.h"
#include "zuvvumo/pixelkinds.h"
#include "zuvvumo/testing/testframe.h"
#include "zuvvumo/viewproj.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// A plane and a buffer with the same pixels.
struct Planes {
    // The members are declared in this order, so width and height are set before row, buffer and
    // plane take their sizes from them.
    explicit Planes(const benchmark::State& state)
        : width(int(state.range(0))),
          height(int(state.range(1))),
          row(width),
          buffer(std::size_t(width) * height),
          plane(Zuv::MakeHandle<ZBitmap>(TestFrame(width, height))) {
        // Each row holds 0 to width - 1, in the buffer as in the plane.
        std::iota(row.begin(), row.end(), 0);
        for (int y = 0; y < height; ++y) {
            std::copy(row.begin(), row.end(), bufferRow(y));
            plane->writeRow(0, y, row);
        }
    }
    std::uint32_t* bufferRow(int y) { return &buffer[std::size_t(y) * width]; }

    int width, height;
    // The copying benchmarks use row as their other end: CopyRowsOut reads into it, CopyRowsIn
    // writes from it.
    std::vector<std::uint32_t> row, buffer;
    Zuv::Handle<ZBitmap> plane;
};

// Runs the same loop over the pixels of each row of the plane and of the buffer.
template <class Loop>
void CompareRows(benchmark::State& state, Loop loop) {
    Planes p(state);
    CompareWithPlain(
        state,
        [&] {
            for (int y = 0; y < p.height; ++y) p.plane->changeRow(0, y, p.width, loop);
            // Makes the compiler treat memory as read here, so that it can't drop the loop's
            // stores as unused.
            benchmark::ClobberMemory();
        },
        [&] {
            for (int y = 0; y < p.height; ++y) loop(std::span(p.bufferRow(y), p.width));
            benchmark::ClobberMemory();
        });
}

void ReadRows(benchmark::State& state) {
    // Both ways add to this one sum. It is unsigned, so it wraps round instead of overflowing.
    std::uint32_t sum = 0;
    CompareRows(state, [&](std::span<const std::uint32_t> pixels) {
        for (const std::uint32_t pixel : pixels) sum += pixel;
        // Makes the sum count as used after each span; otherwise the additions could be dropped.
        benchmark::DoNotOptimize(sum);
    });
}

void WriteRows(benchmark::State& state) {
    std::uint32_t value = 0;
    CompareRows(state, [&](std::span<std::uint32_t> pixels) {
        // A local copy, because value has the pixels' type and is held by reference, so the
        // compiler would have to allow for each store changing it. The count goes on from span to
        // span, however a row is divided: from 5, three pixels get 35, 42 and 49, and the next
        // span starts at 8.
        std::uint32_t next = value;
        for (std::uint32_t& pixel : pixels) pixel = next++ * 7;
        value = next;
    });
}

void ChangeRows(benchmark::State& state) {
    CompareRows(state, [](std::span<std::uint32_t> pixels) {
        for (std::uint32_t& pixel : pixels) pixel = pixel * 3 + 1;
    });
}

// Whole rows out of the plane and into it, against the library's copy.
void CopyRowsOut(benchmark::State& state) {
    Planes p(state);
    CompareWithPlain(
        state,
        [&] {
            for (int y = 0; y < p.height; ++y) {
                p.plane->readRow(0, y, p.row);
                // Needed after each row, since the next one overwrites p.row: without it, the
                // compiler could drop all plain copies but the last.
                benchmark::ClobberMemory();
            }
        },
        [&] {
            for (int y = 0; y < p.height; ++y) {
                std::copy_n(p.bufferRow(y), p.width, p.row.data());
                benchmark::ClobberMemory();
            }
        });
}

void CopyRowsIn(benchmark::State& state) {
    Planes p(state);
    CompareWithPlain(
        state,
        [&] {
            // The same source goes to each row, so just the place written to changes.
            for (int y = 0; y < p.height; ++y) {
                p.plane->writeRow(0, y, p.row);
                benchmark::ClobberMemory();
            }
        },
        [&] {
            for (int y = 0; y < p.height; ++y) {
                std::copy_n(p.row.data(), p.width, p.bufferRow(y));
                benchmark::ClobberMemory();
            }
        });
}

// Kind is a template parameter, so the tests of it in the plain loop are constants that the
// compiler can settle beforehand. Each way turns 100 rows of 6000 codes into points, each row over
// the last in world.
template <CameraKind Kind>
void RowsToWorld(benchmark::State& state) {
    constexpr int width = 6000, height = 1000;
    const ViewProj projection(TestCamera(Kind), width, height);
    std::vector<std::uint32_t> codes(width);
    // The depth changes from pixel to pixel, from 0 to 5,999,000.
    for (int x = 0; x < width; ++x) codes[x] = 1000u * x;
    std::vector<Point<3>> world(width);

    // Taken apart once, outside the timing, so that the plain loop is left with arithmetic alone.
    Zuv::AffineComponents<3> toWorld;
    projection.toWorld().getComponents(toWorld);
    const auto& m = toWorld.matrix;
    const Vector<3>& t = toWorld.translation;
    const double offset = projection.depthOffset();
    CompareWithPlain(
        state,
        [&] {
            for (int y = 0; y < 100; ++y) {
                projection.rowToWorld(0, y, codes, world);
                benchmark::ClobberMemory();
            }
        },
        [&] {
            for (int y = 0; y < 100; ++y) {
                for (int x = 0; x < width; ++x) {
                    const double z = codes[x] + offset;
                    // In perspective the pixel's position is multiplied by its depth; the parallel
                    // view below leaves it as it is.
                    Vector<3> p{x * z, y * z, z};
                    if (Kind == CameraKind::Parallel) p = {double(x), double(y), z};
                    if (Kind == CameraKind::CubeMap) {  // as if all were the front face
                        // Maps 0 to 999 onto -1 to 1, for v the other way up, so y = 0 gives 1. As
                        // x runs on to 5999, u reaches about 11, but the arithmetic stays the
                        // same.
                        const double u = 2.0 * x / (height - 1) - 1, v = 1 - 2.0 * y / (height - 1);
                        p = {u * z, v * z, z};
                    }
                    // The point is a row vector: the first index of m goes with its component, the
                    // second with the component of the result.
                    world[x] = {p.x * m[0][0] + p.y * m[1][0] + p.z * m[2][0] + t.x,
                                p.x * m[0][1] + p.y * m[1][1] + p.z * m[2][1] + t.y,
                                p.x * m[0][2] + p.y * m[1][2] + p.z * m[2][2] + t.z};
                }
                benchmark::ClobberMemory();
            }
        });
}

}  // namespace

// Tiles of 64, 128 and 256 pixels.
#define SIZES Args({1024, 1024})->Args({2048, 2048})->Args({4096, 3072})->Args({8000, 6000})
// SIZES begins with Args and has no arrow of its own, so the one in front of it is needed. Its
// pairs reach Planes as range(0), the width, and range(1), the height.
BENCHMARK(ReadRows)->SIZES->UseManualTime();
BENCHMARK(WriteRows)->SIZES->UseManualTime();
BENCHMARK(ChangeRows)->SIZES->UseManualTime();
BENCHMARK(CopyRowsOut)->SIZES->UseManualTime();
BENCHMARK(CopyRowsIn)->SIZES->UseManualTime();
// Takes no sizes, since RowsToWorld has its own as constants.
BENCHMARK(RowsToWorld<CameraKind::Perspective>)->UseManualTime();
BENCHMARK(RowsToWorld<CameraKind::Parallel>)->UseManualTime();
BENCHMARK(RowsToWorld<CameraKind::CubeMap>)->UseManualTime();
