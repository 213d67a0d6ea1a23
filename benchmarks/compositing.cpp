// Four full layers of 4000 × 3000 pixels, with depths in a room, become one picture, tile by tile in one
// thread and on all cores. Where pixman is found, it mixes the same colours in one thread for comparison.
#include <algorithm>
#include <limits>
#include <vector>

#ifdef WITH_PIXMAN
#include <pixman.h>
#endif

#include "ratio.h"
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/testing/testroom.h"
#include "zuvvumo/tilememory.h"

namespace {

constexpr int Width = 4000, Height = 3000, Layers = 4;
constexpr std::size_t Pixels = std::size_t(Width) * Height;

// Neither opaque nor empty, so that every pixel is really mixed.
std::vector<RgbaPixel> layerPixels() {
    std::vector<RgbaPixel> pixels(Pixels);
    for (std::size_t i = 0; i < Pixels; ++i)
        pixels[i] = {std::uint8_t(i), std::uint8_t(i >> 3), std::uint8_t(i >> 7), std::uint8_t(64 + i % 128)};
    return pixels;
}

// The least time that the work took so far, in nanoseconds for each pixel of a layer.
template <class Clock>
class Least {
public:
    template <class Work>
    double time(Work work) {
        const auto start = Clock::now();
        work();
        const double seconds = std::chrono::duration<double>(Clock::now() - start).count();
        perPixel = std::min(perPixel, seconds * 1e9 / double(Pixels * Layers));
        return seconds;
    }
    double perPixel = std::numeric_limits<double>::infinity();
};

#ifdef WITH_PIXMAN
// Its pixels have alpha multiplied in, which takes the same time for any picture.
class PixmanLayers {
public:
    void compose() {
        std::fill(picture.begin(), picture.end(), 0);
        for (int i = 0; i < Layers; ++i)
            pixman_image_composite32(PIXMAN_OP_OVER, from, nullptr, to, 0, 0, 0, 0, 0, 0, Width, Height);
    }
    ~PixmanLayers() {
        pixman_image_unref(from);
        pixman_image_unref(to);
    }

private:
    static pixman_image_t* over(std::vector<std::uint32_t>& pixels) {
        return pixman_image_create_bits(PIXMAN_a8r8g8b8, Width, Height, pixels.data(), Width * 4);
    }
    std::vector<std::uint32_t> layer = std::vector<std::uint32_t>(Pixels, 0x80402010u), picture = layer;
    pixman_image_t *const from = over(layer), *const to = over(picture);
};
#endif

template <class Clock, class Compose>
void composeLayers(benchmark::State& state, Compose compose) {
    SetTileFreeListSize(512);  // as the program does
    TestDocument document;
    MakeRoom(document, {.width = Width, .height = Height});
    const std::vector<RgbaPixel> pixels = layerPixels();
    std::vector<std::uint32_t> depths(Width);
    const std::vector<std::uint8_t> opaque(Width, 255);
    document.layers.assign(Layers, DocumentLayer());
    for (DocumentLayer& layer : document.layers) {
        layer.colour = Zuv::MakeHandle<RgbaBitmap>(document);
        layer.depth = Zuv::MakeHandle<ZBitmap>(document);
        layer.depthMask = Zuv::MakeHandle<ByteAlphaBitmap>(document);
        for (int y = 0; y < Height; ++y) {
            layer.colour->writeRow(0, y, std::span(pixels).subspan(std::size_t(y) * Width, Width));
            document.baseDepth->readRow(0, y, depths);
            layer.depth->writeRow(0, y, depths);
            layer.depthMask->writeRow(0, y, opaque);
        }
    }
    document.flattenAll();  // the composite, too, has its memory
    Least<Clock> ours;
#ifdef WITH_PIXMAN
    PixmanLayers peer;
    Least<ProcessorTime> peers;
#endif
    for (auto _ : state) {
        std::fill(document.tileFlags.begin(), document.tileFlags.end(), std::uint8_t(TileOutdated));
        state.SetIterationTime(ours.time([&] { compose(document); }));
#ifdef WITH_PIXMAN
        peers.time([&] { peer.compose(); });
#endif
    }
    state.counters["ns_per_pixel"] = ours.perPixel;
#ifdef WITH_PIXMAN
    state.counters["pixman"] = peers.perPixel;
    state.counters["ratio"] = ours.perPixel / peers.perPixel;
#endif
}

void InOneThread(benchmark::State& state) {
    composeLayers<ProcessorTime>(state, [](VumoDocument& document) {
        for (int t = 0; t < document.tiles.tileCount(); ++t) FlattenDocumentLayers(document, t);
    });
}
void OnAllCores(benchmark::State& state) {
    composeLayers<std::chrono::steady_clock>(state, [](VumoDocument& document) { document.flattenAll(); });
}
BENCHMARK(InOneThread)->UseManualTime()->Unit(benchmark::kMillisecond)->MinTime(2);
BENCHMARK(OnAllCores)->UseManualTime()->Unit(benchmark::kMillisecond)->MinTime(2);

}  // namespace
