/*
 * Turns the polylines of a DXF drawing into outlines and bodies of the model. One reader finds the
 * vertices among the groups of a single record, the other in records that follow, and both hand
 * their list to EmitPolyline. There, plain segments are joined into lines, while wide ones are put
 * aside in model coordinates until the whole run is known, because their corners depend on the
 * segments beside them. Only then does EmitWideSegment outline them one by one.
 */
#include <cmath>

#include "dwg/zuvtarvedwgreader.h"
#include "kstnkr/lines/krline.h"
#include "zuvcore/drawinggeometry.h"

// Polylines: their segments may be arcs, and as wide as a wall.
namespace Zuv {

// In the model, with half of the width at either end.
struct ZuvTarveDWGReader::WideSegment {
    BulgeSegment course;
    double from, to;

    Vector<3> side() const { return course.normal.cross(course.chord()).unit(); }
};

void ZuvTarveDWGReader::lightweightPolyline(const DxfRecord& record, DxfGroups&) {
    const double width = record.number(43), elevation = record.number(38);
    std::vector<Vertex> vertices;
    // The order of the groups matters: a 10 begins a vertex, and what follows belongs to it until
    // the next 10. Groups ahead of the first one have no vertex to go to. The width of the whole
    // polyline is a default that 40 and 41 override.
    for (const DxfGroup& group : record.groups) {
        if (group.code == 10) {
            vertices.push_back({{group.number(), 0, elevation}, 0, width, width});
            continue;
        }
        if (vertices.empty()) continue;
        Vertex& vertex = vertices.back();
        switch (group.code) {
            case 20:
                vertex.position.y = group.number();
                break;
            case 40:
                vertex.startWidth = group.number();
                break;
            case 41:
                vertex.endWidth = group.number();
                break;
            case 42:
                vertex.bulge = group.number();
                break;
        }
    }
    EmitPolyline(entity(record), vertices, record.integer(70) & 1);
}

// Its vertices are records of their own, up to the end of the sequence. Meshes are written in the same way.
void ZuvTarveDWGReader::polyline(const DxfRecord& record, DxfGroups& following) {
    std::vector<DxfRecord> records;
    for (DxfRecord vertex; vertex.read(following);) {
        if (vertex.kind != "VERTEX") {
            // A record of another kind belongs to whatever comes next, so the reader goes back to
            // its start; otherwise it would be lost.
            if (vertex.kind != "SEQEND") following.goTo(vertex.start);
            break;
        }
        countStep();
        records.push_back(vertex);
    }
    const int flags = record.integer(70);
    if (flags & 16) return polygonMesh(record, records);
    if (flags & 64) return polyfaceMesh(record, records);

    Entity placed = entity(record);
    const bool inSpace = flags & 8;
    // Points in space are not in the entity's own axes, so only the surrounding transform applies,
    // and they keep their own heights. Others take theirs from the polyline's record.
    if (inSpace) placed.toModel = transform;
    std::vector<Vertex> vertices;
    for (const DxfRecord& vertex : records) {
        if (vertex.integer(70) & 16) continue;  // only steers a curve
        Point<3> position = vertex.point(10);
        if (!inSpace) position.z = record.number(30);
        vertices.push_back({position, vertex.number(42), vertex.number(40, record.number(40)),
                            vertex.number(41, record.number(41))});
    }
    EmitPolyline(placed, vertices, flags & 1);
}

void ZuvTarveDWGReader::AppendTransformedSegment(KRLine& line, const BulgeSegment& segment,
                                                 const AffineTransform<3>& by) {
    const Point<3> start = modelPoint(segment.start, by), end = modelPoint(segment.end, by);
    if (segment.isArc()) {
        line.addTransformedArc(segment, by);
        return;
    }
    // The end of the segment before is already there; only an empty line needs the start too.
    if (line.pointCount() == 0) line.addPoint(start);
    line.addPoint(end);
}

// Widths show only where they change, or where the polyline has a thickness: each such segment is a body of
// its own.
void ZuvTarveDWGReader::EmitPolyline(const Entity& placed, std::vector<Vertex>& vertices, bool closed) {
    if (vertices.size() < 2) return;
    if (closed) vertices.push_back(vertices.front());
    const double scale = TransformRmsScale(transform);
    const Vector<3> normal = placed.toModel.preMultiply(Vector<3>{0, 0, 1}).unit();
    // A reflection makes an arc turn the other way around its transformed normal, so the bulge
    // changes its sign.
    const double turns = placed.toModel.isReflection() ? -1 : 1;

    KRLine line;
    const auto emitLine = [&] {
        if (line.pointCount() > 0) EmitOutline(placed, line, false);
        line.beginPoints();
    };
    std::vector<WideSegment> run;
    for (std::size_t i = 0; i + 1 < vertices.size(); ++i) {
        const Vertex& vertex = vertices[i];
        const Point<3>& next = vertices[i + 1].position;
        const double from = 0.5 * scale * std::abs(vertex.startWidth),
                     to = 0.5 * scale * std::abs(vertex.endWidth);
        // At a scale of 1, a width of 200 at both ends gives halves of 100 and 100: without a
        // thickness the segment stays in the line, with one it is a body. From 200 to 0 it is a
        // body either way.
        const bool wide = (from > 1 || to > 1) && (placed.thickness != 0 || from != to);
        if (!wide) {
            AppendTransformedSegment(line, {vertex.position, vertex.bulge, {0, 0, 1}, next}, placed.toModel);
            continue;
        }
        emitLine();
        const Point<3> start = modelPoint(vertex.position, placed.toModel),
                       end = modelPoint(next, placed.toModel);
        if (!start.coincides(end)) run.push_back({{start, turns * vertex.bulge, normal, end}, from, to});
    }
    emitLine();
    for (std::size_t i = 0; i < run.size(); ++i) EmitWideSegment(placed, run, i, closed);
}

void ZuvTarveDWGReader::EmitWideSegment(const Entity& placed, const std::vector<WideSegment>& run,
                                        std::size_t i, bool closed) {
    const WideSegment& segment = run[i];
    const BulgeSegment& course = segment.course;
    KRLine outline;
    if (course.isArc()) {
        KRLine middle;
        middle.addSegment(course);
        middle.flattenArcs(nullptr, circleSegments);
        const Point<3> centre = course.arcCentre();
        const std::size_t count = middle.pointCount();
        // The half-width goes evenly from one end to the other: with 5 points from 100 to 200, the
        // third gets 100 + 2 * 100 / 4 = 150.
        const auto moved = [&](std::size_t at, double side) {
            const Vector<3> out = middle.point(at) - centre;
            const double width = segment.from + double(at) * (segment.to - segment.from) / double(count - 1);
            return centre + out.unit() * std::max(out.length() + side * width, 0.0);
        };
        for (std::size_t at = 0; at < count; ++at) outline.addPoint(moved(at, 1));
        for (std::size_t at = count; at-- > 0;) outline.addPoint(moved(at, -1));
        outline.addPoint(moved(0, 1));
        EmitOutline(placed, outline);
        return;
    }

    // Where a straight neighbour begins, the edges of both run on until they meet.
    const Vector<3> side = segment.side();
    // Solves where this edge crosses the neighbour's, with along as a share of the edge's length.
    // Take a segment from (0, 0) to (1000, 0), then one to (1000, 1000), with half-widths of 100:
    // the left edges lie at y = 100 and x = 900, along is 0.9 and they meet at (900, 100). Edges
    // that are nearly parallel, or meet too far off, leave the plain corner.
    const auto corner = [&](bool atEnd, double sign, const WideSegment* neighbour) {
        const Point<3> start = course.start + side * (sign * segment.from);
        const Point<3> end = course.end + side * (sign * segment.to);
        const Point<3>& plain = atEnd ? end : start;
        if (!neighbour || neighbour->course.isArc()) return plain;
        const Point<3> from = neighbour->course.start + neighbour->side() * (sign * neighbour->from);
        const Point<3> to = neighbour->course.end + neighbour->side() * (sign * neighbour->to);
        const Vector<3> edge = end - start, other = to - from;
        const double turn = dot(edge.cross(other), course.normal);
        if (std::abs(turn) < 1e-6 * edge.length() * other.length()) return plain;
        const double along = dot((from - start).cross(other), course.normal) / turn;
        const Point<3> meeting = start + edge * along;
        const double width = atEnd ? segment.to + neighbour->from : segment.from + neighbour->to;
        const bool beyond = atEnd ? along <= 0 : along >= 1;  // the segment is shorter than its corner
        const Point<3> between = Point<3>::midPoint(plain, atEnd ? from : to);
        return !beyond && meeting.distance(between) < 5 * width ? meeting : plain;
    };
    const std::size_t count = run.size();
    const auto touching = [&](std::size_t before, std::size_t after) {
        return run[before].course.end.coincides(run[after].course.start);
    };
    // Adding count first keeps the unsigned index from going below 0. An index that wraps round is
    // a neighbour only in a closed polyline, and even then the two must touch, since segments that
    // aren't wide are missing from the run.
    const std::size_t previous = (i + count - 1) % count, next = (i + 1) % count;
    const WideSegment* before = (i > 0 || closed) && touching(previous, i) ? &run[previous] : nullptr;
    const WideSegment* after = (next > 0 || closed) && touching(i, next) ? &run[next] : nullptr;
    const Point<3> first = corner(false, 1, before);
    for (const Point<3>& p :
         {first, corner(true, 1, after), corner(true, -1, after), corner(false, -1, before), first})
        outline.addPoint(p);
    EmitOutline(placed, outline);
}

}  // namespace Zuv
