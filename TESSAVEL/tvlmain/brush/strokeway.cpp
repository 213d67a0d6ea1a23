#include "tvlmain/brush/strokeway.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/cubemap.h"
#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"

using Zuv::Vector;

StrokeWay::StrokeWay(const VumoDocument& document, const StrokePoint& from, const StrokePoint& to)
    : from_(from),
      to_(to),
      length_(std::hypot(double(to.x) - from.x, double(to.y) - from.y)),
      steps_(std::max({std::abs(to.x - from.x), std::abs(to.y - from.y), 1})) {
    if (!document.isCubeMap()) return;
    faceSize_ = document.projection()->faceSize();
    ahead_ = CubePixelToDirection(faceSize_, PixelOf(from)).unit();
    const Vector<3> end = CubePixelToDirection(faceSize_, PixelOf(to)).unit();
    // Opposite pixels have no shortest way: any will do.
    for (const Vector<3>& towards : {end, Vector<3>{1, 0, 0}, Vector<3>{0, 1, 0}}) {
        aside_ = towards - ahead_ * dot(towards, ahead_);
        if (aside_.length() > 1e-9) break;
    }
    aside_ = aside_.unit();
    angle_ = std::atan2(dot(end, aside_), dot(end, ahead_));
    length_ = angle_ * std::max(faceSize_ - 1, 1) / 2;
    steps_ = std::max(Zuv::ToPixel(std::ceil(length_)), 1);
}

PixelPoint StrokeWay::pixelAt(int step) const {
    if (step == 0 || step == steps_) return PixelOf(step == 0 ? from_ : to_);
    const double part = double(step) / steps_;
    if (faceSize_ > 0) {
        const double turned = angle_ * part;
        return CubeDirectionToFacePixel(faceSize_,
                                        ToPoint(ahead_ * std::cos(turned) + aside_ * std::sin(turned)));
    }
    return {Zuv::RoundToPixel(from_.x + (double(to_.x) - from_.x) * part),
            Zuv::RoundToPixel(from_.y + (double(to_.y) - from_.y) * part)};
}

StrokePoint StrokeWay::at(int step) const {
    StrokePoint point = to_;
    MoveTo(point, pixelAt(step));
    point.pressure = from_.pressure + (to_.pressure - from_.pressure) * float(step) / float(steps_);
    return point;
}
