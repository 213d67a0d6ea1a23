/*
 * Multiplies coverage by noise or by the brightness of the picture's own pixels. For noise,
 * beginStroke notes whether the document is a cube map, and processRow then cuts the noise with a
 * plane or with a sphere.
 */
#include "tvlmain/grain/plaingrains.h"

#include <algorithm>
#include <vector>

#include "tvlmain/document/document.h"
#include "zuvvumo/cubemap.h"

namespace {

constexpr double NoiseLayer = 1.0f / 3;  // where the picture cuts through the noise

}  // namespace

void NoiseGrain::beginStroke(int, int, VumoDocument& document) {
    faceSize = document.isCubeMap() ? document.projection()->faceSize() : 0;
}

void NoiseGrain::processRow(StageRow& row, int first, int end) {
    if (faceSize == 0) {
        // A span that ends before it begins would otherwise turn into a huge size.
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
        // Three channels of up to 255 make 765, so the curve gets 0 to 1: 0.4 for a grey of 102.
        // Clear pixels give 0 before the curve is asked, thus also when inverted.
        row.coverage[i] *= p.alpha == 0 ? 0 : curve(float(p.red + p.green + p.blue) / 765);
    }
}

void RgbGrain::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel) {
    std::fill_n(pixels, std::size_t(width) * height, a);
}
