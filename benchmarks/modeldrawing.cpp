// A smooth picture of a million triangles, against a plain z-buffer loop on one thread.
#include <algorithm>
#include <limits>

#include "bigmodel.h"
#include "ratio.h"

using namespace Zuv;

namespace {

// Times the model's own drawing beside a plain rasterizer that goes over the same triangles.
// PlainDrawing projects all points first, then lets each triangle leave its depth and number in
// the pixels where it is nearest, and works out normals and colours only at the end, once for each
// covered pixel. The buffers are used again for the next picture, so draw has to clear depths and
// hits before anything else.
constexpr int Width = BigModel::Width, Height = BigModel::Height;

// Corners into the picture; then for each triangle the pixels that it covers, if it is nearer than what is
// there; at last a colour for each pixel.
class PlainDrawing {
public:
    explicit PlainDrawing(const BigModel& theScene)
        : scene(theScene),
          seen(scene.points.size()),
          depths(std::size_t{Width} * Height),
          hits(depths.size()),
          colours(3 * depths.size()) {}

    void draw() {
        std::fill(depths.begin(), depths.end(), std::numeric_limits<double>::max());
        std::fill(hits.begin(), hits.end(), None);
        for (std::size_t i = 0; i < seen.size(); ++i) {
            const Point<3>& p = scene.points[i];  // the eye looks along -y
            const double distance = Eye - p.y;
            // The third coordinate is -1 / distance, which, unlike distance itself, changes
            // linearly across the screen and so can be interpolated there. Nearer is smaller:
            // distance 2 gives -0.5, distance 4 gives -0.25. Points have to lie in front of the
            // eye, as nothing is clipped at distance 0.
            seen[i] = {Width / 2.0 - Height * p.x / distance, Height / 2.0 - Height * p.z / distance,
                       -1 / distance};
        }
        for (std::uint32_t i = 0; i < scene.triangles.size(); ++i) drawTriangle(i);
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x) {
                const std::size_t at = std::size_t(y) * Width + x;
                std::uint8_t* pixel = &colours[3 * at];
                if (hits[at] == None)
                    pixel[0] = pixel[1] = pixel[2] = 0;
                else
                    scene.colour(pixel, normalAt(hits[at], x, y, -1 / depths[at]), sun, true);
            }
    }

private:
    static constexpr std::uint32_t None = ~0u;
    static constexpr double Eye = BigModel::Eye;

    void drawTriangle(std::uint32_t number) {
        const auto& [ia, ib, ic] = scene.triangles[number];
        const Point<3>&a = seen[ia], &b = seen[ib], &c = seen[ic];
        // Pixels are sampled at whole coordinates: corners from 3.2 to 5.7 give columns 4 and 5,
        // but from 3.2 to 3.8 left is 4 and right 3, and nothing is drawn.
        const int left = std::max(0, static_cast<int>(std::ceil(std::min({a.x, b.x, c.x})))),
                  right = std::min(Width - 1, static_cast<int>(std::max({a.x, b.x, c.x}))),
                  top = std::max(0, static_cast<int>(std::ceil(std::min({a.y, b.y, c.y})))),
                  bottom = std::min(Height - 1, static_cast<int>(std::max({a.y, b.y, c.y})));
        if (left > right || top > bottom) return;
        const double area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
        if (area == 0) return;
        for (int y = top; y <= bottom; ++y)
            for (int x = left; x <= right; ++x) {
                // The shares of b and c; a has the rest. Dividing by the signed area makes them
                // positive inside for either winding.
                const double second = ((x - a.x) * (c.y - a.y) - (y - a.y) * (c.x - a.x)) / area,
                             third = ((b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x)) / area;
                if (second < 0 || third < 0 || second + third > 1) continue;
                const double depth = a.z + second * (b.z - a.z) + third * (c.z - a.z);
                const std::size_t at = std::size_t(y) * Width + x;
                if (depth >= depths[at]) continue;
                depths[at] = depth;
                hits[at] = number;
            }
    }

    Vector<3> normalAt(std::uint32_t number, int x, int y, double distance) const {
        // Undoes the projection in draw. The shares in the picture aren't those on the triangle
        // when its corners differ in distance, so they are found again in space.
        const Point<3> p{(Width / 2.0 - x) / Height * distance, Eye - distance,
                         (Height / 2.0 - y) / Height * distance};
        const auto& [ia, ib, ic] = scene.triangles[number];
        const Point<3>& a = scene.points[ia];
        const Vector<3> b = scene.points[ib] - a, c = scene.points[ic] - a, up = b.cross(c);
        const double whole = dot(up, up), second = dot((p - a).cross(c), up) / whole,
                     third = dot(b.cross(p - a), up) / whole;
        return (scene.normals[ia] * (1 - second - third) + scene.normals[ib] * second +
                scene.normals[ic] * third)
            .unit();
    }

    const BigModel& scene;
    // Read once, so a sun turned later isn't followed. It has to stay below scene, from which it
    // is initialized, as hits and colours below depths.
    const Vector<3> sun = scene.lights->shadowRay(0).zAxis;
    std::vector<Point<3>> seen;
    std::vector<double> depths;
    std::vector<std::uint32_t> hits;
    std::vector<std::uint8_t> colours;
};

void SmoothPicture(benchmark::State& state) {
    BigModel scene;
    PlainDrawing plain(scene);
    CompareWithPlain(
        state, [&] { scene.draw(false); }, [&] { plain.draw(); });
}
BENCHMARK(SmoothPicture)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
