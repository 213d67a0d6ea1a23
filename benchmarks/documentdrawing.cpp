// Drawing a channel of a flat document into a view's buffer, against a loop that does the same from one
// contiguous buffer.
#include <algorithm>
#include <cmath>
#include <vector>

#include "ratio.h"
#include "tvlmain/document/document.h"
#include "zuvvumo/drawable.h"

namespace {

constexpr int Width = 3000, Height = 2000;
// Both corners are inside, hence the - 1.
constexpr Zuv::IntExtent All({0, 0}, {Width - 1, Height - 1});

class BenchmarkDocument : public VumoDocument {
    void setModified(bool) override {}
};

// Puts the blocks that the document hands out together into one picture. Nothing is clipped, so a
// block has to lie within Width and Height.
class ViewBuffer : public ScaledDrawable {
public:
    void drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* source,
                   const TileHandle&) override {
        // Rows of the source are rowLength pixels apart, which may be more than width. A block at
        // 256, 512 begins at pixel 512 * 3000 + 256 = 1536256 of the buffer.
        for (int row = 0; row < height; ++row)
            std::copy_n(source + row * rowLength, width, &pixels[std::size_t(y + row) * Width + x]);
    }
    std::vector<RgbaPixel> pixels = std::vector<RgbaPixel>(std::size_t(Width) * Height);
};

// A document with something in every pixel, and its planes again in one piece.
struct Picture {
    Picture() {
        NewDocumentParams params;
        params.width = Width;
        params.height = Height;
        params.farDepth = 100;
        document.createNew(params);
        TileHandle colourTile, depthTile;
        // Goes row by row, so that pixel x, y is at y * Width + x in the plain lists.
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x) {
                const RgbaPixel pixel{std::uint8_t(x), std::uint8_t(y), std::uint8_t(x * y), 255};
                // Neighbours get very different depths. The largest, 2999 * 1000003 + 1999 * 7919
                // = 3014839078, still fits into 32 bits.
                const auto code = std::uint32_t(x) * 1000003u + std::uint32_t(y) * 7919u;
                *document.baseColour->pixelForWrite(x, y, colourTile) = pixel;
                *document.baseDepth->pixelForWrite(x, y, depthTile) = code;
                colour.push_back(pixel);
                depth.push_back(code);
            }
        // Without layers the composite shows the base alone, the same as the plain copy.
        // Flattening has to follow the writing, as Colour draws the composite.
        document.layers.clear();
        document.prepareForEditing();
        document.flattenAll();
    }
    BenchmarkDocument document;
    std::vector<RgbaPixel> colour;
    std::vector<std::uint32_t> depth;
};
// Made at the first call and shared by both benchmarks, which fetch it before the comparison
// starts, so its making isn't timed.
Picture& picture() {
    static Picture picture;
    return picture;
}

void Colour(benchmark::State& state) {
    Picture& shown = picture();
    ViewBuffer view;
    CompareWithPlain(
        state, [&] { shown.document.drawFlat(view, CompositeColour, All, All); },
        [&] {
            for (int y = 0; y < Height; ++y)
                std::copy_n(&shown.colour[std::size_t(y) * Width], Width,
                            &view.pixels[std::size_t(y) * Width]);
            // Makes the buffer count as read; otherwise the compiler could drop the copying.
            benchmark::DoNotOptimize(view.pixels.data());
        });
}

void Depth(benchmark::State& state) {
    Picture& shown = picture();
    ViewBuffer view;
    CompareWithPlain(
        state, [&] { shown.document.drawFlat(view, BaseDepth, All, All); },
        [&] {
            for (std::size_t i = 0; i < view.pixels.size(); ++i) {
                const std::uint32_t code = shown.depth[i];
                // The root spreads out the small depths: a quarter of the range gives 255 * 0.5,
                // cut to 127. The greatest code gives 255, so the byte can't overflow.
                const auto grey = std::uint8_t(255 * std::sqrt(code / 4294967295.0));
                view.pixels[i] = code == NoDepth ? RgbaPixel{} : RgbaPixel{grey, grey, grey, 255};
            }
            benchmark::DoNotOptimize(view.pixels.data());
        });
}

}  // namespace

BENCHMARK(Colour)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(Depth)->Unit(benchmark::kMillisecond)->UseManualTime();
