#include "tarvek/view/viewparameters.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "zuvcore/rounding.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr double degree = std::numbers::pi / 180;

bool tooShort(const Vector<3>& v) { return dot(v, v) < 1e-12; }

// By what the lens of a view has to be multiplied so that it reaches to the picture's corner.
double lensFactor(std::int32_t fit, double width, double height) {
    const double diagonal = std::hypot(width, height);
    return fit == 1 ? diagonal / height : fit == 2 ? diagonal / width : 1;
}

bool isSize(double value) { return std::isfinite(value) && value > 0; }

}  // namespace

Vector<3> ViewParameters::direction() const {
    const Vector<3> d = target - eye;
    return tooShort(d) ? Vector<3>{0, 0, 1} : d;
}

ViewParameters::Orbit ViewParameters::orbitAngles() const {
    const Vector<3> d = target - eye;
    if (tooShort(d)) return {};
    return {std::atan2(-d.x, -d.y) / degree, -std::asin(std::clamp(d.unit().z, -1.0, 1.0)) / degree};
}

void ViewParameters::orbitTo(Orbit angles) {
    const double a = angles.azimuth * degree, e = angles.elevation * degree;
    // Straight above the target, too, the eye tells how the picture is turned, also when files round it.
    const double sideways = std::max(std::cos(e), 1e-6);
    const Vector<3> outwards{sideways * std::sin(a), sideways * std::cos(a), std::sin(e)};
    eye = target + eye.distance(target) * outwards;
    centreShiftX = centreShiftY = 0;
}

void ViewParameters::setFromNamedView(const Point<3>& modelCentre, double modelSize,
                                      const Zuv::NamedView& named, int& width, int& height,
                                      bool adoptAspect) {
    if (adoptAspect && isSize(named.aspect)) {
        const double rows = std::sqrt(double(width) * height / named.aspect);
        // A thin view of a file mustn't ask for more.
        width = std::clamp(Zuv::RoundToPixel(named.aspect * rows), 1, LongestSide);
        height = std::clamp(Zuv::RoundToPixel(rows), 1, LongestSide);
    }
    Point<3> itsTarget = ToPoint(named.direction);
    // One step ahead of the eye it only tells the way, as of cameras in FBX files. Beside the model's middle
    // one can walk towards it, and turn around it.
    constexpr double rounding = 1e-6;
    if (const Vector<3> ahead = itsTarget - named.eye;
        !named.parallel && std::abs(ahead.length() - 1) < rounding)
        itsTarget = named.eye + ahead * std::max(dot(modelCentre - named.eye, ahead), modelSize / 10);
    const Vector<3> back = named.eye - itsTarget;
    Vector<3> right = Vector<3>{0, 0, 1}.cross(back);
    if (right.length() < 1e-9 * back.length()) right = Vector<3>{0, 1, 0}.cross(back);
    right.normalise();
    Vector<3> up = back.cross(right);
    up.normalise();
    const Vector<3> moved = right * named.centre.x + up * named.centre.y;
    eye = ToPoint((named.eye + moved - modelCentre) / modelSize);
    target = ToPoint((itsTarget + moved - modelCentre) / modelSize);

    parallel = named.parallel;
    // In a parallel view both may stand anywhere along the way of looking.
    if (parallel && back.length() > 0) {
        const Vector<3> towardsEye = back.unit();
        // Plans of drawings look at height 0, which may lie far below the model: turned around that, the view
        // would lose it.
        const double offset = dot(ToVector(target), towardsEye);
        if (std::abs(offset) > 1) target -= towardsEye * offset;
        eye = target + towardsEye * ParallelLens;  // a perspective will show the target just as large
    }
    perspectiveKind = parallel            ? Ordinary
                      : named.lens == 102 ? UprightPicture
                      : named.lens == 101 ? AxisPicture
                                          : Ordinary;
    const double itsLens = named.halfSize * lensFactor(named.fit, width, height) *
                           (parallel ? 1 / (modelSize * ParallelLens) : 1);
    if (named.fit >= 0 && named.fit <= 2 && isSize(itsLens)) lens = itsLens;
    centreShiftX = named.shiftX;
    centreShiftY = named.shiftY;
}

bool ViewParameters::looksLike(const ViewParameters& o) const {
    const auto near = [](double a, double b) { return std::abs(a - b) <= 0.001; };
    // The nearer one looks, the more a short way changes.
    const double reach = std::min(parallel ? lens * ParallelLens : eye.distance(target), 1.0);
    const auto nearPoint = [&](const Point<3>& a, const Point<3>& b) {
        const Vector<3> moved = (b - a) / reach;
        return a == b || (near(moved.x, 0) && near(moved.y, 0) && near(moved.z, 0));
    };
    // From above, a turn of the picture hardly moves the eye.
    const double turned = std::remainder(orbitAngles().azimuth - o.orbitAngles().azimuth, 360);
    return near(ambientUp, o.ambientUp) && near(ambientDown, o.ambientDown) && nearPoint(eye, o.eye) &&
           nearPoint(target, o.target) && std::abs(turned) < 0.5 && near(lens / o.lens, 1) &&
           lights == o.lights && parallel == o.parallel && perspectiveKind == o.perspectiveKind &&
           smooth == o.smooth && shadows == o.shadows;
}
