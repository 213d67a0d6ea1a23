// Marks of radius 100 on a picture of 4000 × 3000 pixels.
#include <algorithm>
#include <vector>

#include "painting.h"
#include "ratio.h"
#include "toolkit/progress.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/painter/painter.h"
#include "tvlmain/stages/blendtype.h"

namespace {

// Blends as many pixels as marks cover, in one buffer.
class PlainMarks {
public:
    void blend(int count) {
        for (int i = 0; i < count; ++i)
            BlendPaintRow(pixels.data(), paint.data(), under.data(), int(BlendType::Normal), 1,
                          coverage.data(), 0, Pixels, 0, 0);
        benchmark::DoNotOptimize(pixels.data());
    }

private:
    static constexpr int Pixels = 31416;  // of a disc of that radius
    std::vector<RgbaPixel> under = std::vector<RgbaPixel>(Pixels, {255, 255, 255, 255});
    std::vector<RgbaPixel> pixels = under;
    std::vector<RgbPixel> paint = std::vector<RgbPixel>(Pixels);
    std::vector<float> coverage = std::vector<float>(Pixels, 0.5f);
};

// Against the same mark without the matte.
void MarkWithinMaterial(benchmark::State& state) {
    Painting painting(brush(RoundBrush));
    SetCurrentMattingTool(new Matte(MatteSettings(), MatteLocks{.material = true}));
    CompareWithPlain(
        state, [&] { painting.layMark(); },
        [&] {
            GetActiveApplicator()->setMatteTool(nullptr);
            painting.layMark();
        },
        [&] { painting.beginAnew(); });
}
BENCHMARK(MarkWithinMaterial)->UseManualTime()->Unit(benchmark::kMicrosecond);

void Stroke(benchmark::State& state) {
    BrushSettings settings = brush(int(state.range(0)));
    settings.continuous = true;
    Painting painting(settings);
    PlainMarks plain;
    constexpr int Length = 600, Step = 20;
    int y = 0;
    CompareWithPlain(
        state,
        [&] {
            y = (y + 250) % (Height - 2 * Radius);
            painting.begin({Radius, Radius + y});
            for (int x = 0; x <= Length; x += Step) painting.move({Radius + x, Radius + y});
            painting.finish();
        },
        [&] { plain.blend(Length); });
}
BENCHMARK(Stroke)->Arg(RoundBrush)->Arg(RoundBrush3d)->UseManualTime()->Unit(benchmark::kMillisecond);

// Marks on every pixel of the way, each of which differs from the last one. Against the same line with marks
// that are all alike.
void VariedStroke(benchmark::State& state) {
    BrushSettings alike = brush(RoundBrush);
    alike.size = 400;
    alike.continuous = true;
    BrushSettings varied = alike;
    varied.useDynamics = true;
    (state.range(0) == 0 ? varied.sizeSpread : state.range(0) == 1 ? varied.twist : varied.colourSpread) = 50;
    if (state.range(0) == 1) alike.aspect = varied.aspect = 0.5;
    Painting painting(varied);
    int y = 0;
    const auto line = [&](const BrushSettings& settings) {
        SetCurrentApplicator(BrushApplicator::create(settings));
        painting.begin({400, 400 + y});
        for (int x = 0; x <= 1000; x += 25) painting.move({400 + x, 400 + y});
        painting.finish();
    };
    CompareWithPlain(
        state, [&] { line(varied); }, [&] { line(alike); }, [&] { y = (y + 250) % (Height - 800); });
}
BENCHMARK(VariedStroke)->Arg(0)->Arg(1)->Arg(2)->UseManualTime()->Unit(benchmark::kMillisecond);

// The slowest of the moves of a quick stroke, with all that the view needs to show it.
void MouseMove(benchmark::State& state) {
    BrushSettings settings = brush(int(state.range(0)));
    settings.continuous = true;
    Painting painting(settings);
    painting.view.composes = true;
    using Clock = std::chrono::steady_clock;
    double slowest = 0;
    for (auto _ : state) {
        painting.begin({300, 300});
        for (int i = 0; i < 30; ++i) {
            const auto start = Clock::now();
            painting.move({300 + i * 80, 300 + i * 60});
            slowest =
                std::max(slowest, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
        }
        painting.finish();
    }
    state.counters["slowest_ms"] = slowest;
}
BENCHMARK(MouseMove)->Arg(RoundBrush)->Arg(RoundBrush3d)->Unit(benchmark::kMillisecond);

// Marks of 1000 pixels that become up to eleven times as large by chance.
void HugeMarks(benchmark::State& state) {
    BrushSettings settings = brush(RoundBrush);
    settings.size = 1000;
    settings.spaced = settings.useDynamics = true;
    settings.spacing = 0.1;
    settings.sizeSpread = 1000;
    Painting painting(settings);
    for (auto _ : state) {
        painting.begin({300, 300});
        for (int i = 0; i < 10; ++i) painting.move({300 + i * 340, 300 + i * 240});
        painting.finish();
    }
}
BENCHMARK(HugeMarks)->Unit(benchmark::kMillisecond);

// How long the program at most works without looking whether the user wants it to end.
class LongestPause final : public ProgressDisplay {
public:
    LongestPause() { SetProgressDisplay(this); }
    ~LongestPause() override { SetProgressDisplay(nullptr); }
    void begin(const std::wstring&) override { last = Clock::now(); }
    void show(int) override {
        const auto now = Clock::now();
        milliseconds = std::max(milliseconds, std::chrono::duration<double, std::milli>(now - last).count());
        last = now;
    }
    void end() override {}
    double milliseconds = 0;

private:
    using Clock = std::chrono::steady_clock;
    Clock::time_point last;
};

// The painter's usual marks all over the picture: 120,000 of them.
void Splatter(benchmark::State& state) {
    Painting painting(brush(RoundBrush));
    PainterSettings settings;
    settings.splatter = true;
    settings.shape = int(state.range(0));
    SetCurrentApplicator(Painter::create(settings));
    LongestPause pause;
    for (auto _ : state) {
        painting.begin({});
        painting.finish();
    }
    state.counters["pause_ms"] = pause.milliseconds;
}
BENCHMARK(Splatter)
    ->Arg(PainterSettings::RoundPen)
    ->Arg(PainterSettings::RectangularPen)
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

}  // namespace
