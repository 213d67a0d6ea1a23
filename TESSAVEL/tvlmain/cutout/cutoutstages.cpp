/*
 * Fills rows of pixels for a placed cutout and writes them into its target. A row gets the base
 * colour over white and, if wanted, the depth of the stroke's plane; then the picture or its
 * silhouette scales the coverage and lays its colour; last, both are stored where coverage is
 * left. The stages share the StageRow, whose arrays are indexed from row.x. setPicture must come
 * before the rows of a stroke, and endStroke lets go of picture and silhouette.
 */
#include "tvlmain/cutout/cutoutstages.h"

#include <algorithm>
#include <array>

#include "tvlmain/brush/paint.h"
#include "tvlmain/document/document.h"
#include "tvlmain/edges/edgecache.h"
#include "tvlmain/toolboxstate.h"
#include "zuvvumo/cubemap.h"

namespace {
constexpr double SurfaceTolerance = 0.05;  // in diagonals of a pixel
constexpr float Clear = 0.5f;              // less doesn't belong to a silhouette
}  // namespace

// ---- Effect

void CutoutEffect::beginStroke(int x, int y, VumoDocument& document) {
    plane = WorldPlane(document.surfacePlaneAt(x, y), document, SurfaceTolerance);
}

bool CutoutEffect::strokePlane(Zuv::Plane& result) {
    result = plane.plane();
    return true;
}

void CutoutEffect::processRow(StageRow& row, int first, int end) {
    for (int i = first; i < end; ++i) row.colour[i] = OverWhite(row.base[i]);
    // Where depthAt fails for a covered pixel, the depth becomes 0 rather than staying what the
    // row held.
    if (!(row.requirements & NeedsDepthRow)) return;
    for (int i = first; i < end; ++i)
        if (row.coverage[i] != 0 && !plane.depthAt(row.depthRow[i], row.x + i, row.y)) row.depthRow[i] = 0;
}

// ---- Texture

// What the picture covers, and the line along its edge. Each pixel is sampled once.
class CutoutTexture::Silhouette final : public EdgeCache {
public:
    // The width is odd, so that a band can lie evenly about an edge pixel: a lineWidth of 3 gives
    // 5, the pixel and two on either side. What falls on pixels with no alpha vanishes later, when
    // processRow multiplies the coverage by alphaAt.
    Silhouette(const CutoutPicture& shown, int lineWidth, VumoDocument& document)
        : EdgeCache({.width = 2 * lineWidth - 1}),
          picture(shown),
          sampled(Zuv::MakeHandle<AlphaBitmap>(document)),
          width(document.width()),
          height(document.height()),
          faceSize(document.isCubeMap() ? height : 0) {
        begin(document);
    }

    // 1 inside, less where it is partly covered.
    float alphaAt(int x, int y) {
        // On a cube map one pixel can be reached by several coordinates; the canonical ones give
        // it a single place in the cache.
        const PixelPoint p = faceSize ? CanonicalCubePixel(faceSize, {x, y}) : PixelPoint{x, y};
        if (const float known = sampled.read(p.x, p.y)) return known - 1;
        const float alpha = picture.mapping.sample(*picture.image, p.x, p.y).alpha;
        // Above one half counts as fully inside: 0.7 becomes 1, while 0.3 stays and fades the rim.
        const float result = alpha > Clear ? 1 : alpha;
        sampled.write(p.x, p.y, result + 1);
        return result;
    }

protected:
    void detectRow(int x, int y, std::span<float> strengths) override {
        for (float& strength : strengths) {
            strength = isOnEdge(x, y) ? 1 : 0;
            ++x;
        }
    }

private:
    bool isOnEdge(int x, int y) {
        // An edge pixel is itself inside and has at least one of its four neighbours outside.
        if (alphaAt(x, y) < Clear) return false;
        constexpr std::array<PixelPoint, 4> steps{{{0, -1}, {0, 1}, {-1, 0}, {1, 0}}};
        return std::ranges::any_of(steps, [&](PixelPoint step) {
            PixelPoint p{x + step.x, y + step.y};
            if (faceSize) {
                p = {x, y};
                StepCubePixel(faceSize, p.x, p.y, step.x, step.y);
            }
            // As unsigned, -1 is huge, so one comparison checks both ends. Neighbours beyond the
            // document don't count: a silhouette cut off by its border gets no line there.
            return unsigned(p.x) < unsigned(width) && unsigned(p.y) < unsigned(height) &&
                   alphaAt(p.x, p.y) < Clear;
        });
    }

    const CutoutPicture& picture;
    TileBitmapAccess<float> sampled;  // one more than the alpha; 0 where it isn't known
    const int width, height, faceSize;
};

CutoutTexture::CutoutTexture(const CutoutSettings& itsSettings) : settings(itsSettings) {}
CutoutTexture::~CutoutTexture() = default;

void CutoutTexture::setPicture(const CutoutPicture& shown, VumoDocument& document) {
    picture = shown;
    // The silhouette keeps a reference, so it is given the member and not the argument, which may
    // be gone when rows are processed.
    if (settings.cutoutStyle == CutoutSettings::Outline && picture.image)
        silhouette = std::make_unique<Silhouette>(picture, settings.outlineWidth, document);
}

void CutoutTexture::endStroke() {
    silhouette.reset();
    picture = {};
}

bool CutoutTexture::isShown(int x, int y) const {
    // Both ends of the extent belong to it.
    if (picture.shown.isEmpty()) return true;
    const Zuv::Point<2> at = picture.mapping.textureAt(x, y);
    return at.x >= picture.shown.min.x && at.x <= picture.shown.max.x && at.y >= picture.shown.min.y &&
           at.y <= picture.shown.max.y;
}

void CutoutTexture::processRow(StageRow& row, int first, int end) {
    if (!picture.image) return;
    const float strength = std::clamp(Toolbox().cutoutOpacityFactor(), 0.0f, 1.0f);
    // Opacity acts on the colour only, mixing it with what the row already holds; the coverage is
    // left to the picture's alpha.
    const auto lay = [&](int i, RgbPixel colour) {
        row.colour[i] = strength == 1 ? colour : ColourTowards(row.colour[i], colour, strength);
    };
    // The local arrays use the row's own indices, so end must not exceed this.
    constexpr int widestTile = 256;
    if (!silhouette) {
        const unsigned channels = picture.image->channels();
        std::array<TextureSample, widestTile> samples;
        picture.mapping.sampleRow(*picture.image, row.x + first, row.y,
                                  std::span(samples).subspan(first, end - first));
        for (int i = first; i < end; ++i) {
            if (!(row.coverage[i] > 0)) continue;
            if (!isShown(row.x + i, row.y)) {
                row.coverage[i] = 0;
                continue;
            }
            const TextureSample& sample = samples[i];
            row.coverage[i] *= sample.alpha;
            // A picture without colour changes the coverage alone, and the row keeps its colour.
            if (row.coverage[i] > 0 && (channels & Texture2d::HasColour)) lay(i, sample.colour);
        }
        return;
    }

    std::array<RgbPixel, widestTile> unused;
    std::array<float, widestTile> onLine;
    std::fill(onLine.begin() + first, onLine.begin() + end, 1.0f);
    // The edge stage works on a copy with its own colour and coverage, starting from full
    // coverage, so that the real row isn't touched and onLine afterwards tells where the line is.
    StageRow line = row;
    line.colour = unused.data();
    line.coverage = onLine.data();
    line.requirements = 0;
    silhouette->EdgeCache::processRow(line, first, end);
    for (int i = first; i < end; ++i) {
        const float alpha = silhouette->alphaAt(row.x + i, row.y);
        row.coverage[i] = isShown(row.x + i, row.y) ? row.coverage[i] * alpha : 0;
        // Partly covered pixels belong to the line too: coverage 0.8 with alpha 0.3 leaves 0.24 in
        // the outline's colour.
        if (row.coverage[i] > 0)
            lay(i, alpha < 1 || onLine[i] != 0 ? settings.outlineColour : settings.solidColour);
    }
}

// ---- Blend

void CutoutBlender::processRow(StageRow& row, int first, int end) {
    if (!target) return;
    while (first < end && !(row.coverage[first] > 0)) ++first;
    // Tiles are asked for writing only when something will be written.
    if (first >= end) return;
    TileHandle colourTile, coverageTile;
    RgbPixel* const colour = target->colour()->pixelForWrite(row.x, row.y, colourTile);
    float* const coverage = target->coverage()->pixelForWrite(row.x, row.y, coverageTile);
    for (int i = first; i < end; ++i)
        if (row.coverage[i] > 0) {
            // Values are replaced, not mixed; pixels without coverage keep what the target had.
            colour[i] = row.colour[i];
            coverage[i] = row.coverage[i];
        }
}
