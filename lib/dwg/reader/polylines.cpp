/*
 * Collects a polyline from the calls of the drawing's reader and draws it at the end of its
 * sequence. BeginPolyline resets the shared state in polyline, the vertex calls add to it, and
 * sequenceEnd tidies the vertices, may fit arcs to them and passes them on to be drawn. Each
 * vertex describes the segment that starts at it, so the last one gives only a position. Wide
 * segments are worked out in the polyline's own plane at model size, and emitWide takes their
 * corners to the model.
 */
#include <algorithm>
#include <cmath>

#include "dwg/entityaxes.h"
#include "dwg/reader/fitarcs.h"
#include "dwg/reader/zuvtarvedwgreader.h"
#include "kstnkr/lines/krline.h"
#include "zuvcore/drawinggeometry.h"

// Polylines: their segments may be arcs, and as wide as a wall.
namespace Zuv {

// One segment of it, with half of the width at either end: in its own plane, where no block has stretched it
// yet, but as large as in the model.
struct ZuvTarveDWGReader::WideSegment {
    BulgeSegment course;
    double from, to;

    bool isWide() const { return from > 1 || to > 1; }
    Vector<3> side() const { return course.normal.cross(course.chord()).unit(); }
};

// False when it is on a hidden layer: what follows of it is passed over.
bool ZuvTarveDWGReader::BeginPolyline() {
    polyline = {};
    polyline.skipped = isHidden(CurrentLayer());
    // Vertices may still arrive and are collected, but FlushPolyline drops them undrawn.
    if (polyline.skipped) return false;
    flushFaces();
    polyline.placed = placed();
    polyline.toModel = transform;
    return true;
}

bool ZuvTarveDWGReader::polyline2d(double, double, bool closed, double elevation) {
    if (!BeginPolyline()) return true;
    polyline.closed = closed;
    polyline.elevation = elevation;
    polyline.toModel = EntityAxes(drawing->normal());
    // Vertices are in the axes given by the normal, so those come first and the surrounding
    // transform after them.
    polyline.toModel.postMultiply(transform);
    return true;
}

bool ZuvTarveDWGReader::polyline2dVertex(const Point<3>& position, double bulge, double startWidth,
                                         double endWidth) {
    polyline.vertices.push_back({{position.x, position.y, polyline.elevation}, bulge, startWidth, endWidth});
    return true;
}

bool ZuvTarveDWGReader::polyline3d(bool closed) {
    if (BeginPolyline()) polyline.closed = closed;
    return true;
}

bool ZuvTarveDWGReader::polyline3dVertex(const Point<3>& position) {
    polyline.vertices.push_back({position});
    return true;
}

bool ZuvTarveDWGReader::lightweightPolyline(const LightweightPolyline& source) {
    if (!BeginPolyline()) return true;
    polyline.closed = source.closed;
    polyline.placed = placed(source.thickness, source.normal);
    polyline.toModel = EntityAxes(source.normal);
    polyline.toModel.postMultiply(transform);
    for (std::size_t i = 0; i < source.vertices.size(); ++i) {
        // Widths and bulges are either absent, which means 0 throughout, or there must be one for
        // each vertex.
        const auto [startWidth, endWidth] = source.widths.empty() ? std::pair(0.0, 0.0) : source.widths[i];
        polyline.vertices.push_back({{source.vertices[i].x, source.vertices[i].y, source.elevation},
                                     source.bulges.empty() ? 0 : source.bulges[i],
                                     startWidth,
                                     endWidth});
    }
    // All vertices came at once, so nothing else would end the sequence.
    return sequenceEnd();
}

bool ZuvTarveDWGReader::sequenceEnd() {
    std::vector<Vertex>& vertices = polyline.vertices;
    if (polyline.kind == POLYLINE::Line && !polyline.skipped) {
        if (polyline.closed && vertices.empty()) return false;
        if (polyline.closed) vertices.push_back(vertices.front());
        // Segments without a length would part the walls on both sides of them. The last of its points stays.
        const auto kept =
            std::unique(vertices.rbegin(), vertices.rend(),
                        [](const Vertex& a, const Vertex& b) { return a.position == b.position; });
        // Going backwards, unique keeps the last of equal neighbours and gathers what it keeps at
        // the back, so the leftovers to erase are at the front. The last one counts because its
        // bulge and widths belong to the segment that really leads on: of A, B with width 200, B
        // with width 100 and C, the second B stays.
        vertices.erase(vertices.begin(), kept.base());
        const bool isPlain = std::ranges::none_of(vertices, [](const Vertex& vertex) {
            return vertex.bulge != 0 || vertex.startWidth > 0 || vertex.endWidth > 0;
        });
        // Fitting looks at positions only and would lose bulges and widths, hence the test for
        // plain vertices.
        if (decomposing && isPlain) fitArcs();
    }
    FlushPolyline();
    return true;
}

// A spline comes as many points.
void ZuvTarveDWGReader::fitArcs() {
    std::vector<Point<3>> points;
    for (const Vertex& vertex : polyline.vertices) points.push_back(vertex.position);
    polyline.vertices.clear();
    constexpr double modelUnits = 10;
    // The points aren't scaled yet, so the tolerance is brought to their units: at a scale of
    // 1000, 10 units of the model are 0.01 here. The normal is kept for each piece, as arcs
    // through points in space may lie in different planes.
    for (const FittedPoint& point : FitArcs(points, modelUnits / TransformRmsScale(transform)))
        polyline.vertices.push_back({point.position, point.bulge, 0, 0, point.normal});
}

void ZuvTarveDWGReader::FlushPolyline() {
    if (!polyline.skipped) {
        if (polyline.kind == POLYLINE::PolygonMesh) AddPolygonMeshFaces();
        if (polyline.kind == POLYLINE::Line) EmitPolyline();
        if (polyline.kind != POLYLINE::Line) flushFaces();
    }
    polyline = {};
}

// Widths show only where they change, or where the polyline has a thickness: each such segment is a body of
// its own.
void ZuvTarveDWGReader::EmitPolyline() {
    const std::vector<Vertex>& vertices = polyline.vertices;
    KRLine line;
    const auto emitLine = [&] {
        if (line.pointCount() > 0) EmitOutline(polyline.placed, line, false);
        line.beginPoints();
    };
    for (std::size_t i = 0; i + 1 < vertices.size(); ++i) {
        const Vertex& vertex = vertices[i];
        const bool isBody = polyline.placed.thickness != 0 || vertex.startWidth != vertex.endWidth;
        if (isBody && wideSegment(i).isWide()) {
            // The line so far has to end here; the next plain segment then finds it empty and adds
            // its own start.
            emitLine();
            EmitWideSegment(i);
        } else {
            AppendTransformedSegment(line,
                                     {vertex.position, vertex.bulge, vertex.normal, vertices[i + 1].position},
                                     polyline.toModel);
        }
    }
    emitLine();
}

// ---- Wide segments

ZuvTarveDWGReader::WideSegment ZuvTarveDWGReader::wideSegment(std::size_t first) const {
    const Vertex &vertex = polyline.vertices[first], &next = polyline.vertices[first + 1];
    const double scale = TransformRmsScale(transform);
    // A uniform scale leaves all angles as they are but lets widths and distances be compared in
    // model units: at a scale of 1000, a width of 0.2 gives a half of 100. emitWide divides by the
    // same scale before it applies toModel, which holds the scale already.
    const auto scaled = [&](const Point<3>& p) { return ToPoint(ToVector(p) * scale); };
    return {{scaled(vertex.position), vertex.bulge, vertex.normal, scaled(next.position)},
            scale / 2 * std::abs(vertex.startWidth),
            scale / 2 * std::abs(vertex.endWidth)};
}

void ZuvTarveDWGReader::emitWide(std::span<const Point<3>> corners) {
    const double scale = TransformRmsScale(transform);
    KRLine outline;
    for (const Point<3>& corner : corners)
        outline.addPoint(modelPoint(ToPoint(ToVector(corner) / scale), polyline.toModel));
    outline.addPoint(outline.point(0));
    EmitOutline(polyline.placed, outline);
}

namespace {

// One edge of a wide segment: from a joint with its neighbour to the other end.
struct JointEdge {
    Vector<3> away;  // of the segment's middle line
    Point<3> near, far;
    double nearWidth, farWidth;
};

// Where the edges of two segments meet that run on beyond their joint; the segment's own corner where they
// don't or where that is too far away.
Point<3> mitred(const JointEdge& own, const JointEdge& other, const Point<3>& joint,
                const Vector<3>& normal) {
    const double limit = 5 * (own.nearWidth + other.nearWidth);
    const Point<3> between = Point<3>::midPoint(own.near, other.near);
    const auto differ = [](double a, double b) { return std::abs(a - b) > 1; };
    if (!differ(own.nearWidth, own.farWidth) && !differ(own.nearWidth, other.nearWidth) &&
        !differ(other.nearWidth, other.farWidth)) {
        // With equal, constant widths the edges meet on the plane that halves the corner. This
        // also works for segments almost in line, whose edges are too nearly parallel to be
        // intersected with each other. If one comes along x to (1000, 0) and the next leaves along
        // y, the plane is x + y = 1000, and the edge at y = 100 ends at x = 900.
        const Vector<3> across = own.away.unit() - other.away.unit();
        if (across.length() < 1e-6) return own.near;  // it doubles back
        const Point<3> meeting =
            IntersectLinePlane({(own.far - own.near).unit(), own.near}, Plane(across, joint));
        return meeting.distance(between) < limit ? meeting : own.near;
    }
    const Line<3> edge{(other.near - other.far).unit(), other.near};
    const Plane wall((own.far - own.near).cross(normal), own.near);
    if (std::abs(dot(edge.direction, wall.normal())) <= 1e-6) return own.near;
    const Point<3> meeting = IntersectLinePlane(edge, wall);
    // The meeting point must lie before the far end of both segments, or an edge would run
    // backwards.
    const bool beyond = dot(own.far - meeting, own.away) <= 1 || dot(other.far - meeting, other.away) <= 1;
    // The courses bend by less than a right angle here, so the limit on the distance, which cuts
    // off the long spikes of sharp corners, isn't applied.
    const bool runsOn = dot(own.away, other.away) < -1;
    return !beyond && (runsOn || meeting.distance(between) < limit) ? meeting : own.near;
}

}  // namespace

void ZuvTarveDWGReader::EmitWideSegment(std::size_t first) {
    const WideSegment segment = wideSegment(first);
    const BulgeSegment& course = segment.course;
    if (course.start.coincides(course.end)) return;
    if (course.isArc()) return EmitWideArc(segment);

    const auto edge = [](const WideSegment& of, bool atEnd, double side) -> JointEdge {
        // Both segments run the same way through the joint, so the same side of each gives the
        // edges that belong together; only near and far change places.
        const Vector<3> out = of.side() * side;
        const Point<3> start = of.course.start + out * of.from, end = of.course.end + out * of.to;
        return atEnd ? JointEdge{-of.course.chord(), end, start, of.to, of.from}
                     : JointEdge{of.course.chord(), start, end, of.from, of.to};
    };
    const std::size_t segments = polyline.vertices.size() - 1;
    const auto corner = [&](bool atEnd, double side) {
        const JointEdge own = edge(segment, atEnd, side);
        // The first start and the last end have a neighbour only when the polyline is closed, and
        // then the index wraps round to it.
        const bool isOuter = first == (atEnd ? segments - 1 : 0);
        if ((isOuter && !polyline.closed) || own.nearWidth <= 1) return own.near;
        const WideSegment neighbour = wideSegment((first + (atEnd ? 1 : segments - 1)) % segments);
        if (neighbour.course.isArc() || neighbour.course.start.coincides(neighbour.course.end))
            return own.near;
        const JointEdge other = edge(neighbour, !atEnd, side);
        return other.nearWidth < 1 ? own.near
                                   : mitred(own, other, atEnd ? course.end : course.start, course.normal);
    };
    std::vector<Point<3>> outline;
    const auto addEdge = [&](Point<3> from, Point<3> to, const Vector<3>& direction) {
        // Corners that have passed each other become one point, so the outline narrows there
        // instead of crossing itself: with corners at 100 and 50 along the segment, both move to
        // 75.
        if (dot(to - from, direction) < 0)
            from = to = Point<3>::midPoint(from, to);  // shorter than its corners
        outline.insert(outline.end(), {from, to});
    };
    addEdge(corner(false, 1), corner(true, 1), course.chord());
    addEdge(corner(true, -1), corner(false, -1), -course.chord());
    emitWide(outline);
}

void ZuvTarveDWGReader::EmitWideArc(const WideSegment& segment) {
    KRLine middle;
    middle.addSegment(segment.course);
    middle.flattenArcs(nullptr, circleSegments);
    const Point<3> centre = segment.course.arcCentre();
    const std::size_t count = middle.pointCount();
    const auto moved = [&](std::size_t at, double side) {
        const Vector<3> out = middle.point(at) - centre;
        const double width = segment.from + double(at) * (segment.to - segment.from) / double(count - 1);
        // Where the half-width exceeds the radius, the inner edge stops at the centre: 80 - 100
        // becomes 0, not a point on the far side.
        return centre + out.unit() * std::max(out.length() + side * width, 0.0);
    };
    std::vector<Point<3>> outline;
    for (std::size_t at = 0; at < count; ++at) outline.push_back(moved(at, 1));
    // Going back along the inner edge makes the two edges a single loop, which emitWide closes.
    for (std::size_t at = count; at-- > 0;) outline.push_back(moved(at, -1));
    emitWide(outline);
}

}  // namespace Zuv
