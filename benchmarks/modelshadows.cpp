// A picture of a million triangles in the sun, against Embree on one thread: its tree, and for each pixel a
// ray from the eye and one to the sun.
#include <embree3/rtcore.h>

#include <limits>

#include "bigmodel.h"
#include "ratio.h"

using namespace Zuv;

namespace {

// Draws the model by tracing rays through Embree, as the yardstick for the model's own drawing.
// The device lives as long as the object, while the tree is built and released within each draw,
// so that its building is part of the work for every picture. A pixel whose first ray hits nothing
// turns black and needs no second one; otherwise the triangle found gives the normal, and the ray
// to the sun decides whether the point is lit.
class EmbreeDrawing {
public:
    explicit EmbreeDrawing(const BigModel& theScene)
        : scene(theScene), colours(3 * BigModel::Width * BigModel::Height) {}
    ~EmbreeDrawing() { rtcReleaseDevice(device); }

    void draw() {
        const RTCScene tree = build();
        const Vector<3> sun = scene.lights->shadowRay(0).zAxis;
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        for (int y = 0; y < BigModel::Height; ++y)
            for (int x = 0; x < BigModel::Width; ++x) {
                std::uint8_t* pixel = &colours[3 * (std::size_t(y) * BigModel::Width + x)];
                const Point<3> eye{0, BigModel::Eye, 0},
                    ahead = scene.camera->toWorld({double(x), double(y), -BigModel::Height});
                RTCRayHit hit;
                hit.ray = rayFrom(eye, ahead - eye);
                hit.hit.geomID = RTC_INVALID_GEOMETRY_ID;
                rtcIntersect1(tree, &context, &hit);
                if (hit.hit.geomID == RTC_INVALID_GEOMETRY_ID) {
                    pixel[0] = pixel[1] = pixel[2] = 0;
                    continue;
                }
                const auto& [a, b, c] = scene.triangles[hit.hit.primID];
                // These weigh the second and third corner; the first has the rest.
                const double u = hit.hit.u, v = hit.hit.v;
                const Vector<3> normal =
                    (scene.normals[a] * (1 - u - v) + scene.normals[b] * u + scene.normals[c] * v).unit();
                // tfar counts in lengths of the ray's direction, which isn't normalized, so the
                // same unscaled vector has to be used here.
                const Point<3> point = eye + (ahead - eye) * hit.ray.tfar;
                RTCRay towardsSun = rayFrom(point, -sun);
                // Starts a little way off, or the ray could hit the very triangle that it leaves.
                towardsSun.tnear = 1e-4f;
                rtcOccluded1(tree, &context, &towardsSun);
                // rtcOccluded1 sets tfar to minus infinity when something is in the way, and
                // otherwise leaves it at plus infinity.
                scene.colour(pixel, normal, sun, towardsSun.tfar >= 0);
            }
        rtcReleaseScene(tree);
    }

private:
    RTCScene build() const {
        const RTCGeometry geometry = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_TRIANGLE);
        auto* corners = static_cast<float*>(rtcSetNewGeometryBuffer(
            geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, 12, scene.points.size()));
        for (const Point<3>& p : scene.points)
            for (int k = 0; k < 3; ++k) *corners++ = static_cast<float>(p[k]);
        // In the order of scene.triangles, since draw looks up the triangle there by primID.
        auto* numbers = static_cast<std::uint32_t*>(rtcSetNewGeometryBuffer(
            geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 12, scene.triangles.size()));
        for (const auto& triangle : scene.triangles)
            numbers = std::copy(triangle.begin(), triangle.end(), numbers);
        rtcCommitGeometry(geometry);
        const RTCScene tree = rtcNewScene(device);
        rtcAttachGeometry(tree, geometry);
        // The scene holds a reference of its own by now, so the geometry lives until draw releases
        // the tree.
        rtcReleaseGeometry(geometry);
        rtcCommitScene(tree);
        return tree;
    }

    static RTCRay rayFrom(const Point<3>& p, const Vector<3>& d) {
        RTCRay ray{};
        ray.org_x = static_cast<float>(p.x), ray.org_y = static_cast<float>(p.y),
        ray.org_z = static_cast<float>(p.z);
        ray.dir_x = static_cast<float>(d.x), ray.dir_y = static_cast<float>(d.y),
        ray.dir_z = static_cast<float>(d.z);
        ray.tfar = std::numeric_limits<float>::infinity();
        ray.mask = ~0u;
        return ray;
    }

    const BigModel& scene;
    std::vector<std::uint8_t> colours;
    RTCDevice device = rtcNewDevice("threads=1,set_affinity=0");
};

void SunnyPicture(benchmark::State& state) {
    BigModel scene;
    EmbreeDrawing embree(scene);
    double azimuth = -40;
    // Each call turns the sun by 0.1, the first to -39.9, so draw has to ask for its direction
    // anew each time.
    CompareWithPlain(
        state, [&] { scene.draw(true); }, [&] { embree.draw(); }, [&] { scene.turnSun(azimuth += 0.1); });
}
BENCHMARK(SunnyPicture)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
