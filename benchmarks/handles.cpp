// Dragging under a real mouse over a picture of 4000 by 3000 pixels in a full window: the handles of a fade
// and of a texture that was painted, and in the palettes two sliders and a thumbnail. Each step is timed
// until it is on the screen; the next one comes a 60th of a second later.
#include <cstdlib>
#include <filesystem>

#include "platform/context.h"
#include "platform/imagefile.h"
#include "platform/testing/driver.h"
#include "program.h"
#include "steps.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/fade/setfade.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbox.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

VumoView* view = nullptr;

Point inPicture(double x, double y) { return ::Testing::onWorkspace(*view, x, y); }

// There and back between two points of the workspace, and off again without a result.
void dragging(benchmark::State& state, Point from, Point to) {
    constexpr int way = 50;
    press(from);
    {
        Steps steps(state, 1 / 60.0);
        int step = 0;
        for (auto _ : state) {
            const int at = std::abs(++step % (2 * way) - way);
            const double part = 1 - double(at) / way;
            steps.time([&] { moveTo({from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part}); });
        }
    }
    key(KeyChar::Escape);
    release(to);
}

void DragFade(benchmark::State& state) {
    SetFog& panel = *FogPanel();
    panel.settings.fog.twoD = int(state.range(0));
    panel.apply();
    panel.beginPick("Twek"_code);
    dragging(state, inPicture(2900, 600), inPicture(1200, 1800));
}

void DragTexture(benchmark::State& state) {
    SetTexture& panel = *TexturePanel();
    panel.settings.texture.mode = int(state.range(0));
    panel.settings.texture.hScale = panel.settings.texture.vScale =
        panel.settings.texture.isFlat() ? 0.25f : 1;  // a quarter of the picture's width, or a metre
    panel.apply();
    ChooseTool(ToolMode::Fill);
    click(inPicture(900, 900));
    panel.beginPick("Ttwe"_code);
    if (!panel.picks.areShown()) return state.SkipWithError("no handles");
    dragging(state, inPicture(900, 900), inPicture(2000, 1500));
}

View control(const DraggableWindow& palette, int id) {
    View found;
    for (const View pane : palette.window().contentView().subviews())
        for (const View outer : pane.subviews()) {
            if (outer.controlId().id == id) found = outer;
            for (const View inner : outer.subviews())
                if (inner.controlId().id == id) found = inner;
        }
    return found;
}

Point within(View control, double part) {
    const Rect bounds = control.bounds();
    return View::convert({bounds.width * part, bounds.height / 2}, control, {});
}
void FadeSlider(benchmark::State& state) {
    ShowGrainFade();
    settle();
    const View slider = control(TheApp().lasting<GrainFade>(), 401);
    dragging(state, within(slider, 0.2), within(slider, 0.8));
}
// Whole drags: eight steps each, and the end, which applies the texture.
void TextureThumbnail(benchmark::State& state) {
    ShowColourTexture();
    settle();
    const View preview = control(TheApp().lasting<ColourTexture>(), 3);
    Steps steps(state, 9 / 60.0);
    for (auto _ : state) steps.time([&] { drag(within(preview, 0.2), within(preview, 0.8)); });
}

// The same with the slider that pops up beside the brush's size.
void BrushSize(benchmark::State& state) {
    ChooseTool(ToolMode::Brush);
    settle();
    const View size = control(TheApp().lasting<CToolbarContainer>(), 301);
    const Point arrow = View::convert({size.bounds().width + 14, 12}, size, {});
    Steps steps(state, 9 * 0.016);
    int step = 0;
    for (auto _ : state) steps.time([&] { drag(arrow, {arrow.x + (++step % 2 ? 100 : -100), arrow.y}); });
}

struct Program : ::Testing::Session {
    Program() {
        BitmapContext picture(512, 256, PixelForm::Rgbx);
        picture.setFillColour(Colour(0.8, 0.3, 0.2));
        picture.fillRect({0, 0, 250, 120});
        ImageExporter("PNGf"_code, file).write(picture.image());

        SetUpTools();
        document = ::Testing::openRoom({.width = 4000, .height = 3000});
        view = document->views().front().get();
        view->setScreenMode(VumoView::Maximised);
        ToggleFog(1);
        FogSettings& fog = FogPanel()->settings.fog;
        fog.fullPoint = {-1500, 0, 300};
        fog.nonePoint = {-300, 0, 1200};
        fog.range = 700;
        EnableTexture(false);
        TextureSettings& texture = TexturePanel()->settings.texture;
        texture.type = TextureSettings::Image;
        texture.filename = file.wstring();
        TexturePanel()->apply();
        settle();
    }
    ~Program() {
        document->setModified(false);
        document->closeWindows();
        std::filesystem::remove(file);
    }
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "handles_benchmark.png";
    Zuv::Handle<MacVumoDocument> document;
};

}  // namespace

BENCHMARK(DragFade)
    ->Arg(FogSettings::FogCentre)
    ->Arg(FogSettings::FogLine)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();
BENCHMARK(DragTexture)
    ->Arg(TextureSettings::TwoD)
    ->Arg(TextureSettings::Tangent)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();
BENCHMARK(FadeSlider)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(TextureThumbnail)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(BrushSize)->Unit(benchmark::kMillisecond)->UseManualTime();

int main(int argc, char** argv) { return RunWithProgram<Program>(argc, argv); }
