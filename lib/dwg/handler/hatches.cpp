/*
 * Hands the current hatch to a target: its pattern and number of loops, and then the loops, either
 * whole as a polyline or edge by edge. beginHatchLoop copies the edges of one loop into hatchEdges
 * and gives their number, and the edge methods look them up there by index, so it has to be called
 * before them. An edge method answers false for an edge of another kind, so that a caller can try
 * one after the other.
 */
#include "dwg/database/database.h"
#include "dwg/dwghandler.h"
#include "dwg/exploding/splinecurve.h"

// What a target asks about a hatch.
namespace Zuv {
namespace {

// The cast is to a reference, so an entity of another kind throws std::bad_cast and doesn't give
// null.
const DbHatch& hatchOf(const DbEntity* entity) { return dynamic_cast<const DbHatch&>(*entity); }

const DbHatch::Loop& loopOf(const DbEntity* entity, int loop) {
    const DbHatch& hatch = hatchOf(entity);
    // Under dump this exception costs just the one hatch, which is then reported as an entity left
    // out.
    if (Narrowed<std::size_t>(loop) >= hatch.loops.size()) throw DWGException("a hatch lacks a loop");
    return hatch.loops[std::size_t(loop)];
}

// Tested as a bit, not as a value: a type of 3 is a polyline too, and an external one.
constexpr int IsPolyline = 2;

}  // namespace

bool DWGHandler::hatchPattern(HatchPattern& pattern) const {
    const DbHatch& hatch = hatchOf(current);
    constexpr int custom = 2;
    // The order decides where several apply: custom wins over gradient, and gradient over solid.
    pattern.kind = hatch.patternType == custom ? HatchPattern::Custom
                   : hatch.isGradient          ? HatchPattern::Gradient
                   : hatch.solid               ? HatchPattern::Solid
                                               : HatchPattern::Lines;
    if (pattern.kind == HatchPattern::Gradient) {
        // Too few colours for the array give up the whole pattern, at a point where only its kind
        // is set.
        if (hatch.gradientColours.size() < pattern.colours.size()) return false;
        // A colour without rgb gets 0 for it and still passes on its index.
        for (std::size_t i = 0; i < pattern.colours.size(); ++i)
            pattern.colours[i] = {hatch.gradientColours[i].rgb.value_or(0),
                                  std::int16_t(hatch.gradientColours[i].index)};
        pattern.gradientAngle = hatch.gradientAngle;
    }
    // The lines are added to those that pattern holds already, so it should come in without any.
    if (pattern.kind == HatchPattern::Lines)
        for (const DbHatch::PatternLine& line : hatch.lines)
            pattern.lines.push_back({line.offset, line.base, line.angle});
    pattern.name = pattern.kind == HatchPattern::Gradient ? hatch.gradient : hatch.pattern;
    pattern.elevation = hatch.elevation;
    pattern.normal = hatch.normal;
    pattern.loops = int(hatch.loops.size());
    return true;
}

int DWGHandler::beginHatchLoop(int loop) {
    const DbHatch::Loop& found = loopOf(current, loop);
    // A polyline loop gives 0 and leaves hatchEdges untouched, so the edges of an earlier loop can
    // still be in there. Its vertices come from hatchPolylineLoop.
    if (found.type & IsPolyline) return 0;
    hatchEdges = found.edges;
    return int(hatchEdges.size());
}

bool DWGHandler::hatchPolylineLoop(int loop, std::vector<Point<2>>& vertices, std::vector<double>& bulges,
                                   bool& isExternal) const {
    const DbHatch::Loop& found = loopOf(current, loop);
    if (!(found.type & IsPolyline)) return false;
    vertices = found.vertices;
    bulges = found.bulges;
    isExternal = found.type & 1;
    return true;
}

template <class Edge>
const Edge* DWGHandler::hatchEdge(unsigned edge) const {
    // The index is checked against the loop that beginHatchLoop copied last. A bad index throws,
    // whereas an edge of another kind gives null through get_if.
    if (edge >= hatchEdges.size()) throw DWGException("a hatch lacks an edge");
    return std::get_if<Edge>(&hatchEdges[edge]);
}

bool DWGHandler::hatchLineEdge(unsigned edge, Point<2>& start, Vector<2>& vector) const {
    const auto* line = hatchEdge<DbHatch::LineEdge>(edge);
    if (!line) return false;
    start = line->start;
    // The end is given relative to the start: a line from (1,2) to (4,6) has the vector (3,4).
    vector = line->end - line->start;
    return true;
}

bool DWGHandler::hatchArcEdge(unsigned edge, Point<2>& centre, double& radius, double& startAngle,
                              double& endAngle, bool& clockwise) const {
    const auto* arc = hatchEdge<DbHatch::ArcEdge>(edge);
    if (!arc) return false;
    centre = arc->centre;
    radius = arc->radius;
    startAngle = arc->startAngle;
    endAngle = arc->endAngle;
    clockwise = arc->clockwise;
    return true;
}

bool DWGHandler::hatchEllipseEdge(unsigned edge, Point<2>& centre, double& startAngle, double& endAngle,
                                  bool& clockwise, Vector<2>& majorAxis, double& ratio) const {
    const auto* ellipse = hatchEdge<DbHatch::EllipseEdge>(edge);
    if (!ellipse) return false;
    centre = ellipse->centre;
    startAngle = ellipse->startAngle;
    endAngle = ellipse->endAngle;
    clockwise = ellipse->clockwise;
    majorAxis = ellipse->majorAxis;
    ratio = ellipse->ratio;
    return true;
}

bool DWGHandler::hatchSplineEdge(unsigned edge, std::vector<Point<2>>& points) const {
    const auto* spline = hatchEdge<DbHatch::SplineEdge>(edge);
    if (!spline) return false;
    std::vector<Point<3>> controls;
    // SplineCurve takes points in space, so z is set to 0 here and dropped again after sampling.
    for (const Point<2>& p : spline->controlPoints) controls.push_back({p.x, p.y, 0});
    const SplineCurve curve(spline->degree, spline->knots, spline->weights, controls);
    // Unlike the lines of a pattern, the points replace what the caller had, so one vector can
    // serve several edges.
    points.clear();
    constexpr int perControlPoint = 10;
    for (const Point<3>& p : curve.points(perControlPoint)) points.push_back({p.x, p.y});
    return true;
}

}  // namespace Zuv
