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

// So many of a pixel's middles are those of its edges.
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

// As far as it lies within the room. The next column and row are filled for the case that nothing else will
// be seen there: where a near thing and a far one have moved apart.
void addSpot(SpotsByTile& spots, const IntExtent& covered, const IntExtent& room, std::uint32_t code,
             RgbaPixel colour) {
    IntExtent area = covered & room;
    if (area.isEmpty() || area.max.x - area.min.x >= LargestSpot || area.max.y - area.min.y >= LargestSpot)
        return;
    const bool fillsColumn = area.max.x < room.max.x, fillsRow = area.max.y < room.max.y;
    area.max.x += fillsColumn;
    area.max.y += fillsRow;
    Spot spot(area, colour, code);
    spot.fillsColumn = fillsColumn;
    spot.fillsRow = fillsRow;
    spots.add(spot);
}

}  // namespace

StereoCapturer::StereoCapturer(VumoDocument& itsDocument, Zuv::Angle halfAngle, double convergenceDepth)
    : MergingCapturer(itsDocument, 2, Equal::InFront),
      projection(itsDocument.projection()),
      convergence(convergenceDepth + projection->depthOffset()),
      tangent(halfAngle.tan()),
      eyes{Eye{1, {}}, Eye{-1, {}}} {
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

void StereoCapturer::draw(std::span<const Spot> spots, const Seen& tile) const {
    const TileArea& area = tile.area;
    for (const Spot& spot : spots) {
        const int right = spot.x + spot.width - 1, lowest = spot.y + spot.height - 1;
        for (int y = std::max(spot.y, area.y); y <= std::min(lowest, area.y + area.height - 1); ++y)
            for (int x = std::max(spot.x, area.x); x <= std::min(right, area.x + area.width - 1); ++x) {
                const bool isGap = (spot.fillsColumn && x == right) || (spot.fillsRow && y == lowest);
                const int pixel = (y - area.y) * area.width + x - area.x;
                if (tile.colour[pixel].alpha != 0 && (isGap || tile.distance[pixel] < spot.origin)) continue;
                tile.colour[pixel] = spot.colour;
                tile.distance[pixel] = isGap ? NoDepth : spot.origin;
            }
    }
}

void StereoCapturer::findSpots(const CapturedTile& tile, std::span<SpotsByTile> spots) {
    const TileArea& area = tile.area;
    const RgbaPixel* pixel = tile.pixels.data();
    const std::uint32_t* code = tile.depth.data();
    for (int y = area.y; y < area.y + area.height; ++y)
        for (int x = area.x; x < area.x + area.width; ++x) findPixel(x, y, *code++, *pixel++, spots);
}

void StereoCapturer::findPixel(int x, int y, std::uint32_t code, RgbaPixel colour,
                               std::span<SpotsByTile> spots) const {
    if (colour.alpha == 0) return;
    Middles middles;
    if (projection->isCubeMap()) {
        // The pixel goes on straight where it hangs over its face's edge.
        const double z = code + projection->depthOffset();
        const Point<3> middle = projection->pixelToView(x, y, code);
        const auto& [across, down] = faceSteps[std::size_t(x / projection->faceSize())];
        middles = {middle - across * (0.5 * z), middle + across * (0.5 * z), middle - down * (0.5 * z),
                   middle + down * (0.5 * z), middle};
        for (std::size_t i = 0; i < eyes.size(); ++i) findCube(eyes[i], middles, colour, spots[i]);
        return;
    }
    middles = {projection->pixelToView(x - 0.5, y, code), projection->pixelToView(x + 0.5, y, code),
               projection->pixelToView(x, y - 0.5, code), projection->pixelToView(x, y + 0.5, code),
               projection->pixelToView(x, y, code)};
    for (std::size_t i = 0; i < eyes.size(); ++i) findFlat(eyes[i], middles, colour, spots[i]);
}

void StereoCapturer::findFlat(const Eye& eye, const Middles& middles, RgbaPixel colour,
                              SpotsByTile& spots) const {
    Zuv::Extent<2> edges;
    Point<3> seen;
    for (std::size_t i = 0; i < middles.size(); ++i) {
        seen = eye.turn.preMultiply(middles[i]);
        if (projection->kind() == ViewProj::Kind::Perspective) {
            if (!(seen.z > 0)) return;
            seen = {seen.x / seen.z, seen.y / seen.z, seen.z - projection->depthOffset()};
        }
        if (i < Edges) edges |= Point<2>{seen.x, seen.y};
    }
    addSpot(spots, covered(edges), {{0, 0}, {document.width() - 1, document.height() - 1}}, depthCode(seen.z),
            colour);
}

void StereoCapturer::findCube(const Eye& eye, const Middles& middles, RgbaPixel colour,
                              SpotsByTile& spots) const {
    const int s = projection->faceSize();
    std::array<Point<3>, 5> shifted, seen;  // seen: each on its own face
    unsigned faces = 0;
    for (std::size_t i = 0; i < middles.size(); ++i) {
        // Sideways: for the left eye, near things lie farther right. Straight up and down there is no side.
        Point<3> p = middles[i];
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
        if (before) addSpot(spots, covered(edges), {{face * s, 0}, {face * s + s - 1, s - 1}}, code, colour);
    }
}
