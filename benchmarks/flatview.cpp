// The flat view under a real mouse: a document of 4000 by 3000 pixels in a full window, a soft brush of
// radius 100, with its outline, dragged across it, moves while colours are locked, scrolling and zooming.
// Each step is timed until it is on the screen; the next one comes a 60th of a second later for the brush, a
// 30th for the rest.
#include "platform/testing/driver.h"
#include "program.h"
#include "steps.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/pseudocursor/outlinepc.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

VumoView* view = nullptr;

// Pixels of the view for each mouse event: a quick stroke crosses the window in a second.
constexpr double Stride = 20;

Point place(int step) {  // there and back, a little lower each time
    const Zuv::Point<2> corner = view->pixelToView({0, 0}), end = view->pixelToView({3999, 2999});
    const Rect room =
        view->contentView().bounds().intersected({corner.x, corner.y, end.x - corner.x, end.y - corner.y});
    const int across = int(room.width / Stride), down = int(room.height / Stride);
    const int row = step / across, column = row % 2 ? across - 1 - step % across : step % across;
    return View::convert({room.x + (column + 0.5) * Stride, room.y + (row % down + 0.5) * Stride},
                         view->contentView(), {});
}

void Brush(benchmark::State& state) {
    view->setZoom({int(state.range(0)), int(state.range(1))}, nullptr, false, false);
    settle();
    press(place(0));
    int step = 0;
    {
        Steps steps(state, 1 / 60.0);
        for (auto _ : state) steps.time([&] { moveTo(place(++step)); });
    }
    release(place(step));
    if (!view->macDocument().isModified()) state.SkipWithError("nothing painted");
}

void Scrolling(benchmark::State& state) {
    view->setZoom({int(state.range(0)), int(state.range(1))}, nullptr, false, false);
    key(KeyChar::Home);
    Steps steps(state, 1 / 30.0);
    int step = 0;
    for (auto _ : state)
        steps.time([&] {
            ++step;
            key(step % 8 < 4 ? KeyChar::PageDown : KeyChar::PageUp, step % 2 ? CommandKey : 0);
        });
}

void Zooming(benchmark::State& state) {
    Steps steps(state, 1 / 30.0);
    int step = 0;
    const Point where = middleOf(view->contentView());
    view->setZoom({1, 8}, nullptr, false, false);
    for (auto _ : state) steps.time([&] { wheel(where, ++step % 12 < 6 ? 1 : -1); });
}

// The locks let everything through, which is shown wherever the mouse rests.
void MoveWithLock(benchmark::State& state) {
    view->setZoom({int(state.range(0)), int(state.range(1))}, nullptr, false, false);
    SetCurrentMattingTool(
        Zuv::MakeHandle<Matte>(MatteSettings{.colourTolerance = 255}, MatteLocks{.colour = true}));
    {
        Steps steps(state, 0.016);
        int step = 0;
        for (auto _ : state) steps.time([&] { moveTo(place(++step)); });
    }
    SetCurrentMattingTool(nullptr);
}

RgbaPixel picture(int x, int y) {
    return {std::uint8_t(x / 16), std::uint8_t(y / 12), std::uint8_t(x ^ y), 255};
}

struct Program : ::Testing::Session {
    Program() {
        ResetToolPipeline();
        BrushSettings brush;
        brush.size = 200;
        brush.continuous = true;
        SetCurrentApplicator(BrushApplicator::create(brush));
        document = ::Testing::openPicture(4000, 3000, picture);
        view = document->views().front().get();
        view->setScreenMode(VumoView::Maximised);
        SetPseudoCursor(BezierPC::create({{0, -100},
                                          {55, -100},
                                          {100, -55},
                                          {100, 0},
                                          {100, 55},
                                          {55, 100},
                                          {0, 100},
                                          {-55, 100},
                                          {-100, 55},
                                          {-100, 0},
                                          {-100, -55},
                                          {-55, -100},
                                          {0, -100}}));
        settle();
    }
    ~Program() {
        SetPseudoCursor(nullptr);
        document->closeWindows();
    }
    Zuv::Handle<MacVumoDocument> document;
};

}  // namespace

BENCHMARK(Brush)->Args({1, 1})->Args({1, 2})->Args({1, 4})->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(MoveWithLock)->Args({1, 1})->Args({1, 4})->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(Scrolling)
    ->Args({1, 1})
    ->Args({1, 2})
    ->Args({2, 3})
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();
BENCHMARK(Zooming)->Unit(benchmark::kMillisecond)->UseManualTime();

int main(int argc, char** argv) { return RunWithProgram<Program>(argc, argv); }
