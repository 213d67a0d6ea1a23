// Makes the sample model: the room of the sample pictures, open to the side from which one looks in.
//
//     makeroommodel FOLDER     writes room.thf and room.3ds there

#include <cmath>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <fstream>
#include <numbers>

#include "room/room.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/smoothmodelimp.h"
#include "zuvtarve/thf/readthf.h"

using namespace SampleRoom;

namespace {

// One object of a text model.
class Solid {
public:
    explicit Solid(Material material) : name(Zuv::WideToUtf8(looks[material].name)) {}

    int point(const Point<3>& p) {
        char text[64];
        std::snprintf(text, sizeof text, "%.6g %.6g %.6g\n", p.x, p.y, p.z);
        points += text;
        return ++pointCount;
    }
    void face(std::initializer_list<int> corners) {
        faces += "1 " + name + "\n" + std::to_string(corners.size());
        for (const int corner : corners) faces += " " + std::to_string(corner);
        faces += "\n";
        ++faceCount;
    }
    void write(std::ostream& out) const {
        out << "Y " << pointCount << "\n" << points << "0\n" << faceCount << "\n" << faces;
    }

private:
    std::string name, points, faces;
    int pointCount = 0, faceCount = 0;
};

void write(std::ostream& out, const Box& box) {
    Solid solid(box.material);
    for (int i = 0; i < 8; ++i) solid.point(box.extent.corner(i));
    for (const auto& side : {std::initializer_list<int>{1, 3, 4, 2},
                             {5, 6, 8, 7},
                             {1, 2, 6, 5},
                             {3, 7, 8, 4},
                             {1, 5, 7, 3},
                             {2, 4, 8, 6}})
        solid.face(side);
    solid.write(out);
}

// Its corners lie as far outside the ball as the middles of its sides lie inside.
void write(std::ostream& out, const Ball& ball) {
    constexpr int around = 24, up = 12;
    const double step = std::numbers::pi / up, middle = std::pow(std::cos(step / 2), 2);
    const double radius = ball.radius / ((1 + middle) / 2);
    Solid solid(ball.material);
    const int bottom = solid.point(ball.centre - Vector<3>{0, 0, radius});
    for (int j = 1; j < up; ++j)
        for (int i = 0; i < around; ++i) {
            const double turn = i * step, rise = j * step - std::numbers::pi / 2;
            solid.point(ball.centre + Vector<3>{std::cos(turn) * std::cos(rise),
                                                std::sin(turn) * std::cos(rise), std::sin(rise)} *
                                          radius);
        }
    const int top = solid.point(ball.centre + Vector<3>{0, 0, radius});
    for (int i = 0; i < around; ++i) {
        const auto at = [&](int ring, int place) { return 2 + ring * around + place % around; };
        solid.face({bottom, at(0, i + 1), at(0, i)});
        for (int j = 0; j + 2 < up; ++j) solid.face({at(j, i), at(j, i + 1), at(j + 1, i + 1), at(j + 1, i)});
        solid.face({top, at(up - 2, i), at(up - 2, i + 1)});
    }
    solid.write(out);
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
            for (const Box& box : thing.boxes) write(out, box);
            for (const Ball& ball : thing.balls) write(out, ball);
        }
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
