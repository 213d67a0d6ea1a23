/*
 * Paints with a texture that lies flat on the picture or, in a panorama, is wrapped around it. A
 * stroke has to start with beginStroke, which settles the placement and derives from it the frame,
 * mapping and footprint that processRow reads for each pixel. Swatches and thumbnails use a
 * mapping of their own and need no stroke.
 */
#include "tvlmain/texture/texturetool2d.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/texture/rolledpanorama.h"
#include "zuvvumo/cubemap.h"

struct TextureTool2d::Place {
    Zuv::Point<2> texel;
    double footprint;
};

TextureTool2d::TextureTool2d(const Zuv::Handle<Texture2d>& itsTexture, const FlatTexture& itsSettings,
                             const TextureThreshold& threshold)
    : texture(itsTexture), settings(itsSettings), paint(itsTexture->channels(), threshold) {}

TextureTool2d::Place TextureTool2d::placeInPanorama(int x, int y) const {
    const Zuv::Vector<3> d = CubePixelToDirection(faceSize, PixelPoint{x, y}).unit();
    const Zuv::Point<2> at = RolledPanorama(faceSize).at(d, placement.imageOrigin.x);
    Place result{frame.at(at.x, at.y), footprint};
    // Towards the poles a pixel sees more of the texture's width.
    const double level = std::max(std::hypot(d.x, d.z), 1e-9);
    // For a unit direction this is about 1, which keeps the factor from falling below that. At 60
    // degrees up, in line with an axis, level is 0.5 and around is 0.5 / 0.25 = 2, so the
    // footprint doubles.
    const double down = std::max(level, 1.0) / (level * level + d.y * d.y);
    const double around = std::max(std::abs(d.x), std::abs(d.z)) / (level * level);
    result.footprint *= std::max(down, around);
    return result;
}

void TextureTool2d::beginStroke(int x, int y, VumoDocument& document) {
    faceSize = document.isCubeMap() ? document.projection()->faceSize() : 0;
    const auto onPicture = [&]() -> Zuv::Point<2> {
        if (faceSize == 0) return {double(x), double(y)};
        return RolledPanorama(faceSize).at(CubePixelToDirection(faceSize, PixelPoint{x, y}), 0);
    };
    // A texture already placed on this document keeps its placement and start, so that strokes
    // join up. Otherwise the tool goes on with its own placement, or a fresh one on another
    // document, and makes it the current one.
    TexturePlacements& placements = TexturePlacements::current();
    if (placements.document() == &document) {
        placement = placements.placement();
        x = placements.start().x;
        y = placements.start().y;
    } else {
        if (placedDocument != document.serialNumber) placement = {};
        if (settings.hookFloats) placement.imageOrigin = onPicture();
        placements.setPlacement(placement, document, {x, y});
    }
    placedDocument = document.serialNumber;

    double width = document.width(), height = document.height();
    if (faceSize != 0) {
        width = 2 * RolledPanorama(faceSize).width();
        height = width / 2;
    }
    // Unless stretched, both scales go by the width, which keeps the image's proportions. At a
    // width of 1000 a scale of 0.002 makes a texel 2 pixels wide, and a pixel covers half a texel.
    const double texelWidth = width * settings.horizontalScale,
                 texelHeight = (settings.stretched ? height : width) * settings.verticalScale;
    footprint = std::min(1 / texelWidth, 1 / texelHeight);
    frame = {texelWidth, texelHeight, settings.angle, settings.hook, placement.imageOrigin};
    mapping = PlaneMapping(frame);
    // Needs the frame and mapping from above. By now x and y are the start that belongs to the
    // placement, which needn't be this stroke's.
    const Zuv::Point<2> start = faceSize != 0 ? placeInPanorama(x, y).texel : mapping.textureAt(x, y);
    texture->anchor(TexelInShownCopy(start, settings.hookFloats));
}

void TextureTool2d::processRow(StageRow& row, int first, int end) {
    for (int i = first; i < end; ++i) {
        // Written this way round, it skips a coverage that is not a number as well as zero.
        if (!(row.coverage[i] > 0)) continue;
        if (faceSize == 0) {
            paint.lay(row, i, mapping.sample(*texture, row.x + i, row.y));
            continue;
        }
        const Place at = placeInPanorama(row.x + i, row.y);
        TextureSample sample;
        texture->sample(sample.colour, sample.alpha, at.texel.x, at.texel.y, at.footprint);
        paint.lay(row, i, sample);
    }
}

// The upper left corner of the picture with the hook in it.
TexturePaint::Sampler TextureTool2d::swatchSampler(double documentWidth) const {
    const PlaneMapping shown(FlatFrame(documentWidth * settings.horizontalScale,
                                       documentWidth * settings.verticalScale, settings.angle,
                                       settings.hook));
    // The mapping is copied into the sampler, which outlives this call.
    return [this, shown](int x, int y) { return shown.sample(*texture, x, y); };
}

void TextureTool2d::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) {
    // Has a name so that it lasts until the swatch is drawn.
    const AnchoredForSwatch anchored(*texture, settings.hook);
    constexpr int withoutDocument = 640;
    const VumoViewBase* view = FrontDocumentView();
    paint.drawSwatch(width, height, pixels, a, b,
                     swatchSampler(view ? view->document().width() : withoutDocument));
}

Zuv::Handle<Thumb> TextureTool2d::thumbnail(ThumbInfo& info) {
    const AnchoredForSwatch anchored(*texture, settings.hook);
    return paint.thumbnail(info, swatchSampler(info.width));
}
