#include "tvlmain/penmask/surfaceplacement.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/penmask/brushtexture.h"
#include "zuvcore/newerprocessors.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

using Boxes = Brush3DTexture::Boxes;

// r · w_ near the plane's horizon, where texels come to lie far outside every texture.
constexpr float Horizon = 1e-6f;

// So many pixels are reckoned from one of them.
constexpr int Step = 32;

// Neighbouring pixels of one row: their rays differ by the same step.
struct Run {
    Vector<3> ray, stepX, stepY;
    int count;
};

// The rays of a flat image are (x, y, 1).
Run flatRun(int x, int y, int count) { return {{double(x), double(y), 1}, {1, 0, 0}, {0, 1, 0}, count}; }

// Border pixels have copies on other faces. All are seen as their canonical copy is, and so come out the
// same.
Run cubeRun(int s, PixelPoint pixel, int count) {
    const int column = pixel.x % s;
    if (column == 0 || column == s - 1 || pixel.y == 0 || pixel.y == s - 1) {
        pixel = CanonicalCubePixel(s, pixel);
        count = 1;
    }
    const int left = pixel.x - pixel.x % s, last = std::max(s - 1, 1);
    const Vector<3> corner = CubePixelToDirection(s, PixelPoint{left, 0});
    return {CubePixelToDirection(s, pixel),
            (CubePixelToDirection(s, PixelPoint{left + s - 1, 0}) - corner) / last,
            (CubePixelToDirection(s, PixelPoint{left, s - 1}) - corner) / last,
            std::min(count, std::max(s - 1 - column, 1))};
}

// How one of the texel coordinates changes over a run, as a fraction of two numbers that change evenly.
struct Fraction {
    float start, stepX, stepY;

    Fraction(const Run& run, int index, const Vector<3>& form)
        : start(float(dot(run.ray + run.stepX * index, form))),
          stepX(float(dot(run.stepX, form))),
          stepY(float(dot(run.stepY, form))) {}
};

// The boxes of the run's pixels [first, first + count). u, v and w are SurfacePlacement's.
FOR_NEWER_PROCESSORS void fillBoxes(const Run& run, int first, int count, const Vector<3>& u,
                                    const Vector<3>& v, const Vector<3>& w, Boxes& boxes) {
    for (int start = 0; start < count; start += Step) {
        const Fraction across(run, first + start, u), down(run, first + start, v),
            depth(run, first + start, w);
        for (int i = 0; i < Step; ++i) {
            const float inverse = 1 / std::max(depth.start + float(i) * depth.stepX, Horizon);
            const auto fill = [&](const Fraction& numerator, float* position, float* size) {
                const float at = (numerator.start + float(i) * numerator.stepX) * inverse;
                // How far it is to the pixel on the right and to the one below.
                const float right = (numerator.stepX - at * depth.stepX) * inverse;
                const float below = (numerator.stepY - at * depth.stepY) * inverse;
                position[start + i] = at;
                size[start + i] = std::max(std::sqrt(right * right + below * below), 1.0f);
            };
            fill(across, boxes.x, boxes.width);
            fill(down, boxes.y, boxes.height);
        }
    }
}

}  // namespace

SurfacePlacement::SurfacePlacement(const Zuv::Handle<ViewProj>& projection, const Point<3>& centre,
                                   const Vector<3>& right, const Vector<3>& down, const Point<2>& hook)
    : origin_(centre - right * hook.x - down * hook.y), right_(right), down_(down) {
    if (!projection || projection->kind() == ViewProj::Kind::Invalid) return;
    const auto& toWorld = projection->toWorld();
    const Vector<3> axes[] = {toWorld.preMultiply(Vector<3>{1, 0, 0}),
                              toWorld.preMultiply(Vector<3>{0, 1, 0}),
                              toWorld.preMultiply(Vector<3>{0, 0, 1})};
    // A world direction's part along some vector, from the ray that leads there.
    const auto along = [&](const Vector<3>& v) {
        return Vector<3>{dot(axes[0], v), dot(axes[1], v), dot(axes[2], v)};
    };
    const Vector<3> normal = right.cross(down).unit();
    const Vector<3> perTexelX = right / dot(right, right), perTexelY = down / dot(down, down);
    const Vector<3> fromOrigin = Point<3>{} + toWorld.translation() - origin_;

    if (projection->kind() == ViewProj::Kind::Parallel) {
        // Pixel (x, y) lies at x·axes[0] + y·axes[1], and its line goes along axes[2].
        const double slope = dot(normal, axes[2]);
        if (!(std::abs(slope) > 1e-9 * axes[2].length())) return;
        const auto texel = [&](const Vector<3>& perTexel) {
            const Vector<3> onPlane = perTexel - normal * (dot(perTexel, axes[2]) / slope);
            return Vector<3>{dot(axes[0], onPlane), dot(axes[1], onPlane), dot(fromOrigin, onPlane)};
        };
        u_ = texel(perTexelX);
        v_ = texel(perTexelY);
        w_ = {0, 0, 1};
    } else {
        // The eye is where all rays begin.
        const double distance = -dot(normal, fromOrigin);
        const Point<3> seen = projection->toProjection().preMultiply(centre);
        const double rays = projection->isCubeMap()
                                ? std::max({std::abs(seen.x), std::abs(seen.y), std::abs(seen.z)})
                                : seen.z;
        if (!(std::abs(distance) > 1e-9 * (centre - origin_ - fromOrigin).length())) return;
        w_ = along(normal) * (rays / distance);
        u_ = along(perTexelX) * rays + w_ * dot(fromOrigin, perTexelX);
        v_ = along(perTexelY) * rays + w_ * dot(fromOrigin, perTexelY);
    }
    const double all = dot(u_, u_) + dot(v_, v_) + dot(w_, w_);
    if (std::isfinite(all)) projection_ = projection;
}

Point<2> SurfacePlacement::texelAt(PixelPoint pixel) const {
    if (!projection_) return {};
    const Vector<3> ray = projection_->isCubeMap() ? CubePixelToDirection(projection_->faceSize(), pixel)
                                                   : Vector<3>{double(pixel.x), double(pixel.y), 1};
    const double w = std::max(dot(ray, w_), double(Horizon));
    return {dot(ray, u_) / w, dot(ray, v_) / w};
}

PixelPoint SurfacePlacement::pixelAt(const Point<2>& texel) const {
    if (!projection_) return {};
    const Point<3> pixel = projection_->worldToPixel(origin_ + right_ * texel.x + down_ * texel.y);
    return {Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y)};
}

template <class Work>
void SurfacePlacement::forBoxes(int x, int y, int first, int end, const Work& work) const {
    Boxes boxes;
    for (int i = first; i < end;) {
        const Run run = projection_->isCubeMap() ? cubeRun(projection_->faceSize(), {x + i, y}, end - i)
                                                 : flatRun(x + i, y, end - i);
        for (int done = 0; done < run.count; done += Boxes::Capacity) {
            const int count = std::min(run.count - done, Boxes::Capacity);
            fillBoxes(run, done, count, u_, v_, w_, boxes);
            work(boxes, i + done, count);
        }
        i += run.count;
    }
}

void SurfacePlacement::coverageRow(const Brush3DTexture& texture, int x, int y, float* row, int first,
                                   int end) const {
    if (!projection_) {
        std::fill(row + first, row + std::max(first, end), 0.0f);
        return;
    }
    forBoxes(x, y, first, end,
             [&](const Boxes& boxes, int i, int count) { texture.scaleCoverage(boxes, row + i, count); });
}

void SurfacePlacement::colourRow(const Brush3DTexture& texture, int x, int y, RgbPixel* row, int first,
                                 int end) const {
    if (!projection_) {
        std::fill(row + first, row + std::max(first, end), RgbPixel{});
        return;
    }
    forBoxes(x, y, first, end,
             [&](const Boxes& boxes, int i, int count) { texture.readColours(boxes, row + i, count); });
}
