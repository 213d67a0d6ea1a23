#include "tvlmain/stereo/stereocapturer.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::IntExtent;
using Zuv::Point;
using Zuv::RoundToPixel;
using Zuv::Vector;

namespace {

// What comes so near to an eye that one pixel covers more than this many isn't seen by it.
constexpr int LargestSpot = 64;

// A pixel's spots are the middles of its four edges, and its own.
constexpr std::size_t Edges = 4;

// The pixels whose middles lie between the edges. So neighbours that stay side by side leave no gap, nor does
// one cover the other. A little more, for they may come to lie askew.
IntExtent covered(const Zuv::Extent<2>& edges) {
    constexpr double askew = 0.02;
    const auto from = [](double edge) { return Zuv::ToPixel(std::ceil(edge - askew)); };
    const auto to = [](double edge) { return Zuv::ToPixel(std::ceil(edge + askew) - 1); };
    const PixelPoint first{from(edges.min.x), from(edges.min.y)}, last{to(edges.max.x), to(edges.max.y)};
    return first.x <= last.x && first.y <= last.y ? IntExtent(first, last) : IntExtent();
}

std::uint32_t depthCode(double depth) {
    return depth <= 0 ? 0 : depth >= NoDepth ? NoDepth : std::uint32_t(depth + 0.5);
}

}  // namespace

StereoCapturer::StereoCapturer(VumoDocument& itsDocument, Zuv::Angle halfAngle, double convergenceDepth)
    : MergingCapturer(itsDocument, 2, Equal::InFront),
      projection(itsDocument.projection()),
      convergence(convergenceDepth + projection->depthOffset()),
      tangent(halfAngle.tan()),
      eyes{Eye{sights[0], 1, {}}, Eye{sights[1], -1, {}}} {
    if (projection->isCubeMap()) {
        const int s = projection->faceSize();
        for (int face = 0; face < 6; ++face) {
            const auto ray = [&](int x, int y) {
                return CubePixelToDirection(s, PixelPoint{face * s + x, y});
            };
            const Vector<3> corner = ray(0, 0);
            faceSteps[std::size_t(face)] = {(ray(s - 1, 0) - corner) / std::max(s - 1, 1),
                                            (ray(0, s - 1) - corner) / std::max(s - 1, 1)};
        }
        return;
    }

    // The scene turns about an upright axis through the point that both eyes look at.
    constexpr double middleCode = 2147483648.0;
    const double x = document.width() * 0.5, y = document.height() * 0.5;
    const Vector<3> there = projection->pixelToWorld(x, y, convergenceDepth) - Point<3>{};
    const Vector<3> upwards =
        (projection->pixelToWorld(x, y - 100, middleCode) - projection->pixelToWorld(x, y, middleCode))
            .unit();
    for (Eye& eye : eyes) {
        eye.turn = projection->toWorld();
        eye.turn.postMultiply(Zuv::UniformTransform<3>::makeTranslation(-there));
        eye.turn.postMultiply(
            Zuv::UniformTransform<3>::makeRotation(eye.side > 0 ? halfAngle : -halfAngle, upwards));
        eye.turn.postMultiply(Zuv::UniformTransform<3>::makeTranslation(there));
        eye.turn.postMultiply(projection->toProjection());
    }
}

StereoCapturer::~StereoCapturer() = default;

// ---- Pixels as the eyes see them

void StereoCapturer::fill(Sight& sight, const IntExtent& covered, const IntExtent& room, std::uint32_t code,
                          RgbaPixel pixel) {
    const IntExtent area = covered & room;
    if (area.isEmpty() || area.max.x - area.min.x >= LargestSpot || area.max.y - area.min.y >= LargestSpot)
        return;
    for (int y = area.min.y; y <= std::min(area.max.y + 1, room.max.y); ++y)
        for (int x = area.min.x; x <= std::min(area.max.x + 1, room.max.x); ++x) {
            // The next column and row are filled for the case that nothing else will be seen there: where a
            // near thing and a far one have moved apart.
            const bool isGap = x > area.max.x || y > area.max.y;
            if (sight.colour.read(x, y).alpha != 0 && (isGap || sight.distance.read(x, y) < code)) continue;
            sight.colour.write(x, y, pixel);
            sight.distance.write(x, y, isGap ? NoDepth : code);
        }
}

void StereoCapturer::capture(const CapturedTile& tile) {
    const TileArea& area = tile.area;
    const RgbaPixel* pixel = tile.pixels;
    const std::uint32_t* code = tile.depth;
    for (int y = area.y; y < area.y + area.height; ++y)
        for (int x = area.x; x < area.x + area.width; ++x) splatPixel(x, y, *code++, *pixel++);
}

void StereoCapturer::splatPixel(int x, int y, std::uint32_t code, RgbaPixel colour) {
    if (colour.alpha == 0) return;
    std::array<Point<3>, 5> spots;
    if (projection->isCubeMap()) {
        // The pixel goes on straight where it hangs over its face's edge.
        const double z = code + projection->depthOffset();
        const Point<3> middle = projection->pixelToView(x, y, code);
        const auto& [across, down] = faceSteps[std::size_t(x / projection->faceSize())];
        spots = {middle - across * (0.5 * z), middle + across * (0.5 * z), middle - down * (0.5 * z),
                 middle + down * (0.5 * z), middle};
        for (Eye& eye : eyes) splatCube(eye, spots, colour);
        return;
    }
    spots = {projection->pixelToView(x - 0.5, y, code), projection->pixelToView(x + 0.5, y, code),
             projection->pixelToView(x, y - 0.5, code), projection->pixelToView(x, y + 0.5, code),
             projection->pixelToView(x, y, code)};
    for (Eye& eye : eyes) splatFlat(eye, spots, colour);
}

void StereoCapturer::splatFlat(Eye& eye, const std::array<Point<3>, 5>& spots, RgbaPixel colour) {
    Zuv::Extent<2> edges;
    Point<3> seen;
    for (std::size_t i = 0; i < spots.size(); ++i) {
        seen = eye.turn.preMultiply(spots[i]);
        if (projection->kind() == ViewProj::Kind::Perspective) {
            if (!(seen.z > 0)) return;
            seen = {seen.x / seen.z, seen.y / seen.z, seen.z - projection->depthOffset()};
        }
        if (i < Edges) edges |= Point<2>{seen.x, seen.y};
    }
    fill(eye.sight, covered(edges), {{0, 0}, {document.width() - 1, document.height() - 1}},
         depthCode(seen.z), colour);
}

void StereoCapturer::splatCube(Eye& eye, const std::array<Point<3>, 5>& spots, RgbaPixel colour) {
    const int s = projection->faceSize();
    std::array<Point<3>, 5> shifted, seen;  // seen: each on its own face
    unsigned faces = 0;
    for (std::size_t i = 0; i < spots.size(); ++i) {
        // Sideways: for the left eye, near things lie farther right. Straight up and down there is no side.
        Point<3> p = spots[i];
        const double distance = std::hypot(p.x, p.z);
        if (distance > 0) {
            const double shift = eye.side * (convergence - distance) * tangent / distance;
            p = {p.x + shift * p.z, p.y, p.z - shift * p.x};
        }
        shifted[i] = p;
        seen[i] = DirectionToCubePixel(s, p);
        if (!(seen[i].z > 0)) return;
        faces |= 1u << RoundToPixel(seen[i].x) / s;
    }
    const std::uint32_t code = depthCode(seen[Edges].z - projection->depthOffset());
    for (int face = 0; face < 6; ++face) {
        if (!(faces >> face & 1)) continue;
        const bool hasAll = faces == 1u << face;
        Zuv::Extent<2> edges;
        bool before = true;  // the face's plane has them all
        for (std::size_t i = 0; i < Edges; ++i) {
            before = before && (hasAll || InCubeFaceFrame(face, shifted[i] - Point<3>{}).z > 0);
            edges |= hasAll ? Point<2>{seen[i].x, seen[i].y} : CubeDirectionOnFace(s, shifted[i], face);
        }
        if (before) fill(eye.sight, covered(edges), {{face * s, 0}, {face * s + s - 1, s - 1}}, code, colour);
    }
}
