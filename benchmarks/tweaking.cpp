// Placed cutouts that the user changes by their handles: a mouse move while an outline
// of 10,000 points follows it, against drawing that outline where it stands; and ten cutouts of a million
// pixels that are moved together, against placing them.

#include "platform/context.h"
#include "platform/testing/driver.h"
#include "program.h"
#include "ratio.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutimp.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/pseudocursor/cutoutpc.h"
#include "tvlmain/tweak/cutouttweak.h"

namespace {

// Places cutouts in a room that Program opens, and times changing them through CutoutTweak. The
// constructor of Program sets this pointer, on which place and both benchmarks depend, so it must
// run before them; RunWithProgram sees to that. DraggedOutline grabs the hook of one cutout and
// draws the cursor that is then current, against a fixed outline. TenCutouts nudges ten together,
// against placing ten. Both measure with ProcessorTime instead of the default clock.
VumoView* view = nullptr;
constexpr PixelPoint Middle{2000, 1500};

// A comb, or without teeth a plain picture.
Zuv::Handle<RasterTexture> picture(int width, int height, int teeth) {
    std::vector<RgbPixel> colour(std::size_t(width) * height, RgbPixel{200, 60, 40});
    std::vector<std::uint8_t> alpha(colour.size(), 255);
    // Clears the upper half of every second strip. With width and teeth both 5000, x * teeth /
    // width is x, so each odd column goes; with no teeth the loop ends at once.
    for (int x = 0; x < width && teeth > 0; ++x)
        if (x * teeth / width % 2)
            for (int y = 0; y < height / 2; ++y) alpha[std::size_t(y) * width + std::size_t(x)] = 0;
    return Zuv::MakeHandle<RasterTexture>(
        Zuv::MakeHandle<MipMap>(std::move(colour), std::move(alpha), false, width, height, false));
}

// Around the pixel, that many pixels high.
Zuv::Handle<CFloatingCutoutItemImp> place(const Zuv::Handle<RasterTexture>& image, PixelPoint at,
                                          int height) {
    VumoDocument& document = view->document();
    const std::uint32_t depth = document.compositeDepthAt(at.x, at.y);
    CutoutSettings settings;
    // Both points take the depth found at the first pixel, so the distance is that of height
    // pixels at this depth, whatever lies at the lower one.
    settings.size =
        document.pixelToWorld(at.x, at.y, depth).distance(document.pixelToWorld(at.x, at.y + height, depth));
    // Puts the hook in the picture's centre, where DraggedOutline later grabs it.
    settings.hookPoint = {image->width() / 2.0, image->height() / 2.0, 0};
    const auto cutout = Cutout::createForImage(image, settings, false);
    EnsureDocumentBuffers(document.paintingState);
    cutout->beginStroke(document, *view, {at.x, at.y});
    const auto item = cutout->place(document, *view,
                                    document.surfaceFrameAt(at, settings.frameOptions(), false, nullptr), {});
    cutout->endStroke(document, *view);
    return dynamic_cast<CFloatingCutoutItemImp*>(item.get());
}

void DraggedOutline(benchmark::State& state) {
    const auto image = picture(5000, 800, 5000);
    const auto item = place(image, Middle, 500);
    const auto outline = CutoutOutlineOf(image.get());
    std::size_t points = 0;
    for (const auto& polyline : outline) points += polyline.size();
    state.counters["points"] = double(points);

    CutoutTweak tweak({item});
    CTweakCursor& cursor = tweak.showHandles();
    cursor.setKeys({.option = true});
    // The cutout was placed at Middle by its hook. If something else is grabbed there, the cursor
    // to be measured isn't the one meant, so the run ends with an error.
    if (cursor.grab(*view, Middle) != TweakHandle::Hook) return state.SkipWithError("no handle there");
    const auto dragged = GetPseudoCursor();
    const auto still = PolyOutline3dPC::create(outline, *view, TweakedCutout(item).toWorld);

    Platform::BitmapContext context(1200, 900, Platform::PixelForm::RgbaPremultiplied);
    int step = 0;
    const auto draw = [&](PseudoCursor& what) {
        context.beginPath();
        // Both ways share step, which rises with each draw, so that no draw stands where the one
        // before it did: the dragged outline goes to x 2001, the still one to 2002, the dragged
        // one to 2003.
        what.draw(context, {Middle.x + ++step % 40, Middle.y - 10}, *view);
        context.strokePath();
    };
    CompareWithPlain<ProcessorTime>(
        state, [&] { draw(*dragged); }, [&] { draw(*still); });
    // Gives up the current cursor while tweak still exists.
    SetPseudoCursor(nullptr);
}

void TenCutouts(benchmark::State& state) {
    const auto image = picture(1000, 1000, 0);
    CFloatingCutoutImp& placed = *PlacedCutouts(view->document());
    CutoutSet cutouts;
    const auto placeAll = [&] {
        // Four to a row and a thousand pixels apart, so that they fit into 4000 × 3000 without
        // overlapping: number 9 lies around (1500, 2500).
        for (int i = 0; i < 10; ++i)
            cutouts.insert(place(image, {500 + 1000 * (i % 4), 500 + 1000 * (i / 4)}, 1000));
    };
    CompareWithPlain<ProcessorTime>(
        state,
        [&] {
            // Making and destroying the tweak counts into the time.
            CutoutTweak tweak(cutouts);
            tweak.nudge(CutoutTweak::Axis::Across, 50, *view);
        },
        placeAll,
        [&] {
            // The plain way leaves ten more cutouts behind, so each round first removes them all
            // and starts with ten new ones. None of this is timed.
            placed.removeAll();
            placed.clearPendingChanges();
            cutouts.clear();
            placeAll();
            view->document().paintingState.undoBuffer()->record(1);
        });
    // Removes what the plain way placed last, so that the room is left without cutouts.
    placed.removeAll();
}

struct Program : ::Testing::Session {
    Program() {
        ResetToolPipeline();
        document = ::Testing::openRoom({CameraKind::Perspective, 4000, 3000});
        // A plain pointer to the document's first view, so the document has to stay open while the
        // benchmarks run. It is closed in the destructor.
        view = document->views().front().get();
    }
    ~Program() { document->closeWindows(); }
    Zuv::Handle<MacVumoDocument> document;
};

}  // namespace

// Few rounds, or the plain ways that they are compared with would take half a minute.
BENCHMARK(DraggedOutline)->Iterations(100)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(TenCutouts)->Iterations(1)->Unit(benchmark::kMillisecond)->UseManualTime();

int main(int argc, char** argv) { return RunWithProgram<Program>(argc, argv); }
