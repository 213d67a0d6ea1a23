#include "tvlmain/styles/strokerecord.h"

#include <algorithm>

#include "zuvcore/rounding.h"

namespace {

int scaled(int position, int from, int to) {
    return std::clamp(Zuv::RoundToPixel((position + 1.0) / from * to) - 1, 0, to - 1);
}

}  // namespace

std::vector<StrokePoint> StrokeRecord::pointsIn(int otherWidth, int otherHeight) const {
    if (width == otherWidth && height == otherHeight) return points;
    if (width < 1 || height < 1 || otherWidth < 1 || otherHeight < 1) return {};
    std::vector<StrokePoint> there = points;
    for (StrokePoint& p : there) {
        p.x = scaled(p.x, width, otherWidth);
        p.y = scaled(p.y, height, otherHeight);
    }
    return there;
}
