// A soft round mark of radius 100 through all stages, flat and on a surface: one of a line of them, in
// microseconds of processor time. Beside it libmypaint's, where that is installed.
#include <limits>

#include "painting.h"
#include "ratio.h"
#ifdef HAS_LIBMYPAINT
extern "C" {
#include <mypaint-fixed-tiled-surface.h>
}
#endif

namespace {

constexpr int Marks = 200, Step = 15, Left = 2 * Radius, Row = Height / 2;

// The quickest of several lines: whatever else runs on the machine only makes them slower.
class MarkTime {
public:
    template <class Line>
    void time(Line line) {
        const auto start = ProcessorTime::now();
        line();
        const std::chrono::duration<double, std::micro> all = ProcessorTime::now() - start;
        least = std::min(least, all.count() / Marks);
    }
    double least = std::numeric_limits<double>::infinity();
};

class Picture {
public:
    void timeMarks(int type, MarkTime& mark) {
        SetCurrentApplicator(BrushApplicator::create(brush(type)));
        painting.begin({Left, Row});
        mark.time([&] {
            for (int i = 0; i < Marks; ++i) painting.move({Left + i * Step, Row});
        });
        painting.finish();
    }

private:
    Painting painting{brush(RoundBrush)};
};

void FlatMark(benchmark::State& state) {
    Picture picture;
    MarkTime own;
#ifdef HAS_LIBMYPAINT
    MarkTime peers;
    auto* const surface = reinterpret_cast<MyPaintSurface*>(mypaint_fixed_tiled_surface_new(Width, Height));
#endif
    for (auto _ : state) {
        picture.timeMarks(RoundBrush, own);
#ifdef HAS_LIBMYPAINT
        peers.time([&] {
            mypaint_surface_begin_atomic(surface);
            for (int i = 0; i < Marks; ++i)
                mypaint_surface_draw_dab(surface, Left + i * Step, Row, Radius, 0.1f, 0.2f, 0.4f, 0.8f, 0.5f,
                                         1, 1, 0, 0, 0);
            mypaint_surface_end_atomic(surface, nullptr);
        });
#endif
    }
    state.counters["mark_us"] = own.least;
#ifdef HAS_LIBMYPAINT
    mypaint_surface_unref(surface);
    state.counters["libmypaint_us"] = peers.least;
    state.counters["ratio"] = own.least / peers.least;
#endif
}
BENCHMARK(FlatMark)->Unit(benchmark::kMillisecond);

// Against the flat one.
void SurfaceMark(benchmark::State& state) {
    Picture picture;
    MarkTime surface, flat;
    for (auto _ : state) {
        picture.timeMarks(RoundBrush3d, surface);
        picture.timeMarks(RoundBrush, flat);
    }
    state.counters["mark_us"] = surface.least;
    state.counters["ratio"] = surface.least / flat.least;
}
BENCHMARK(SurfaceMark)->Unit(benchmark::kMillisecond);

}  // namespace
