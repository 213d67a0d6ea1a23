#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/pen/edgecoverage.h"
#include "tvlmain/pen/penimp.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;

namespace {

// Bands that go straight on have a joint without a length.
constexpr double NoLength = 1e-6;

// Adds sides of a quadrilateral between its corners, which go around it either way.
void addSides(std::vector<ShapeSide>& sides, const std::array<Point<3>, 4>& p,
              std::initializer_list<std::pair<int, int>> pairs, CoverageMode mode, bool isPanorama) {
    // Panoramas have their rows the other way round in projection space.
    const double facing = dot(ToVector(p[0]), (p[2] - p[0]).cross(p[1] - p[3])) * (isPanorama ? -1 : 1);
    const double least = NoLength * ((p[2] - p[0]).length() + (p[3] - p[1]).length());
    for (auto [from, to] : pairs) {
        if (facing < 0) std::swap(from, to);
        if ((p[to] - p[from]).length() > least) sides.push_back({p[from], p[to], mode});
    }
}

}  // namespace

// The corners around two ends: from left to right at the first, from right to left at the second.
PenImp::Corners PenImp::cornersOf(const BandEnd& a, const BandEnd& b) const {
    const auto corner = [&](const Point<3>& point) {
        if (isOnFlatPicture()) return Corner{point.x, point.y, 1};
        const Corner p = projection_->toProjection().preMultiply(point);
        return projection_->kind() == ViewProj::Kind::Parallel ? Corner{p.x, p.y, 1} : p;
    };
    return {corner(a.middle + a.side), corner(a.middle - a.side), corner(b.middle - b.side),
            corner(b.middle + b.side)};
}

void PenImp::fillBand(VumoDocument& document, const Band& band, FaceRects& changed) {
    const Corners corners = cornersOf(band.start, band.end);
    const bool isPanorama = document.isCubeMap();
    std::vector<ShapeSide> sides;
    addSides(sides, corners, {{1, 2}}, CoverageMode::Set, isPanorama);
    addSides(sides, corners, {{3, 0}}, CoverageMode::Difference, isPanorama);
    addSides(sides, corners, {{0, 1}, {2, 3}}, CoverageMode::Multiply, isPanorama);
    fillShape(document, corners, sides, changed);
}

// The bands' ends are soft, so that a gap would show between them. The joint lies between their corners;
// where it runs across a band it takes in the whole of each pixel.
void PenImp::fillJoint(VumoDocument& document, const Band& band, const Band& next, FaceRects& changed) {
    const Corners ends = cornersOf(band.end, next.start);
    const Corners joint{ends[1], ends[2], ends[0], ends[3]};
    const bool isPanorama = document.isCubeMap();
    std::vector<ShapeSide> sides;
    addSides(sides, joint, {{0, 1}, {2, 3}}, CoverageMode::Multiply, isPanorama);
    for (const Band* beside : {&band, &next})
        addSides(sides, cornersOf(beside->start, beside->end), {{1, 2}, {3, 0}}, CoverageMode::Multiply,
                 isPanorama);
    addSides(sides, joint, {{1, 2}, {3, 0}}, CoverageMode::MultiplyPartial, isPanorama);
    fillShape(document, joint, sides, changed);
}

void PenImp::fillShape(VumoDocument& document, const Corners& corners, const std::vector<ShapeSide>& sides,
                       FaceRects& changed) {
    for (const Corner& p : corners)
        if (!std::isfinite(p.x) || !std::isfinite(p.y) || !std::isfinite(p.z)) return;
    const bool isPanorama = document.isCubeMap();
    const double filter = settings_.antiAlias ? SoftFilter : isOnFlatPicture() ? HardAside / 2 : HardFilter;
    constexpr float half = 0.499f;  // a line's ends lie on the middles of pixels, but for rounding
    FaceRects area(document);
    area.addPolygon({corners.begin(), corners.end()}, isPanorama ? 1 + filter : filter);

    std::vector<EdgeLine> edges(sides.size());
    std::vector<float> row;
    for (int face = 0; face < area.count(); ++face) {
        const Zuv::IntExtent& rect = area[face];
        if (rect.isEmpty()) continue;
        std::transform(sides.begin(), sides.end(), edges.begin(), [&](const ShapeSide& side) {
            return isPanorama ? FaceLineOfSegment(side.from, side.to, face, projection_->faceSize())
                              : LineOfSegment(side.from, side.to);
        });
        const int width = rect.max.x - rect.min.x + 1;
        for (int y = rect.min.y; y <= rect.max.y; ++y) {
            row.assign(width, 1.0f);
            int start = 0, end = width;
            for (std::size_t i = 0; i < sides.size() && start < end; ++i)
                ClipCoverageRowByEdge(edges[i], sides[i].mode, filter, rect.min.x, y, row.data(), start, end);
            if (!settings_.antiAlias)
                std::transform(row.begin() + start, row.begin() + end, row.begin() + start,
                               [](float share) { return share < half ? 0.0f : 1.0f; });
            if (start < end) paintRow(document, rect.min.x, y, start, end, row.data(), changed);
        }
    }
}

// The pixels on a cube's edges exist on two or three faces. The first of them paints for all, so that none is
// covered twice.
void Pen::paintRow(VumoDocument& document, int x0, int y, int start, int end, float* row,
                   FaceRects& changed) {
    if (document.isCubeMap()) {
        const int size = document.projection()->faceSize(), last = size - 1;
        for (int i = start; i < end; ++i) {
            const PixelPoint pixel{x0 + i, y};
            const int column = pixel.x % size;
            if (y != 0 && y != last && column != 0 && column != last) {
                i += last - column - 1;  // on to the next edge
                continue;
            }
            if (CanonicalCubePixel(size, pixel) != pixel) {
                row[i] = 0;
                continue;
            }
            for (int face = pixel.x / size + 1; face < 6; ++face)
                if (PixelPoint copy; CubePixelCopy(size, pixel, face, copy))
                    changed.unite(applyCoverageRow(document, copy.x, copy.y, 0, 1, &row[i]));
        }
    }
    changed.unite(applyCoverageRow(document, x0, y, start, end, row));
}
