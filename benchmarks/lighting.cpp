// A lamp over a picture of 4000 × 3000 pixels, against asking once for the surface at each pixel.
#include "ratio.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/light/lightapplicator.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/testing/viewof.h"

namespace {

// Times a lamp's whole stroke, begun and finished with no point added between, against a loop that
// fetches the fitted plane at each pixel of the same room. The lamp is the program's current
// applicator, so it is set before the first stroke and reset at the end, lest it reach a later
// benchmark. The benchmark's argument becomes the lamp's dirMode.
void Lighting(benchmark::State& state) {
    TestDocument document;
    MakeRoom(document, {.width = 4000, .height = 3000});
    ViewOf view(document);
    ResetToolPipeline();
    LightParameters lamp;
    lamp.dirMode = int(state.range(0));
    SetCurrentApplicator(LightApplicator::create(lamp));
    const auto stroke = [&] {
        BeginApplicatorRun(document.paintingState, {2000, 2500}, view);
        FinishApplicatorStroke(document.paintingState, false);
    };
    stroke();  // makes the planes that later runs share
    CompareWithPlain(
        state, stroke,
        [&] {
            // Adding up the normals gives the loop one result to keep, so the compiler cannot drop
            // the lookups.
            double sum = 0;
            for (int y = 0; y < document.height(); ++y)
                for (int x = 0; x < document.width(); ++x) sum += document.fittedPlaneAt(x, y).normal().z;
            benchmark::DoNotOptimize(sum);
        },
        [&] { document.flattenAll(); });
    ResetToolPipeline();
}
BENCHMARK(Lighting)
    ->Arg(LightParameters::Point)
    ->Arg(LightParameters::Line)
    ->Iterations(2)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
