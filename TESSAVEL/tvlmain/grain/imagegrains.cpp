/*
 * Weakens a stroke's coverage by the alpha of an image, which lies flat on the picture or stands
 * around the camera as a cube. beginStroke works out what holds for the whole stroke, such as
 * frame, hook or camera, and processRow goes by it for each covered pixel, so the order matters.
 * patternAt needs nothing from a stroke and looks straight ahead with the plain settings.
 */
#include "tvlmain/grain/imagegrains.h"

#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/grain/graintable.h"
#include "tvlmain/texture/rolledpanorama.h"
#include "tvlmain/texture/textureplacement.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/thumb.h"

using Zuv::Point;
using Zuv::Vector;

RasterGrain::RasterGrain(const Zuv::Handle<RasterTexture>& itsImage, const GrainSettings& from)
    : image(itsImage), settings(from), curve(from.bias, from.invert) {}

double RasterGrain::scale() const {
    // Taken from the table's range, which begins at 1e-10: beginStroke divides by what comes of
    // this, so it may not be zero.
    return float(RowOf<&GrainSettings::scale>(GrainTable).nearest(settings.scale));
}

void RasterGrain::beginStroke(int x, int y, VumoDocument& document) {
    faceSize = document.isCubeMap() ? document.projection()->faceSize() : 0;
    double pixelWidth = scale(), pixelHeight = pixelWidth;
    if (settings.mode == GrainSettings::AcrossPicture) {
        // Once across the picture or, in a panorama, once around and from pole to pole.
        const RolledPanorama rolled(std::max(faceSize, 1));
        // Across a picture 80 wide, an image 2 wide at scale 1 gets 40 pixels for a texel.
        pixelWidth *= (faceSize != 0 ? rolled.width() : document.width()) / image->width();
        pixelHeight *= (faceSize != 0 ? rolled.height() : document.height()) / image->height();
    }
    origin = {};
    // The hook is then measured from the stroke's first pixel. In a panorama that is a place on
    // the rolled out picture, the plane in which placeInPanorama looks things up.
    if (settings.hookFloat)
        origin = faceSize != 0
                     ? RolledPanorama(faceSize).at(CubePixelToDirection(faceSize, PixelPoint{x, y}), 0)
                     : Point<2>{double(x), double(y)};
    frame = frameFor(pixelWidth, pixelHeight, origin);
    // The share of a texel that a pixel spans, by the diagonal: 10 by 10 pixels for a texel give 1
    // / 14.14, about 0.07.
    footprint = 1 / std::hypot(pixelWidth, pixelHeight);
    mapping = PlaneMapping(frame);
    image->setRepeats(settings.repeatX, settings.repeatY);
    // Goes by the frame, footprint and mapping of this stroke, so it has to come after them.
    const Point<2> start = faceSize != 0 ? placeInPanorama(x, y).texel : mapping.textureAt(x, y);
    image->anchor(TexelInShownCopy(start, settings.hookFloat));
}

FlatFrame RasterGrain::frameFor(double pixelWidth, double pixelHeight, const Point<2>& at) const {
    return {pixelWidth, pixelHeight, settings.angle, {settings.hookX, settings.hookY}, at};
}

RasterGrain::Place RasterGrain::placeInPanorama(int x, int y) const {
    // With length 1, the hypot of x and z below is the cosine of the height above the horizon. At
    // 60 degrees it is 0.5 and doubles the footprint; at a pole the pixel's angle takes over as
    // divisor.
    const Vector<3> d = CubePixelToDirection(faceSize, PixelPoint{x, y}).unit();
    const RolledPanorama rolled(faceSize);
    // What doesn't begin with the stroke begins ahead, and goes on from there to the right.
    const Point<2> at = rolled.at(d, settings.hookFloat ? origin.x : rolled.width() / 2);
    // Towards the poles a pixel sees ever more of its width.
    return {frame.at(at.x, at.y), footprint / std::max(std::hypot(d.x, d.z), rolled.pixelAngle())};
}

void RasterGrain::processRow(StageRow& row, int first, int end) {
    for (int i = first; i < end; ++i) {
        // Put this way round, it also passes over a coverage that is not a number.
        if (!(row.coverage[i] > 0)) continue;
        TextureSample sample;
        if (faceSize == 0) {
            sample = mapping.sample(*image, row.x + i, row.y);
        } else {
            const Place at = placeInPanorama(row.x + i, row.y);
            image->sample(sample.colour, sample.alpha, at.texel.x, at.texel.y, at.footprint);
        }
        row.coverage[i] *= curve(sample.alpha);
    }
}

void RasterGrain::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) {
    // Stands until the function returns, so that the base class draws with the image anchored at
    // the plain hook.
    const AnchoredForSwatch anchored(*image, {settings.hookX, settings.hookY});
    PatternGrain::drawSwatch(width, height, pixels, a, b);
}

Zuv::Handle<Thumb> RasterGrain::thumbnail(ThumbInfo& info) {
    const AnchoredForSwatch anchored(*image, {settings.hookX, settings.hookY});
    return PatternGrain::thumbnail(info);
}

// Takes neither the stroke's origin nor the span across the picture into account.
float RasterGrain::patternAt(int column, int row, int, int) const {
    return curve(PlaneMapping(frameFor(scale(), scale())).sample(*image, column, row).alpha);
}

// ---- Panoramas ----

void CubeGrain::beginStroke(int, int, VumoDocument& document) {
    view = document.projection();
    eye = document.camera.eye;
}

float CubeGrain::grainAt(const Vector<3>& direction, double footprint) const {
    RgbPixel colour;
    float alpha = 1;
    texture->sample(colour, alpha, direction.x, direction.y, direction.z, footprint);
    return curve(alpha);
}

void CubeGrain::processRow(StageRow& row, int first, int end) {
    for (int i = first; i < end; ++i) {
        if (!(row.coverage[i] > 0)) continue;
        const int x = row.x + i;
        if (view->isCubeMap()) {  // as the camera has it; the texture has z up
            const Vector<3> d = CubePixelToDirection(view->faceSize(), PixelPoint{x, row.y}).unit();
            // A face reaches from -1 to 1 at distance 1, so a pixel is 2 / faceSize wide: 0.0625
            // for 32.
            row.coverage[i] *= grainAt({d.x, d.z, d.y}, 2.0 / view->faceSize());
        } else {
            // The direction keeps its length, and the footprint is the step to the next pixel at
            // the same depth, so both are in the same measure.
            const Point<3> at = view->pixelToWorld(x, row.y, row.depth[i]);
            row.coverage[i] *= grainAt(at - eye, at.distance(view->pixelToWorld(x + 1, row.y, row.depth[i])));
        }
    }
}

float CubeGrain::patternAt(int column, int row, int width, int height) const {
    // Looks along y with z up. In a swatch of 60 by 60 the edges lie 30 aside and 20 ahead, some
    // 56 degrees from the middle.
    return grainAt({column - width / 2.0, std::min(width, height) / 3.0, height / 2.0 - row}, 1);
}
