// A panorama of 6 x 1024 pixels in a full window, under a real mouse: turned by hand, zoomed, and painted on
// with a soft brush of radius 100. Each step is timed until it is on the screen; the next one comes a 60th of
// a second later for the brush, a 30th for the rest.
#include "platform/testing/driver.h"
#include "program.h"
#include "steps.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

VumoView* view = nullptr;

Point place(int step) {  // there and back, a little lower each time
    constexpr double stride = 20;
    const Rect room = view->contentView().bounds();
    const int across = int(room.width / stride), down = int(room.height / stride);
    const int row = step / across, column = row % 2 ? across - 1 - step % across : step % across;
    return View::convert({(column + 0.5) * stride, (row % down + 0.5) * stride}, view->contentView(), {});
}

void zoomTo(benchmark::State& state) {
    view->setZoom({int(state.range(0)), int(state.range(1))}, nullptr, false, false);
    settle();
}

void Turning(benchmark::State& state) {
    zoomTo(state);
    constexpr int middleButton = 3;
    press(place(0), 0, middleButton);
    int step = 0;
    {
        Steps steps(state, 1 / 30.0);
        for (auto _ : state) steps.time([&] { moveTo(place(++step)); });
    }
    release(place(step), 0, middleButton);
}

void Zooming(benchmark::State& state) {
    view->setZoom({1, 1}, nullptr, false, false);
    Steps steps(state, 1 / 30.0);
    int step = 0;
    const Point where = middleOf(view->contentView());
    for (auto _ : state) steps.time([&] { wheel(where, ++step % 6 < 3 ? 1 : -1); });
}

void Brush(benchmark::State& state) {
    zoomTo(state);
    press(place(0));
    int step = 0;
    {
        Steps steps(state, 1 / 60.0);
        for (auto _ : state) steps.time([&] { moveTo(place(++step)); });
    }
    release(place(step));
    if (!view->macDocument().isModified()) state.SkipWithError("nothing painted");
}

struct Program : ::Testing::Session {
    Program() {
        ResetToolPipeline();
        BrushSettings brush;
        brush.size = 200;
        brush.continuous = true;
        SetCurrentApplicator(BrushApplicator::create(brush));
        document = ::Testing::openRoom({CameraKind::CubeMap, 0, 1024});
        view = document->views().front().get();
        settle();
    }
    ~Program() { document->closeWindows(); }
    Zuv::Handle<MacVumoDocument> document;
};

}  // namespace

BENCHMARK(Turning)->Args({1, 1})->Args({2, 1})->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(Zooming)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(Brush)->Args({1, 1})->Args({2, 1})->Unit(benchmark::kMillisecond)->UseManualTime();

int main(int argc, char** argv) { return RunWithProgram<Program>(argc, argv); }
