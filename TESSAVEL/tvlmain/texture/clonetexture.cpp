/*
 * Cuts a rectangle out of a surface in the document and straightens it into a repeating texture.
 * The rectangle is found from two pixels, its texel size is chosen from the finest view of its
 * corners, and each texel is then projected back into the flattened picture and blended from the
 * pixels there. Rows are made in bands by separate jobs, while a callback reports progress and
 * notes when the user cancels.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/texture/capturetexture.h"
#include "tvlmain/texture/surfacerect.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/tilebitmapaccess.h"

using Zuv::Point;

namespace {

constexpr std::uint32_t CloningMessage = 11135;
constexpr int LargestSide = 8192;  // what reaches to the horizon becomes coarser

// Behind a perspective eye a point would still project to some pixel, but a wrong one, so callers
// test this before they use worldToPixel. Other kinds of projection have no such limit here.
bool isBeforeEye(const ViewProj& projection, const Point<3>& world) {
    return projection.kind() != ViewProj::Kind::Perspective ||
           projection.toProjection().preMultiply(world).z > 0;
}

// The side of a pixel where the rectangle is seen finest.
double finestPixel(const ViewProj& projection, const SurfaceRect& rect) {
    // Stays infinite when no corner lies before the eye. The texel size is then infinite too, both
    // sides of the image come out as 0, and CloneTexture gives up.
    double finest = INFINITY;
    for (const double across : {0.0, rect.width})
        for (const double along : {0.0, rect.height}) {
            const Point<3> corner = rect.at(across, along);
            if (!isBeforeEye(projection, corner)) continue;
            const Point<3> pixel = projection.worldToPixel(corner);
            // One step right and down at the same depth spans a pixel's diagonal; half the root of
            // two times that is the side. A diagonal of 2.83 gives a side of 2.
            const double diagonal =
                corner.distance(projection.pixelToWorld(pixel.x + 1, pixel.y + 1, pixel.z));
            finest = std::min(finest, diagonal * std::numbers::sqrt2 / 2);
        }
    return finest;
}

// Of the four pixels around a place; clear outside the picture.
WeightedTexel between(TileBitmapAccess<RgbaPixel>& picture, double x, double y) {
    // Written as a negation so that NaN is turned away as well. Positions less than one pixel
    // outside still pass, since they blend with the border.
    if (!(x > -1 && x < picture.bitmap()->width() && y > -1 && y < picture.bitmap()->height())) return {};
    const int left = int(std::floor(x)), top = int(std::floor(y));
    const auto right = float(x - left), below = float(y - top);
    WeightedTexel sum;
    for (const int j : {0, 1})
        for (const int i : {0, 1}) {
            // At x = 2.25, left is 2 and right is 0.25, so columns 2 and 3 weigh 0.75 and 0.25.
            const float weight = (i ? right : 1 - right) * (j ? below : 1 - below);
            const RgbaPixel pixel = weight > 0 ? picture.read(left + i, top + j) : RgbaPixel();
            // Colours are summed multiplied by their alpha, so that clear pixels don't tint the
            // result; colour() divides it out again.
            const float alpha = weight * float(pixel.alpha) / 255;
            sum = sum + WeightedTexel{alpha, alpha * pixel.red, alpha * pixel.green, alpha * pixel.blue};
        }
    return sum;
}

// What the document shows of the rectangle. False when the user cancels.
bool takePixels(VumoDocument& document, const SurfaceRect& rect, Raster& image) {
    document.flattenAll();
    const ViewProj& projection = *document.projection();
    constexpr int band = 64;  // rows that are made at a time
    // Each band has its own access to the picture and writes only its own rows of the image, so
    // bands share nothing that changes.
    const auto makeRows = [&](int top) {
        TileBitmapAccess<RgbaPixel> picture(document.compositeColour);
        std::size_t i = std::size_t(top) * std::size_t(image.width);
        for (int row = top; row < std::min(top + band, image.height); ++row)
            for (int column = 0; column < image.width; ++column, ++i) {
                const Point<3> point =
                    rect.at(column * rect.width / image.width, row * rect.height / image.height);
                // A skipped texel keeps the zero alpha that the image was created with, and so
                // stays clear.
                if (!isBeforeEye(projection, point)) continue;
                const Point<3> pixel = projection.worldToPixel(point);
                const WeightedTexel seen = between(picture, pixel.x, pixel.y);
                image.colour[i] = seen.colour();
                image.alpha[i] = Zuv::RoundToByte(double(seen.alpha) * 255);
            }
        return top;
    };
    bool cancelled = false;
    // The count is rounded up: 130 rows make 3 bands, which begin at 0, 64 and 128. After a
    // cancel, new jobs get the image's height as their top, so their loops end at once.
    RunInOrder((image.height + band - 1) / band,
               [&](int i) {
                   return [&makeRows, top = cancelled ? image.height : i * band] { return makeRows(top); };
               },
               [&](int, int top) { cancelled = cancelled || !SetProgress(double(top) / image.height); });
    return !cancelled;
}

}  // namespace

std::optional<TextureClone> CloneTexture(VumoDocument& document, PixelPoint first, PixelPoint second) {
    const auto projection = document.projection();
    if (!projection) return {};
    const std::optional<SurfaceRect> found = RectOnSurface(document, first).to(second);
    if (!found) return {};
    const SurfaceRect& rect = *found;
    // The larger value wins, so neither side exceeds LargestSide. A rectangle 100000 units wide
    // with pixels of 2 units would need 50000 texels; the limit makes them about 12.2 units and
    // the width 8192.
    const double texel =
        std::max(finestPixel(*projection, rect), std::max(rect.width, rect.height) / LargestSide);
    const int width = Zuv::RoundToPixel(rect.width / texel), height = Zuv::RoundToPixel(rect.height / texel);
    if (width < 1 || height < 1) return {};

    const WaitCursorShown waiting;
    const ProgressLevel level(CloningMessage);
    const std::size_t count = std::size_t(width) * std::size_t(height);
    Raster image{width, height, std::vector<RgbPixel>(count), std::vector<std::uint8_t>(count)};
    if (!takePixels(document, rect, image)) return {};
    const auto texels =
        Zuv::MakeHandle<MipMap>(std::move(image.colour), std::move(image.alpha), false, width, height, true);
    return TextureClone{Zuv::MakeHandle<RasterTexture>(texels),
                        rect.width * MillimetresPerWorldUnit(document.camera)};
}
