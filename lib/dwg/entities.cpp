/*
 * Builds surface geometry from drawing records. Lines, arcs, ellipses and solids become an
 * outline, which EmitOutline either sweeps along the thickness or fills as a flat face. Faces and
 * meshes skip that step and go to AddPolygonFace or AddFaceByRefs, where slivers are dropped. The
 * face and mesh readers share the member surface and its locator, through which the meshes find
 * points that exist already. Records whose numbers don't fit together throw BadRecord.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "dwg/zuvtarvedwgreader.h"
#include "kstnkr/lines/extrusion.h"

// From faces, meshes and outlines to surfaces.
namespace Zuv {
namespace {

// Belongs to the edge that starts at the tagged corner; visible edges carry 0.
constexpr std::int32_t HiddenEdge = 4;

// Whether it is more than a line: three of its edges have a corner more than a unit beside them.
bool IsSolidPolygon(std::span<const Point<3>> corners) {
    int edges = 0;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const Point<3>& from = corners[i];
        const Vector<3> along = corners[(i + 1) % corners.size()] - from;
        const double length = along.length();
        // The cross product is the edge's length times the distance of p from its line, so this
        // asks for a distance above 1 without dividing. A strip of 10 by 0.5 fails: its short
        // edges count, its long ones don't, and two are too few.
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
    // The test comes before addFace, so that a rejected polygon leaves no face without a loop
    // behind.
    if (IsSolidPolygon(corners))
        surface->addLoopByPoints(surface->addFace(material), corners, locator, {.flags = tags});
}

void ZuvTarveDWGReader::AddFaceByRefs(Quark material, std::span<const Clump::PointRef> corners,
                                      std::span<const std::int32_t> tags) {
    // The copied positions serve the test alone. The loop is made from the references, so
    // neighbouring faces share their points.
    std::vector<Point<3>> points;
    for (const Clump::PointRef corner : corners) points.push_back(corner->position);
    if (IsSolidPolygon(points)) surface->addLoopByRefs(surface->addFace(material), corners, {.flags = tags});
}

void ZuvTarveDWGReader::face(const DxfRecord& record, DxfGroups&) {
    const int hidden = record.integer(70);
    std::vector<Point<3>> corners;
    std::vector<std::int32_t> tags;
    for (int i = 0; i < 4; ++i) {
        // Without a fourth corner the face is a triangle.
        if (i == 3 && !record.find(13)) break;
        const Point<3> corner = modelPoint(record.point(10 + i), transform);
        // Bit i hides the edge from corner i to the next: 5 hides the first and the third.
        const std::int32_t tag = hidden >> i & 1 ? HiddenEdge : 0;
        if (!corners.empty() && corners.back().coincides(corner)) {
            tags.back() = tag;  // the edge between them has no length
            continue;
        }
        corners.push_back(corner);
        tags.push_back(tag);
    }
    // Here the last corner goes together with its tag, since its edge back to the first has no
    // length. The corner before it then closes the loop under its own tag.
    while (corners.size() > 1 && corners.front().coincides(corners.back())) {
        corners.pop_back();
        tags.pop_back();
    }
    if (corners.size() >= 3) AddPolygonFace(Quark(ResolveMaterial(record)), corners, tags);
}

void ZuvTarveDWGReader::solid(const DxfRecord& record, DxfGroups&) {
    const Entity placed = entity(record);
    KRLine outline;
    const Point<3> third = record.point(12);
    // The last two corners change places to undo the zigzag of the record. A missing fourth corner
    // repeats the third, which EmitOutline removes again, and the first one closes the outline.
    for (const Point<3>& p :
         {record.point(10), record.point(11), record.point(13, third), third, record.point(10)})
        outline.addPoint(modelPoint(p, placed.toModel));
    EmitOutline(placed, outline);
}

void ZuvTarveDWGReader::line(const DxfRecord& record, DxfGroups&) {
    KRLine line;
    line.addPoint(modelPoint(record.point(10), transform));
    line.addPoint(modelPoint(record.point(11), transform));
    // With two points there is no area, so a line yields a surface only if it has a thickness.
    EmitOutline(entity(record), line);
}

// Circles as well.
void ZuvTarveDWGReader::arc(const DxfRecord& record, DxfGroups&) {
    const Entity placed = entity(record);
    const Point<3> centre = record.point(10);
    const double radius = record.number(40);
    double start = 0, sweep = 2 * std::numbers::pi;
    if (record.kind == "ARC") {
        start = Angle::fromDegrees(std::fmod(record.number(50), 360)).radians();
        // An arc from 350 to 10 degrees gives -340, and a turn more makes 20. Equal angles give a
        // full turn.
        sweep = std::fmod(Angle::fromDegrees(record.number(51) - record.number(50)).radians(),
                          2 * std::numbers::pi);
        if (sweep <= 0) sweep += 2 * std::numbers::pi;
    }
    const auto at = [&](double angle) {
        return centre + Vector<3>{radius * std::cos(angle), radius * std::sin(angle), 0};
    };
    KRLine line;
    // Two halves, because a full circle in one segment would start and end at the same point and
    // have no chord. A bulge is the tangent of a quarter of the segment's angle: half the sweep
    // over four is sweep / 8, which gives 1 for each half of a circle.
    for (const double half : {0.0, 0.5})
        AppendTransformedSegment(
            line,
            {at(start + half * sweep), std::tan(sweep / 8), {0, 0, 1}, at(start + (half + 0.5) * sweep)},
            placed.toModel);
    EmitOutline(placed, line);
}

// The image of a circle.
void ZuvTarveDWGReader::ellipse(const DxfRecord& record, DxfGroups&) {
    const Vector<3> major = ToVector(record.point(11)), normal = record.normal();
    // Maps the unit circle to the ellipse: x to the major axis, y to the minor one, whose length
    // is the ratio times the major one's. The order matters: shape first, then the centre, then
    // the way into the model.
    auto toModel =
        NonUniformTransform<3>::makeFromRows(major, normal.cross(major) * record.number(40, 1), normal);
    toModel.postMultiply(UniformTransform<3>::makeTranslation(ToVector(record.point(10))));
    toModel.postMultiply(transform);
    constexpr double turn = 2 * std::numbers::pi;
    const double start = std::fmod(record.number(41), turn);
    double sweep = std::fmod(record.number(42, turn) - record.number(41), turn);
    // From 0 to a full turn the remainder is 0, which must mean the whole ellipse. The tolerance
    // catches ends that rounding puts just past the start.
    if (sweep <= 1e-9) sweep += turn;
    // Chords are dealt out by share of a turn: if a circle has 32, a quarter gets 8. The small
    // subtraction keeps rounding from making it 9.
    const int chords = int(std::ceil(circleSegments * sweep / turn - 1e-6));
    KRLine line;
    for (int i = 0; i <= chords; ++i) {
        const double angle = start + i * sweep / chords;
        line.addPoint(modelPoint({std::cos(angle), std::sin(angle), 0}, toModel));
    }
    EmitOutline(entity(record), line);
}

// A line with a thickness is swept, and gets lids when it is closed. Of others only closed ones have a
// surface.
void ZuvTarveDWGReader::EmitOutline(const Entity& placed, KRLine& line, bool hasLids) {
    // Repeated points go first, since the counts below rely on distinct neighbours.
    line.removeRepeatedPoints();
    if (line.pointCount() < 2) return;
    if (placed.thickness == 0) {
        if (!facetLoops || line.pointCount() < 3 || !line.point(0).coincides(line.lastPoint())) return;
        line.flattenArcs(nullptr, circleSegments);
        std::vector<Point<3>> corners;
        // The last point equals the first and is left out, because a face's loop closes by itself.
        for (const LinePoint& p : line.points().first(line.pointCount() - 1)) corners.push_back(p.position);
        AddPolygonFace(placed.material, corners);
        return;
    }
    // A sweep shorter than one unit gives no surface.
    if (dot(placed.sweep, placed.sweep) < 1) return;
    Extrudable profile(line, circleSegments, !hasLids, 0.01);
    if (profile.closed) {  // outside is to the right of a line that runs counter-clockwise around the sweep
        Vector<3> area;
        // The sum is twice the area as a vector, pointing to the side from which the line runs
        // counter-clockwise. A unit square around z gives (0, 0, 2); with a sweep of (0, 0, -5)
        // the product is -10, and the profile is reversed.
        for (std::size_t i = 0; i + 1 < profile.points.size(); ++i)
            area += (profile.points[i] - profile.points[0]).cross(profile.points[i + 1] - profile.points[0]);
        if (dot(area, placed.sweep) < 0) profile.reverse();
    }
    const ExtrudeDisplace displacement(placed.sweep);
    ExtrusionList sweep(profile, displacement, placed.material);
    sweep.extrude(displacement, false);
    FlushSurface(*sweep.surface());
}

// ---- Meshes

void ZuvTarveDWGReader::polygonMesh(const DxfRecord& record, const std::vector<DxfRecord>& vertices) {
    const int flags = record.integer(70);
    const bool smoothed = flags & 4;  // the vertices that it was made from are there as well
    const std::int64_t m = record.integer(smoothed ? 73 : 71), n = record.integer(smoothed ? 74 : 72);
    std::vector<Clump::PointRef> points;
    // Control points, marked by 16, are left out, as the counts are those of the mesh itself.
    // Every other vertex adds one entry, even where two share a position, so the grid's numbering
    // holds.
    for (const DxfRecord& vertex : vertices)
        if (!(vertex.integer(70) & 16))
            points.push_back(surface->findOrAddPoint(locator, modelPoint(vertex.point(10), transform)));
    // The lookup below doesn't check its index, so the count must fit exactly before it is used.
    if (m < 2 || n < 2 || m * n != std::int64_t(points.size())) throw BadRecord();

    const Quark material(ResolveMaterial(record));
    // The remainders wrap a closed mesh around: with m = 4 and n = 3, at(4, 1) is points[1], in
    // the first row again.
    const auto at = [&](std::int64_t i, std::int64_t j) { return points[i % m * n + j % n]; };
    // A closed direction has one more strip of faces, which joins the last row to the first: 4
    // rows give 4 strips instead of 3.
    for (std::int64_t i = 0; i < (flags & 1 ? m : m - 1); ++i)
        for (std::int64_t j = 0; j < (flags & 32 ? n : n - 1); ++j)
            AddFaceByRefs(material, std::array{at(i + 1, j), at(i + 1, j + 1), at(i, j + 1), at(i, j)});
}

void ZuvTarveDWGReader::polyfaceMesh(const DxfRecord& record, const std::vector<DxfRecord>& vertices) {
    std::vector<Clump::PointRef> points;
    std::vector<Clump::PointRef> corners;
    std::vector<std::int32_t> tags;
    bool damaged = false;
    for (const DxfRecord& vertex : vertices) {
        // Vertices and faces come in one list. A face can refer only to vertices read before it.
        if (vertex.integer(70) & 64) {
            points.push_back(surface->findOrAddPoint(locator, modelPoint(vertex.point(10), transform)));
            continue;
        }
        corners.clear();
        tags.clear();
        bool sound = true;
        for (int code = 71; code <= 74; ++code) {
            const std::int64_t number = vertex.integer(code);  // negative where the edge is hidden
            if (number == 0) break;
            // Numbers count from 1 and the sign is no part of them: -3 is points[2], with the edge
            // that starts there hidden.
            const std::size_t i = std::size_t(std::abs(number)) - 1;
            if (i >= points.size()) {
                sound = false;
                break;
            }
            corners.push_back(points[i]);
            tags.push_back(number < 0 ? HiddenEdge : 0);
        }
        damaged |= !sound;
        // A face with a layer of its own takes its material from that, otherwise from the mesh.
        if (sound && corners.size() >= 3)
            AddFaceByRefs(Quark(ResolveMaterial(vertex.find(8) ? vertex : record)), corners, tags);
    }
    // Thrown only at the end, so that one bad face doesn't keep the others from being added.
    if (damaged) throw BadRecord();
}

// Its corners, then all faces in one list: each with how many corners it has, and their numbers from 0.
void ZuvTarveDWGReader::subDMesh(const DxfRecord& record, DxfGroups&) {
    std::vector<Point<3>> positions;
    std::vector<int> faces;
    bool inFaces = false;
    for (const DxfGroup& group : record.groups) {
        // Code 90 counts as part of the face list only between a 93 and the next 94; elsewhere it
        // is ignored.
        if (group.code == 93 || group.code == 94) inFaces = group.code == 93;
        if (group.code == 90 && inFaces) faces.push_back(group.integer());
        // An x starts a new corner, and the y and z that follow complete it.
        if (group.code == 10) positions.push_back({group.number(), 0, 0});
        if (group.code == 20 && !positions.empty()) positions.back().y = group.number();
        if (group.code == 30 && !positions.empty()) positions.back().z = group.number();
    }
    std::vector<Clump::PointRef> points, corners;
    for (const Point<3>& p : positions)
        points.push_back(surface->findOrAddPoint(locator, modelPoint(p, transform)));
    const Quark material(ResolveMaterial(record));
    // The list 3 0 1 2 4 2 1 3 5 holds a triangle and a quadrangle: each round reads a count and
    // then skips that many numbers.
    for (std::size_t at = 0; at < faces.size();) {
        const int count = faces[at++];
        // Comparing with what is left keeps the span below within the list.
        if (count < 0 || std::size_t(count) > faces.size() - at) throw BadRecord();
        corners.clear();
        for (const int number : std::span(faces).subspan(at, count)) {
            if (number < 0 || std::size_t(number) >= points.size()) throw BadRecord();
            corners.push_back(points[number]);
        }
        at += count;
        // Shorter faces are dropped, though their numbers have been checked like the others.
        if (count >= 3) AddFaceByRefs(material, corners);
    }
}

}  // namespace Zuv
