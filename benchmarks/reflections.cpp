// What the floor of a room of 4000 × 3000 pixels reflects takes about as long to find as a stereo pair.
#include "ratio.h"
#include "tvlmain/stereo/stereopair.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/texture/capturetexture.h"

namespace {

void Reflections(benchmark::State& state) {
    TestDocument document;
    MakeRoom(document, {CameraKind::Perspective, 4000, 3000});
    TextureSettings settings;
    settings.captureDist = float(state.range(0)) / 1000;
    constexpr PixelPoint floor{2000, 2800};
    CompareWithPlain(
        state, [&] { CaptureTexture(document, floor, settings); },
        [&] {
            CaptureStereoPair(document, StereoSettings::TwoLayers, Zuv::Angle::fromDegrees(1), 1e9);
            document.layers.resize(1);
        });
}
BENCHMARK(Reflections)
    ->ArgName("ripples")
    ->Arg(0)
    ->Arg(125)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->MinTime(3);

}  // namespace
