/*
 * Changes a view in place to move, turn or zoom it. Coordinates are normalised, with the model's
 * sphere of radius 1 around the origin, so a parallel view comes closer by a smaller lens and a
 * perspective one by a nearer eye. Zooming a shifted picture also needs cameras, to correct its
 * shift.
 */
#include "tarvek/view/navigation.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using Zuv::Point;
using Zuv::Vector;

void StepAlong(ViewParameters& view, bool forward, bool large) {
    const double part = large ? 0.5 : 0.1;
    if (view.parallel) {
        constexpr double narrowest = 1e-6, widest = 1e6;
        view.lens = std::clamp(view.lens * (forward ? 1 - part : 1 + part), narrowest, widest);
        return;
    }
    constexpr double coincident = 1e-6, shortest = 1e-4;  // in radii of the model
    if (view.eye.distance(view.target) < coincident) view.eye = view.target + Vector<3>{0, 0, 10};
    const Vector<3> sight = view.target - view.eye, along = sight.unit();
    // Forward steps stop below 2e-6: half of a shorter way would end within coincident, and the
    // next step would throw the eye 10 radii off.
    const double distance = sight.length();
    if (!forward)  // soon away from what the eye almost touches
        view.eye -= along * std::max(part * distance, shortest);
    else if (distance >= 2 * coincident)
        view.eye += along * (part * distance);
}

void AdvanceToModel(ViewParameters& view, PictureSize output) {
    const double shorter = std::min(output.width, output.height) / std::hypot(output.width, output.height);
    const Vector<3> along = view.direction().unit();
    const Point<3> nearest = view.target - along * dot(ToVector(view.target), along);  // to the middle
    const double radius = ToVector(nearest).length() + 1;  // of the model, as seen from there
    // For 800 by 600 shorter is 0.6. A sphere of this radius around nearest then touches the
    // longer edges of the picture.
    if (view.parallel)
        view.lens = radius / (shorter * ViewParameters::ParallelLens);
    else
        view.eye = nearest - along * (radius / std::sin(std::atan(shorter * view.lens)));
}

void LookAt(ViewParameters& view, const Point<3>& point) {
    const Vector<3> sight = view.direction();
    if (view.parallel) {
        const Vector<3> along = sight.unit();
        // Keeps the target's depth: looking down at {0, 0, 0}, the point {3, 4, 5} gives {3, 4,
        // 0}.
        view.target = point - along * dot(point - view.target, along);
        view.eye = view.target - sight;
    } else if (const Vector<3> toPoint = point - view.eye; toPoint.length() > 0) {
        view.target = view.eye + toPoint.unit() * sight.length();
    }
}

void ZoomBy(ViewParameters& view, double factor, const ModelPlace& place, PictureSize output) {
    constexpr double degree = std::numbers::pi / 180;
    double lens = view.lens * std::max(factor, 0.01);
    // A factor that is not a number passes through std::max and stops here.
    if (!std::isfinite(lens)) return;
    if (!view.parallel) lens = std::clamp(lens, std::tan(5 * degree), std::tan(85 * degree));
    if (lens == view.lens) return;
    const bool isShifted = !view.parallel && (view.centreShiftX != 0 || view.centreShiftY != 0);
    // Has to be made before the lens changes.
    const auto before = isShifted ? CameraForView(place, view, output, output) : nullptr;
    view.lens = lens;
    if (!isShifted) return;
    const double halfWidth = output.width / 2.0, halfHeight = output.height / 2.0;
    const Point<3> middle =
        CameraForView(place, view, output, output)->toView(before->toWorld({halfWidth, halfHeight, -1}));
    // At a width of 800 and a shift of 0.4, halving the lens takes the old middle from 400 to 240,
    // so the shift becomes 0.8.
    view.centreShiftX -= (middle.x - halfWidth) / halfWidth;
    view.centreShiftY -= (middle.y - halfHeight) / halfHeight;
}
