/*
 * Turns what a mirror at one pixel of a document would show into a texture. A Reflecter is set up
 * for the pixel, the document is composited for it, and its finished picture is then copied into
 * flat colour and alpha planes. These are moved into a cube texture or a raster texture, depending
 * on the kind of document.
 */
#include "tvlmain/texture/capturetexture.h"

#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/texture/reflecter.h"

namespace {

constexpr std::uint32_t CapturingMessage = 10175;

// Of the whole picture, row by row.
struct Planes {
    explicit Planes(const RgbaBitmap& picture)
        : width(picture.width()),
          height(picture.height()),
          colour(std::size_t(width) * std::size_t(height)),
          alpha(colour.size()) {
        // The index runs on across runs and rows, because visitRow may hand over one row in
        // several pieces.
        std::size_t i = 0;
        for (int y = 0; y < height; ++y)
            picture.visitRow(0, y, width, [&](std::span<const RgbaPixel> run) {
                for (const RgbaPixel& pixel : run) {
                    colour[i] = {pixel.red, pixel.green, pixel.blue};
                    alpha[i++] = pixel.alpha;
                }
            });
    }

    // These stay declared before the vectors: members are initialised in the order of declaration,
    // colour is sized from width and height, and alpha from colour.
    int width, height;
    std::vector<RgbPixel> colour;
    std::vector<std::uint8_t> alpha;
};

}  // namespace

TextureCapture CaptureTexture(VumoDocument& document, PixelPoint at, const TextureSettings& settings) {
    if (!document.projection() || !document.tiles.contains(at.x, at.y)) return {};
    const WaitCursorShown waiting;  // the progress window comes later
    const ProgressLevel level(CapturingMessage);
    ProgressRange progress(0.9);
    Reflecter reflecter(document, at);
    CompositeForCapture(document, reflecter);
    progress.step(1);
    // An uneven mirror throws the light about by a quarter at most.
    const Zuv::IntExtent seen =
        reflecter.finish({.strength = 0.25 * settings.captureDist, .size = settings.captureNoise});
    // Nothing reflected and a cancelled run both end in an empty capture, before the picture is
    // touched.
    if (seen.isEmpty() || reflecter.isCancelled()) return {};

    // As large as the document, so that it lies in its place wherever a stroke begins.
    Planes planes(*reflecter.picture());
    TextureCapture result;
    if (document.isCubeMap())
        result.cube = Zuv::MakeHandle<CubeTexture>(std::move(planes.colour), std::move(planes.alpha), false,
                                                   planes.width, planes.height, document.xResolution);
    else
        result.image = Zuv::MakeHandle<RasterTexture>(
            Zuv::MakeHandle<MipMap>(std::move(planes.colour), std::move(planes.alpha), false, planes.width,
                                    planes.height, false),
            document.xResolution, document.yResolution);
    return result;
}
