#include "tvlmain/filters/randomfilter.h"

#include <algorithm>

#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

namespace {

// An octave that is a quarter as fine weighs half as much. Those that together can't move a pixel by a
// quarter of one are left out, as if the sample were larger.
float smallestSample(float cell, float distance) {
    const float share = std::min(1.0f, 0.25f / std::max(distance, 0.25f));
    return cell * share * share;
}

}  // namespace

RandomFilter::RandomFilter(float cell, float itsDistance, float size, bool restore)
    : BlockFilter(restore, {.blockSize = 32}),
      noise(0.5f, 1 / cell, 0.5f, false),
      distance(itsDistance),
      sampleSize(std::max(size, smallestSample(cell, itsDistance))) {}

void RandomFilter::filter(const Area& area, RgbaPixel* to) const {
    constexpr double ForX = 1.0f / 3, ForY = 4.0f / 3;  // where they cut through the noise
    std::vector<float> across(area.width), down(area.width);
    const auto shift = [&](float value) { return Zuv::RoundToPixel((value * 2 - 1) * distance); };
    for (int y = 0; y < area.height; ++y, to += traits.blockSize) {
        noise.values(area.at.x, area.at.y + y, ForX, sampleSize, across);
        noise.values(area.at.x, area.at.y + y, ForY, sampleSize, down);
        for (int x = 0; x < area.width; ++x) {
            PixelPoint from{area.at.x + x, area.at.y + y};
            const int dx = shift(across[x]), dy = shift(down[x]);
            if (area.picture.faceSize() != 0)
                StepCubePixel(area.picture.faceSize(), from.x, from.y, dx, dy);
            else
                from = {from.x + dx, from.y + dy};
            const bool isInside = area.picture.contains(from.x, from.y);
            to[x] = isInside ? area.inFull(area.picture.at(from.x, from.y)) : Untouched;
            if (isInside && to[x].alpha == 0) to[x] = {};
        }
    }
}
