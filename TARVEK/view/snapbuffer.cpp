/*
 * Finds the place in the model that a pixel of a finished picture points at. The rows of triangles
 * are filled in first; a search then gathers the triangles around the pixel and tries their
 * corners and edges in view coordinates. Only when none is near enough does it follow the line of
 * sight to the face under the pixel, and last to the ground. The camera has to be the one that
 * drew the rows, or pixels and triangles don't belong together.
 */
#include "tarvek/view/snapbuffer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "zuvcore/rounding.h"
#include "zuvtarve/cameras.h"

using namespace Zuv;

namespace {

constexpr double endless = std::numeric_limits<double>::infinity();

// Where the line hits the plane, if that is in front of the eye.
std::optional<Point<3>> hit(const Line<3>& sight, const Plane& plane, const Camera& camera) {
    // Almost parallel to the plane, the line would meet it nowhere or at a point too far off to be
    // exact.
    if (std::abs(dot(sight.direction, plane.normal())) < 1e-6) return {};
    const Point<3> point = IntersectLinePlane(sight, plane);
    if (!camera.isInFront(point)) return {};
    return point;
}

// What the eye sees of an edge, in view coordinates.
struct SeenEdge {
    Point<3> from, to;
};
std::optional<SeenEdge> seen(Point<3> a, Point<3> b, const Camera& camera) {
    const bool seesA = camera.isInFront(a), seesB = camera.isInFront(b);
    if (!seesA && !seesB) return {};
    if (seesA != seesB) {  // cut off what lies behind the eye
        Point<3>& hidden = seesA ? b : a;
        Point<3> visible = seesA ? a : b;
        // Halves the stretch between a hidden and a visible point. After 30 rounds about a
        // billionth of the edge is left, and the end that is taken is the one in front of the eye,
        // so it can be projected.
        for (int i = 0; i < 30; ++i) {
            const Point<3> middle = Point<3>::midPoint(hidden, visible);
            (camera.isInFront(middle) ? visible : hidden) = middle;
        }
        hidden = visible;
    }
    return SeenEdge{camera.toView(a), camera.toView(b)};
}

// The nearest corner, or while there is none the nearest edge.
struct NearestPlace {
    const Camera& camera;
    const Point<2> pixel;
    const int kinds;
    const double radius;

    Point<3> point;
    int kind = 0;
    double distance = endless, depth = endless;  // in pixels; and from the eye

    void consider(const Triangle& triangle) {
        if (kinds & SnapBuffer::Corner)
            for (const TriVertex* corner : triangle.corners) considerCorner(*corner);
        // Once a corner is found, edges no longer count, even nearer ones. Corners are tried in
        // each triangle, since one that comes later still replaces an edge.
        if ((kinds & SnapBuffer::Edge) && kind != SnapBuffer::Corner)
            for (int i = 0; i < 3; ++i)
                if (triangle.edges[i] != EdgeKind::Smooth)
                    considerEdge(triangle.corners[i]->position, triangle.corners[(i + 1) % 3]->position);
    }

    void considerCorner(const TriVertex& corner) {
        if (corner.origin == TriVertex::FromTriangulation || !camera.isInFront(corner.position)) return;
        const Point<3> view = camera.toView(corner.position);
        const double away = std::hypot(view.x - pixel.x, view.y - pixel.y);
        // Written with a negation so that a distance that is not a number is refused too.
        if (!(away < radius)) return;
        // A first corner beats whatever edge was found. Between corners the distance in pixels
        // decides, and at equal distance the one nearer to the eye.
        const bool isNearer =
            kind != SnapBuffer::Corner || away < distance || (away == distance && view.z < depth);
        if (!isNearer) return;
        kind = SnapBuffer::Corner;
        point = corner.position;
        distance = away;
        depth = view.z;
    }

    void considerEdge(const Point<3>& a, const Point<3>& b) {
        const auto edge = seen(a, b, camera);
        if (!edge) return;
        const Vector<2> along{edge->to.x - edge->from.x, edge->to.y - edge->from.y};
        const Vector<2> toPixel{pixel.x - edge->from.x, pixel.y - edge->from.y};
        const double length = along.length();
        // An edge seen end-on shrinks to a point and would divide by zero below.
        if (!(length > 0)) return;
        // For an edge from {0, 0} to {10, 0} and the pixel {4, 3}, away is 30 / 10 = 3 and part is
        // 40 / 100 = 0.4.
        const double away = std::abs(along.cross(toPixel)) / length;
        const double part = dot(along, toPixel) / (length * length);
        if (!(away < radius) || part < 0 || part > 1 || away >= distance) return;
        kind = SnapBuffer::Edge;
        // Straight lines are even in view coordinates only, not in the model.
        point = camera.toWorld(edge->from + (edge->to - edge->from) * part);
        distance = away;
    }
};

// Where one looks at the very edge of a face that is seen edge-on.
std::optional<Point<3>> hitEdgeOn(const Line<3>& sight, const Triangle& triangle, const Camera& camera) {
    std::optional<Point<3>> nearest;
    double depth = endless;
    for (int i = 0; i < 3; ++i) {
        const Point<3>&a = triangle.corners[i]->position, &b = triangle.corners[(i + 1) % 3]->position;
        // The normal of a plane that holds the edge and stands square on the face. The line of
        // sight can cross it even when it runs along the face itself.
        const Vector<3> across = (b - a).cross(triangle.plane.normal());
        if (!(across.length() > 0)) continue;
        const auto point = hit(sight, Plane(across, a), camera);
        // Only a hit that also lies in the plane of the face counts.
        if (!point || std::abs(triangle.plane.distance(*point)) >= 1e-6) continue;
        const double itsDepth = camera.toView(*point).z;
        if (itsDepth >= depth) continue;
        nearest = point;
        depth = itsDepth;
    }
    return nearest;
}

}  // namespace

// The pixels start uninitialised and only the row flags are cleared, so a pixel may be read only
// after its flag.
SnapBuffer::SnapBuffer(int itsWidth, int itsHeight)
    : width(itsWidth),
      height(itsHeight),
      pixels(std::make_unique_for_overwrite<const Triangle*[]>(std::size_t(itsWidth) * itsHeight)),
      isSet(std::size_t(itsHeight)) {}

// The row must lie in the picture and hold at most width triangles, as more would run into the
// next row.
void SnapBuffer::setRow(int row, std::span<const Triangle* const> triangles) {
    std::ranges::copy(triangles, &pixels[std::size_t(row) * width]);
    isSet[std::size_t(row)] = true;
}

const Triangle* SnapBuffer::at(int x, int y) const {
    // The range of y is tested before it serves as an index to isSet.
    const bool isKnown = x >= 0 && x < width && y >= 0 && y < height && isSet[std::size_t(y)];
    return isKnown ? pixels[std::size_t(y) * width + x] : nullptr;
}

bool SnapBuffer::snap(Point<2> pixel, const Camera& camera, int kinds, int radius, Snap& found) const {
    const int column = RoundToPixel(pixel.x), row = RoundToPixel(pixel.y);
    const Triangle* const under = kinds & Face ? at(column, row) : nullptr;

    if (kinds & (Corner | Edge)) {
        std::vector<const Triangle*> near;
        for (int y = std::max(row - radius, 0); y <= std::min(row + radius, height - 1); ++y)
            for (int x = std::max(column - radius, 0); x <= std::min(column + radius, width - 1); ++x)
                if (const Triangle* triangle = at(x, y)) near.push_back(triangle);
        // Neighbouring pixels mostly show the same triangles: a radius of 5 reads up to 121
        // pixels. Sorting brings equal pointers together, so that each triangle is considered
        // once.
        std::ranges::sort(near);
        near.erase(std::unique(near.begin(), near.end()), near.end());

        NearestPlace nearest{camera, pixel, kinds, double(radius)};
        for (const Triangle* triangle : near) nearest.consider(*triangle);
        if (nearest.kind) {
            found = {nearest.point, nearest.kind | (under ? Face : 0), under};
            return true;
        }
    }

    // Two depths at the same pixel give the line of sight for either type of camera.
    const Point<3> from = camera.toWorld({pixel.x, pixel.y, 1});
    const Line<3> sight{(camera.toWorld({pixel.x, pixel.y, 100}) - from).unit(), from};
    if (under) {
        if (const auto point = hit(sight, under->plane, camera)) {
            found = {*point, Face, under};
            return true;
        }
        if (const auto point = hitEdgeOn(sight, *under, camera)) {
            found = {*point, Edge | Face, under};
            return true;
        }
    }
    if (kinds & Ground)
        if (const auto point = hit(sight, Plane(), camera)) {
            found = {*point, Ground, nullptr};
            return true;
        }
    return false;
}
