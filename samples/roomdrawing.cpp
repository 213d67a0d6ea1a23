/*
 * Writes the open room as a DXF text: header, layers, blocks, and then the entities that place
 * them. things[0] goes out as faces where it stands. The boxes of each later Thing are written
 * into a block of its own, turned and mirrored back by toBlock(), and an INSERT with the same
 * Placement puts them right again. Balls stay out of those blocks; each is an INSERT of the one
 * unit ball, scaled by its radius.
 */
#include "roomdrawing.h"

#include <cmath>
#include <ostream>

#include "meshes.h"
#include "zuvcore/widestring.h"

namespace SampleRoom {
namespace {

class Drawing {
public:
    explicit Drawing(std::ostream& itsOut) : out(itsOut) {}

    template <class Value>
    Drawing& group(int code, const Value& value) {
        // DXF is pairs of lines, a code and its value, so nothing may be written between the two.
        out << code << "\n" << value << "\n";
        return *this;
    }
    Drawing& entity(const char* kind, const std::string& layer) { return group(0, kind).group(8, layer); }
    Drawing& point(int code, const Point<3>& p) {
        // The codes for y and z are 10 and 20 above that for x: 10, 20, 30 for a first point, 11,
        // 21, 31 for a second.
        return group(code, p.x).group(code + 10, p.y).group(code + 20, p.z);
    }
    void section(const char* name) { group(0, "SECTION").group(2, name); }
    void endSection() { group(0, "ENDSEC"); }

private:
    std::ostream& out;
};

std::string layerOf(Material material) { return Zuv::WideToUtf8(looks[material].name); }

void writeFaces(Drawing& drawing, const Box& box) {
    const Mesh mesh = MeshOf(box);
    for (const std::vector<int>& face : mesh.faces) {
        drawing.entity("3DFACE", layerOf(box.material));
        // Takes four corners for granted, which each face of a box has. The mesh counts from 1,
        // the vector from 0.
        for (int i = 0; i < 4; ++i) drawing.point(10 + i, mesh.points[std::size_t(face[std::size_t(i)] - 1)]);
    }
}

// A line along its middle, as wide as the box and as thick as it is high.
void writePolyline(Drawing& drawing, const Box& box) {
    const Point<3>&low = box.extent.min, &high = box.extent.max;
    const double middle = (low.y + high.y) / 2, width = high.y - low.y;
    drawing.entity("POLYLINE", layerOf(box.material)).group(66, 1).group(70, 0).point(10, {0, 0, low.z});
    // 39 is the thickness upwards from low.z; 40 and 41 are the widths at the start and the end,
    // equal here.
    drawing.group(39, high.z - low.z).group(40, width).group(41, width);
    for (const double x : {low.x, high.x})
        drawing.entity("VERTEX", layerOf(box.material)).point(10, {x, middle, low.z});
    drawing.group(0, "SEQEND");
}

// What lies on layer 0 gets that of the reference.
void writeMesh(Drawing& drawing, const Mesh& mesh) {
    // 64 marks a mesh of faces. Readers rely on the two counts, and on all corners coming before
    // the faces.
    drawing.entity("POLYLINE", "0").group(66, 1).group(70, 64).group(71, mesh.points.size());
    drawing.group(72, mesh.faces.size());
    for (const Point<3>& p : mesh.points) drawing.entity("VERTEX", "0").group(70, 64 + 128).point(10, p);
    for (const std::vector<int>& face : mesh.faces) {
        drawing.entity("VERTEX", "0").group(70, 128).point(10, {});
        // Codes 71 to 74 hold the corners, so a face can have four at most. DXF counts them from
        // 1, as Mesh does.
        for (std::size_t i = 0; i < face.size(); ++i) drawing.group(71 + int(i), face[i]);
    }
    drawing.group(0, "SEQEND");
}

// How a piece of furniture is placed: turned by quarters, and every other one mirrored first.
struct Placement {
    Point<3> at;
    int quarters;
    bool mirrored;

    Point<3> toBlock(const Point<3>& p) const {
        Vector<3> v = p - at;
        // Undoes what INSERT does, in reverse: that mirrors, turns counter-clockwise, then moves.
        // With two quarters and a mirror, (100, 30) becomes (-100, -30) and then (100, -30);
        // INSERT makes (-100, -30) of it and turns that back to (100, 30).
        for (int i = 0; i < quarters; ++i) v = {v.y, -v.x, v.z};
        if (mirrored) v.x = -v.x;
        return Zuv::ToPoint(v);
    }
};

void writeBlock(Drawing& drawing, const std::string& name) {
    drawing.entity("BLOCK", "0").group(2, name).group(70, 0).point(10, {}).group(3, name);
}

}  // namespace

void WriteDrawing(std::ostream& out) {
    // The usual six digits would leave only two decimals to a coordinate in the thousands. The
    // setting stays on the caller's stream.
    out.precision(10);
    Drawing drawing(out);
    drawing.section("HEADER");
    drawing.group(9, "$ACADVER").group(1, "AC1009").group(9, "$INSUNITS").group(70, 4);  // millimetres
    drawing.endSection();
    drawing.section("TABLES");
    drawing.group(0, "TABLE").group(2, "LAYER").group(70, int(looks.size()));
    for (int i = 0; i < Count; ++i)
        drawing.group(0, "LAYER")
            .group(2, layerOf(Material(i)))
            .group(70, 0)
            .group(62, i + 1)
            .group(6, "CONTINUOUS");
    drawing.group(0, "ENDTAB");
    drawing.endSection();

    const Room room(true);
    const auto placementOf = [&](std::size_t i) {
        // Used for the block and again for its INSERT; both must get the same placement, or the
        // furniture ends up elsewhere.
        return Placement{room.things[i].bounds.min, int(i % 4), i % 2 == 0};
    };
    const auto nameOf = [](std::size_t i) { return "FURNITURE" + std::to_string(i); };
    drawing.section("BLOCKS");
    writeBlock(drawing, "BALL");
    writeMesh(drawing, MeshOf(Ball{{}, 1, Sky}));
    drawing.group(0, "ENDBLK");
    // Starts at 1 because things[0] has no block.
    for (std::size_t i = 1; i < room.things.size(); ++i) {
        const Placement placement = placementOf(i);
        writeBlock(drawing, nameOf(i));
        for (const Box& box : room.things[i].boxes)
            writePolyline(drawing, {{placement.toBlock(box.extent.min), placement.toBlock(box.extent.max)},
                                    box.material});
        drawing.group(0, "ENDBLK");
    }
    drawing.endSection();

    drawing.section("ENTITIES");
    for (const Box& box : room.things[0].boxes) writeFaces(drawing, box);
    for (std::size_t i = 1; i < room.things.size(); ++i) {
        const Placement placement = placementOf(i);
        drawing.entity("INSERT", "0").group(2, nameOf(i)).point(10, placement.at);
        // Only x is scaled by -1, the one axis that toBlock() mirrors.
        drawing.group(41, placement.mirrored ? -1 : 1).group(50, 90 * placement.quarters);
    }
    for (const Thing& thing : room.things)
        for (const Ball& ball : thing.balls) {
            drawing.entity("INSERT", layerOf(ball.material)).group(2, "BALL").point(10, ball.centre);
            drawing.group(41, ball.radius).group(42, ball.radius).group(43, ball.radius);
        }
    drawing.endSection();
    drawing.group(0, "EOF");
}

}  // namespace SampleRoom
