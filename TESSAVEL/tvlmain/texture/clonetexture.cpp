#include <algorithm>
#include <cmath>
#include <numbers>

#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/texture/capturetexture.h"
#include "tvlmain/texture/surfacerect.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/tilebitmapaccess.h"

using Zuv::Point;

namespace {

constexpr std::uint32_t CloningMessage = 11135;
constexpr int LargestSide = 8192;  // what reaches to the horizon becomes coarser

bool isBeforeEye(const ViewProj& projection, const Point<3>& world) {
    return projection.kind() != ViewProj::Kind::Perspective ||
           projection.toProjection().preMultiply(world).z > 0;
}

// The side of a pixel where the rectangle is seen finest.
double finestPixel(const ViewProj& projection, const SurfaceRect& rect) {
    double finest = INFINITY;
    for (const double across : {0.0, rect.width})
        for (const double along : {0.0, rect.height}) {
            const Point<3> corner = rect.at(across, along);
            if (!isBeforeEye(projection, corner)) continue;
            const Point<3> pixel = projection.worldToPixel(corner);
            const double diagonal =
                corner.distance(projection.pixelToWorld(pixel.x + 1, pixel.y + 1, pixel.z));
            finest = std::min(finest, diagonal * std::numbers::sqrt2 / 2);
        }
    return finest;
}

}  // namespace

std::optional<TextureClone> CloneTexture(VumoDocument& document, PixelPoint first, PixelPoint second) {
    const auto projection = document.projection();
    if (!projection) return {};
    const std::optional<SurfaceRect> found = RectOnSurface(document, first).to(second);
    if (!found) return {};
    const SurfaceRect& rect = *found;
    const double texel =
        std::max(finestPixel(*projection, rect), std::max(rect.width, rect.height) / LargestSide);
    const int width = Zuv::RoundToPixel(rect.width / texel), height = Zuv::RoundToPixel(rect.height / texel);
    if (width < 1 || height < 1) return {};

    const WaitCursorShown waiting;
    const ProgressLevel level(CloningMessage);
    std::vector<RgbPixel> colours(std::size_t(width) * std::size_t(height));
    std::vector<std::uint8_t> alphas(colours.size());
    document.flattenAll();
    TileBitmapAccess<RgbaPixel> picture(document.compositeColour);
    std::size_t i = 0;
    for (int row = 0; row < height; ++row) {
        if (!SetProgress(double(row) / height)) return {};
        for (int column = 0; column < width; ++column, ++i) {
            const Point<3> point = rect.at(column * rect.width / width, row * rect.height / height);
            if (!isBeforeEye(*projection, point)) continue;
            const Point<3> pixel = projection->worldToPixel(point);
            const int x = Zuv::RoundToPixel(pixel.x), y = Zuv::RoundToPixel(pixel.y);
            const RgbaPixel colour = picture.read(x, y);  // clear outside
            colours[i] = {colour.red, colour.green, colour.blue};
            alphas[i] = colour.alpha;
        }
    }
    const auto image =
        Zuv::MakeHandle<MipMap>(std::move(colours), std::move(alphas), false, width, height, true);
    return TextureClone{Zuv::MakeHandle<RasterTexture>(image),
                        rect.width * MillimetresPerWorldUnit(document.camera)};
}
