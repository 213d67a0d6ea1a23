// 40 lines of text made into the picture of a cutout, against drawing them.
#include <cstdlib>

#include "platform/application.h"
#include "platform/textblock.h"
#include "ratio.h"
#include "tvlmain/cutout/textsource.h"

namespace {

// Times RebuildText, which gets the settings and a new source in each round, against the coverage
// of a TextBlock that is made once beforehand. Both use the same 40 lines, typeface and point
// height, the last taken from the benchmark's argument, 12 or 72. The program sets Qt's platform
// before it makes the application, and runs the benchmark while that lives.
void FortyLines(benchmark::State& state) {
    CutoutSettings settings;
    settings.font = {.face = L"DejaVu Sans", .pointHeight = int(state.range(0))};
    for (int line = 0; line < 40; ++line)
        settings.text +=
            L"The quick brown fox jumps over the lazy dog, " + std::to_wstring(line) + L" times\n";
    const Platform::FontChoice font{settings.font.face, double(state.range(0))};
    const Platform::TextBlock text(settings.text, font);
    // Sets the size of the plain picture: a width of 300.4 becomes int(600.8), so 600 pixels.
    constexpr double pixelsPerPoint = 2;
    CompareWithPlain(
        state,
        [&] {
            CutoutSource source;
            RebuildText(settings, source);
            benchmark::DoNotOptimize(source.image->width());
        },
        [&] {
            benchmark::DoNotOptimize(text.coverage(int(text.width() * pixelsPerPoint),
                                                   int(text.height() * pixelsPerPoint), pixelsPerPoint, {}));
        });
}
BENCHMARK(FortyLines)->Arg(12)->Arg(72)->Unit(benchmark::kMillisecond)->UseManualTime();

}  // namespace

int main(int argc, char** argv) {
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    const Platform::Application application(argc, argv, Platform::Starts::Freely);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
