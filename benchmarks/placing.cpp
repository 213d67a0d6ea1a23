// A picture that is placed in a room and faces the eye, and its shadow, against plain loops that map each
// pixel into the picture and sample it once there.
#include <cmath>

#include "ratio.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutshadow.h"
#include "tvlmain/cutout/litsurfaces.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/testing/viewof.h"
#include "tvlmain/texture/planemapping.h"
#include "zuvcore/rounding.h"

namespace {

// Times how long it takes to place a picture that faces the eye, and to cast its shadow again,
// against sampleOnce(), which looks the picture up once for each pixel of the same area. Room
// holds the document, the view, the picture and the settings. Each benchmark adjusts the settings,
// places one item before the comparison, and takes from it both the area to count and the mapping
// for the plain loop.
constexpr int Side = 1000;

class Room {
public:
    Room() {
        MakeRoom(document, {.width = 4000, .height = 3000});
        document.flattenAll();
        ResetToolPipeline();
        std::vector<RgbPixel> colour(std::size_t(Side) * Side);
        // The first channel repeats every 256 pixels and the second follows the row: pixel 1300
        // gets 20 and 1. The picture is opaque throughout.
        for (std::size_t i = 0; i < colour.size(); ++i)
            colour[i] = {std::uint8_t(i), std::uint8_t(i / Side), 90};
        image = Zuv::MakeHandle<RasterTexture>(Zuv::MakeHandle<MipMap>(
            std::move(colour), std::vector<std::uint8_t>(std::size_t(Side) * Side, 255), false, Side, Side,
            false));
        settings.size = 1500;
        settings.frontal = true;
        // The middle of the edge at y = Side.
        settings.hookPoint = {Side / 2.0, Side, 0};
        EnsureDocumentBuffers(document.paintingState);
    }
    ~Room() { ResetToolPipeline(); }

    // Goes through a whole stroke and leaves a new cutout in the document with each call, so
    // repeated calls pile up unless clear() comes between them. The result is null if the item is
    // of another class.
    Zuv::Handle<CFloatingCutoutItemImp> place() {
        constexpr PixelPoint at{2000, 2300};
        const auto cutout = Cutout::createForImage(image, settings, false);
        cutout->beginStroke(document, view, {at.x, at.y});
        const auto item = cutout->place(
            document, view, document.surfaceFrameAt(at, settings.frameOptions(), false, nullptr), {});
        cutout->endStroke(document, view);
        return dynamic_cast<CFloatingCutoutItemImp*>(item.get());
    }
    // Takes off all that place() has left, so that the next run starts with an empty document. The
    // pending changes are dropped after the removal, not before it.
    void clear() {
        PlacedCutouts(document)->removeAll();
        PlacedCutouts(document)->clearPendingChanges();
    }

    // Declared before the view, which is made from it and has to be destroyed first.
    TestDocument document;
    ViewOf view{document};
    Zuv::Handle<RasterTexture> image;
    CutoutSettings settings;
};

// Does the least that drawing the item could need: one mapping and one sample for each pixel of
// the area, with no blending and no lighting.
void sampleOnce(const Room& room, const CFloatingCutoutItemImp& item, const Zuv::IntExtent& area) {
    const auto placement =
        item.source.placement(item.data().mutableDocument(), item.data().frame, item.settings);
    // u and v are the steps in the room for one pixel of the picture. Dividing by the squared
    // length inverts them: if u is 2 long, across is 0.5 long, and dot(across, u) is 1. This needs
    // u and v to be at right angles. The offsets below make the picture's origin come out as (0,
    // 0).
    const Zuv::Vector<3> origin = ToVector(placement.preMultiply(Zuv::Point<3>{})),
                         u = placement.preMultiply(Zuv::Vector<3>{1, 0, 0}),
                         v = placement.preMultiply(Zuv::Vector<3>{0, 1, 0}), across = u / dot(u, u),
                         down = v / dot(v, v);
    const PlaneMapping mapping(item.data().plane.plane(),
                               {across, down, {-dot(across, origin), -dot(down, origin)}},
                               *room.document.projection());
    for (int y = area.min.y; y <= area.max.y; ++y)
        for (int x = area.min.x; x <= area.max.x; ++x) {
            const Zuv::Point<2> at = mapping.textureAt(x, y);
            RgbPixel colour;
            float alpha = 1;
            room.image->sample(colour, alpha, at.x, at.y, 1);
            // Keeps the compiler from dropping a sample whose result nothing uses.
            benchmark::DoNotOptimize(colour);
            benchmark::DoNotOptimize(alpha);
        }
}

// Where the cutout itself shows.
Zuv::IntExtent extentOf(const Room& room, const CFloatingCutoutItemImp& item) {
    const auto placement =
        item.source.placement(item.data().mutableDocument(), item.data().frame, item.settings);
    // Grows to the box around the four projected corners. Both of its ends belong to it.
    Zuv::IntExtent extent;
    for (const Zuv::Point<3> corner : {Zuv::Point<3>{0, 0, 0}, {Side, 0, 0}, {0, Side, 0}, {Side, Side, 0}}) {
        const Zuv::Point<3> p = room.document.projection()->worldToPixel(placement.preMultiply(corner));
        extent.include({Zuv::RoundToPixel(p.x), Zuv::RoundToPixel(p.y)});
    }
    return extent;
}

void FacingPicture(benchmark::State& state) {
    Room room;
    room.settings.shadows = false;
    // The handle keeps this item usable for the plain loop after clear() has taken it out of the
    // document.
    const auto item = room.place();
    const Zuv::IntExtent area = extentOf(room, *item);
    // One more in each direction, as both ends count: 10 to 19 are 10 pixels.
    state.counters["pixels"] = double(area.max.x - area.min.x + 1) * (area.max.y - area.min.y + 1);
    CompareWithPlain<ProcessorTime>(
        state, [&] { room.place(); }, [&] { sampleOnce(room, *item, area); }, [&] { room.clear(); });
}
BENCHMARK(FacingPicture)->UseManualTime()->Unit(benchmark::kMillisecond);

void ItsShadow(benchmark::State& state) {
    Room room;
    room.settings.shadows = true;
    // Set before place(), as the shadow is cast with the light that the item holds.
    room.document.cutoutDefaults.lightDirection = Zuv::Vector<3>{-0.4, -1, 1.2}.unit();
    const auto item = room.place();
    const auto placement = item->source.placement(room.document, item->data().frame, item->settings);
    // The shadow's own area, on the first face only, rather than that of the picture.
    const Zuv::IntExtent area =
        ShadowCaster(item->data(), placement, item->settings, item->source).region()[0];
    state.counters["pixels"] = double(area.max.x - area.min.x + 1) * (area.max.y - area.min.y + 1);
    const auto cutout = Cutout::createFor(*item);
    CompareWithPlain<ProcessorTime>(
        state,
        [&] {
            // Made anew in each run, so that finding the lit surfaces counts as part of the
            // shadow's time.
            LitSurfaces surfaces(room.document, item->data().light.direction);
            cutout->recastShadow(item, room.view, surfaces);
        },
        [&] { sampleOnce(room, *item, area); });
}
BENCHMARK(ItsShadow)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
