/*
 * Builds the scene model from single triangles, measures it, and makes the later changes to ground
 * and materials. Corners and normals go through lookup tables that make equal ones one record, and
 * triangles point to these records and to a face record that names their material. finishModel
 * drops the tables and works out extent, centre and radius, so it comes after the last triangle
 * and before the ground. Ground is put at the end of each collection and marked, which is how it
 * can be taken off again.
 */
#include "zuvtarve/smoothmodelimp.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

namespace Zuv {

namespace {

// Beyond this, squares and products of lengths would soon leave the range of numbers.
constexpr double Farthest = 1e30;

// One sum tests all three: NaN or an infinity in any part makes it not finite, and parts of a unit
// vector are too small to overflow.
bool IsDirection(const Vector<3>& unit) { return std::isfinite(unit.x + unit.y + unit.z); }

}  // namespace

bool IsPlace(const Point<3>& p) {
    // NaN fails each comparison, so it is no place either.
    return std::abs(p.x) < Farthest && std::abs(p.y) < Farthest && std::abs(p.z) < Farthest;
}

// How much each corner counts at a point, as ratios of areas. With corners (0,0,0), (4,0,0),
// (0,4,0) and the point (1,1,0), whole is 16 and the other two products are 4, which gives 0.5,
// 0.25, 0.25. A normal the other way round changes all signs, and they cancel. The three add up to
// 1; outside the triangle some are negative. A triangle without area would divide by zero, but
// addTriangleRecord takes none.
std::array<double, 3> Triangle::weights(const Point<3>& point) const {
    const Vector<3>& up = plane.normal();
    const Point<3>&a = corners[0]->position, &b = corners[1]->position, &c = corners[2]->position;
    const double whole = dot((b - a).cross(c - a), up);
    const double second = dot((point - a).cross(c - a), up) / whole;
    const double third = dot((b - a).cross(point - a), up) / whole;
    return {1 - second - third, second, third};
}

Vector<3> Triangle::normal(const Point<3>& point) const {
    Vector<3> result = flatNormal();
    if (!isFlat()) {
        const std::array<double, 3> weight = weights(point);
        // A blend of unit vectors is shorter than one: halfway between two at right angles it is
        // about 0.71 long. It is returned like that.
        result = cornerNormal(0) * weight[0] + cornerNormal(1) * weight[1] + cornerNormal(2) * weight[2];
    }
    return backFacing ? -result : result;
}

Handle<SmoothModel> NewSmoothModel() { return MakeHandle<SmoothModelImp>(); }

SmoothModelImp::SmoothModelImp() = default;
SmoothModelImp::~SmoothModelImp() = default;

// ---- Building

TriVertex* SmoothModelImp::addVertex(const Point<3>& position, TriVertex::Origin origin) {
    // Null travels on to addTriangleRecord, which then drops the triangle.
    if (!IsPlace(position)) return nullptr;
    // A place that is known gives the vertex made first, with its origin unchanged. Triangles keep
    // the pointer, so vertices_ must not move its elements when it grows.
    return &places.findOrAdd(
        position, [](const TriVertex& vertex) -> const Point<3>& { return vertex.position; },
        [&]() -> TriVertex& { return vertices_.append(position, Point<3>(), origin); });
}

const Vector<3>* SmoothModelImp::addNormal(const Vector<3>& normal) {
    Vector<3> unit = normal.unit();
    // A vector of no length has no direction. It is stored as zero, since NaN equals nothing, not
    // even itself, and could never be found again.
    if (!IsDirection(unit)) unit = {};
    return &directions.findOrAdd(
        unit, [](const Vector<3>& known) -> const Vector<3>& { return known; },
        [&]() -> const Vector<3>& { return normals_.append(unit); });
}

void SmoothModelImp::addTriangleRecord(TriFace& face, const std::array<TriVertex*, 3>& corners,
                                       const std::array<const Vector<3>*, 3>& normals,
                                       const std::array<EdgeKind, 3>& edges,
                                       Handle<TextureReference> texture) {
    if (!corners[0] || !corners[1] || !corners[2]) return;
    // The second and third corners are swapped here, so the side that the normal points to depends
    // on this order.
    const Plane plane(corners[0]->position, corners[2]->position, corners[1]->position);
    if (!IsDirection(plane.normal())) return;
    // Both are asked before the call below, because texture is moved away there and the order in
    // which arguments are evaluated isn't fixed.
    const bool preLit = texture && texture->preLit();
    const bool hasClearParts = texture && !texture->isOpaque();
    triangles_.append(corners, normals, plane, &face, std::move(texture), edges, preLit, hasClearParts);
}

void SmoothModelImp::addTriangle(const std::array<Point<3>, 3>& corners,
                                 const std::array<const Vector<3>*, 3>& normals, const std::wstring& material,
                                 Handle<TextureReference> texture) {
    // Mostly it is that of the last triangle, but another may have taken its name since.
    if (faces_.empty() || faces_.back().material->name != material || materialsThen != everyMaterial.size()) {
        // May itself add a material, so the count is noted only after it.
        Material& found = findOrAddMaterial(material);
        // Neighbours in the file with one material share a face record: materials A, A, B, A make
        // three records. setTriangleMaterial later changes all triangles of such a record at once.
        if (faces_.empty() || faces_.back().material != &found) addFace(found);
        materialsThen = everyMaterial.size();
    }
    std::array<TriVertex*, 3> vertices;
    std::array<const Vector<3>*, 3> directionsThere{};
    for (int i = 0; i < 3; ++i) {
        vertices[i] = addVertex(corners[i], TriVertex::FromFile);
        // Where no normal is given, the null from the initialiser stays.
        if (normals[i]) directionsThere[i] = addNormal(*normals[i]);
    }
    // A single triangle knows no neighbours, so light runs on across none of its edges.
    constexpr EdgeKind alone = EdgeKind::Boundary;
    addTriangleRecord(faces_.back(), vertices, directionsThere, {alone, alone, alone}, std::move(texture));
}

void SmoothModelImp::noteScale(double scale) {
    // 0 means that none was noted yet. After 2, 0.5 and 1 it is 0.5.
    if (smallestScale == 0 || smallestScale > scale) smallestScale = scale;
}

void SmoothModelImp::finishModel() {
    // The tables serve only while building. Emptied here, they can't match ground corners with
    // vertices of the model later.
    places.clear();
    directions.clear();
    extent_ = {};
    for (const TriVertex& vertex : vertices_) extent_ |= vertex.position;
    // A model without vertices gets the origin as its centre and a radius of 0.
    centre = extent_.isEmpty() ? Point<3>() : Point<3>::midPoint(extent_.min, extent_.max);
    radius_ = 0;
    // Needs the final centre, hence a second pass. It is the distance to the farthest vertex from
    // the middle of the box, not the smallest sphere possible.
    for (const TriVertex& vertex : vertices_) radius_ = std::max(radius_, vertex.position.distance(centre));
}

// ---- Changes to the finished model

void SmoothModelImp::addGroundRectangle(const Point<3>& corner, const Point<3>& opposite,
                                        const std::wstring& material) {
    constexpr EdgeKind outer = EdgeKind::Boundary, inner = EdgeKind::Smooth;
    // Only the z of the first corner counts; that keeps the rectangle level.
    const auto at = [&](double x, double y) { return addVertex({x, y, corner.z}, TriVertex::FromGround); };
    TriVertex *a = at(corner.x, corner.y), *b = at(opposite.x, corner.y), *c = at(opposite.x, opposite.y),
              *d = at(corner.x, opposite.y);
    // The four corners were entered in the table, which must not keep pointers to vertices that
    // removeGroundRectangle takes away.
    places.clear();
    // The true marks the record as extra, by which removeGroundRectangle knows it.
    TriFace& face = addFace(findOrAddMaterial(material), true);
    // Edges go from each corner to the next: a-b and b-c are outer ones, c-a is the diagonal. The
    // second triangle has the same diagonal last, as a-c.
    addTriangleRecord(face, {a, b, c}, {}, {outer, outer, inner});
    addTriangleRecord(face, {c, d, a}, {}, {outer, outer, inner});
    // Only the radius grows, so that the bounding sphere takes in the ground; centre and extent
    // stay as they were. A corner too far away is null.
    for (const TriVertex* const each : {a, b, c, d})
        if (each) radius_ = std::max(radius_, each->position.distance(centre));
    shadowsStale = true;
}

// The ground is always what came last.
void SmoothModelImp::removeGroundRectangle() {
    shadows.reset();  // they know the triangles that go
    // Below, triangles go first, since the test for them reads their face record, and vertices
    // last, since triangles point to them. Without ground nothing is removed.
    shadowsStale = true;
    while (!triangles_.empty() && triangles_.back().face->extra) triangles_.removeLast();
    while (!faces_.empty() && faces_.back().extra) faces_.removeLast();
    while (!vertices_.empty() && vertices_.back().origin == TriVertex::FromGround) vertices_.removeLast();
}

TriFace& SmoothModelImp::setTriangleMaterial(Material& material, const Triangle& triangle) {
    // Only the face record changes; the table of materials stays as it is.
    triangle.face->material = &material;
    return *triangle.face;
}

void SmoothModelImp::mergeMaterials(Material& target, std::span<Material* const> others) {
    const std::unordered_set<const Material*> merged(others.begin(), others.end());
    // Faces are turned to the target before any entry leaves the table.
    for (TriFace& face : faces_)
        if (merged.contains(face.material)) face.material = &target;
    // Looked up once, so erasing other entries must leave this iterator valid, as it does in a
    // std::map.
    const auto into = materials_.find(target.name);
    for (const Material* other : others) {
        const auto from = materials_.find(other->name);
        // Skips a name that is already gone, as when it comes twice, and the target itself if it
        // is among the others: its entry has to stay.
        if (from == materials_.end() || from == into) continue;
        // The target takes over the aliases before the entry that holds them is erased.
        if (into != materials_.end()) into->second.aliases.merge(from->second.aliases);
        materials_.erase(from);
    }
}

// ---- Measures

void SmoothModelImp::boundingSphere(Point<3>& centreThere, double& radius) const {
    centreThere = centre;
    radius = radius_;
}

ModelStatistics SmoothModelImp::statistics() const {
    // Fixed sizes in bytes, not sizeof, so the figures don't follow changes to the records.
    constexpr std::size_t vertexSize = 56, normalSize = 24, triangleSize = 252, materialSize = 40;
    // Multiplies first and then rounds down to whole kilobytes: 100 triangles are 25200 bytes and
    // give 24, while 10 materials are 400 bytes and give 0.
    const auto kilobytes = [](std::size_t count, std::size_t each) { return count * each >> 10; };
    ModelStatistics result{vertices_.size(), normals_.size(), triangles_.size(), materials_.size()};
    result.vertexKB = kilobytes(result.vertices, vertexSize);
    result.normalKB = kilobytes(result.normals, normalSize);
    result.triangleKB = kilobytes(result.triangles, triangleSize);
    result.materialKB = kilobytes(result.materials, materialSize);
    return result;
}

}  // namespace Zuv
