#include <cmath>
#include <numbers>

#include "dwg/entityaxes.h"
#include "dwg/reader/zuvtarvedwgreader.h"
#include "kstnkr/lines/extrusion.h"

// Curves. They become surfaces where they have a thickness, which sweeps them, or are closed.
namespace Zuv {

bool ZuvTarveDWGReader::line(const Point<3>& start, const Point<3>& end) {
    double thickness = 0;
    if (!drawing->thickness(thickness) || isHidden(CurrentLayer())) return true;
    KRLine line;
    AppendTransformedSegment(line, {start, end}, transform);
    EmitOutline(placed(), line);
    return true;
}

bool ZuvTarveDWGReader::solid(const std::array<Point<3>, 4>& corners) {
    if (isHidden(CurrentLayer())) return true;
    KRLine outline;
    for (const Point<3>& corner : corners) outline.addPoint(modelPoint(corner, transform));
    outline.addPoint(outline.point(0));
    EmitOutline(placed(), outline);
    return true;
}

// An arc of the unit circle around the origin, in pieces of at most a half.
static std::vector<BulgeSegment> ArcOfUnitCircle(double start, double sweep) {
    const int pieces = std::abs(sweep) < std::numbers::pi ? 1 : 2;
    const auto at = [&](int i) {
        const double angle = start + sweep * i / pieces;
        return Point<3>{std::cos(angle), std::sin(angle), 0};
    };
    std::vector<BulgeSegment> arc;
    for (int i = 0; i < pieces; ++i)
        arc.push_back({at(i), std::tan(sweep / pieces / 4), {0, 0, 1}, at(i + 1)});
    return arc;
}

bool ZuvTarveDWGReader::arc(const Point<3>& centre, double radius, double startAngle, double endAngle) {
    const Vector<3> normal = drawing->normal();
    double sweep = endAngle - startAngle;
    if (sweep < 0) sweep = std::fmod(sweep, 2 * std::numbers::pi) + 2 * std::numbers::pi;
    return addRound(centre, radius, normal, startAngle, sweep);
}

bool ZuvTarveDWGReader::circle(const Point<3>& centre, double radius, const Vector<3>& normal) {
    return addRound(centre, radius, normal, 0, 2 * std::numbers::pi);
}

bool ZuvTarveDWGReader::addRound(const Point<3>& centre, double radius, const Vector<3>& normal, double start,
                                 double sweep) {
    if (isHidden(CurrentLayer())) return true;
    auto toModel = NonUniformTransform<3>::makeScaling(radius, radius, radius);
    toModel.postMultiply(EntityAxes(normal));
    toModel.postMultiply(UniformTransform<3>::makeTranslation(ToVector(centre)));
    toModel.postMultiply(transform);
    KRLine line;
    for (const BulgeSegment& segment : ArcOfUnitCircle(start, sweep))
        AppendTransformedSegment(line, segment, toModel);
    EmitOutline(placed(), line);
    return true;
}

bool ZuvTarveDWGReader::ellipse(const Point<3>& centre, const Vector<3>& majorAxis, const Vector<3>& normal,
                                double ratio, double startAngle, double endAngle) {
    if (isHidden(CurrentLayer())) return true;
    constexpr double turn = 2 * std::numbers::pi;
    // Back to the angles on the circle that the ellipse is the image of.
    const auto onCircle = [&](double angle) {
        const double result = std::atan2(std::sin(angle), ratio * std::cos(angle));
        return result + turn * std::round((angle - result) / turn);
    };
    const double start = onCircle(startAngle);
    double sweep = onCircle(endAngle) - start;
    if (sweep < 0) sweep = std::fmod(sweep, turn) + turn;
    auto toModel = NonUniformTransform<3>::makeFromRows(majorAxis, normal.cross(majorAxis) * ratio, normal);
    toModel.postMultiply(UniformTransform<3>::makeTranslation(ToVector(centre)));
    toModel.postMultiply(transform);
    KRLine line;
    // Arcs may be a unit off. Found for an ellipse of this size, they are as smooth at every other.
    constexpr double usual = 4e4;
    const double scale = toModel.preMultiply(Vector<3>{1, 0, 0}).length() / usual;
    if (scale == 0) return true;
    toModel.postMultiply(UniformTransform<3>::makeScaling(1 / scale));
    for (const BulgeSegment& segment : ArcOfUnitCircle(start, sweep))
        line.addTransformedArc(segment, toModel);
    line.transform(UniformTransform<3>::makeScaling(scale));
    for (const LinePoint& p : line.points()) checkRange(p.position);
    EmitOutline(placed(), line);
    return true;
}

void ZuvTarveDWGReader::AppendTransformedSegment(KRLine& line, const BulgeSegment& segment,
                                                 const AffineTransform<3>& by) {
    const Point<3> start = modelPoint(segment.start, by), end = modelPoint(segment.end, by);
    const double chord = segment.chord().length();
    if (!segment.isArc() || chord == 0) {
        if (line.pointCount() == 0) line.addPoint(start);
        line.addPoint(end);
        return;
    }
    if (std::abs(segment.bulge) > 1) {
        BulgeSegment first, second;
        segment.split(first, second);
        AppendTransformedSegment(line, first, by);
        AppendTransformedSegment(line, second, by);
        return;
    }
    // How the arc's plane lies in the model, and how it is stretched there: a chord and what is upright on it
    // may become equally long and yet stand askew.
    const Vector<3> along = by.preMultiply(segment.chord() / chord);
    const Vector<3> across = by.preMultiply(segment.normal.cross(segment.chord() / chord));
    const Vector<3> normal = along.cross(across);
    const double a = along.length(), b = across.length();
    if (normal.length() == 0) {
        line.addSegment({start, end});
        return;
    }
    if (std::abs(a - b) < 0.02 * (a + b) && std::abs(dot(along, across)) < 0.04 * a * b) {
        line.addSegment({start, segment.bulge * b / a, normal, end});
        return;
    }
    // It is no arc any more, but short pieces of it nearly are.
    const double angle = segment.includedAngle();
    const int pieces =
        std::max(int(std::lround(circleSegments * std::abs(angle) / (2 * std::numbers::pi))), 1);
    const Point<3> centre = segment.arcCentre();
    const Vector<3> spoke = segment.start - centre, quarter = segment.normal.cross(spoke);
    Point<3> from = segment.start;
    for (int i = 1; i <= pieces; ++i) {
        const double turned = angle * i / pieces;
        const Point<3> to =
            i == pieces ? segment.end : centre + spoke * std::cos(turned) + quarter * std::sin(turned);
        const Vector<3> step = (to - from).unit();
        const double stretch =
            by.preMultiply(segment.normal.cross(step)).length() / by.preMultiply(step).length();
        line.addSegment(
            {modelPoint(from, by), std::tan(angle / pieces / 4) * stretch, normal, modelPoint(to, by)});
        from = to;
    }
}

// A line with a thickness is swept, and gets lids when it is closed. Of others only closed ones have a
// surface.
void ZuvTarveDWGReader::EmitOutline(const Placed& placed, KRLine& line, bool hasLids) {
    line.removeRepeatedPoints();
    if (line.pointCount() < 2) return;
    if (placed.thickness == 0) {
        if (!facetLoops || line.pointCount() < 3 || !line.point(0).coincides(line.lastPoint())) return;
        line.flattenArcs(nullptr, circleSegments);
        std::vector<Point<3>> corners;
        for (const LinePoint& p : line.points().first(line.pointCount() - 1)) corners.push_back(p.position);
        AddPolygonFace(placed.material, corners);
        return;
    }
    if (dot(placed.sweep, placed.sweep) < 1) return;
    Extrudable profile(line, circleSegments, !hasLids, 0.01);
    if (profile.closed) {  // outside is to the right of a line that runs counter-clockwise around the sweep
        Vector<3> area;
        for (std::size_t i = 0; i + 1 < profile.points.size(); ++i)
            area += (profile.points[i] - profile.points[0]).cross(profile.points[i + 1] - profile.points[0]);
        if (dot(area, placed.sweep) < 0) profile.reverse();
    }
    const ExtrudeDisplace displacement(placed.sweep);
    ExtrusionList sweep(profile, displacement, placed.material);
    sweep.extrude(displacement, false);
    FlushSurface(*sweep.surface());
}

}  // namespace Zuv
