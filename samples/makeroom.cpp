// Makes the sample pictures: a small furnished room, seen through a camera and all around.
//
//     makeroom FOLDER     writes room.vmx and room.vmp there

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <numbers>

#include "room/room.h"
#include "tvlmain/document/document.h"
#include "tvlmain/rastexpo/rasterexport.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/tilebitmapaccess.h"

using namespace SampleRoom;

namespace {

// Sun through the window, the light of the sky from there, and what the walls throw back.
class Painter {
public:
    // Follows one ray, whose way must be a unit vector, to the first thing it meets and shades the
    // pattern there: a base light, direct sun, then the sky through the window, all dimmed in
    // corners. Nothing is followed further, so there are no reflections.
    Vector<3> colour(const Point<3>& from, const Vector<3>& way) const {
        const Hit hit = room.nearest(from, way);
        if (!hit)
            return looks[Sky].colour * (1.0 - 0.25 * std::max(0.0, way.z)) + Vector<3>{0.08, 0.06, 0.03};
        const Vector<3> own = pattern(hit);
        if (hit.material == Lamp) return own;
        // Half a millimetre off the surface, or the rays that start here could hit the thing they
        // leave.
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
            // Five by four points, y from 1580 to 3220 and z from 930 to 2170. Dividing by one
            // less than the count puts the outer points on the ends, so neither count may be 1.
            const Point<3> to{Wide - 1, 1580 + 1640.0 * (i % across) / (across - 1),
                              930 + 1240.0 * (i / across) / (up - 1)};
            const Vector<3> way = to - at;
            const double distance = way.length(), facing = dot(normal, way) / distance;
            // A point counts when nothing lies nearer than it. Its weight is 1 up to about 1700
            // and falls after that, to 0.39 at 4000, but not below 0.25.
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
            // Points spread evenly on a sphere along a spiral, turned by the golden angle each
            // time. Added to the normal they give ways that lean towards it; 1.001 keeps the sum
            // from vanishing where a point is opposite to the normal.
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
            // Shifts the joints from board to board: board 1 by 1400, which puts one at y = 500.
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
            // Both run from 0 to 1 over the picture of 900 by 600; 0.67 makes up for that shape
            // and keeps the sun round. The first match wins, so near hills hide far ones.
            const double x = (p.x - 2200) / 900, z = (p.z - 1500) / 600;
            if (std::hypot(x - 0.68, (z - 0.66) * 0.67) < 0.085) return {0.98, 0.86, 0.55};
            if (z < 0.28 + 0.10 * std::sin(5 * x + 1)) return {0.20, 0.33, 0.36};
            if (z < 0.45 + 0.12 * std::sin(7 * x)) return {0.36, 0.52, 0.52};
            return Vector<3>{0.93, 0.62, 0.44} * (1 - 0.3 * z) + Vector<3>{0, 0.1, 0.2} * z;
        }
        return plain;
    }

    // Points towards the sun, as the shadow ray in colour() runs along it.
    const Vector<3> sun = Vector<3>{0.82, -0.28, 0.50}.unit();
};

class SampleDocument final : public VumoDocument {
public:
    void setModified(bool) override {}
};

// Asks the document for its size, projection and bitmaps, so these must be set before. Colours are
// averaged from four rays, but depth and material come from one through the middle: a mean depth
// at an edge would lie on neither thing.
void paint(VumoDocument& document, const Painter& painter) {
    const auto projection = document.projection();
    const Point<3> eye = document.camera.eye;
    TileBitmapAccess<RgbaPixel> colours(document.baseColour);
    TileBitmapAccess<std::uint32_t> depths(document.baseDepth);
    TileBitmapAccess<std::uint16_t> materials(document.baseMaterial);
    const auto toByte = [](double light) {
        // Light above 1 is cut off, and the power lifts the middle tones: 0.5 becomes 140 instead
        // of 128.
        return Zuv::RoundToByte(255 * std::pow(std::min(light, 1.0), 1 / 1.15));
    };
    constexpr int samples = 2;  // each way
    // Beside a panorama's face lies another one that looks elsewhere.
    const int side = projection->isCubeMap() ? projection->faceSize() : document.width();

    for (int y = 0; y < document.height(); ++y)
        for (int x = 0; x < document.width(); ++x) {
            // The face that holds x: with a side of 320, 700 gives 640 to 959. The clamp below
            // keeps rays at the border from slipping into the next face.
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
            // To a hundredth of a millimetre, so that a whole wall lies on the plane that is measured at one
            // end of it. Finer codes would only make the file larger.
            const double code =
                hit ? std::clamp(projection->worldToPixel(hit.at).z, 0.0, NoDepth - 256.0) : NoDepth;
            // The low eight bits are cleared. The clamp above ends 256 short of NoDepth, so that a
            // far hit stays distinct from no hit.
            depths.write(x, y, hit ? static_cast<std::uint32_t>(code) & ~0xFFu : NoDepth);
            materials.write(x, y, hit.material);
        }
}

ProjectionParams cameraAt(const Point<3>& eye, const Vector<3>& towards) {
    ProjectionParams camera;
    camera.eye = camera.viewTarget = eye;
    camera.viewDirection = towards.unit();
    // The camera must not look straight up or down, where this product is zero. Looking along (0,
    // 1, 0) it gives (1, 0, 0), and the other axis becomes (0, 0, 1).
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
    // The ids have to be the indices of looks, as paint() writes hit.material into the bitmap and
    // pattern() reads looks with it.
    for (std::uint16_t id = 1; id < Count; ++id) {
        const Vector<3>& c = looks[id].colour;
        document.addMaterial(
            id, looks[id].name,
            {Zuv::RoundToByte(c.x * 255), Zuv::RoundToByte(c.y * 255), Zuv::RoundToByte(c.z * 255)}, false);
    }
    document.texts.description = L"A small furnished room";
    paint(document, painter);
    if (const int status = document.prepareForEditing()) return status;
    document.computePicturePlane();
    // As pictures of models come: without layers, which would hold everything once more.
    document.bakeComposite();
    return CreateRasterExport(file, RasterFormat::DepthImage, false)->exportDocument(document, {});
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "usage: makeroom FOLDER\n");
        return 2;
    }
    const std::filesystem::path folder = argv[1];
    Zuv::SetTextLookup([](std::uint32_t number, std::wstring& text) {
        constexpr std::uint32_t productName = 10000;  // the files say what wrote them
        if (number == productName) text = L"Tessavel";
        return number == productName;
    });
    const Painter painter;

    const RoomCamera camera;
    ProjectionParams view = cameraAt(camera.eye, camera.towards);
    view.windowMinimum = {-camera.halfWidth, camera.halfHeight, 1};
    view.windowMaximum = {camera.halfWidth, -camera.halfHeight, 1};

    // A window from -1 to 1 at distance 1 sees 90 degrees, and six such faces close the cube. They
    // lie side by side, hence 6 * 320 by 320 below.
    ProjectionParams around = cameraAt({2450, 1250, 1500}, {0, 1, 0});
    around.kind = CameraKind::CubeMap;
    around.windowMinimum = {-1, 1, 1};
    around.windowMaximum = {1, -1, 1};

    // Both pictures are made before the loop begins, so a failed first one doesn't stop the
    // second; the first error is the one reported.
    for (const int status : {makePicture(folder / "room.vmx", camera.width, camera.height, view, painter),
                             makePicture(folder / "room.vmp", 6 * 320, 320, around, painter)})
        if (status != 0) {
            std::fprintf(stderr, "A picture could not be written: error %d.\n", status);
            return 1;
        }
    return 0;
}
