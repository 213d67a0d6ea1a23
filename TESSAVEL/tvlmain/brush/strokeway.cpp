#include "tvlmain/brush/strokeway.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/cubemap.h"
#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"

using Zuv::Vector;

StrokeWay::StrokeWay(const VumoDocument& document, PixelPoint from, PixelPoint to)
    : from_(from), to_(to), length_(std::hypot(double(to.x) - from.x, double(to.y) - from.y)) {
    if (!document.isCubeMap()) return;
    faceSize_ = document.projection()->faceSize();
    ahead_ = CubePixelToDirection(faceSize_, from).unit();
    const Vector<3> end = CubePixelToDirection(faceSize_, to).unit();
    // Opposite pixels have no shortest way: any will do.
    for (const Vector<3>& towards : {end, Vector<3>{1, 0, 0}, Vector<3>{0, 1, 0}}) {
        aside_ = towards - ahead_ * dot(towards, ahead_);
        if (aside_.length() > 1e-9) break;
    }
    aside_ = aside_.unit();
    angle_ = std::atan2(dot(end, aside_), dot(end, ahead_));
    length_ = angle_ * std::max(faceSize_ - 1, 1) / 2;
}

int StrokeWay::steps() const {
    if (faceSize_ > 0) return std::max(Zuv::ToPixel(std::ceil(length_)), 1);
    return std::max({std::abs(to_.x - from_.x), std::abs(to_.y - from_.y), 1});
}

PixelPoint StrokeWay::at(int step) const {
    const double part = double(step) / steps();
    if (step == 0 || step == steps()) return step == 0 ? from_ : to_;
    if (faceSize_ > 0) {
        const double turned = angle_ * part;
        return CubeDirectionToFacePixel(faceSize_,
                                        ToPoint(ahead_ * std::cos(turned) + aside_ * std::sin(turned)));
    }
    return {Zuv::RoundToPixel(from_.x + (double(to_.x) - from_.x) * part),
            Zuv::RoundToPixel(from_.y + (double(to_.y) - from_.y) * part)};
}
