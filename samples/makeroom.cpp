// Makes the sample pictures: a small furnished room, seen through a camera and all around.
//
//     makeroom FOLDER     writes room.vmx and room.vmp there

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <limits>
#include <numbers>
#include <optional>
#include <vector>

#include "platform/application.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentoperation.h"
#include "zuvcore/extent.h"
#include "zuvcore/random.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/tilebitmapaccess.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// Millimetres: x to the right, y away from the door, z up. The room is 5 m wide, 4.2 m long and 2.6 m high.
constexpr double Wide = 5000, Long = 4200, High = 2600;

enum Material : std::uint16_t {
    Sky,
    Floor,
    Wall,
    AccentWall,
    Ceiling,
    Skirting,
    WindowFrame,
    Wood,
    Rug,
    Fabric,
    Cushion,
    Metal,
    Pot,
    Leaves,
    Book,
    PictureFrame,
    Picture,
    Lamp,
    Count
};

struct MaterialLook {
    const wchar_t* name;
    Vector<3> colour;
};
constexpr std::array<MaterialLook, Count> looks = {{
    {L"Sky", {0.62, 0.78, 0.94}},
    {L"Oak floor", {0.72, 0.54, 0.36}},
    {L"Wall", {0.93, 0.91, 0.86}},
    {L"Blue wall", {0.36, 0.50, 0.58}},
    {L"Ceiling", {0.97, 0.97, 0.96}},
    {L"Skirting board", {0.98, 0.98, 0.97}},
    {L"Window frame", {0.96, 0.96, 0.95}},
    {L"Walnut", {0.45, 0.29, 0.18}},
    {L"Rug", {0.76, 0.33, 0.24}},
    {L"Sofa", {0.56, 0.60, 0.52}},
    {L"Cushions", {0.90, 0.68, 0.30}},
    {L"Metal", {0.30, 0.31, 0.33}},
    {L"Clay pot", {0.74, 0.42, 0.28}},
    {L"Leaves", {0.27, 0.48, 0.26}},
    {L"Books", {0.62, 0.26, 0.24}},
    {L"Picture frame", {0.14, 0.13, 0.13}},
    {L"Painting", {0.88, 0.80, 0.62}},
    {L"Lamp shade", {0.98, 0.92, 0.78}},
}};

struct Hit {
    double distance = std::numeric_limits<double>::infinity();
    Point<3> at;
    Vector<3> normal;
    Material material = Sky;

    explicit operator bool() const { return std::isfinite(distance); }
};

struct Box {
    Zuv::Extent<3> extent;
    Material material;
};
struct Ball {
    Point<3> centre;
    double radius;
    Material material;
};

class Room {
public:
    Room() {
        const double out = 200;  // how thick the walls are
        box({-out, -out, -out}, {Wide + out, Long + out, 0}, Floor);
        box({-out, -out, High}, {Wide + out, Long + out, High + out}, Ceiling);
        box({-out, -out, 0}, {0, Long, High}, Wall);
        box({0, -out, 0}, {Wide, 0, High}, Wall);
        box({-out, Long, 0}, {Wide + out, Long + out, High}, AccentWall);
        // The right wall has a window.
        const double y0 = 1500, y1 = 3300, z0 = 850, z1 = 2250, x = Wide;
        box({x, -out, 0}, {x + out, Long, z0}, Wall);
        box({x, -out, z1}, {x + out, Long, High}, Wall);
        box({x, -out, z0}, {x + out, y0, z1}, Wall);
        box({x, y1, z0}, {x + out, Long, z1}, Wall);
        const double f = 55;
        for (const double y : {y0, (y0 + y1 - f) / 2, y1 - f})
            box({x + 60, y, z0}, {x + 110, y + f, z1}, WindowFrame);
        for (const double z : {z0, z1 - f}) box({x + 60, y0, z}, {x + 110, y1, z + f}, WindowFrame);
        box({x - 120, y0 - 60, z0 - 40}, {x + 60, y1 + 60, z0}, WindowFrame);  // the sill
        for (const auto& [a, b] : {std::pair<Point<3>, Point<3>>{{0, 0, 0}, {18, Long, 90}},
                                   {{x - 18, 0, 0}, {x, Long, 90}},
                                   {{0, Long - 18, 0}, {x, Long, 90}}})
            box(a, b, Skirting);

        box({1300, 1300, 0}, {3900, 3000, 12}, Rug);
        things.emplace_back();
        table({2050, 1750, 12}, 1150, 650, 420);
        things.emplace_back();
        sofa({1450, 3200, 0});
        things.emplace_back();
        shelf({150, 900, 0});
        things.emplace_back();
        plant({4450, 3750, 0});
        things.emplace_back();

        box({2150, Long - 35, 1450}, {3150, Long, 2150}, PictureFrame);
        box({2200, Long - 38, 1500}, {3100, Long - 20, 2100}, Picture);

        box({1950, 0, 0}, {3050, 25, 2140}, WindowFrame);  // the door, behind the first picture's camera
        box({2030, 0, 0}, {2970, 35, 2060}, Wood);
        box({2090, 35, 1010}, {2220, 75, 1035}, Metal);
        box({3600, 0, 1300}, {4300, 30, 1850}, PictureFrame);
        box({3640, 0, 1340}, {4260, 33, 1810}, Cushion);

        box({740, 3790, 0}, {960, 4010, 25}, Metal);  // a standard lamp
        box({838, 3888, 25}, {862, 3912, 1450}, Metal);
        ball({850, 3900, 1560}, 190, Lamp);
    }

    Hit nearest(const Point<3>& from, const Vector<3>& way) const {
        Hit hit;
        for (const Thing& thing : things) {
            double distance = hit.distance;
            int axis;
            if (!enters(thing.bounds, from, way, distance, axis)) continue;
            for (const Box& b : thing.boxes) intersect(b, from, way, hit);
            for (const Ball& b : thing.balls) intersect(b, from, way, hit);
        }
        if (hit) hit.at = from + way * hit.distance;
        return hit;
    }

private:
    // What stands together is looked at only when a ray meets the box around it.
    struct Thing {
        Zuv::Extent<3> bounds;
        std::vector<Box> boxes;
        std::vector<Ball> balls;
    };

    void box(const Point<3>& a, const Point<3>& b, Material material) {
        things.back().boxes.push_back({{a, b}, material});
        (things.back().bounds |= a) |= b;
    }
    void ball(const Point<3>& centre, double radius, Material material) {
        things.back().balls.push_back({centre, radius, material});
        const Vector<3> reach{radius, radius, radius};
        (things.back().bounds |= centre - reach) |= centre + reach;
    }
    // A box that stands at a corner with a size.
    void piece(const Point<3>& at, const Vector<3>& size, Material material) { box(at, at + size, material); }

    void table(const Point<3>& at, double width, double depth, double height) {
        piece(at + Vector<3>{0, 0, height - 35}, {width, depth, 35}, Wood);
        for (const double x : {40.0, width - 90})
            for (const double y : {40.0, depth - 90})
                piece(at + Vector<3>{x, y, 0}, {50, 50, height - 35}, Wood);
        piece(at + Vector<3>{180, 170, height}, {290, 210, 32}, Book);
        piece(at + Vector<3>{200, 185, height + 32}, {250, 180, 26}, Cushion);
        ball(at + Vector<3>{width - 260, depth - 250, height + 78}, 80, Pot);
    }

    void sofa(const Point<3>& at) {
        const double width = 2100, depth = 850;
        piece(at + Vector<3>{0, 0, 90}, {width, depth, 300}, Fabric);
        piece(at + Vector<3>{0, depth - 200, 390}, {width, 200, 420}, Fabric);
        for (const double x : {0.0, width - 170})
            piece(at + Vector<3>{x, 0, 390}, {170, depth - 200, 200}, Fabric);
        for (const double x : {60.0, width - 120})
            for (const double y : {60.0, depth - 120}) piece(at + Vector<3>{x, y, 0}, {60, 60, 90}, Wood);
        piece(at + Vector<3>{230, 440, 390}, {420, 150, 380}, Cushion);
        piece(at + Vector<3>{1480, 450, 390}, {400, 140, 360}, Rug);
    }

    void shelf(const Point<3>& at) {
        const double width = 330, length = 1300, height = 1850;
        piece(at, {width, 30, height}, Wood);
        piece(at + Vector<3>{0, length - 30, 0}, {width, 30, height}, Wood);
        for (int i = 0; i < 6; ++i) {
            const double z = 40 + i * (height - 70) / 5;
            piece(at + Vector<3>{0, 0, z}, {width, length, 28}, Wood);
            if (i == 5) break;
            // Books of their own heights, fewer on each board further up.
            for (double y = 45; y < length - 120 - i * 170;) {
                const double thick = 24 + random.unit() * 34, tall = 190 + random.unit() * 110;
                const Material covers[] = {Book, AccentWall, Cushion, Fabric, Leaves, Wall};
                piece(at + Vector<3>{20, y, z + 28}, {205, thick, tall},
                      covers[random.next() % std::size(covers)]);
                y += thick + 2;
            }
        }
    }

    void plant(const Point<3>& at) {
        piece(at + Vector<3>{-150, -150, 0}, {300, 300, 340}, Pot);
        for (int i = 0; i < 42; ++i) {
            const double turn = i * 2.4, up = i / 42.0;
            const double reach = 290 * std::sin(std::numbers::pi * (0.25 + 0.7 * up));
            ball(at + Vector<3>{reach * std::cos(turn), reach * std::sin(turn), 430 + 800 * up}, 95 - 40 * up,
                 Leaves);
        }
    }

    // Whether the ray comes into the box before the distance, and where: the axis is that of the side, -1
    // when it starts inside.
    static bool enters(const Zuv::Extent<3>& box, const Point<3>& from, const Vector<3>& way,
                       double& distance, int& axis) {
        double in = 1e-6, out = distance;
        axis = -1;
        for (int k = 0; k < 3; ++k) {
            double near = (box.min[k] - from[k]) / way[k], far = (box.max[k] - from[k]) / way[k];
            if (near > far) std::swap(near, far);
            if (near > in) in = near, axis = k;
            out = std::min(out, far);
            if (!(in < out)) return false;
        }
        distance = in;
        return true;
    }

    static void intersect(const Box& b, const Point<3>& from, const Vector<3>& way, Hit& hit) {
        double distance = hit.distance;
        int axis;
        if (!enters(b.extent, from, way, distance, axis) || axis < 0) return;
        hit.distance = distance;
        hit.normal = {};
        hit.normal[axis] = way[axis] > 0 ? -1 : 1;
        hit.material = b.material;
    }

    static void intersect(const Ball& b, const Point<3>& from, const Vector<3>& way, Hit& hit) {
        const Vector<3> to = b.centre - from;
        const double along = dot(to, way), inside = along * along - dot(to, to) + b.radius * b.radius;
        if (inside < 0) return;
        const double distance = along - std::sqrt(inside);
        if (distance < 1e-3 || distance >= hit.distance) return;
        hit.distance = distance;
        hit.normal = (from + way * distance - b.centre).unit();
        hit.material = b.material;
    }

    std::vector<Thing> things{1};
    Zuv::RandomGenerator random{7};
};

// Sun through the window, the light of the sky from there, and what the walls throw back.
class Painter {
public:
    Vector<3> colour(const Point<3>& from, const Vector<3>& way) const {
        const Hit hit = room.nearest(from, way);
        if (!hit)
            return looks[Sky].colour * (1.0 - 0.25 * std::max(0.0, way.z)) + Vector<3>{0.08, 0.06, 0.03};
        const Vector<3> own = pattern(hit);
        if (hit.material == Lamp) return own;
        const Point<3> at = hit.at + hit.normal * 0.5;
        double light = 0.58 + 0.08 * hit.normal.z;
        const double facing = dot(hit.normal, sun);
        if (facing > 0 && !room.nearest(at, sun)) light += 0.75 * facing;
        light += 0.50 * skyLight(at, hit.normal);
        light *= 0.55 + 0.45 * openness(at, hit.normal);
        return own * light;
    }

    const Room room;

private:
    // How much of the window the place sees. The same points for every place: grain would make the files
    // large.
    double skyLight(const Point<3>& at, const Vector<3>& normal) const {
        constexpr int across = 5, up = 4;
        double sum = 0;
        for (int i = 0; i < across * up; ++i) {
            const Point<3> to{Wide - 1, 1580 + 1640.0 * (i % across) / (across - 1),
                              930 + 1240.0 * (i / across) / (up - 1)};
            const Vector<3> way = to - at;
            const double distance = way.length(), facing = dot(normal, way) / distance;
            if (facing > 0 && room.nearest(at, way / distance).distance > distance)
                sum += facing * std::min(1.0, 2.2e6 / (distance * distance) + 0.25);
        }
        return 2 * sum / (across * up);
    }

    // 1 in the open, less in corners.
    double openness(const Point<3>& at, const Vector<3>& normal) const {
        constexpr int ways = 24;
        double sum = 0;
        for (int i = 0; i < ways; ++i) {
            const double z = (2 * i + 1.0) / ways - 1, turn = i * 2.39996, flat = std::sqrt(1 - z * z);
            const Vector<3> way =
                (normal * 1.001 + Vector<3>{flat * std::cos(turn), flat * std::sin(turn), z}).unit();
            sum += std::min(1.0, room.nearest(at, way).distance / 900);
        }
        return sum / ways;
    }

    static Vector<3> pattern(const Hit& hit) {
        const Vector<3> plain = looks[hit.material].colour;
        const Point<3>& p = hit.at;
        if (hit.material == Floor) {  // boards, each of its own shade
            const int board = static_cast<int>(std::floor(p.x / 180));
            const double end = p.y + 700 * ((board * 7) % 5);
            const int piece = board * 13 + static_cast<int>(std::floor(end / 1900)) * 5;
            const bool gap = p.x - board * 180.0 < 4 || std::fmod(end, 1900) < 4;
            return plain * (gap ? 0.6 : 0.92 + 0.04 * (((piece % 5) + 5) % 5));
        }
        if (hit.material == Rug && p.z < 20) {
            const double edge = std::min({p.x - 1300, 3900 - p.x, p.y - 1300, 3000 - p.y});
            return edge > 90 && edge < 150 ? Vector<3>{0.95, 0.88, 0.74} : plain;
        }
        if (hit.material == Picture) {  // hills before an evening sky
            const double x = (p.x - 2200) / 900, z = (p.z - 1500) / 600;
            if (std::hypot(x - 0.68, (z - 0.66) * 0.67) < 0.085) return {0.98, 0.86, 0.55};
            if (z < 0.28 + 0.10 * std::sin(5 * x + 1)) return {0.20, 0.33, 0.36};
            if (z < 0.45 + 0.12 * std::sin(7 * x)) return {0.36, 0.52, 0.52};
            return Vector<3>{0.93, 0.62, 0.44} * (1 - 0.3 * z) + Vector<3>{0, 0.1, 0.2} * z;
        }
        return plain;
    }

    const Vector<3> sun = Vector<3>{0.82, -0.28, 0.50}.unit();
};

class SampleDocument final : public VumoDocument {
public:
    void setModified(bool) override {}
};

void paint(VumoDocument& document, const Painter& painter) {
    const auto projection = document.projection();
    const Point<3> eye = document.camera.eye;
    TileBitmapAccess<RgbaPixel> colours(document.baseColour);
    TileBitmapAccess<std::uint32_t> depths(document.baseDepth);
    TileBitmapAccess<std::uint16_t> materials(document.baseMaterial);
    const auto toByte = [](double light) {
        return Zuv::RoundToByte(255 * std::pow(std::min(light, 1.0), 1 / 1.15));
    };
    constexpr int samples = 2;  // each way
    // Beside a panorama's face lies another one that looks elsewhere.
    const int side = projection->isCubeMap() ? projection->faceSize() : document.width();

    for (int y = 0; y < document.height(); ++y)
        for (int x = 0; x < document.width(); ++x) {
            const double left = x / side * side, right = left + side - 1;
            Vector<3> sum;
            for (int i = 0; i < samples * samples; ++i) {
                const double dx = (i % samples + 0.5) / samples - 0.5,
                             dy = (i / samples + 0.5) / samples - 0.5;
                sum += painter.colour(eye,
                                      projection->viewingRay(std::clamp(x + dx, left, right), y + dy).unit());
            }
            sum /= samples * samples;
            colours.write(x, y, {toByte(sum.x), toByte(sum.y), toByte(sum.z), 255});

            const Hit hit = painter.room.nearest(eye, projection->viewingRay(x, y).unit());
            // To a hundredth of a millimetre: finer codes would only make the file larger.
            const double code =
                hit ? std::clamp(projection->worldToPixel(hit.at).z, 0.0, NoDepth - 4096.0) : NoDepth;
            depths.write(x, y, hit ? static_cast<std::uint32_t>(code) & ~0xFFFu : NoDepth);
            materials.write(x, y, hit.material);
        }
}

ProjectionParams cameraAt(const Point<3>& eye, const Vector<3>& towards) {
    ProjectionParams camera;
    camera.eye = camera.viewTarget = eye;
    camera.viewDirection = towards.unit();
    camera.viewXAxis = camera.viewDirection.cross({0, 0, 1}).unit();
    camera.viewYAxis = camera.viewXAxis.cross(camera.viewDirection);
    camera.projectionDirection = {0, 0, 1};
    camera.nearDepth = 100;
    camera.farDepth = 10000;
    camera.lengthUnit = 2;  // millimetres
    return camera;
}

int makePicture(const std::filesystem::path& file, int width, int height, const ProjectionParams& camera,
                const Painter& painter) {
    SampleDocument document;
    document.resizeTileFlags(width, height);
    document.baseColour = Zuv::MakeHandle<RgbaBitmap>(document);
    document.baseDepth = Zuv::MakeHandle<ZBitmap>(document);
    document.baseMaterial = Zuv::MakeHandle<MatBitmap>(document);
    document.xResolution = document.yResolution = 72 / 0.0254f;
    document.setProjectionParams(camera);
    for (std::uint16_t id = 1; id < Count; ++id) {
        const Vector<3>& c = looks[id].colour;
        document.addMaterial(
            id, looks[id].name,
            {Zuv::RoundToByte(c.x * 255), Zuv::RoundToByte(c.y * 255), Zuv::RoundToByte(c.z * 255)}, false);
    }
    document.texts.description = L"A small furnished room";
    paint(document, painter);
    if (const int status = document.prepareForEditing()) return status;
    document.layers[0].name = L"Layer 1";
    document.computePicturePlane();
    return DoDocumentOperation(document.paintingState, DocumentOperation::SaveAs, file);
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "usage: makeroom FOLDER\n");
        return 2;
    }
    const std::filesystem::path folder = argv[1];
    const Painter painter;

    ProjectionParams view = cameraAt({1000, 150, 1520}, {0.33, 1, -0.16});
    const double half = 0.82, ratio = 2.0 / 3;
    view.windowMinimum = {-half, half * ratio, 1};
    view.windowMaximum = {half, -half * ratio, 1};

    ProjectionParams around = cameraAt({2450, 1250, 1500}, {0, 1, 0});
    around.kind = CameraKind::CubeMap;
    around.windowMinimum = {-1, 1, 1};
    around.windowMaximum = {1, -1, 1};

    for (const int status : {makePicture(folder / "room.vmx", 900, 600, view, painter),
                             makePicture(folder / "room.vmp", 6 * 320, 320, around, painter)})
        if (status != 0) {
            std::fprintf(stderr, "A picture could not be written: error %d.\n", status);
            return 1;
        }
    return 0;
}
