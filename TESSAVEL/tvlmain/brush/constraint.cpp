/*
 * Keeps the mouse on a straight line through a start point: a row or column of the picture, an
 * axis of the world or, in a cube map, a circle around the eye. apply starts the line if nobody
 * has, leaves the mouse free until it has gone far enough to show a direction, then lets
 * chooseLine pick and nearestOn move the mouse there. Only a committed choice goes into line;
 * resultLine and result hold the last answer either way. worldPoint reads those, so it belongs
 * after apply.
 */
#include "tvlmain/brush/constraint.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/input.h"
#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"

using Zuv::Plane;
using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr int DecisiveDistance = 4;  // pixels, along x and y together

PixelPoint nearestPixel(double x, double y) { return {Zuv::RoundToPixel(x), Zuv::RoundToPixel(y)}; }

// Pulls the target to where the plane shows.
PixelPoint clipped(const WorldPlane& plane, PixelPoint from, PixelPoint target) {
    plane.clippedDepthAt(from, target);
    return target;
}

// Vectors that differ by rounding alone count as parallel.
bool isNothing(double length, double compared) { return !(length > 1e-9 * compared); }

}  // namespace

Constraint::Constraint(Type ofType, const Vector<3>& along, VumoDocument& of,
                       const std::optional<WorldPlane>& plane, bool lock)
    : type(ofType),
      axis(along),
      document(of),
      viewProj(of.projection()),
      worldPlane(plane),
      lockDirection(lock) {}

Constraint::~Constraint() = default;

bool Constraint::isActive() const {
    if (activationCallback) return activationCallback();
    return Platform::currentModifiers() & (Platform::ShiftKey | Platform::RightShiftKey);
}

void Constraint::start(PixelPoint pixel) {
    line.kind = Line::Undecided;
    startPixel = pixel;
    startPoint = {};
    if (!viewProj) return;
    if (worldPlane) {
        bool inFront = false;
        startPoint = viewProj->pixelToWorld(worldPlane->pointAt(pixel.x, pixel.y, inFront));
        if (!inFront) startHidden = true;
    } else {
        // Outside the picture there is no depth to read, so the start is taken to lie at NoDepth
        // there.
        const bool inside = document.tiles.contains(pixel.x, pixel.y);
        startPoint = document.pixelToWorld(pixel.x, pixel.y,
                                           inside ? document.compositeDepthAt(pixel.x, pixel.y) : NoDepth);
    }
}

void Constraint::startAtPoint(const Point<3>& world) {
    line.kind = Line::Undecided;
    startPoint = world;
    if (!viewProj) return;
    const Point<3> pixel = viewProj->worldToPixel(world);
    startPixel = nearestPixel(pixel.x, pixel.y);
    bool inFront = true;
    if (worldPlane) worldPlane->pointAtSubpixel(pixel.x, pixel.y, inFront);
    if (!inFront) startHidden = true;
}

// Also forgets startHidden, which start and startAtPoint set but never clear.
void Constraint::reset() {
    line = {};
    startHidden = false;
}

PixelPoint Constraint::apply(PixelPoint mouse, bool commit) {
    resultLine = line;
    // The first call starts the line, whether it commits or not, and returns the mouse where it
    // is.
    if (line.kind == Line::NotStarted) {
        start(mouse);
        resultLine = line;
    } else if (line.kind == Line::Undecided || !lockDirection) {
        // A move of 2 pixels across and 2 down is enough, 3 across alone is not. Without
        // lockDirection each point far enough away chooses anew, while one nearer to the start
        // keeps the line settled before.
        const double dx = double(mouse.x) - startPixel.x, dy = double(mouse.y) - startPixel.y;
        if (std::abs(dx) + std::abs(dy) >= DecisiveDistance) resultLine = chooseLine(mouse);
    }
    result = nearestOn(resultLine, mouse);
    if (commit) line = resultLine;
    return result;
}

// ---- The choice ----

Constraint::Line Constraint::chooseLine(PixelPoint mouse) const {
    const Line nowhere{Line::Nowhere};
    if (type == Axis) return lineAlong(axis).value_or(nowhere);
    if (type != WorldAxes) return chooseRowOrColumn(mouse);

    const std::array<std::optional<Line>, 3> lines = {lineAlong({1, 0, 0}), lineAlong({0, 1, 0}),
                                                      lineAlong({0, 0, 1})};
    // Strictly nearer than every other line there is: distances 2, 6 and 6 choose x, but 4, 6 and
    // 4 choose z. Lines that lineAlong refused don't compete.
    const auto isNearest = [&](int k) {
        return lines[k] && std::all_of(lines.begin(), lines.end(), [&](const std::optional<Line>& other) {
                   return !other || &other == &lines[k] ||
                          distance(*lines[k], mouse) < distance(*other, mouse);
               });
    };
    // Of lines that are equally near, the upright one is meant.
    return isNearest(0) ? *lines[0] : isNearest(1) ? *lines[1] : lines[2].value_or(nowhere);
}

Constraint::Line Constraint::chooseRowOrColumn(PixelPoint mouse) const {
    if (!viewProj || !viewProj->isCubeMap()) {
        // A move of 5 across and 3 down holds to the row; an even one, such as 4 and 4, to the
        // column.
        const double dx = double(mouse.x) - startPixel.x, dy = double(mouse.y) - startPixel.y;
        return {std::abs(dx) > std::abs(dy) ? Line::Row : Line::Column};
    }
    // The upright circle around the eye through the start, and the one that is level there.
    const Vector<3> s = ToVector(viewProj->toProjection().preMultiply(startPoint));
    // Straight above or below the eye, both normals computed from s would come out as zero, so two
    // fixed upright planes take their place.
    const bool overhead = isNothing(std::hypot(s.x, s.z), s.length());
    // Both normals are at right angles to s, so that both circles pass through the start, and to
    // each other. For s = (3, 4, 0) they are (0, 0, 3) and (12, -9, 0).
    const Line upright = lineAroundEye(overhead ? Vector<3>{1, 0, 0} : Vector<3>{-s.z, 0, s.x});
    const Line level = lineAroundEye(overhead ? Vector<3>{0, 0, 1}
                                              : Vector<3>{s.y * s.x, -(s.x * s.x + s.z * s.z), s.y * s.z});
    return distance(level, mouse) <= distance(upright, mouse) ? level : upright;
}

Constraint::Line Constraint::lineAroundEye(const Vector<3>& normal) const {
    Line around{Line::AroundEye};
    around.viewPlane = Plane(normal, {});
    return around;
}

// The line through the start along a direction of the world. None where it leaves the plane, or is seen
// end-on.
std::optional<Constraint::Line> Constraint::lineAlong(const Vector<3>& direction) const {
    // The direction has to lie in the plane, give or take 0.001: a plane with normal (0, 0, 1)
    // allows x and y but not z.
    if (worldPlane && std::abs(dot(direction, worldPlane->plane().normal())) >= 0.001) return {};
    Line along{Line::InPicture, direction};
    Vector<2> seen{direction.x, direction.y};
    if (viewProj) {
        const Vector<3> v = viewProj->toProjection().preMultiply(direction);
        const Vector<3> s = ToVector(viewProj->toProjection().preMultiply(startPoint));
        if (viewProj->isCubeMap()) {
            // Normal of the plane that holds the eye, the start and the direction; the line is
            // seen where this plane cuts the view. It vanishes when the eye looks right along the
            // line.
            const Vector<3> normal = s.cross(v);
            if (isNothing(normal.length(), s.length() * v.length())) return {};
            along.kind = Line::AroundEye;
            along.viewPlane = Plane(normal, {});
            return along;
        }
        // How (x / z, y / z) changes.
        if (viewProj->kind() == ViewProj::Kind::Perspective)
            seen = {v.x * s.z - s.x * v.z, v.y * s.z - s.y * v.z};
        else
            seen = {v.x, v.y};
        // In perspective, seen is the change without its divisor, s.z squared, as only the
        // direction counts: s = (1, 0, 2) and v = (0, 0, 1) give (-1, 0), towards the middle.
        // Being a product of both, it is measured against both lengths.
        const double compared = viewProj->kind() == ViewProj::Kind::Perspective ? s.length() : 1;
        if (isNothing(seen.length(), v.length() * compared)) return {};
    }
    if (!(seen.length() > 0)) return {};
    along.direction = seen.unit();
    return along;
}

// From the eye, in projection space. Its length means nothing.
Vector<3> Constraint::lookingAt(PixelPoint pixel) const {
    return ToVector(viewProj->pixelToView(pixel.x, pixel.y, NoDepth)).unit();
}

// To be compared with others of the same kind only.
double Constraint::distance(const Line& from, PixelPoint mouse) const {
    if (from.kind == Line::AroundEye) return std::abs(dot(from.viewPlane.normal(), lookingAt(mouse)));
    const Vector<2> way{double(mouse.x) - startPixel.x, double(mouse.y) - startPixel.y};
    return std::abs(from.direction.cross(way));
}

PixelPoint Constraint::nearestOn(const Line& on, PixelPoint mouse) const {
    PixelPoint nearest = mouse;
    switch (on.kind) {
        case Line::NotStarted:
        case Line::Undecided:
            return mouse;
        case Line::Nowhere:
            return startPixel;
        case Line::Column:
            nearest.x = startPixel.x;
            break;
        case Line::Row:
            nearest.y = startPixel.y;
            break;
        case Line::InPicture: {
            // For direction (0.6, 0.8) and a way of (10, 5) the dot product is 10, which puts the
            // result at (6, 8) from the start.
            const Vector<2> way{double(mouse.x) - startPixel.x, double(mouse.y) - startPixel.y};
            const Vector<2> along = on.direction * dot(way, on.direction);
            nearest = nearestPixel(startPixel.x + along.x, startPixel.y + along.y);
            break;
        }
        case Line::AroundEye: {
            const Point<3> pixel = viewProj->viewToPixel(on.viewPlane.project(ToPoint(lookingAt(mouse))));
            nearest = nearestPixel(pixel.x, pixel.y);
            break;
        }
    }
    // Clipping goes from the start towards the result, so it needs a start that shows.
    if (!worldPlane || startHidden) return nearest;
    nearest = clipped(*worldPlane, startPixel, nearest);
    if (on.kind == Line::Column) nearest.x = startPixel.x;
    if (on.kind == Line::Row) nearest.y = startPixel.y;
    return nearest;
}

// ---- In the world ----

bool Constraint::worldPoint(Point<3>& world) const {
    if (line.kind == Line::NotStarted || line.kind == Line::Undecided || !viewProj) return false;
    // For the axis kinds the point is taken on the line itself, not on the surface that shows at
    // the pixel.
    if (resultLine.kind != Line::Nowhere && (type == Axis || type == WorldAxes)) return pointOnAxis(world);
    if (worldPlane) {
        bool inFront = false;
        world = viewProj->pixelToWorld(worldPlane->pointAt(result.x, result.y, inFront));
        return inFront;
    }
    if (!document.tiles.contains(result.x, result.y)) return false;
    world = document.pixelToWorld(result.x, result.y, document.compositeDepthAt(result.x, result.y));
    return true;
}

// The point of the line that comes nearest to where the result looks.
bool Constraint::pointOnAxis(Point<3>& world) const {
    const Vector<3>& along = resultLine.axis;
    const Vector<3> way = along.unit();
    const Zuv::Line<3> ray{viewProj->viewingRay(result.x, result.y).unit(),
                           viewProj->pixelToWorld(result.x, result.y, 0)};
    constexpr double farAway = 10.0 * NoDepth;
    double sense = dot(ray.direction, way) > 0 ? 1 : -1;
    // At the line's vanishing point the two are parallel, and no point of it is the nearest.
    if (!isNothing(way.cross(ray.direction).length(), 1)) {
        Point<3> onRay;
        ClosestPointsOfLines(world, onRay, {way, startPoint}, ray);
        const bool behindEye = viewProj->toProjection().preMultiply(world).z < 0;
        if (viewProj->kind() != ViewProj::Kind::Perspective || !behindEye) return true;
        sense = dot(world - startPoint, along) <= 0 ? 1 : -1;  // it is meant to run on to its other side
    }

    // Out of sight: to ten times the farthest depth.
    for (double length = 10; length < 1e21; length *= 10) {
        // Steps count in lengths of the axis, 10, 100, 1000, up to the first that is deep enough.
        // The bound of 1e21 ends the search for a line that never gets so deep.
        world = startPoint + along * (sense * length);
        if (viewProj->worldToPixel(world).z >= farAway) break;
    }
    return true;
}

void Constraint::clipSegment(PixelPoint& a, PixelPoint& b) const {
    if (!worldPlane) return;
    // The order matters: a is pulled towards the b that has just been clipped, not the one passed
    // in.
    b = clipped(*worldPlane, a, b);
    a = clipped(*worldPlane, b, a);
}
