// The viewer as its user feels it: from opening the sample room to the whole picture; and with a million
// triangles in a window of 1600 by 1000, from a new view to its first rows and to the whole picture, and how
// long the wheel takes to follow the mouse meanwhile.
#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdlib>
#include <fstream>
#include <optional>

#include "platform/application.h"
#include "platform/clock.h"
#include "platform/eventkinds.h"
#include "platform/runloop.h"
#include "platform/testing/driver.h"
#include "steps.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/identity.h"
#include "tarvek/view/imagebuffer.h"
#include "tarvek/view/thumbwheel.h"
#include "toolkit/texts.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

// Hills of 708 by 708 squares, each two triangles.
void writeHills(const fs::path& file) {
    // 12 fields of 59 squares make 708 a side, and so 2 * 708 * 708 = 1,002,528 triangles. Each of
    // the 144 fields has 60 by 60 points of its own, so neighbours repeat the points on the edge
    // they share.
    constexpr int fields = 12, side = 59;
    std::ofstream out(file);
    for (int field = 0; field < fields * fields; ++field) {
        out << "Y " << (side + 1) * (side + 1) << '\n';
        for (int i = 0; i < (side + 1) * (side + 1); ++i) {
            // Fields lie 59 apart, not 60, so that the last column of one falls on the first of
            // the next. With field 13 and i = 61, both x and y are 1 * 59 + 1 = 60.
            const int x = field % fields * side + i % (side + 1), y = field / fields * side + i / (side + 1);
            out << x * 10 << ' ' << y * 10 << ' ' << int(600 * std::sin(x / 70.0) * std::cos(y / 90.0))
                << '\n';
        }
        out << "0\n" << 2 * side * side << '\n';
        for (int i = 0; i < side * side; ++i) {
            // Points count from 1 within each field, and a row has one point more than squares.
            // For i = 59, the first square of the second row, a = 1 * 60 + 0 + 1 = 61 and b = 121.
            const int a = i / side * (side + 1) + i % side + 1, b = a + side + 1;
            out << "1 Hill\n3 " << a << ' ' << a + 1 << ' ' << b + 1 << "\n1 Hill\n3 " << a << ' ' << b + 1
                << ' ' << b << '\n';
        }
    }
}

void OpeningTheRoom(benchmark::State& state) {
    for (auto _ : state) {
        CTarvekDoc* room = TheApp().openDocumentFile(ROOM);
        if (!room) return state.SkipWithError("the room can't be opened");
        TheApp().renderQueue().waitIdle();
        settle();
        state.PauseTiming();
        room->window.close();
        settle();
        state.ResumeTiming();
    }
}

// Set in main() before the benchmarks start. They don't run if the file couldn't be opened, so its
// users don't check for null.
CTarvekDoc* hills = nullptr;

// With 0 until the first rows are on the screen, with 1 until all are.
void NewView(benchmark::State& state) {
    int rows = 0;
    bool finished = false;
    Handler handler =
        Handler::install(hills->window, {ImageRows::kind()}, [&](HandlerCall& call, const Event& event) {
            const Status status = call.callNext(event);
            rows = event.valueOr(ImageRows::LastRow, 0);
            finished = event.valueOr(ImageRows::Finished, false);
            return status;
        });
    double azimuth = 0;
    for (auto _ : state) {
        // The picture before has to be complete: rows of it that came in late would end the wait
        // below at once.
        TheApp().renderQueue().waitIdle();
        settle();
        rows = 0;
        finished = false;
        hills->view.orbitTo({azimuth += 10, 35});
        hills->view.smooth = true;
        // The clock starts here and not with the round, which is why the time is given by hand:
        // waiting for the picture before mustn't count.
        const double start = eventTime();
        hills->applyView();
        while (state.range(0) ? !finished : rows == 0) pass(0.001);
        state.SetIterationTime(eventTime() - start);
    }
    handler.remove();
}

// A drag of eight steps each, and the start of the picture that follows it.
void WheelWhileDrawing(benchmark::State& state) {
    const View picture = hills->window.contentView().subviews().front();
    const Rect bounds = picture.bounds();
    const Point start =
        View::convert({bounds.width / 2, bounds.height - Thumbwheel::thickness / 2.0}, picture, {});
    Steps steps(state, 8 * 0.004);
    int step = 0;
    for (auto _ : state) {
        // Drags go right and left in turn, each from the same point, so the view swings to and fro
        // instead of wandering off.
        const double way = ++step % 2 ? 60 : -60;
        steps.time([&] { drag(start, {start.x + way, start.y}); });
    }
}

}  // namespace

BENCHMARK(OpeningTheRoom)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(NewView)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(WheelWhileDrawing)->Unit(benchmark::kMillisecond)->UseManualTime();

int main(int argc, char** argv) {
    // The 0 leaves a platform chosen by the caller as it is, while HOME below is replaced in any
    // case. Qt reads the platform when the application is made, so this has to come first.
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    const fs::path home = fs::temp_directory_path() / "viewer_benchmark";
    fs::create_directories(home);
    setenv("HOME", home.c_str(), 1);
    writeHills(home / "hills.thf");

    setProgram(TarvekIdentity());
    const Application application(argc, argv, Starts::Freely);
    setWorkspaceSize(1700, 1250);
    if (LoadTexts()) return 1;
    {
        CTarvekApp app;
        app.setRenderSize({1600, 1000});
        benchmark::Initialize(&argc, argv);
        // The benchmarks need a running loop for their events, so they start from a timer within
        // app.run(), which returns once they have quit the loop.
        Timer whenStarted([&] {
            hills = app.openDocumentFile(home / "hills.thf");
            if (hills) {
                hills->window.resize(1600 + Thumbwheel::thickness, 1000 + Thumbwheel::thickness);
                benchmark::RunSpecifiedBenchmarks();
            }
            quitApplicationLoop();
        });
        whenStarted.fireIn(0);
        app.run();
    }
    fs::remove_all(home);
}
