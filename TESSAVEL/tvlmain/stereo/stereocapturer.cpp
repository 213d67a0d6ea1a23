#include "tvlmain/stereo/stereocapturer.h"

#include <algorithm>
#include <cmath>
#include <utility>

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

// The middles of a pixel's edges: right, lower, left, upper. Its neighbours at the first ones may lie at
// another depth, and so begin elsewhere.
constexpr std::size_t Edges = 4, Neighbours = 2;
using EdgesSeen = std::array<Point<2>, Edges>;
using NeighboursSeen = std::array<Point<2>, Neighbours>;

// The pixels whose middles lie between the edges. So neighbours that stay side by side leave no gap, nor does
// one cover the other. A little more, for they may come to lie askew.
//
// Those on a slanting surface may come apart, and are filled up to the next one. Unless it's far off: then
// one lies before the other.
IntExtent covered(const EdgesSeen& own, const NeighboursSeen& next) {
    constexpr double farOff = 2;
    Zuv::Extent<2> edges;
    for (const Point<2>& edge : own) edges |= edge;
    for (std::size_t i = 0; i < Neighbours; ++i)
        if (std::abs(next[i].x - own[i].x) <= farOff && std::abs(next[i].y - own[i].y) <= farOff)
            edges |= next[i];
    // Those that have turned leave gaps between their corners.
    const double turned = std::min(std::abs(own[0].y - own[2].y), std::abs(own[1].x - own[3].x));
    edges.min.x -= turned / 2;
    edges.max.x += turned / 2;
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
    : MergingCapturer(itsDocument, 2),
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

struct StereoCapturer::Outline {
    std::array<Point<3>, Edges> edges;
    std::array<Point<3>, Neighbours> next;  // where the neighbours begin
    Point<3> middle;
};

void StereoCapturer::findSpots(const CapturedTile& tile, std::span<SpotsByTile> spots) {
    const TileArea& area = tile.area;
    for (int y = area.y; y < area.y + area.height; ++y)
        for (int x = area.x; x < area.x + area.width; ++x) findPixel(tile, x, y, spots);
}

void StereoCapturer::findPixel(const CapturedTile& tile, int x, int y, std::span<SpotsByTile> spots) const {
    const TileArea& area = tile.area;
    const auto indexOf = [&](int column, int row) {
        return std::size_t(row - area.y) * std::size_t(area.width) + std::size_t(column - area.x);
    };
    const RgbaPixel colour = tile.pixels[indexOf(x, y)];
    if (colour.alpha == 0) return;
    const std::uint32_t code = tile.depth[indexOf(x, y)];
    const int s = projection->faceSize(), face = s > 0 ? x / s : 0;
    const int end = s > 0 ? (face + 1) * s : document.width();
    const auto codeAt = [&](int column, int row) {
        if (column == end || row == document.height()) return code;
        const bool isInside = column < area.x + area.width && row < area.y + area.height;
        const std::uint32_t beside =
            isInside ? tile.depth[indexOf(column, row)] : tile.depthAround(column, row);
        return code == NoDepth || beside == NoDepth ? code : beside;
    };

    constexpr std::pair<int, int> ways[Edges] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    Outline pixel;
    pixel.middle = projection->pixelToView(x, y, code);
    const double z = code + projection->depthOffset();
    for (std::size_t i = 0; i < Edges; ++i) {
        const auto [across, down] = ways[i];
        const auto edgeAt = [&](std::uint32_t depth) {
            if (s == 0) return projection->pixelToView(x + 0.5 * across, y + 0.5 * down, depth);
            // The pixel goes on straight where it hangs over its face's edge.
            const auto& step = faceSteps[std::size_t(face)];
            const Point<3> edge = pixel.middle + (step[0] * across + step[1] * down) * (0.5 * z);
            return Point<3>{} + (edge - Point<3>{}) * ((depth + projection->depthOffset()) / z);
        };
        pixel.edges[i] = edgeAt(code);
        if (i >= Neighbours) continue;
        const std::uint32_t next = codeAt(x + across, y + down);
        pixel.next[i] = next == code ? pixel.edges[i] : edgeAt(next);
    }
    for (std::size_t i = 0; i < eyes.size(); ++i)
        s > 0 ? findCube(eyes[i], pixel, colour, spots[i]) : findFlat(eyes[i], pixel, colour, spots[i]);
}

void StereoCapturer::findFlat(const Eye& eye, const Outline& pixel, RgbaPixel colour,
                              SpotsByTile& spots) const {
    bool isBefore = true;
    const auto see = [&](const Point<3>& point) {
        const Point<3> seen = eye.turn.preMultiply(point);
        if (projection->kind() != ViewProj::Kind::Perspective) return seen;
        isBefore = isBefore && seen.z > 0;
        return Point<3>{seen.x / seen.z, seen.y / seen.z, seen.z - projection->depthOffset()};
    };
    const auto placeOf = [&](const Point<3>& point) {
        const Point<3> seen = see(point);
        return Point<2>{seen.x, seen.y};
    };
    EdgesSeen own;
    NeighboursSeen next;
    std::ranges::transform(pixel.edges, own.begin(), placeOf);
    std::ranges::transform(pixel.next, next.begin(), placeOf);
    const std::uint32_t code = depthCode(see(pixel.middle).z);
    if (!isBefore) return;
    addSpot(spots, covered(own, next), {{0, 0}, {document.width() - 1, document.height() - 1}}, code, colour);
}

void StereoCapturer::findCube(const Eye& eye, const Outline& pixel, RgbaPixel colour,
                              SpotsByTile& spots) const {
    const int s = projection->faceSize();
    // Sideways: for the left eye, near things lie farther right. Straight up and down there is no side.
    const auto shifted = [&](const Point<3>& p) {
        const double distance = std::hypot(p.x, p.z);
        if (!(distance > 0)) return p;
        const double shift = eye.side * (convergence - distance) * tangent / distance;
        return Point<3>{p.x + shift * p.z, p.y, p.z - shift * p.x};
    };
    std::array<Point<3>, Edges> edges, seen;  // seen: each on its own face
    unsigned faces = 0;
    const auto see = [&](const Point<3>& point) {
        const Point<3> place = DirectionToCubePixel(s, point);
        if (place.z > 0) faces |= 1u << RoundToPixel(place.x) / s;
        return place;
    };
    for (std::size_t i = 0; i < Edges; ++i) {
        edges[i] = shifted(pixel.edges[i]);
        seen[i] = see(edges[i]);
        if (!(seen[i].z > 0)) return;
    }
    const Point<3> middle = see(shifted(pixel.middle));
    if (!(middle.z > 0)) return;
    const std::uint32_t code = depthCode(middle.z - projection->depthOffset());
    for (int face = 0; face < 6; ++face) {
        if (!(faces >> face & 1)) continue;
        const bool hasAll = faces == 1u << face;
        const auto isBefore = [&](const Point<3>& p) {  // the face's plane has it
            return InCubeFaceFrame(face, p - Point<3>{}).z > 0;
        };
        if (!hasAll && !std::ranges::all_of(edges, isBefore)) continue;
        EdgesSeen own;
        NeighboursSeen next;
        for (std::size_t i = 0; i < Edges; ++i)
            own[i] = hasAll ? Point<2>{seen[i].x, seen[i].y} : CubeDirectionOnFace(s, edges[i], face);
        for (std::size_t i = 0; i < Neighbours; ++i) {
            const Point<3> begin = shifted(pixel.next[i]);
            next[i] = isBefore(begin) ? CubeDirectionOnFace(s, begin, face) : own[i];
        }
        addSpot(spots, covered(own, next), {{face * s, 0}, {face * s + s - 1, s - 1}}, code, colour);
    }
}
