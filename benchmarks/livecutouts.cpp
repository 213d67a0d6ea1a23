// Cutouts that show themselves: a move of the mouse with one as large as its window of 1200 × 800 points. And
// a grid of a hundred, against placing the same hundred one by one.
#include "platform/testing/driver.h"
#include "program.h"
#include "ratio.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/multicutout/multicutout.h"
#include "tvlmain/pseudocursor/hiding.h"

namespace {

// Times a cutout that follows the mouse, and a grid of cutouts against placing them singly, in the
// windows of a running session. Program opens a cube map and a perspective room and stores their
// views in these pointers, so it must exist before a benchmark runs. Each benchmark first points
// view at one of them, because settingsFor reads its document and scale from there.
VumoView *picture = nullptr, *panorama = nullptr;
VumoView* view = nullptr;  // one of them

Zuv::Handle<RasterTexture> square(int side) {
    std::vector<RgbPixel> colour(std::size_t(side) * side, RgbPixel{200, 60, 40});
    // Sized from colour, so it has to be made before colour is moved away. An alpha of 200 out of
    // 255 lets some of the background through.
    std::vector<std::uint8_t> alpha(colour.size(), 200);
    return Zuv::MakeHandle<RasterTexture>(
        Zuv::MakeHandle<MipMap>(std::move(colour), std::move(alpha), false, side, side, false));
}

// Turns a height in pixels into a size in the world: the distance between the pixel in the
// window's middle and the one that many rows below, both at the middle's depth. The hook is the
// image's centre, (500, 500) for a side of 1000.
CutoutSettings settingsFor(const RasterTexture& image, int height) {
    VumoDocument& document = view->document();
    const Platform::Rect room = view->contentView().bounds();
    const PixelPoint middle = view->pixelAt({room.width / 2, room.height / 2});
    const std::uint32_t depth = document.compositeDepthAt(middle.x, middle.y);
    CutoutSettings settings;
    settings.hookPoint = {image.width() / 2.0, image.height() / 2.0, 0};
    settings.size = document.pixelToWorld(middle.x, middle.y, depth)
                        .distance(document.pixelToWorld(middle.x, middle.y + height, depth));
    return settings;
}

void MoveWhilePlacing(benchmark::State& state) {
    view = state.range(1) ? panorama : picture;
    // Both windows have the same bounds, so the one to be measured is selected before the mouse
    // moves over it.
    view->window().select();
    const auto image = square(1000);
    CutoutSettings settings = settingsFor(*image, 4000);
    settings.cutoutStyle = int(state.range(0));
    state.SetLabel(std::string(settings.cutoutStyle == CutoutSettings::Blur ? "blurred" : "") +
                   (state.range(1) ? " in a panorama" : ""));
    SetCurrentApplicator(Cutout::createForImage(image, settings, false));
    const Platform::Rect room = view->contentView().bounds();
    state.counters["width"] = room.width;
    state.counters["height"] = room.height;
    int step = 0;
    // The offset runs through 1 to 39 and then 0, so each move goes to another place than the
    // last.
    for (auto _ : state)
        Platform::Testing::moveTo(Platform::View::convert({room.width / 2 + ++step % 40, room.height / 2},
                                                          view->contentView(), {}));
    SetPseudoCursor(nullptr);
}

void Hundred(benchmark::State& state) {
    view = picture;
    VumoDocument& document = view->document();
    CFloatingCutoutImp& placed = *PlacedCutouts(document);
    const auto image = square(300);
    const CutoutSettings settings = settingsFor(*image, 300);
    const StrokePoint from{1000, 2300}, to{3000, 2900};
    // A complete stroke for a single cutout, with a new tool each time. It returns the placed item
    // so that the caller can select it.
    const auto place = [&](const SurfaceFrame& frame) {
        const auto cutout = Cutout::createForImage(image, settings, false);
        cutout->beginStroke(document, *view, from);
        const auto item = cutout->place(document, *view, frame, {});
        cutout->endStroke(document, *view);
        return item;
    };
    std::vector<SurfaceFrame> frames;
    // The second lambda places what the first recorded in frames, and the third empties frames, so
    // the third must not run between them.
    CompareWithPlain(
        state,
        [&] {
            MultiCutoutSettings many;
            many.mode = MultiCutoutSettings::Grid;
            many.repeatX = many.repeatY = 10;
            const auto tool = Zuv::MakeHandle<MultiCutout>(many);
            tool->applyStroke(document, *view, {from, to});
            placed.root().forEachCutout([&](CFloatingCutoutItem& item) {
                // The cast to a reference throws if an item is of another kind, rather than giving
                // null.
                frames.push_back(dynamic_cast<CFloatingCutoutItemImp&>(item).data().frame);
            });
        },
        [&] {
            placed.removeAll();
            // Needs a name: an unnamed object would be destroyed at once, not after the loop.
            const PseudoCursorHidden hidden;
            // Leaves out the first recorded frame, and places nothing if none was recorded.
            for (std::size_t i = 1; i < frames.size(); ++i) place(frames[i]);
        },
        [&] {
            // Clears both sides' cutouts and the recorded frames, which would otherwise pile up
            // over the runs, then leaves a single cutout as the only selected one.
            placed.removeAll();
            placed.clearPendingChanges();
            frames.clear();
            EnsureDocumentBuffers(document.paintingState);
            const PixelPoint at{2000, 2600};
            const auto first = place(document.surfaceFrameAt(at, settings.frameOptions(), false, nullptr));
            placed.deselectAll();
            first->setSelected(true);
        });
    placed.removeAll();
}

struct Program : ::Testing::Session {
    Program() {
        ResetToolPipeline();
        documents = {::Testing::openRoom({CameraKind::CubeMap, 0, 2000}),
                     ::Testing::openRoom({CameraKind::Perspective, 4000, 3000})};
        // These are plain pointers into the open documents and own nothing; the handles in
        // documents keep the order used here, panorama first.
        panorama = documents[0]->views().front().get();
        picture = documents[1]->views().front().get();
        // From 100 to 1300 and from 100 to 900 gives each content area 1200 × 800 points.
        for (VumoView* one : {panorama, picture})
            one->window().setBounds(Platform::WindowPart::Content, {100, 100, 1300, 900});
        Platform::Testing::settle();
    }
    ~Program() {
        for (const auto& document : documents) document->closeWindows();
    }
    std::vector<Zuv::Handle<MacVumoDocument>> documents;
};

}  // namespace

BENCHMARK(MoveWhilePlacing)
    ->ArgsProduct({{CutoutSettings::Plain, CutoutSettings::Blur}, {0, 1}})
    ->Unit(benchmark::kMillisecond);
BENCHMARK(Hundred)->Unit(benchmark::kMillisecond)->UseManualTime();

int main(int argc, char** argv) { return RunWithProgram<Program>(argc, argv); }
