#pragma once

#include <array>

#include "zuvcore/geometry.h"

namespace Platform {
class Context;
}
class VumoViewBase;

// Round outlines in the world of a document.

// A quarter of the ellipse around a centre, from one half axis to the other, as a Bézier curve.
template <int N>
std::array<Zuv::Point<N>, 4> QuarterEllipse(const Zuv::Point<N>& centre, const Zuv::Vector<N>& from,
                                            const Zuv::Vector<N>& to) {
    constexpr double k = 0.55;
    return {centre + from, centre + from + to * k, centre + from * k + to, centre + to};
}

// Unit vectors at right angles to a line, as it is seen: the one across the view, the other to the viewer.
struct FacingAxes {
    FacingAxes(const Zuv::Vector<3>& along, const Zuv::Vector<3>& sight);
    Zuv::Vector<3> across, nearer;
};

// A circle that faces the viewer.
void DrawFacingCircle(Platform::Context& context, VumoViewBase& view, const Zuv::Point<3>& centre,
                      const Zuv::Vector<3>& sight, double radius);
// One around a line. The half behind it is dashed.
void DrawRim(Platform::Context& context, VumoViewBase& view, const Zuv::Point<3>& centre,
             const FacingAxes& axes, double radius);
