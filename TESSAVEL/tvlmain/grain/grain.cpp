#include "tvlmain/grain/grain.h"

#include <algorithm>
#include <vector>

#include "tvlmain/brush/paint.h"
#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/thumb.h"

namespace {

constexpr double NoiseLayer = 1.0f / 3;  // where the picture cuts through the noise

}  // namespace

void PatternGrain::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) {
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column)
            *pixels++ = ColourTowards(a, b, patternAt(column, row, width, height));
}

Zuv::Handle<Thumb> PatternGrain::thumbnail(ThumbInfo& info) {
    const auto thumb = Zuv::MakeHandle<VectorThumb<std::uint8_t>>(info.width, info.height);
    for (int row = 0; row < info.height; ++row)  // the bottom one is stored first
        for (int column = 0; column < info.width; ++column)
            thumb->pixels[std::size_t(info.height - 1 - row) * info.width + column] =
                Zuv::RoundToByte(255 * patternAt(column, row, info.width, info.height));
    info.size = 0;
    info.colourType = ThumbInfo::Grey;
    return thumb;
}

void NoiseGrain::beginStroke(int, int, VumoDocument& document) {
    faceSize = document.isCubeMap() ? document.projection()->faceSize() : 0;
}

void NoiseGrain::processRow(StageRow& row, int first, int end) {
    if (faceSize == 0) {
        std::vector<float> values(std::max(end - first, 0));
        noise->values(row.x + first, row.y, NoiseLayer, 1, values);
        for (int i = first; i < end; ++i) row.coverage[i] *= noise->curveAt(values[i - first]);
        return;
    }
    for (int i = first; i < end; ++i) {
        if (!(row.coverage[i] > 0)) continue;
        // On the sphere around the eye, so that no seam shows.
        const Zuv::Vector<3> d =
            CubePixelToDirection(faceSize, PixelPoint{row.x + i, row.y}).unit() * (faceSize * 0.5);
        row.coverage[i] *= noise->alpha(d.x, d.y, d.z, 1);
    }
}

float NoiseGrain::patternAt(int column, int row, int, int) const {
    return noise->alpha(column, row, NoiseLayer, 1);
}

void RgbGrain::processRow(StageRow& row, int first, int end) {
    const RgbaPixel* const source = fromBase ? row.base : row.composite;
    for (int i = first; i < end; ++i) {
        const RgbaPixel p = source[i];
        row.coverage[i] *= p.alpha == 0 ? 0 : curve(float(p.red + p.green + p.blue) / 765);
    }
}

void RgbGrain::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel) {
    std::fill_n(pixels, std::size_t(width) * height, a);
}

Zuv::Handle<GrainTool> MakeGrain(const GrainSettings& s) {
    switch (s.type) {
        case GrainSettings::Noise:
            return Zuv::MakeHandle<NoiseGrain>(Zuv::MakeHandle<SimpleNoise>(
                s.fractality, 1 / std::clamp(s.scale, 1e-10f, 1e9f), s.bias, s.invert));
        case GrainSettings::Rgb:
            return Zuv::MakeHandle<RgbGrain>(s.invert, s.restore, s.bias);
        default:
            return nullptr;
    }
}
