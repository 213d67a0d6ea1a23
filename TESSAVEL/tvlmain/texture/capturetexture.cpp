#include "tvlmain/texture/capturetexture.h"

#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/texture/reflecter.h"

namespace {

constexpr std::uint32_t CapturingMessage = 10175;

// The picture's colours and coverage within the area, row by row. The planes belong to an image of that
// width.
struct Planes {
    Planes(int itsWidth, int itsHeight)
        : width(itsWidth),
          height(itsHeight),
          colour(std::size_t(width) * std::size_t(height)),
          alpha(std::size_t(width) * std::size_t(height)) {}

    void take(const RgbaBitmap& picture, const Zuv::IntExtent& area) {
        std::size_t i = 0;
        for (int y = area.min.y; y <= area.max.y; ++y)
            picture.visitRow(area.min.x, y, width, [&](std::span<const RgbaPixel> run) {
                for (const RgbaPixel& pixel : run) {
                    colour[i] = {pixel.red, pixel.green, pixel.blue};
                    alpha[i++] = pixel.alpha;
                }
            });
    }

    int width, height;
    std::vector<RgbPixel> colour;
    std::vector<std::uint8_t> alpha;
};

}  // namespace

TextureCapture CaptureTexture(VumoDocument& document, PixelPoint at, const TextureSettings& settings) {
    if (!document.projection() || !document.tiles.contains(at.x, at.y)) return {};
    ClearUserCancel();
    const WaitCursorShown waiting;  // the progress window comes later
    const ProgressLevel level(CapturingMessage);
    ProgressRange progress(0.9);
    Reflecter reflecter(document, at);
    CompositeForCapture(document, reflecter);
    progress.step(1);
    // An uneven mirror throws the light about by a quarter at most.
    const Zuv::IntExtent seen =
        reflecter.finish({.strength = 0.25 * settings.captureDist, .size = settings.captureNoise});
    if (seen.isEmpty() || reflecter.isCancelled()) return {};

    TextureCapture result;
    if (document.isCubeMap()) {
        Planes planes(document.width(), document.height());
        planes.take(*reflecter.picture(), {{0, 0}, {planes.width - 1, planes.height - 1}});
        result.cube = Zuv::MakeHandle<CubeTexture>(std::move(planes.colour), std::move(planes.alpha), false,
                                                   planes.width, planes.height, document.xResolution);
        return result;
    }
    Planes planes(seen.max.x - seen.min.x + 1, seen.max.y - seen.min.y + 1);
    planes.take(*reflecter.picture(), seen);
    result.image = Zuv::MakeHandle<RasterTexture>(
        Zuv::MakeHandle<MipMap>(std::move(planes.colour), std::move(planes.alpha), false, planes.width,
                                planes.height, false),
        document.xResolution, document.yResolution);
    result.texelSize = 1.0 / document.width();
    result.hook = {0.5 - seen.min.x, 0.5 - seen.min.y};
    return result;
}
