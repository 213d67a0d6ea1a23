// Makes the sample model: the room of the sample pictures, open to the side from which one looks in.
//
//     makeroommodel FOLDER     writes room.thf, room.3ds and room.dxf there

#include <cmath>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <fstream>

#include "meshes.h"
#include "room/room.h"
#include "roomdrawing.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/smoothmodelimp.h"
#include "zuvtarve/thf/readthf.h"

using namespace SampleRoom;

namespace {

// One object of a text model.
void write(std::ostream& out, const Mesh& mesh, Material material) {
    const std::string name = Zuv::WideToUtf8(looks[material].name);
    out << "Y " << mesh.points.size() << "\n";
    for (const Point<3>& p : mesh.points) {
        char text[64];
        std::snprintf(text, sizeof text, "%.6g %.6g %.6g\n", p.x, p.y, p.z);
        out << text;
    }
    out << "0\n" << mesh.faces.size() << "\n";
    for (const std::vector<int>& face : mesh.faces) {
        out << "1 " << name << "\n" << face.size();
        for (const int corner : face) out << " " << corner;
        out << "\n";
    }
}

// The same with colours. Each corner gets a normal: faces without any would count as parts of something
// round.
void writeStudioFile(const std::filesystem::path& text, const std::filesystem::path& file) {
    Zuv::SilentReporter reporter;
    const auto read = Zuv::ReadModelThf(text, Zuv::Angle::fromDegrees(30), reporter);
    const auto model = Zuv::NewSmoothModel();
    model->setUnits({1, Zuv::Millimetre});
    std::vector<const Zuv::Material*> materials;
    for (const MaterialLook& look : looks)
        if (read->materials().contains(look.name))
            materials.push_back(
                &model->addMaterial(look.name, {look.colour.x, look.colour.y, look.colour.z}));
    for (const Zuv::Triangle& triangle : static_cast<const Zuv::SmoothModelImp&>(*read).triangles()) {
        std::array<Point<3>, 3> corners;
        std::array<const Vector<3>*, 3> normals;
        for (int i = 0; i < 3; ++i) {
            corners[i] = triangle.corners[i]->position;
            normals[i] = &triangle.cornerNormal(i);
        }
        model->addTriangle(corners, normals, triangle.face->material->name);
    }
    model->finishModel();
    model->exportFaces(materials, file);
}

// The camera of the picture, for the viewer. The picture's pixels lie half a pixel beside the viewer's.
void writeView(std::ostream& out) {
    const RoomCamera camera;
    const Point<3> target = camera.eye + camera.towards * 2000;
    out << "Tarvek View Parameters 6.0\n"
        << camera.eye.x << ' ' << camera.eye.y << ' ' << camera.eye.z << '\n'
        << target.x << ' ' << target.y << ' ' << target.z << '\n'
        << std::hypot(camera.halfWidth, camera.halfHeight) << '\n'
        << "0 0\n"
        << -1.0 / camera.width << ' ' << -1.0 / camera.height << '\n'
        << "1\n0\n0.4\n0.1\n"  // with shadows
        << "-30 60 1 1\n";
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "usage: makeroommodel FOLDER\n");
        return 2;
    }
    const std::filesystem::path folder = argv[1];
    try {
        std::ofstream out;
        out.exceptions(std::ios::failbit | std::ios::badbit);
        out.open(folder / "room.thf");
        for (const Thing& thing : Room(true).things) {
            for (const Box& box : thing.boxes) write(out, MeshOf(box), box.material);
            for (const Ball& ball : thing.balls) write(out, MeshOf(ball), ball.material);
        }
        out.close();
        out.open(folder / "room.dxf");
        WriteDrawing(out);
        out.close();
        out.open(folder / "room.tvp");
        writeView(out);
        out.close();
        writeStudioFile(folder / "room.thf", folder / "room.3ds");
    } catch (const std::exception& error) {
        std::fprintf(stderr, "The model could not be written: %s\n", error.what());
        return 1;
    }
    return 0;
}
