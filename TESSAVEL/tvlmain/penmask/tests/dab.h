/*
 * Lays a single dab into plain arrays that tests can read pixel by pixel, and makes the small
 * image that image masks are tested with. LaidDab does all its work in the constructor and keeps
 * no reference to the mask or the document, so a result stays valid when the mask is moved on to
 * another dab.
 */
#pragma once

#include <vector>

#include "tvlmain/document/document.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/penmask/penmask.h"

// A dab as an applicator lays it: the coverage of every pixel of the document.
struct LaidDab {
    // The mask has to be attached already. dabRegion comes before the row calls, since it tells
    // the mask where the dab lies; pixels outside the region keep a coverage of 0.
    LaidDab(PenMask& mask, VumoDocument& document, PixelPoint at)
        : width(document.width()),
          region(mask.dabRegion(at, document)),
          coverage(std::size_t(width) * document.height()),
          colours(coverage.size()) {
        for (int face = 0; face < region.count(); ++face) {
            const Zuv::IntExtent& rect = region[face];
            for (int y = rect.min.y; y <= rect.max.y; ++y) {
                const int count = rect.max.x - rect.min.x + 1;
                float* row = &coverage[std::size_t(y) * width + rect.min.x];
                // coverageRow multiplies what it finds, so the row must hold 1 first.
                std::fill_n(row, count, 1.0f);
                mask.coverageRow(rect.min.x, y, row, 0, count);
                mask.colourRow(rect.min.x, y, &colours[std::size_t(y) * width + rect.min.x], 0, count);
            }
        }
    }

    float at(int x, int y) const { return coverage[std::size_t(y) * width + x]; }
    float at(PixelPoint p) const { return at(p.x, p.y); }
    RgbPixel colourAt(int x, int y) const { return colours[std::size_t(y) * width + x]; }
    double total() const {
        double sum = 0;
        for (const float c : coverage) sum += c;
        return sum;
    }

    // Stays the first member: coverage is sized from it, and colours from coverage.
    int width;
    FaceRects region;
    std::vector<float> coverage;
    std::vector<RgbPixel> colours;
};

// Red on the left half, blue on the right, and a transparent top row.
inline Zuv::Handle<RasterTexture> TwoColouredImage(int width, int height) {
    auto image = Zuv::MakeHandle<RasterArray>();
    image->width = width;
    image->height = height;
    for (int i = 0; i < width * height; ++i) {
        image->colour.push_back(i % width < width / 2 ? RgbPixel{255, 0, 0} : RgbPixel{0, 0, 255});
        image->alpha.push_back(i < width ? 0 : 255);
    }
    return MakeTexture(*image, TextureKind::AsStored);
}
