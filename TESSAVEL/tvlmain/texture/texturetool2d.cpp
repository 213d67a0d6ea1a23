#include "tvlmain/texture/texturetool2d.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvvumo/cubemap.h"

struct TextureTool2d::Place {
    Zuv::Point<2> texel;
    double footprint;
};

TextureTool2d::TextureTool2d(const Zuv::Handle<Texture2d>& itsTexture, const FlatTexture& itsSettings,
                             const TextureThreshold& threshold)
    : texture(itsTexture), settings(itsSettings), paint(itsTexture->channels(), threshold) {}

TextureTool2d::Place TextureTool2d::place(double x, double y) const {
    const double right = x - placement.imageOrigin.x, down = y - placement.imageOrigin.y;
    const double c = settings.angle.cos(), s = settings.angle.sin();
    return {{(c * right + s * down) / texelWidth + settings.hook.x,
             (c * down - s * right) / texelHeight + settings.hook.y},
            std::min(1 / texelWidth, 1 / texelHeight)};
}

namespace {

// Around the vertical axis and down from above, in pixels as large as those in the middle of a face.
Zuv::Point<2> unrolled(const Zuv::Vector<3>& direction, double pixelAngle) {
    return {std::atan2(direction.x, direction.z) / pixelAngle,
            std::atan2(std::hypot(direction.x, direction.z), direction.y) / pixelAngle};
}

double pixelAngle(int faceSize) { return std::atan(2.0 / faceSize); }

}  // namespace

TextureTool2d::Place TextureTool2d::placeInPanorama(int x, int y) const {
    const Zuv::Vector<3> d = CubePixelToDirection(faceSize, PixelPoint{x, y}).unit();
    const Zuv::Point<2> at = unrolled(d, pixelAngle(faceSize));
    Place result = place(at.x, at.y);
    // Towards the poles a pixel sees more of the texture's width.
    const double level = std::max(std::hypot(d.x, d.z), 1e-9);
    const double down = std::max(level, 1.0) / (level * level + d.y * d.y);
    const double around = std::max(std::abs(d.x), std::abs(d.z)) / (level * level);
    result.footprint *= std::max(down, around);
    return result;
}

void TextureTool2d::beginStroke(int x, int y, VumoDocument& document) {
    TexturePlacements& placements = TexturePlacements::current();
    if (placements.document() == &document) {
        placement = placements.placement();
        x = placements.start().x;
        y = placements.start().y;
    } else {
        if (placedDocument != document.serialNumber) placement = {};
        if (settings.hookFloats) placement.imageOrigin = {double(x), double(y)};
        placements.setPlacement(placement, document, {x, y});
    }
    placedDocument = document.serialNumber;

    faceSize = document.isCubeMap() ? document.projection()->faceSize() : 0;
    double width = document.width(), height = document.height();
    if (faceSize != 0) {
        width = 4 * std::numbers::pi / pixelAngle(faceSize);
        height = width / 2;
    }
    texelWidth = width * settings.horizontalScale;
    texelHeight = (settings.stretched ? height : width) * settings.verticalScale;
    const Place start = faceSize != 0 ? placeInPanorama(x, y) : place(x, y);
    texture->anchor(start.texel.x, start.texel.y);
}

void TextureTool2d::processRow(StageRow& row, int first, int end) {
    for (int i = first; i < end; ++i) {
        if (!(row.coverage[i] > 0)) continue;
        const Place at = faceSize != 0 ? placeInPanorama(row.x + i, row.y) : place(row.x + i, row.y);
        TextureSample sample;
        texture->sample(sample.colour, sample.alpha, at.texel.x, at.texel.y, at.footprint);
        paint.lay(row, i, sample);
    }
}

// The upper left corner of the picture with the hook in it.
TextureSample TextureTool2d::swatchSample(int x, int y, double documentWidth) const {
    const double width = documentWidth * settings.horizontalScale,
                 height = documentWidth * settings.verticalScale;
    const double c = settings.angle.cos(), s = settings.angle.sin();
    TextureSample sample;
    texture->sample(sample.colour, sample.alpha, settings.hook.x + (c * x + s * y) / width,
                    settings.hook.y + (c * y - s * x) / height, std::min(1 / width, 1 / height));
    return sample;
}

void TextureTool2d::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) {
    constexpr int withoutDocument = 640;
    const VumoViewBase* view = FrontDocumentView();
    const double documentWidth = view ? view->document().width() : withoutDocument;
    texture->anchor(settings.hook.x, settings.hook.y);
    paint.drawSwatch(width, height, pixels, a, b,
                     [&](int x, int y) { return swatchSample(x, y, documentWidth); });
}

Zuv::Handle<Thumb> TextureTool2d::thumbnail(ThumbInfo& info) {
    texture->anchor(settings.hook.x, settings.hook.y);
    return paint.thumbnail(info, [&](int x, int y) { return swatchSample(x, y, info.width); });
}
