/*
 * Passes lines, arcs, points and polylines to a DWGTarget. Simple curves take a single call after
 * BeginEntity, and a lightweight polyline is gathered into one structure first. The older
 * polylines are sent as a sequence instead: a start, their vertices one by one, then sequenceEnd.
 * Results are the target's own, with false from a vertex ending the sending of further ones.
 */
#include "dwg/dumpers/dumpers.h"
#include "dwg/dwgtarget.h"

namespace Zuv {

bool Dump(const DbLine& line, DWGTarget& target) {
    BeginEntity(line, target);
    return target.line(line.start, line.end);
}

bool Dump(const DbArc& arc, DWGTarget& target) {
    BeginEntity(arc, target);
    return target.arc(arc.centre, arc.radius, arc.startAngle, arc.endAngle);
}

bool Dump(const DbCircle& circle, DWGTarget& target) {
    BeginEntity(circle, target);
    return target.circle(circle.centre, circle.radius, circle.normal);
}

bool Dump(const DbEllipse& ellipse, DWGTarget& target) {
    BeginEntity(ellipse, target);
    return target.ellipse(ellipse.centre, ellipse.majorAxis, ellipse.normal, ellipse.ratio,
                          ellipse.startAngle, ellipse.endAngle);
}

bool Dump(const DbPoint& point, DWGTarget& target) {
    BeginEntity(point, target);
    return target.point(point.position, point.xAxisAngle);
}

bool Dump(const DbPolyline& polyline, DWGTarget& target) {
    BeginEntity(polyline, target);
    DWGTarget::LightweightPolyline result{
        polyline.constantWidth, polyline.elevation, polyline.thickness, {}, {}, {},
        polyline.closed,        polyline.normal};
    // Bulges and widths stay empty unless the polyline has them. If present, they have one entry
    // per vertex in the same order, so an index serves for all three lists.
    for (const DbPolyline::Vertex& vertex : polyline.vertices) {
        result.vertices.push_back(vertex.position);
        if (polyline.hasBulges) result.bulges.push_back(vertex.bulge);
        if (polyline.hasWidths) result.widths.emplace_back(vertex.startWidth, vertex.endWidth);
    }
    return target.lightweightPolyline(result);
}

bool Dump(const Db2dPolyline& polyline, DWGTarget& target) {
    BeginEntity(polyline, target);
    bool good =
        target.polyline2d(polyline.startWidth, polyline.endWidth, polyline.closed, polyline.elevation);
    for (const DbVertex& vertex : polyline.vertices)
        if (good && !vertex.isControlPoint)
            good = target.polyline2dVertex(vertex.position, vertex.bulge, vertex.startWidth, vertex.endWidth);
    return target.sequenceEnd() && good;
}

bool Dump(const Db3dPolyline& polyline, DWGTarget& target) {
    BeginEntity(polyline, target);
    bool good = target.polyline3d(polyline.closed);
    // A target that refuses the start gets neither vertices nor an end.
    if (!good) return false;
    for (const DbVertex& vertex : polyline.vertices)
        if (good && !vertex.isControlPoint) good = target.polyline3dVertex(vertex.position);
    // sequenceEnd stands on the left so that it is called even after a vertex failed; the other
    // way round, && would skip it and leave the sequence open.
    return target.sequenceEnd() && good;
}

}  // namespace Zuv
