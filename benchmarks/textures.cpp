// Rows of a stroke that lay a picture onto a room of 1920 × 1080 pixels, against a loop that looks up one
// texel for each pixel's point in the world.
#include <functional>
#include <vector>

#include "ratio.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/texture/texturetool2d.h"
#include "tvlmain/texture/texturetool3d.h"
#include "tvlmain/texture/texturetoolplane.h"

namespace {

// Lays a tiled picture over the whole view, row by row through the tool's processRow, against
// plainLoop, which goes from depth to world point to texel. The benchmarks onSurfaces and flat
// differ in the tool they make, and hand its maker to layTexture, which builds the Room, begins
// the stroke and compares. Both ways write into the Room's single row of colours, each row over
// the last. Side must stay a power of two, since plainLoop wraps by masking with Side - 1.
constexpr int Width = 1920, Height = 1080, Side = 512;

Zuv::Handle<RasterTexture> picture() {
    RasterArray image;
    image.width = image.height = Side;
    // The lowest byte of the number and the one above it become the first two components: pixel
    // 513 gets 1 and 2.
    for (int i = 0; i < Side * Side; ++i) image.colour.push_back({std::uint8_t(i), std::uint8_t(i >> 8), 0});
    return MakeTexture(image, TextureKind::Tiled);
}

class Room {
public:
    Room() { MakeRoom(document, {CameraKind::Perspective, Width, Height}); }

    void lay(TextureTool& tool) {
        for (int y = 0; y < Height; ++y) {
            // The tool gets a writable pointer to the coverage, so each row is set to full
            // coverage again.
            std::fill(coverage.begin(), coverage.end(), 1.0f);
            StageRow row;
            row.document = &document;
            row.y = y;
            row.count = Width;
            row.colour = colour.data();
            row.coverage = coverage.data();
            tool.processRow(row, 0, Width);
        }
        benchmark::DoNotOptimize(colour.data());
    }
    void plainLoop(const std::vector<RgbPixel>& texels) {
        const auto projection = document.projection();
        TileBitmapAccess<std::uint32_t> depths(document.baseDepth);
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x) {
                const Zuv::Point<3> p = projection->pixelToWorld(x, y, depths.read(x, y));
                // The mask wraps negative coordinates too: the point (513.7, -1.2) gives 1 and
                // 511, so texel 1 * 512 + 511 = 1023.
                colour[std::size_t(x)] =
                    texels[std::size_t(int(p.x) & (Side - 1)) * Side + (int(p.y) & (Side - 1))];
            }
        benchmark::DoNotOptimize(colour.data());
    }

    TestDocument document;
    std::vector<RgbPixel> colour = std::vector<RgbPixel>(Width);
    std::vector<float> coverage = std::vector<float>(Width);
};

void layTexture(benchmark::State& state, const std::function<Zuv::Handle<TextureTool>()>& make) {
    Room room;
    const auto tool = make();
    // The stroke begins before the first processRow and outside the timing.
    tool->beginStroke(Width / 2, Height - 10, room.document);
    // One colour will do, as the loop does the same work whatever the texels hold.
    const std::vector<RgbPixel> texels(std::size_t(Side) * Side, RgbPixel{1, 2, 3});
    CompareWithPlain(
        state, [&] { room.lay(*tool); }, [&] { room.plainLoop(texels); });
}

void onSurfaces(benchmark::State& state) {
    layTexture(state, [&]() -> Zuv::Handle<TextureTool> {
        return Zuv::MakeHandle<TextureToolPlane>(
            picture(), SurfaceTexture{.mode = int(state.range(0)), .texelWidth = 4, .texelHeight = 4},
            TextureThreshold());
    });
}
BENCHMARK(onSurfaces)
    ->ArgName("mode")
    ->Arg(SurfaceTexture::Tangent)
    ->Arg(SurfaceTexture::Autowrapped)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();

void flat(benchmark::State& state) {
    layTexture(state, []() -> Zuv::Handle<TextureTool> {
        return Zuv::MakeHandle<TextureTool2d>(
            picture(), FlatTexture{.horizontalScale = 0.3 / Side, .verticalScale = 0.3 / Side},
            TextureThreshold());
    });
}
BENCHMARK(flat)->Unit(benchmark::kMillisecond)->UseManualTime();

}  // namespace
