// The part that the pen mask has in a dab: the coverage of all its rows, against a plain loop that blends as
// many pixels as the dab covers. All of a flat dab may take 3 times as long as that loop, and all of one on a
// surface 6 times.
#include "tvlmain/penmask/penmask.h"

#include <algorithm>
#include <vector>

#include "ratio.h"
#include "tvlmain/brush/brushsettings.h"
#include "tvlmain/penmask/maskprofile.h"
#include "tvlmain/penmask/penmask2d.h"
#include "tvlmain/penmask/penmask3d.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/stages/coverage.h"
#include "tvlmain/testing/testroom.h"

namespace {

const SoftMaskProfile Soft(0.5);

void Measure(benchmark::State& state, TestDocument& document, PenMask& mask, PixelPoint at) {
    mask.attachDocument(document.surfacePlaneAt(at.x, at.y).normal(), document);
    std::vector<float> row(document.width());
    std::vector<float> covered;  // the dab's pixels in one piece
    const auto forRows = [&](const auto& work) {
        const FaceRects region = mask.dabRegion(at, document);
        for (int face = 0; face < region.count(); ++face)
            for (int y = region[face].min.y; y <= region[face].max.y; ++y) {
                const int count = region[face].max.x - region[face].min.x + 1;
                FillCoverageSpan(row.data(), 0, count, 1);
                mask.coverageRow(region[face].min.x, y, row.data(), 0, count);
                work(count);
            }
    };
    forRows([&](int count) {
        std::copy_if(row.begin(), row.begin() + count, std::back_inserter(covered),
                     [](float c) { return c != 0; });
    });
    const int pixels = int(covered.size());
    state.counters["pixels"] = pixels;

    const std::vector<RgbPixel> paint(pixels, RgbPixel{200, 100, 50});
    const std::vector<RgbaPixel> under(pixels, RgbaPixel{10, 20, 30, 255});
    std::vector<RgbaPixel> picture = under;
    CompareWithPlain(
        state, [&] { forRows([&](int) { benchmark::DoNotOptimize(row.data()); }); },
        [&] {
            BlendPaintRow(picture.data(), paint.data(), under.data(), int(BlendType::Normal), 1,
                          covered.data(), 0, pixels, 0, 0);
            benchmark::ClobberMemory();
        });
}

void FlatDab(benchmark::State& state) {
    TestDocument document;
    document.createNew(BlankParams(640, 480));
    Measure(state, document, *PenMask2d::createRound(100, 1, {}, Soft, false), {320, 240});
}

void SurfaceDab(benchmark::State& state) {
    TestDocument document;
    const auto kind = CameraKind(state.range(0));
    MakeRoom(document, {kind, 640, 480});
    const auto pixel = document.projection()->worldToPixel({0, -2000, 1700});
    Measure(state, document, *PenMask3d::createRound(double(state.range(1)), 1, {}, false, Soft, false),
            {int(pixel.x), int(pixel.y)});
}

// With twist, each dab makes one.
void MakingBristles(benchmark::State& state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(
            PenMask2d::createBristle(int(state.range(0)) / 2, 1, {}, Soft, BrushSettings().bristles, false));
}

}  // namespace

BENCHMARK(FlatDab)->UseManualTime();
// Sizes in millimetres that make them as large as the flat one.
BENCHMARK(SurfaceDab)
    ->ArgNames({"camera", "radius"})
    ->Args({int(CameraKind::Perspective), 920})
    ->Args({int(CameraKind::Parallel), 1180})
    ->Args({int(CameraKind::CubeMap), 1500})
    ->UseManualTime();
BENCHMARK(MakingBristles)->Arg(4000)->Arg(12288)->Unit(benchmark::kMillisecond);
