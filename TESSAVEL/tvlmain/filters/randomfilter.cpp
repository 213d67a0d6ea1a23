#include "tvlmain/filters/randomfilter.h"

#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

RandomFilter::RandomFilter(float cell, float itsDistance, float size, bool restore)
    : BlockFilter(restore, {.blockSize = 32}),
      noise(0.5f, 1 / cell, 0.5f, false),
      distance(itsDistance),
      sampleSize(size) {}

void RandomFilter::filter(const Area& area, RgbaPixel* to) {
    constexpr double ForX = 1.0f / 3, ForY = 4.0f / 3;  // where they cut through the noise
    for (int y = 0; y < area.height; ++y, to += traits.blockSize)
        for (int x = 0; x < area.width; ++x) {
            const PixelPoint at{area.at.x + x, area.at.y + y};
            const auto shift = [&](double z) {
                return Zuv::RoundToPixel((noise.value(at.x, at.y, z, sampleSize) * 2 - 1) * distance);
            };
            const int dx = shift(ForX), dy = shift(ForY);
            PixelPoint from = at;
            if (source.faceSize() != 0)
                StepCubePixel(source.faceSize(), from.x, from.y, dx, dy);
            else
                from = {at.x + dx, at.y + dy};  // beyond the border nothing is painted
            to[x] = source.at(from.x, from.y);
        }
}
