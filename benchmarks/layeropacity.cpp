// The opacity slider of one layer among a hundred, over a picture of 4000 × 3000 pixels that a window shows:
// each step until it is on the screen. Each layer covers a ninth of the picture, so that some eleven lie on
// each pixel; the slider belongs to one in the middle, or to the picture below them all.
#include "platform/testing/driver.h"
#include "program.h"
#include "ratio.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "zuvvumo/tilememory.h"

namespace {

constexpr int Width = 4000, Height = 3000, Layers = 100;

VumoView* view = nullptr;

RgbaPixel picture(int x, int y) {
    return {std::uint8_t(x / 16), std::uint8_t(y / 12), std::uint8_t(x ^ y), 255};
}

void addLayer(VumoDocument& document, int index) {
    DocumentLayer layer;
    layer.colour = Zuv::MakeHandle<RgbaBitmap>(document);
    const int left = index * 877 % (Width * 2 / 3), top = index * 571 % (Height * 2 / 3);
    std::vector<RgbaPixel> row(Width / 3);
    for (int y = 0; y < Height / 3; ++y) {
        for (int x = 0; x < Width / 3; ++x)
            row[std::size_t(x)] = {std::uint8_t(index * 40), std::uint8_t(x / 6), std::uint8_t(y / 4),
                                   std::uint8_t(x + y)};
        layer.colour->writeRow(left, top + y, row);
    }
    document.layers.push_back(std::move(layer));
}

// At a zoom that shows the whole picture, or pixel by pixel.
void OpacityStep(benchmark::State& state) {
    const int layer = int(state.range(0));
    view->setZoom({1, int(state.range(1))}, nullptr, false, false);
    LayerListControl& layers = TheApp().lasting<LayerManager>().list();
    layers.selectItem(layer, true);
    Platform::Testing::settle();
    double least = 1e9;
    using Clock = std::chrono::steady_clock;
    for (auto _ : state) {
        const int percent = layers.commonOpacity().value_or(0) % 90 + 1;
        const auto start = Clock::now();
        layers.setSelectionOpacity(percent);
        Platform::Testing::settle();
        const double seconds = std::chrono::duration<double>(Clock::now() - start).count();
        state.SetIterationTime(seconds);
        least = std::min(least, seconds);
    }
    state.counters["least_ms"] = least * 1000;
}

struct Program : ::Testing::Session {
    Program() {
        SetTileFreeListSize(512);  // as the program does
        document = ::Testing::openPicture(Width, Height, picture);
        for (int i = 1; i < Layers; ++i) addLayer(*document, i);
        document->cutoutLayerPosition = Layers;
        for (const DocumentLayer& layer : document->layers) document->invalidateLayer(layer);
        view = document->views().front().get();
        view->setScreenMode(VumoView::Maximised);
        app.lasting<LayerManager>().show();
        app.lasting<LayerManager>().refresh();
        Platform::Testing::settle();
    }
    ~Program() { document->closeWindows(); }
    Zuv::Handle<MacVumoDocument> document;
};

}  // namespace

BENCHMARK(OpacityStep)
    ->ArgNames({"layer", "zoom"})
    ->ArgsProduct({{1, 50}, {1, 4}})
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();

int main(int argc, char** argv) { return RunWithProgram<Program>(argc, argv); }
