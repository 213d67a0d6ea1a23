#include "tvlmain/grain/imagegrains.h"

#include <cmath>
#include <numbers>

#include "tvlmain/document/document.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/thumb.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// What a pixel in the middle of a panorama's face sees.
double anglePerPixel(int faceSize) { return std::atan(2.0 / faceSize); }

}  // namespace

RasterGrain::RasterGrain(const Zuv::Handle<RasterTexture>& itsImage, const GrainSettings& from)
    : image(itsImage),
      settings(from),
      curve(from.bias, from.invert),
      scaleX(std::clamp(from.scale, 1e-10f, 1e9f)),
      scaleY(scaleX) {}

void RasterGrain::beginStroke(int x, int y, VumoDocument& document) {
    faceSize = document.isCubeMap() ? document.projection()->faceSize() : 0;
    scaleX = scaleY = std::clamp(settings.scale, 1e-10f, 1e9f);
    if (settings.mode == 1) {
        // Once across the picture or, in a panorama, once around and from pole to pole.
        const double round = 2 * std::numbers::pi / anglePerPixel(std::max(faceSize, 1));
        scaleX *= (faceSize != 0 ? round : document.width()) / image->width();
        scaleY *= (faceSize != 0 ? round / 2 : document.height()) / image->height();
    }
    origin = settings.hookFloat ? PixelPoint{x, y} : PixelPoint{};
    image->setRepeats(settings.repeatX, settings.repeatY);
    double footprint;
    const Point<2> start = settings.hookFloat ? Point<2>{} : placeOf(x, y, footprint);
    image->anchor(start.x, start.y);
}

Point<2> RasterGrain::placeAt(double across, double down) const {
    const Zuv::Angle angle = settings.angle;
    return {settings.hookX + (across * angle.cos() + down * angle.sin()) / scaleX,
            settings.hookY + (down * angle.cos() - across * angle.sin()) / scaleY};
}

Point<2> RasterGrain::placeOf(int x, int y, double& footprint) const {
    footprint = 1 / std::hypot(scaleX, scaleY);
    if (faceSize == 0) return placeAt(double(x) - origin.x, double(y) - origin.y);
    const Vector<3> d = CubePixelToDirection(faceSize, PixelPoint{x, y}).unit();
    const double level = std::hypot(d.x, d.z), unit = anglePerPixel(faceSize);
    const double azimuth = std::atan2(d.x, d.z);
    footprint /= std::max(level, unit);  // towards the poles a pixel sees ever more of the image's width
    return placeAt((azimuth < 0 ? azimuth + 2 * std::numbers::pi : azimuth) / unit,
                   std::atan2(level, d.y) / unit);
}

float RasterGrain::grainAt(const Point<2>& place, double footprint) const {
    RgbPixel colour;
    float alpha = 1;
    image->sample(colour, alpha, place.x, place.y, footprint);
    return curve(alpha);
}

void RasterGrain::processRow(StageRow& row, int first, int end) {
    for (int i = first; i < end; ++i) {
        if (!(row.coverage[i] > 0)) continue;
        double footprint;
        const Point<2> place = placeOf(row.x + i, row.y, footprint);
        row.coverage[i] *= grainAt(place, footprint);
    }
}

Zuv::Handle<Thumb> RasterGrain::thumbnail(ThumbInfo& info) {
    image->anchor(settings.hookX, settings.hookY);
    return PatternGrain::thumbnail(info);
}

float RasterGrain::patternAt(int column, int row, int, int) const {
    const double scale = std::clamp(settings.scale, 1e-10f, 1e9f);
    const Zuv::Angle angle = settings.angle;
    return grainAt({settings.hookX + (column * angle.cos() + row * angle.sin()) / scale,
                    settings.hookY + (row * angle.cos() - column * angle.sin()) / scale},
                   1 / scale);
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
            row.coverage[i] *= grainAt({d.x, d.z, d.y}, 2.0 / view->faceSize());
        } else {
            const Point<3> at = view->pixelToWorld(x, row.y, row.depth[i]);
            row.coverage[i] *= grainAt(at - eye, at.distance(view->pixelToWorld(x + 1, row.y, row.depth[i])));
        }
    }
}

float CubeGrain::patternAt(int column, int row, int width, int height) const {
    return grainAt({column - width / 2.0, std::min(width, height) / 3.0, height / 2.0 - row}, 1);
}
