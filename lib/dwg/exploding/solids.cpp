/*
 * Turns a modelled solid into a single mesh of triangles, or into nothing. Explode() reads the
 * records; FlatSolid's constructor takes the placement from the body and then adds each face, loop
 * by loop, to a surface whose points the faces share; mesh() triangulates that and copies it out.
 * Coordinates are scaled up on the way in and back on the way out. A CurvedSolid thrown for one
 * face gives up the whole solid, so that it is never shown with holes.
 */
#include <cmath>
#include <numbers>

#include "dwg/exploding/acis.h"
#include "dwg/exploding/explode.h"
#include "solids/surface.h"
#include "zuvcore/transform.h"

// Solids with flat faces, cut into triangles.
namespace Zuv {
namespace {

// Also thrown where an edge or a vertex's position can't be found.
struct CurvedSolid {};  // it can't be shown with triangles alone

class FlatSolid {
public:
    explicit FlatSolid(const AcisModel& itsModel) : model(itsModel) {
        // Bodies go first, since cornersOf() needs their placement for the points of the faces.
        for (const AcisRecord& record : model.records())
            if (record.is("body")) placeBody(record);
        for (const AcisRecord& record : model.records())
            if (record.is("face")) addFace(record);
    }

    std::unique_ptr<DbPolyFaceMesh> mesh() {
        surface->triangulate();
        auto result = std::make_unique<DbPolyFaceMesh>();
        // Copied in the surface's order, as the faces below name points by their index.
        for (const Clump::PointNode& point : surface->points())
            result->vertices.push_back(ToPoint(ToVector(point.position) / Scale));
        for (const Clump::Face& face : surface->faces()) {
            if (!face.isTriangle()) continue;
            DbPolyFaceMesh::Face corners{};
            std::size_t i = 0;
            // Places count from 1, since a 0 couldn't carry a sign. The minus hides an edge that
            // only triangulation made: index 4 gives 5, or -5 on a diagonal.
            for (const Clump::Edge& edge : face.first.edges())
                corners[i++] = (edge.isDiagonal() ? -1 : 1) * (int(edge.point->index) + 1);
            result->faces.push_back(corners);
        }
        return result;
    }

private:
    static constexpr double Scale = 10000;  // the surface takes for one place what is less than a unit apart

    void placeBody(const AcisRecord& body) {
        const AcisRecord* record = model.follow(body, "transform");
        if (!record) return;
        const std::vector<double> all = record->numbers();
        if (all.size() < 13) return;
        // Counted from the end, so numbers ahead of these 13 don't matter.
        const double* numbers = &all[all.size() - 13];  // a matrix, a translation, and a scale for the matrix
        AffineComponents<3> parts;
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                parts.matrix[row][column] = numbers[3 * row + column] * numbers[12];
        parts.translation = {numbers[9], numbers[10], numbers[11]};
        place = NonUniformTransform<3>::fromComponents(parts);
    }

    void addFace(const AcisRecord& face) {
        const AcisRecord* plane = model.follow(face, "surface");
        if (!plane || plane->type != "plane-surface") throw CurvedSolid();
        std::vector<std::vector<Clump::PointRef>> loops;
        // A damaged file may link loops in a circle that never ends. A proper chain can't have
        // more loops than there are records, so this stops it.
        std::size_t left = model.records().size();
        for (const AcisRecord* loop = model.follow(face, "loop"); loop && left > 0;
             loop = model.follow(*loop, "loop"), --left)
            loops.push_back(cornersOf(*loop));
        std::ranges::sort(loops, std::greater(), extentOf);  // the one around the face comes first
        const Clump::FaceRef added = surface->addFace();
        // Fewer than three corners enclose nothing.
        for (const auto& corners : loops)
            if (corners.size() >= 3) surface->addLoopByRefs(added, corners);
    }

    // The diagonal of the box around the corners. A hole lies within the outer loop, so its box is
    // smaller.
    static double extentOf(const std::vector<Clump::PointRef>& corners) {
        Extent<3> extent;
        for (const Clump::PointRef corner : corners) extent |= corner->position;
        return corners.empty() ? 0 : extent.min.distance(extent.max);
    }

    // Goes from side to side until it is back at the first. Each gives its points but the last: a
    // square's AB, BC, CD and DA give A, B, C, D.
    std::vector<Clump::PointRef> cornersOf(const AcisRecord& loop) {
        std::vector<Clump::PointRef> corners;
        const AcisRecord* const first = model.follow(loop, "coedge");
        std::size_t left = model.records().size();
        for (const AcisRecord* side = first; side && left > 0; --left) {
            const AcisRecord* edge = model.follow(*side, "edge");
            if (!edge) throw CurvedSolid();
            std::vector<Point<3>> points = pointsOf(*edge);
            // This has to come before the last point is dropped, which must be the end in the
            // loop's direction, not the edge's.
            if (model.isReversed(*side, "edge")) std::ranges::reverse(points);
            points.pop_back();  // the next edge begins there
            for (const Point<3>& p : points) {
                // Points that fall together get the same reference, also across faces, so
                // comparing references is enough to leave out repeated corners.
                const Clump::PointRef corner =
                    surface->findOrAddPoint(locator, ToPoint(ToVector(place.preMultiply(p)) * Scale));
                if (corners.empty() || corners.back() != corner) corners.push_back(corner);
            }
            // The first pointer to another coedge is taken as the next side.
            side = model.follow(*side, "coedge");
            if (side == first) break;
        }
        while (corners.size() > 1 && corners.front() == corners.back()) corners.pop_back();
        return corners;
    }

    Point<3> positionOf(const AcisRecord* vertex) const {
        const AcisRecord* point = vertex ? model.follow(*vertex, "point") : nullptr;
        const std::vector<double> numbers = point ? point->numbers() : std::vector<double>();
        if (numbers.size() < 3) throw CurvedSolid();
        // The last three, whatever numbers stand ahead of them.
        return {numbers.end()[-3], numbers.end()[-2], numbers.end()[-1]};
    }

    // From its start to its end. Flat faces may have round edges.
    std::vector<Point<3>> pointsOf(const AcisRecord& edge) const {
        const AcisRecord *from = model.follow(edge, "vertex", 0), *to = model.follow(edge, "vertex", 1);
        // An edge that closes on itself may name just one vertex, which is then its end too.
        const Point<3> start = positionOf(from), end = positionOf(to ? to : from);
        const AcisRecord* curve = model.follow(edge, "curve");
        if (!curve || curve->type == "straight-curve") return {start, end};
        const std::vector<double> numbers = curve->numbers();
        if (curve->type != "ellipse-curve" || numbers.size() < 10) throw CurvedSolid();
        // Centre, normal, major axis, and the ratio of the minor axis to the major one.
        const double* n = &numbers[numbers.size() - 10];
        const Point<3> centre{n[0], n[1], n[2]};
        const Vector<3> major{n[6], n[7], n[8]}, minor = Vector<3>{n[3], n[4], n[5]}.cross(major) * n[9];
        // Dividing by the squared lengths makes a unit circle of the ellipse, so this is the angle
        // that the cosine and sine below take, not the one seen from the centre.
        const auto angleOf = [&](const Point<3>& p) {
            return std::atan2(dot(p - centre, minor) / dot(minor, minor),
                              dot(p - centre, major) / dot(major, major));
        };
        constexpr double turn = 2 * std::numbers::pi;
        const bool backwards = model.isReversed(edge, "curve");
        const double first = angleOf(start);
        double sweep = (angleOf(end) - first) * (backwards ? -1 : 1);
        // Angles jump at half a turn: from 170° to -170° is -340°, and a turn more makes it 20°.
        // Where start and end are the same, it gives the whole round.
        if (sweep < 1e-9) sweep += turn;
        constexpr int chords = 32;  // for a whole turn
        // A quarter turn gets 8 chords; the small subtraction keeps a rounding error from making
        // them 9.
        const int count = std::max(int(std::ceil(chords * sweep / turn - 1e-6)), 1);
        std::vector<Point<3>> points{start};
        for (int i = 1; i < count; ++i) {
            const double angle = first + (backwards ? -1 : 1) * sweep * i / count;
            points.push_back(centre + major * std::cos(angle) + minor * std::sin(angle));
        }
        // The vertex itself rather than a computed point, so that the next edge meets it exactly.
        points.push_back(end);
        return points;
    }

    // Only a reference: the model has to outlive this object.
    const AcisModel& model;
    NonUniformTransform<3> place;
    Handle<KSTNSurface> surface = KSTNSurface::create();
    PointLocator locator;
};

}  // namespace

std::vector<std::unique_ptr<DbEntity>> Explode(const DbModelerGeometry& solid) try {
    const AcisModel model =
        solid.binary.empty() ? AcisModel::fromText(solid.text) : AcisModel::fromBinary(solid.binary);
    std::unique_ptr<DbPolyFaceMesh> mesh = FlatSolid(model).mesh();
    // Data that couldn't be read have no faces and end here as well.
    if (mesh->faces.empty()) return {};
    mesh->layer = solid.layer;
    mesh->material = solid.material;
    mesh->colour = solid.colour;
    std::vector<std::unique_ptr<DbEntity>> parts;
    parts.push_back(std::move(mesh));
    return parts;
} catch (const CurvedSolid&) {
    return {};
}

}  // namespace Zuv
