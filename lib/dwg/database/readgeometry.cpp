/*
 * Fills in geometric entities from the groups of one record. Plain values are looked up by code,
 * often with a default; where a code repeats and its place among the others matters, the reader
 * walks the groups from record.first instead. Centres of arcs and circles and corners of solids
 * are turned from the entity's own axes into world coordinates, so the normal is read ahead of
 * them. Other points stay as the file has them.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "dwg/database/readentities.h"
#include "dwg/entityaxes.h"

// Curves, faces and solids; blocks, windows and lights.
namespace Zuv {
namespace {

// With the normal (0, 0, 1) both systems are the same and the point passes unchanged. With (0, 0,
// -1) DXF turns the x axis round, so (2, 3, 0) becomes (-2, 3, 0).
Point<3> toWorld(const Point<3>& p, const Vector<3>& normal) {
    return normal == Vector<3>{0, 0, 1} ? p : EntityAxes(normal).preMultiply(p);
}

}  // namespace

// ---- Curves and points

void Read(DbLine& line, const DxfRecord& record, DrawingNames&) {
    line.start = record.point(10);
    line.end = record.point(11);
    line.thickness = record.number(39);
    line.normal = record.normal();
}

void Read(DbArc& arc, const DxfRecord& record, DrawingNames&) {
    arc.normal = record.normal();
    arc.centre = toWorld(record.point(10), arc.normal);
    arc.radius = record.number(40);
    arc.startAngle = record.degrees(50);
    arc.endAngle = record.degrees(51);
    arc.thickness = record.number(39);
}

void Read(DbCircle& circle, const DxfRecord& record, DrawingNames&) {
    circle.normal = record.normal();
    circle.centre = toWorld(record.point(10), circle.normal);
    circle.radius = record.number(40);
    circle.thickness = record.number(39);
}

void Read(DbEllipse& ellipse, const DxfRecord& record, DrawingNames&) {
    ellipse.centre = record.point(10);
    ellipse.majorAxis = ToVector(record.point(11, {1, 0, 0}));
    ellipse.normal = record.normal();
    ellipse.ratio = record.number(40, 1);
    if (ellipse.ratio < 0) {  // the minor axis points the other way: as it does seen from behind
        // The minor axis is normal x major axis, scaled by the ratio, so changing both signs
        // leaves it in place: -0.5 becomes 0.5 with the normal reversed. This has to come before
        // geometric, which uses the ratio.
        ellipse.ratio = -ellipse.ratio;
        ellipse.normal = -ellipse.normal;
    }
    // Files count along the circle that the ellipse is the image of.
    const auto geometric = [&](double parameter) {
        constexpr double turn = 2 * std::numbers::pi;
        // With ratio 0.5, a parameter of pi/4 gives atan2(0.354, 0.707), about 0.464.
        const double angle = std::atan2(ellipse.ratio * std::sin(parameter), std::cos(parameter));
        // atan2 stays within half a turn of 0, so whole turns are added back: 2 pi comes out as
        // about 0 and becomes 2 pi again. Otherwise a full ellipse would start and end at the same
        // angle.
        return angle + turn * std::round((parameter - angle) / turn);
    };
    ellipse.startAngle = geometric(record.number(41));
    ellipse.endAngle = geometric(record.number(42, 2 * std::numbers::pi));
}

void Read(DbPoint& point, const DxfRecord& record, DrawingNames&) {
    point.position = record.point(10);
    point.xAxisAngle = record.degrees(50);
}

void Read(DbSpline& spline, const DxfRecord& record, DrawingNames&) {
    spline.degree = record.integer(71, 3);
    spline.closed = record.integer(70) & 1;
    spline.knots = record.numbers(40);
    spline.weights = record.numbers(41);
    spline.controlPoints = record.points(10);
    spline.fitPoints = record.points(11);
}

void Read(DbPolyline& polyline, const DxfRecord& record, DrawingNames&) {
    polyline.constantWidth = record.number(43);
    polyline.elevation = record.number(38);
    polyline.thickness = record.number(39);
    polyline.normal = record.normal();
    polyline.closed = record.integer(70) & 1;
    polyline.hasWidths = polyline.constantWidth != 0;
    for (std::size_t i = record.first; i < record.groups.size(); ++i) {
        const DxfGroup& group = record.groups[i];
        // A 10 opens a vertex, and the groups up to the next 10 belong to it, so their order in
        // the file decides. It starts without a bulge and with the constant width, which has to be
        // read by now.
        if (group.code == 10)
            polyline.vertices.push_back(
                {{group.number(), 0}, 0, polyline.constantWidth, polyline.constantWidth});
        if (polyline.vertices.empty()) continue;
        DbPolyline::Vertex& vertex = polyline.vertices.back();
        switch (group.code) {
            case 20:
                vertex.position.y = group.number();
                break;
            case 40:
                vertex.startWidth = group.number();
                polyline.hasWidths = true;
                break;
            case 41:
                vertex.endWidth = group.number();
                polyline.hasWidths = true;
                break;
            case 42:
                vertex.bulge = group.number();
                polyline.hasBulges |= vertex.bulge != 0;
                break;
        }
    }
}

// ---- Faces, meshes and solids

void Read(DbFace& face, const DxfRecord& record, DrawingNames&) {
    const int hidden = record.integer(70);
    for (int i = 0; i < 4; ++i) {
        // Without a fourth point the third is used again, which makes a triangle.
        face.corners[i] = record.point(10 + i, i == 3 ? face.corners[2] : Point<3>());
        // A set bit hides its edge: 5 hides edges 0 and 2.
        face.edgeVisible[i] = !(hidden >> i & 1);
    }
}

void Read(DbSolid& solid, const DxfRecord& record, DrawingNames&) {
    solid.normal = record.normal();
    for (int i = 0; i < 4; ++i) {
        const Point<3> corner = record.point(10 + i);
        // The third corner is in world coordinates already, so a missing fourth copies it and
        // doesn't pass through toWorld again.
        solid.corners[i] = i == 3 && !record.find(13) ? solid.corners[2] : toWorld(corner, solid.normal);
    }
    solid.thickness = record.number(39);
}

void Read(DbSubDMesh& mesh, const DxfRecord& record, DrawingNames&) {
    mesh.vertices = record.points(10);
    bool inFaces = false;
    for (std::size_t i = record.first; i < record.groups.size(); ++i) {
        const DxfGroup& group = record.groups[i];
        // Edges use 90 as well; only those between 93 and 94 are faces. They stay one flat list, a
        // count and then that many indices: 4, 0, 1, 2, 3 is one face.
        if (group.code == 93 || group.code == 94) inFaces = group.code == 93;
        if (group.code == 90 && inFaces) mesh.faces.push_back(group.integer());
    }
}

// Each letter is written as another one, and the one for A as two.
void Read(DbModelerGeometry& solid, const DxfRecord& record, DrawingNames&) {
    for (std::size_t i = record.first; i < record.groups.size(); ++i) {
        const DxfGroup& group = record.groups[i];
        if (group.code != 1 && group.code != 3) continue;
        // A 1 begins a new line and a 3 carries on the current one, so only a 1 adds a break, and
        // not ahead of the first.
        if (group.code == 1 && !solid.text.empty()) solid.text += '\n';
        for (std::size_t at = 0; at < group.value.size(); ++at) {
            const char c = group.value[at];
            // Characters from 33 to 126 are mirrored by 159 - c, which maps the range onto itself:
            // n (110) gives 1 (49). Blanks, controls and higher bytes stay.
            const bool isLetter = c > ' ' && c < 127;
            solid.text += isLetter ? char(159 - c) : c;
            // The ^ has given an A; the blank written after it is no part of the text.
            if (c == '^' && at + 1 < group.value.size() && group.value[at + 1] == ' ') ++at;
        }
    }
}

// ---- References, windows and lights

void Read(DbBlockReference& reference, const DxfRecord& record, DrawingNames& names) {
    reference.block = names.block(record.text(2));
    reference.position = record.point(10);
    reference.rotation = record.degrees(50);
    reference.scaleX = record.number(41, 1);
    reference.scaleY = record.number(42, 1);
    reference.scaleZ = record.number(43, 1);
    reference.normal = record.normal();
    reference.extensions = record.extensions;
}

void Read(DbMInsertBlock& reference, const DxfRecord& record, DrawingNames& names) {
    Read(static_cast<DbBlockReference&>(reference), record, names);
    // makeReference asks for more than one in either direction, so the other may be 0 or missing;
    // it still counts as 1.
    reference.columns = std::max(record.integer(70, 1), 1);
    reference.rows = std::max(record.integer(71, 1), 1);
    reference.columnSpacing = record.number(44);
    reference.rowSpacing = record.number(45);
}

void Read(DbViewport& viewport, const DxfRecord& record, DrawingNames&) {
    viewport.position = record.point(10);
    viewport.width = record.number(40);
    viewport.height = record.number(41);
    viewport.number = record.integer(69);
    viewport.centre = record.point2(12);
    viewport.direction = ToVector(record.point(16, {0, 0, 1}));
    viewport.target = record.point(17);
    viewport.lens = record.number(42, 50);
    viewport.viewHeight = record.number(45, 1);
    viewport.twist = record.degrees(51);
    viewport.status = record.integer(90);
    viewport.renderMode = record.integer(281);
    // The list has the layers of 331 first, whatever the order in the file.
    for (const int code : {331, 341})
        for (std::size_t i = record.first; i < record.groups.size(); ++i)
            if (record.groups[i].code == code) viewport.frozenLayers.push_back(record.groups[i].handle());
    viewport.clipEntity = record.handle(340);
    viewport.sun = record.handle(361);
}

void Read(DbLight& light, const DxfRecord& record, DrawingNames&) {
    light.kind = record.integer(70, 1);
    light.on = record.flag(290, true);
    // Passes the field's own value as the fallback, so a light without colour groups keeps its
    // default.
    light.light = ReadColour(record, 63, 421, light.light);
    light.intensity = record.number(40, 1);
    light.position = record.point(10);
    light.target = record.point(11);
    light.castsShadows = record.flag(293, true);
}

void Read(DbSection& section, const DxfRecord& record, DrawingNames&) {
    section.state = record.integer(90, 1);
    section.live = record.integer(91) & 1;
    section.vertical = ToVector(record.point(10, {0, 0, 1}));
    section.heightAbove = record.number(40);
    section.heightBelow = record.number(41);
    section.vertices = record.points(11);
    section.settings = record.handle(360);
}

}  // namespace Zuv
