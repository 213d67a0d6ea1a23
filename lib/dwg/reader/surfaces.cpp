/*
 * Turns single faces, polygon meshes, polyface meshes and subdivision meshes into faces of the one
 * shared surface. A single face is cleaned of repeated corners and added by its points. Meshes
 * first gather their vertices in the polyline state through meshVertex, and their faces then refer
 * to these by number, so the vertices must come first. For a polygon mesh only the size of the
 * grid is noted at the start, and AddPolygonMeshFaces needs the full list of points. Polygons that
 * are little more than a line are dropped without an error.
 */
#include <algorithm>

#include "dwg/reader/zuvtarvedwgreader.h"

// Faces and meshes. They wait in one surface for their neighbours.
namespace Zuv {
namespace {

constexpr std::int32_t HiddenEdge = 4;

// Whether it is more than a line: three of its edges have a corner more than a unit beside them.
bool IsSolidPolygon(std::span<const Point<3>> corners) {
    int edges = 0;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const Point<3>& from = corners[i];
        const Vector<3> along = corners[(i + 1) % corners.size()] - from;
        const double length = along.length();
        // The cross product is the edge's length times the corner's distance from its line, so
        // this tests for a distance over 1 without a division: an edge of 10 with a corner 3
        // beside it gives 30 > 10.
        if (length > 0 && std::ranges::any_of(corners, [&](const Point<3>& p) {
                return along.cross(p - from).length() > length;
            }))
            if (++edges > 2) return true;
    }
    return false;
}

}  // namespace

void ZuvTarveDWGReader::AddPolygonFace(Quark material, std::span<const Point<3>> corners,
                                       std::span<const std::int32_t> tags) {
    if (IsSolidPolygon(corners))
        surface->addLoopByPoints(surface->addFace(material), corners, locator, {.flags = tags});
}

void ZuvTarveDWGReader::AddFaceByRefs(Quark material, std::span<const Clump::PointRef> corners,
                                      std::span<const std::int32_t> tags) {
    // The positions serve the test alone. The loop is made from the references, so that
    // neighbouring faces share their points.
    std::vector<Point<3>> points;
    for (const Clump::PointRef corner : corners) points.push_back(corner->position);
    if (IsSolidPolygon(points)) surface->addLoopByRefs(surface->addFace(material), corners, {.flags = tags});
}

bool ZuvTarveDWGReader::face(const std::array<Point<3>, 4>& corners, const std::array<bool, 4>& edgeVisible) {
    const AutoLay& layer = CurrentLayer();
    if (isHidden(layer)) return true;
    std::vector<Point<3>> kept;
    std::vector<std::int32_t> tags;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const Point<3> corner = modelPoint(corners[i], transform);
        const std::int32_t tag = edgeVisible[i] ? 0 : HiddenEdge;
        // A tag belongs to the edge that starts at its corner, so the later of two equal corners
        // gives the tag. A triangle stored as A, B, C, C keeps the fourth tag for its edge from C
        // to A.
        if (!kept.empty() && kept.back().coincides(corner)) {
            tags.back() = tag;  // the edge between them has no length
            continue;
        }
        kept.push_back(corner);
        tags.push_back(tag);
    }
    // Here the last edge, back to the first corner, has no length, so its tag goes with the
    // corner.
    while (kept.size() > 1 && kept.front().coincides(kept.back())) {
        kept.pop_back();
        tags.pop_back();
    }
    if (kept.size() >= 3) AddPolygonFace(Quark(ResolveMaterial(layer)), kept, tags);
    return true;
}

// ---- Meshes

bool ZuvTarveDWGReader::polygonMesh(int m, int n, bool closedM, bool closedN) {
    if (!BeginPolyline()) return true;
    polyline.kind = POLYLINE::PolygonMesh;
    polyline.m = m;
    polyline.n = n;
    polyline.closed = closedM;
    polyline.closedN = closedN;
    return true;
}

bool ZuvTarveDWGReader::polyfaceMesh(int, int) {
    if (BeginPolyline()) polyline.kind = POLYLINE::PolyfaceMesh;
    return true;
}

bool ZuvTarveDWGReader::meshVertex(const Point<3>& position) {
    // Every vertex gets an entry, even when the locator finds a point that is there already. The
    // numbers in the faces count these entries.
    if (!polyline.skipped)
        polyline.points.push_back(surface->findOrAddPoint(locator, modelPoint(position, transform)));
    return true;
}

bool ZuvTarveDWGReader::polyfaceFace(std::span<const int> vertices) {
    if (polyline.skipped) return true;
    std::vector<Clump::PointRef> corners;
    std::vector<std::int32_t> tags;
    // Numbers count from 1, and a minus hides the edge that starts there: -3 is points[2] with a
    // hidden edge. In 64 bits the absolute value of the lowest int fits too.
    for (const std::int64_t number : vertices) {
        const std::size_t i = std::size_t(std::abs(number)) - 1;
        if (number == 0 || i >= polyline.points.size()) return false;
        corners.push_back(polyline.points[i]);
        tags.push_back(number < 0 ? HiddenEdge : 0);
    }
    AddFaceByRefs(polyline.placed.material, corners, tags);
    return true;
}

void ZuvTarveDWGReader::AddPolygonMeshFaces() {
    // In 64 bits the product of two ints can't overflow. A grid whose size doesn't match its
    // points gives no faces.
    const std::int64_t m = polyline.m, n = polyline.n;
    if (m < 2 || n < 2 || m * n != std::int64_t(polyline.points.size())) return;
    const auto at = [&](std::int64_t i, std::int64_t j) {
        // The remainders lead a closed mesh back to its start: with m = 3 and n = 4, at(3, 1) is
        // point 1. Such a grid has 2 * 3 faces when open and 3 * 4 when closed both ways.
        return polyline.points[std::size_t(i % m * n + j % n)];
    };
    for (std::int64_t i = 0; i < (polyline.closed ? m : m - 1); ++i)
        for (std::int64_t j = 0; j < (polyline.closedN ? n : n - 1); ++j)
            AddFaceByRefs(polyline.placed.material,
                          std::array{at(i + 1, j), at(i + 1, j + 1), at(i, j + 1), at(i, j)});
}

bool ZuvTarveDWGReader::subDMesh(const std::vector<Point<3>>& vertices, const std::vector<int>& faces) {
    if (!BeginPolyline()) return true;
    polyline.kind = POLYLINE::PolyfaceMesh;
    for (const Point<3>& vertex : vertices) meshVertex(vertex);
    std::vector<Clump::PointRef> corners;
    // The list holds a count and then that many vertex numbers from 0, face after face: 3, 0, 1,
    // 2, 4, 0, 2, 3, 5 is a triangle and a quadrilateral.
    for (std::size_t at = 0; at < faces.size();) {
        const int count = faces[at++];
        // Comparing with what is left of the list, instead of adding to the position, can't
        // overflow.
        if (count < 0 || std::size_t(count) > faces.size() - at) return false;
        corners.clear();
        for (const int number : std::span(faces).subspan(at, std::size_t(count))) {
            if (number < 0 || std::size_t(number) >= polyline.points.size()) return false;
            corners.push_back(polyline.points[std::size_t(number)]);
        }
        at += std::size_t(count);
        AddFaceByRefs(polyline.placed.material, corners);
    }
    FlushPolyline();
    return true;
}

}  // namespace Zuv
