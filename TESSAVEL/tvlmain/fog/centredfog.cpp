// The types of fog that lie around a centre or a line.
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/fog/fogmeasure.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// From the distance, in ranges. Where nothing is, the distance is infinite.
struct Falloff {
    // A range of 0 or less puts every distance at the full range: the strength is then 1
    // everywhere, or 0 when dense.
    double range;
    bool dense;

    // Range 10 and distance 4 give 0.4, or 0.6 when dense. Beyond the range FogStrength holds the
    // result at 1 or 0.
    double relative(double distance) const {
        const double v = range > 0 ? distance / range : 1;
        return FogStrength(dense ? 1 - v : v);
    }
    double smooth(double distance) const {  // for lines
        const double v = relative(distance);
        // Runs from 0 to 1 like v but bulges between: 0.5 gives 0.5 * 1.25 = 0.625. Its slope
        // falls to 0 at v = 1, so the strength levels out there, at the range or, when dense, at
        // the line itself.
        return v * (1 + v - v * v);
    }
    double nowhere() const { return dense ? 0 : 1; }
};

// A line in space that ends, or not.
struct Segment {
    Point<3> middle;
    Vector<3> direction;
    double half;  // of its length; infinite when it doesn't end

    Segment(const Point<3>& at, const Vector<3>& toEnd, bool infinite)
        : middle(at), direction(toEnd), half(infinite ? INFINITY : toEnd.length()) {
        // Normalising comes after half has taken the length. A line without length becomes a
        // point: with half 0, distance gives the way to the middle.
        if (direction.normalise() == 0 && !infinite) half = 0;
    }
    double distance(const Point<3>& from) const {
        const Vector<3> way = from - middle;
        // Splits the way into a part along the line and one across it, and counts the first only
        // where it passes the end. With half 5, 8 along and 4 across give hypot(4, 3) = 5; an
        // infinite half leaves just the 4.
        const double along = dot(way, direction);
        return std::hypot((way - direction * along).length(), std::max(std::abs(along) - half, 0.0));
    }
};

std::unique_ptr<FogMeasure> aroundPoint(const Zuv::Handle<ViewProj>& view, const Point<3>& centre,
                                        const Falloff& falloff, bool atmospheric) {
    // In an atmospheric fog, a pixel deeper than the centre is judged at the centre's depth. A
    // centre at code 1000 turns 5000 into 1000 and leaves 300 alone. A centre depth of 0 or less
    // gives code 0; one of NoDepth or more, or one that isn't a number, sets no limit.
    const double depth = view->worldToPixel(centre).z;
    const std::uint32_t deepest = !atmospheric || !(depth < NoDepth) ? NoDepth
                                  : depth > 0                        ? std::uint32_t(depth)
                                                                     : 0;
    return MakeDepthFog([=](int x, int y, std::uint32_t code) {
        code = std::min(code, deepest);
        if (code == NoDepth) return falloff.nowhere();
        return falloff.relative(view->pixelToWorld(x, y, code).distance(centre));
    });
}

// Where the view from one point to another passes nearest to the segment.
Point<3> nearestOnView(const Point<3>& from, const Point<3>& to, const Segment& segment) {
    const Zuv::Line<3> view{(to - from).unit(), from};
    // The foot of p on the view, held at the start when p lies behind it.
    const auto nearestTo = [&](const Point<3>& p) {
        return from + view.direction * std::max(dot(p - from, view.direction), 0.0);
    };
    Point<3> onView, onLine;
    Zuv::ClosestPointsOfLines(onView, onLine, view, {segment.direction, segment.middle});
    const double along = dot(onLine - segment.middle, segment.direction);
    if (!std::isfinite(along)) return nearestTo(segment.middle);  // they run side by side
    // The closest points are those of endless lines, so the one on the segment is first pulled
    // back to its end, and then the view's nearest point to that is sought. With half 5, a meeting
    // at 8 along counts as 5.
    return nearestTo(segment.middle + segment.direction * std::clamp(along, -segment.half, segment.half));
}

std::unique_ptr<FogMeasure> aroundSegment(const Zuv::Handle<ViewProj>& view, const Segment& segment,
                                          const Falloff& falloff, bool atmospheric) {
    return MakeDepthFog([=](int x, int y, std::uint32_t code) {
        if (code == NoDepth && !atmospheric) return falloff.nowhere();
        Point<3> at = view->pixelToWorld(x, y, code);
        if (atmospheric) {
            const Point<3> start = view->pixelToWorld(x, y, 0);
            const Point<3> nearest = nearestOnView(start, view->pixelToWorld(x, y, NoDepth), segment);
            // The fog in front of the surface counts, so the point nearest to the line is taken
            // unless the surface hides it. Without a surface it is taken whatever its distance.
            if (code == NoDepth || nearest.distance(start) < at.distance(start)) at = nearest;
        }
        return falloff.smooth(segment.distance(at));
    });
}

std::unique_ptr<FogMeasure> aroundPixel(const Zuv::Handle<ViewProj>& view, PixelPoint centre,
                                        const Falloff& falloff) {
    if (!view->isCubeMap())
        return MakePixelFog([=](int x, int y) {
            return falloff.relative(std::hypot(double(x) - centre.x, double(y) - centre.y));
        });
    // The plane measures in radii of the sphere, and MakeCentredFog gives the range in the same
    // measure: 256 pixels on faces of 1024 make 2 * 256 / 1024 = 0.5.
    const PanoramaPlane plane(view, view->viewingRay(centre.x, centre.y));
    return MakePixelFog([=](int x, int y) {
        Vector<3> offset;
        return plane.offsetAt(x, y, offset) ? falloff.relative(offset.length()) : falloff.nowhere();
    });
}

std::unique_ptr<FogMeasure> aroundImageLine(const FogSettings& s, const Zuv::Handle<ViewProj>& view,
                                            PixelPoint start, const Falloff& falloff) {
    if (!view->isCubeMap()) {
        const PixelPoint middle =
            s.dynamicCentre ? start
                            : PixelPoint{(s.full2D.x + s.none2D.x) / 2, (s.full2D.y + s.none2D.y) / 2};
        // Comes from the settings even when the middle follows the stroke, so the line keeps its
        // length and direction.
        const Vector<3> toEnd =
            Vector<3>{double(s.full2D.x) - s.none2D.x, double(s.full2D.y) - s.none2D.y} * 0.5;
        const Segment line({double(middle.x), double(middle.y), 0}, toEnd, s.infiniteLine);
        return MakePixelFog([=](int x, int y) {
            return falloff.smooth(line.distance({double(x), double(y), 0}));
        });
    }

    // The line lies on the plane that touches the sphere around the eye at the line's middle. When that
    // moves, it keeps its length and the way it leans.
    const Vector<3> full = view->viewingRay(s.full2D.x, s.full2D.y).unit(),
                    none = view->viewingRay(s.none2D.x, s.none2D.y).unit();
    // Two unit rays add up to one half way between them, so both ends lie equally far from the
    // middle and one of them is enough to give the segment.
    const PanoramaAxes own(*view, full + none);
    const PanoramaAxes placed =
        s.dynamicCentre ? PanoramaAxes(*view, view->viewingRay(start.x, start.y)) : own;
    // The end's steps across and down on the line's own plane are repeated on the moved one.
    // Offsets start where the plane touches, so the middle is the origin.
    const Segment line({0, 0, 0}, placed.along(own.at(full)), s.infiniteLine);
    const PanoramaPlane plane(view, placed.ahead);
    return MakePixelFog([=](int x, int y) {
        Vector<3> offset;
        return plane.offsetAt(x, y, offset) ? falloff.smooth(line.distance(ToPoint(offset)))
                                            : falloff.nowhere();
    });
}

}  // namespace

std::unique_ptr<FogMeasure> MakeCentredFog(const FogSettings& s, PixelPoint start, VumoDocument& document,
                                           const Fog::CentreReport& report) {
    const Zuv::Handle<ViewProj> view = document.projection();
    // Settings and reports are in millimetres, the view in world units: with 2 mm to a unit, 10 mm
    // become 5 units.
    const double unit = MillimetresPerWorldUnit(document.camera);
    const auto toWorld = [&](const Point<3>& millimetres) { return ToPoint(ToVector(millimetres) / unit); };
    const auto tell = [&](const Point<3>& centre) {
        if (s.dynamicCentre && report) report(ToPoint(ToVector(centre) * unit), start);
    };
    // The surface under the first pixel of the stroke, be it that of a cutout.
    const auto picked = [&] {
        const SurfaceFrame surface = document.surfaceFrameAt(start, {}, false, nullptr);
        return surface.origin - surface.normal * (s.centrePickOffset / unit);
    };

    const Falloff inSpace{s.range / unit, s.dense};
    // Half a face's side spans as much of the plane as its distance from the eye.
    const Falloff onScreen{view->isCubeMap() ? 2.0 * s.range2D / view->faceSize() : s.range2D, s.dense};
    switch (s.fogType) {
        case FogSettings::FogCentre: {
            const Point<3> centre = s.dynamicCentre ? picked() : toWorld(s.centre);
            tell(centre);
            return aroundPoint(view, centre, inSpace, s.atmospheric);
        }
        case FogSettings::FogLine: {
            const Point<3> centre =
                s.dynamicCentre ? picked() : toWorld(Point<3>::midPoint(s.fullPoint, s.nonePoint));
            tell(centre);
            // The 0.5 leaves the way from the middle to an end: ends 40 mm apart at 2 mm to a unit
            // give 40 * 0.25 = 10 units.
            const Vector<3> toEnd = (s.fullPoint - s.nonePoint) * (0.5 / unit);
            return aroundSegment(view, Segment(centre, toEnd, s.infiniteLine), inSpace, s.atmospheric);
        }
        case FogSettings::FogImageCentre:
            // There is no centre in space here, so the report carries an empty point beside the
            // pixel.
            tell({});
            return aroundPixel(view, s.dynamicCentre ? start : s.centre2D, onScreen);
        // FogImageLine, the last of the four types for which Fog::beginStroke comes here.
        default:
            tell({});
            return aroundImageLine(s, view, start, onScreen);
    }
}
