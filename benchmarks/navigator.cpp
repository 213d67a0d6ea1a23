// Painting while the navigator is open, against the same with it closed, in turn: a soft brush of radius 100
// on a picture of 4000 by 3000 pixels with 20 full layers, and on a panorama of 6 x 2048. "follows_s" is how
// long after the hand rests the overview shows the last stroke, at worst.
#include <algorithm>
#include <chrono>

#include "platform/clock.h"
#include "platform/testing/driver.h"
#include "platform/workspace.h"
#include "program.h"
#include "ratio.h"
#include "tessavel/navigator/navigator.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/compositing/currentlayer.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

constexpr int Layers = 20, Height = 3000, PanoramaHeight = 2048;

void addLayer(VumoDocument& document, std::uint8_t shade) {
    AppendNewLayer(document);
    document.layers.back().colour = Zuv::MakeHandle<RgbaBitmap>(document);
    const std::vector<RgbaPixel> row(std::size_t(document.width()), RgbaPixel{shade, 128, 128, 40});
    for (int y = 0; y < document.height(); ++y) document.layers.back().colour->writeRow(0, y, row);
}

Zuv::Handle<MacVumoDocument> openDocument(bool panorama) {
    const auto document = ::Testing::openRoom(
        {panorama ? CameraKind::CubeMap : CameraKind::Perspective, 4000, panorama ? PanoramaHeight : Height});
    for (int i = 1; i < Layers && !panorama; ++i) addLayer(*document, std::uint8_t(10 * i));
    document->flattenAll();
    document->updateViews(nullptr, true, true);
    return document;
}

// Through the middle of the view, which is in the middle of the overview, too.
void paint(const VumoView& view) {
    const Point middle = middleOf(view.contentView());
    press({middle.x - 300, middle.y - 100});
    for (int i = -29; i <= 30; ++i) moveTo({middle.x + 10 * i, middle.y + 100 / 30.0 * i});
    release({middle.x + 300, middle.y + 100});
}

double median(std::vector<double>& values) {
    const auto middle = values.begin() + std::ptrdiff_t(values.size() / 2);
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

void Painting(benchmark::State& state) {
    const auto document = openDocument(state.range(0));
    VumoView& view = *document->views().front();
    view.setScreenMode(VumoView::Maximised);
    ShowNavigator();
    Navigator& navigator = TheApp().lasting<Navigator>();
    const Point overview = middleOf(navigator.window().findControl({"TSVL"_code, 1}));
    const auto isRed = [&] {
        const Colour shown = Workspace::colourAt(overview);
        return shown.red() > shown.blue();
    };

    std::vector<double> seconds[2];  // with the navigator closed, and open
    double longest = 0;
    bool red = false, openFirst = false;
    const auto stroke = [&](bool open) {
        open ? navigator.show() : navigator.hide();
        pass(1);  // the overview is complete
        SetRecolourColour((red = !red) ? RgbPixel{255, 0, 0} : RgbPixel{0, 0, 255});
        const auto start = ProcessorTime::now();
        paint(view);
        const double taken = std::chrono::duration<double>(ProcessorTime::now() - start).count();
        seconds[open].push_back(taken);
        if (!open) return;
        state.SetIterationTime(taken);
        const double rests = eventTime();
        while (isRed() != red && eventTime() < rests + 10) pass(0.01);
        longest = std::max(longest, eventTime() - rests);
    };
    for (auto _ : state) {
        stroke(openFirst);
        stroke(!openFirst);
        openFirst = !openFirst;
    }
    state.counters["ratio"] = median(seconds[true]) / median(seconds[false]);
    state.counters["follows_s"] = longest;
    document->setModified(false);
    document->closeWindows();
}

struct Program : ::Testing::Session {
    Program() {
        SetUpTools();
        ChooseTool(ToolMode::Brush);
    }
};

}  // namespace

BENCHMARK(Painting)
    ->ArgName("panorama")
    ->Arg(false)
    ->Arg(true)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(16);

int main(int argc, char** argv) { return RunWithProgram<Program>(argc, argv); }
