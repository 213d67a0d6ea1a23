// The filters' brush and a wet one on a picture of 4000 × 3000 pixels, what filters take that look at all of
// it first, and what fog adds to a mark.
#include <cmath>

#include "ratio.h"
#include "steps.h"
#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/filler/filler.h"
#include "tvlmain/filters/filters.h"
#include "tvlmain/fog/fog.h"
#include "tvlmain/program.h"
#include "tvlmain/segment/regionclassifier.h"
#include "tvlmain/testing/testdocument.h"
#include "tvlmain/testing/viewof.h"
#include "tvlmain/water/water.h"
#include "zuvvumo/tilebitmapaccess.h"

namespace {

// Times tools through whole strokes, as the engine runs them, and the search for regions without a
// stroke. Picture fills a document with waves of colour and sloping depths and makes a brush the
// current applicator; a benchmark then sets the effect, fog or applicator it measures. Strokes go
// through BeginApplicatorRun, AddStrokePoint and FinishApplicatorStroke, in that order. The
// current tools are shared by the whole program and Picture's constructor resets them, so a
// benchmark must make its Picture before it chooses a tool.
constexpr int Width = 4000, Height = 3000, Radius = 100;

class BenchmarkView final : public ViewOf {
public:
    using ViewOf::ViewOf;
    // Flattens at once, whatever rectangles come in, so that the cost of an invalidation falls
    // into the step that caused it.
    void invalidate(const FaceRects&, bool) override { document().flattenAll(); }
};

// A picture with many colours and depths.
class Picture {
public:
    explicit Picture(bool continuous = true) {
        document.createNew(BlankParams(Width, Height));
        TileBitmapAccess<RgbaPixel> colours(document.baseColour);
        TileBitmapAccess<std::uint32_t> depths(document.baseDepth);
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x) {
                const auto wave = [&](double a, double b) {
                    return std::uint8_t(127.5 + 127.5 * std::sin(x * a + y * b));
                };
                colours.write(x, y, {wave(0.01, 0.02), wave(0.03, -0.01), wave(-0.02, 0.05), 255});
                // Depth rises by 100,000 for each pixel to the right or down, from 1,000,000,000
                // to 1,699,800,000 in the last corner, which fits 32 bits. Pixels with the same x
                // + y share a depth.
                depths.write(x, y, 1000000000u + 100000u * unsigned(x + y));
            }
        document.layers.clear();  // a blank one would cover all
        document.prepareForEditing();
        document.flattenAll();
        // Drops tools that an earlier benchmark may have left, before the brush is set; after it,
        // the reset would undo the choice.
        ResetToolPipeline();
        BrushSettings brush;
        brush.size = 2 * Radius;
        // The two flags are kept opposite: true gives a continuous brush, false a spaced one.
        brush.continuous = continuous;
        brush.spaced = !continuous;
        SetCurrentApplicator(BrushApplicator::create(brush));
    }
    ~Picture() { ResetToolPipeline(); }

    TestDocument document;
    // Declared after the document it refers to, so it is made later and destroyed first.
    BenchmarkView view{document};
};

// One case of MouseMove. The lambdas capture nothing, so they convert to plain function pointers
// and the table can be constexpr.
struct Filter {
    const char* name;
    void (*widen)(FilterSettings&);
};
// Each entry changes only the fields in which it differs from default settings. The index is the
// benchmark's argument: DenseRange takes in a new entry by itself, while reordering gives the
// cases other numbers.
constexpr Filter filters[] = {
    {"soft disc", [](FilterSettings& s) { s.range = 100; }},
    {"edge-keeping smoothing", [](FilterSettings& s) { s.keepEdge = true, s.kOrder = 9; }},
    {"emboss", [](FilterSettings& s) { s.kind = FilterSettings::Emboss; }},
    {"noise",
     [](FilterSettings& s) { s.kind = FilterSettings::Noise, s.noise = 1, s.size = 0, s.dist = 50; }},
    {"diffusion", [](FilterSettings& s) { s.kind = FilterSettings::Halftone; }},
    {"random dither",
     [](FilterSettings& s) {
         s.kind = FilterSettings::Halftone, s.randomDither = true, s.errorDiffusion = false;
     }},
    {"clustered dots",
     [](FilterSettings& s) {
         s.kind = FilterSettings::Halftone, s.halfType = FilterSettings::Clustered, s.cluster = 255;
     }},
    {"Hilbert clusters",
     [](FilterSettings& s) {
         s.kind = FilterSettings::Halftone, s.halfType = FilterSettings::Hilbert, s.interval = 20;
     }},
    {"line screen",
     [](FilterSettings& s) {
         s.kind = FilterSettings::Halftone, s.halfType = FilterSettings::LineScreen, s.crosshatch = true;
     }},
    {"brightness", [](FilterSettings& s) { s.kind = FilterSettings::Brightness, s.contrast = 50; }},
    {"hue", [](FilterSettings& s) { s.kind = FilterSettings::Hue, s.hue = 50; }},
    {"posterise",
     [](FilterSettings& s) {
         s.kind = FilterSettings::Posterise, s.posteriseType = FilterSettings::HueLightnessSaturation;
     }},
    {"majority", [](FilterSettings& s) { s.kind = FilterSettings::Majority, s.kernel = 12; }},
    {"brightness majority",
     [](FilterSettings& s) { s.kind = FilterSettings::Majority, s.kernel = 12, s.majorityType = 1; }},
    {"sharpen", [](FilterSettings& s) { s.kind = FilterSettings::Sharpen, s.sharpness = 5; }},
    {"depth edges", [](FilterSettings& s) { s.kind = FilterSettings::Edges; }},
    {"colour edges", [](FilterSettings& s) { s.kind = FilterSettings::Edges, s.edgeType = 2; }},
};

// The moves of quick strokes, with all that the view needs to show them. One must be done in 16 ms on
// average.
void timeMoves(benchmark::State& state, Picture& picture) {
    // Each move goes 80 to the right and 60 down, 100 pixels in all, or half the brush's width.
    // The first falls on the starting point and the thirtieth on (2620, 2040), so the path stays
    // inside the picture.
    constexpr int Moves = 30;
    PaintingState& painting = picture.document.paintingState;
    Steps steps(state, 0.016);
    int move = 0;
    for (auto _ : state) {
        if (move == 0) BeginApplicatorRun(painting, {300, 300}, picture.view);
        // Only adding the point is passed to the timer; beginning and finishing a stroke stay
        // outside.
        steps.time([&] { AddStrokePoint(painting, {300 + move * 80, 300 + move * 60}); });
        if (++move < Moves) continue;
        FinishApplicatorStroke(painting, false);
        move = 0;
    }
    // Closes a stroke that the last iteration left open. With 90 iterations there are three whole
    // strokes and move is 0 here; with 100, ten moves would still be pending.
    if (move != 0) FinishApplicatorStroke(painting, false);
}

void MouseMove(benchmark::State& state) {
    const Filter& filter = filters[state.range(0)];
    Picture picture;
    FilterSettings settings;
    filter.widen(settings);
    // Replaces the effect only; the brush that Picture chose goes on making the marks.
    SetCurrentEffectTool(MakeFilter(settings));
    state.SetLabel(filter.name);
    timeMoves(state, picture);
}
BENCHMARK(MouseMove)
    ->DenseRange(0, std::size(filters) - 1)
    ->Iterations(90)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// With marks that lie apart, as the program comes, and with marks everywhere.
void MoveOfWetBrush(benchmark::State& state) {
    const bool everywhere = state.range(0);
    state.SetLabel(everywhere ? "everywhere" : "spaced");
    Picture picture(everywhere);
    SetCurrentEffectTool(Zuv::MakeHandle<Water>(WaterSettings{.wetness = 50}));
    timeMoves(state, picture);
}
BENCHMARK(MoveOfWetBrush)->Arg(0)->Arg(1)->Iterations(90)->UseManualTime()->Unit(benchmark::kMillisecond);

// Against a plain loop that asks for each pixel's surface.
void FindingRegions(benchmark::State& state) {
    Picture picture;
    VumoDocument& document = picture.document;
    // Done before the timing, so that neither side is charged for setting up the buffers.
    EnsureDocumentBuffers(document.paintingState);
    CompareWithPlain(
        state, [&] { benchmark::DoNotOptimize(ComputeClassification(document, {})); },
        [&] {
            for (int y = 0; y < Height; ++y)
                for (int x = 0; x < Width; ++x) benchmark::DoNotOptimize(document.fittedPlaneAt(x, y));
        });
}
BENCHMARK(FindingRegions)->Iterations(3)->UseManualTime()->Unit(benchmark::kMillisecond);

// Against the same fill with few levels of red, green and blue.
void FillWith32Colours(benchmark::State& state) {
    Picture picture;
    SetCurrentApplicator(Zuv::MakeHandle<Filler>(false));
    // One complete fill from the same point. The effect is made anew each time, so whatever work
    // it does for its palette counts, and both sides differ only in the type.
    const auto fill = [&](int type) {
        FilterSettings settings;
        settings.kind = FilterSettings::Posterise;
        settings.posteriseType = type;
        settings.paletteSize = 32;
        SetCurrentEffectTool(MakeFilter(settings));
        BeginApplicatorRun(picture.document.paintingState, {1000, 1000}, picture.view);
        AddStrokePoint(picture.document.paintingState, {1000, 1000});
        FinishApplicatorStroke(picture.document.paintingState, false);
    };
    CompareWithPlain(
        state, [&] { fill(FilterSettings::PaletteOfSize); }, [&] { fill(FilterSettings::Channels); });
}
BENCHMARK(FillWith32Colours)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);

// Against the same mark without fog.
void MarkInFog(benchmark::State& state) {
    Picture picture;
    const auto fog = Zuv::MakeHandle<Fog>(FogSettings());
    // Sets the fog tool on every call, with null for none, so neither side depends on which ran
    // before it.
    const auto mark = [&](const Zuv::Handle<FogTool>& tool) {
        SetCurrentFogTool(tool);
        BeginApplicatorRun(picture.document.paintingState, {1000, 1000}, picture.view);
        AddStrokePoint(picture.document.paintingState, {1000, 1000});
        FinishApplicatorStroke(picture.document.paintingState, false);
    };
    // An untimed first mark, so that what a first stroke sets up is not charged to the side that
    // runs first.
    mark(nullptr);
    CompareWithPlain<ProcessorTime>(
        state, [&] { mark(fog); }, [&] { mark(nullptr); });
}
BENCHMARK(MarkInFog)->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
