// The types of fog that go from none to full along a direction.
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/fog/fogmeasure.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// Adding the three components tests them in one go: a NaN or an infinity in one of them leaves the
// sum not finite. Then the z axis stands in, so the caller still gets a usable direction.
Vector<3> directionOf(const Vector<3>& v) {
    const Vector<3> unit = v.unit();
    return std::isfinite(unit.x + unit.y + unit.z) ? unit : Vector<3>{0, 0, 1};
}

// Where rays hit nothing, they count as going on for ever.
std::unique_ptr<FogMeasure> alongDirection(const Zuv::Handle<ViewProj>& view, const Vector<3>& direction,
                                           const FogRamp& ramp) {
    // Captured by value, since the measure is used after this call has returned and references to
    // the arguments would dangle.
    return MakeDepthFog([=](int x, int y, std::uint32_t code) {
        const auto placeAt = [&](std::uint32_t depth) {
            return dot(ToVector(view->pixelToWorld(x, y, depth)), direction);
        };
        if (code != NoDepth) return ramp(placeAt(code));
        // Two places on the same ray tell whether it runs up or down the direction. With none at
        // 2000 and full at 500 the ramp falls, so a ray that goes down ends in full fog, 1, and
        // one that goes up in 0.
        const double far = placeAt(NoDepth), ahead = far - placeAt(NoDepth / 2);
        // The ray runs square to the direction and keeps one place at every depth, so the ramp can
        // judge that.
        if (ahead == 0) return ramp(far);
        return (ahead < 0) == ramp.falls() ? 1.0 : 0.0;
    });
}

std::unique_ptr<FogMeasure> byDepth(const FogSettings& s, const Zuv::Handle<ViewProj>& view,
                                    const ProjectionParams& camera, double unit) {
    // The ends of the ramp are turned into depth codes once, which spares each pixel the way back
    // to world units. They may be negative: none = 0 lies before the near plane if nearDepth is
    // above 0.
    const double codes = 1 / DepthUnit(camera);
    const auto codeOf = [&](double millimetres) { return (millimetres / unit - camera.nearDepth) * codes; };
    const FogRamp ramp{codeOf(s.none), codeOf(s.full)};
    return MakeDepthFog([=](int x, int y, std::uint32_t code) {
        // Endlessly far is beyond both ends, so what counts is which of them is the farther. Equal
        // ends don't fall and give 1.
        if (code == NoDepth) return ramp.falls() ? 0.0 : 1.0;
        return ramp(view->seamlessDepth(x, y, code));
    });
}

std::unique_ptr<FogMeasure> alongImage(const FogSettings& s, const Zuv::Handle<ViewProj>& view) {
    if (!view->isCubeMap()) {
        // The step needs no unit length, because pixels and ends are measured with the same one.
        // With full2D {0, 200} and none2D {0, 0} the ramp goes from 0 to 40000, and row 100 gives
        // 20000: half.
        const Vector<2> step{double(s.full2D.x) - s.none2D.x, double(s.full2D.y) - s.none2D.y};
        const auto placeOf = [step](double x, double y) { return step.x * x + step.y * y; };
        const FogRamp ramp{placeOf(s.none2D.x, s.none2D.y), placeOf(s.full2D.x, s.full2D.y)};
        return MakePixelFog([=](int x, int y) { return ramp(placeOf(x, y)); });
    }
    // On a cube map neighbouring directions can lie on distant pixels, so the gradient is measured
    // between viewing rays instead.
    const Vector<3> full = view->viewingRay(s.full2D.x, s.full2D.y).unit(),
                    none = view->viewingRay(s.none2D.x, s.none2D.y).unit();
    const Vector<3> direction = directionOf(full - none), middle = (full + none) * 0.5;
    // As both rays have length 1, middle stands square to direction and the ends lie evenly about
    // 0: at -0.71 and 0.71 for rays 90 degrees apart.
    const FogRamp ramp{dot(none, direction), dot(full, direction)};
    return MakePixelFog([=](int x, int y) {
        // On the plane between the two; what looks away from it, goes by the side to which it looks.
        const Vector<3> ray = view->viewingRay(x, y);
        // The quotient stretches the ray until it meets the plane through both ends, so its own
        // length cancels out. Without abs, rays that look away would swap sides.
        return ramp(dot(ray, direction) * dot(middle, middle) / std::abs(dot(ray, middle)));
    });
}

}  // namespace

// Lengths of the settings are divided by unit, because places are measured in world units: with 2
// mm to a unit, none = 2000 becomes 1000. Types without a case of their own fade by depth.
std::unique_ptr<FogMeasure> MakeLinearFog(const FogSettings& s, VumoDocument& document) {
    const Zuv::Handle<ViewProj> view = document.projection();
    const double unit = MillimetresPerWorldUnit(document.camera);
    switch (s.fogType) {
        case FogSettings::FogHeight:
            return alongDirection(view, {0, 0, 1}, {s.none / unit, s.full / unit});
        case FogSettings::FogPoints: {
            const Vector<3> direction = directionOf(s.fixed ? s.axis : s.fullPoint - s.nonePoint);
            return alongDirection(
                view, direction,
                {dot(ToVector(s.nonePoint), direction) / unit, dot(ToVector(s.fullPoint), direction) / unit});
        }
        case FogSettings::FogElevation: {
            const Vector<3> axis = directionOf(s.elevAxis);
            // The cosine between ray and axis, -1 to 1, is no length and so isn't divided by unit.
            // By default a ray square to the axis gives 0, halfway between none and full.
            const FogRamp ramp{s.noneElev, s.fullElev};
            return MakePixelFog([=](int x, int y) { return ramp(dot(view->viewingRay(x, y).unit(), axis)); });
        }
        case FogSettings::FogImageGradient:
            return alongImage(s, view);
        default:
            return byDepth(s, view, document.camera, unit);
    }
}
