// Four full layers of 4000 × 3000 pixels become one picture.
#include <vector>

#include "ratio.h"
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/testing/testdocument.h"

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

void FourLayers(benchmark::State& state) {
    TestDocument document;
    document.createNew(BlankParams(Width, Height));
    const std::vector<RgbaPixel> pixels = layerPixels();
    document.layers.assign(Layers, DocumentLayer());
    for (DocumentLayer& layer : document.layers) {
        layer.colour = Zuv::MakeHandle<RgbaBitmap>(document);
        for (int y = 0; y < Height; ++y)
            layer.colour->writeRow(0, y, std::span(pixels).subspan(std::size_t(y) * Width, Width));
    }
    document.flattenAll();  // the composite, too, has its memory
    std::vector<RgbaPixel> picture(Pixels);
    CompareWithPlain(
        state,
        [&] {
            std::fill(document.tileFlags.begin(), document.tileFlags.end(), std::uint8_t(1));
            for (int t = 0; t < document.tiles.tileCount(); ++t) FlattenDocumentLayers(document, t);
        },
        [&] {
            std::fill(picture.begin(), picture.end(), RgbaPixel());
            for (int layer = 0; layer < Layers; ++layer)
                for (std::size_t row = 0; row < Pixels; row += Width)
                    BlendRgbaRow(picture.data() + row, pixels.data() + row, 0, 1, 0, Width, 0, 0);
        });
}
BENCHMARK(FourLayers)->UseManualTime()->Unit(benchmark::kMillisecond)->MinTime(2);

}  // namespace
