/*
 * Turns the latest point of a stroke into a painted segment. drawSegment is the way in:
 * findSegment settles the two ends, in pixels and, off a flat picture, in the world; findSides
 * gives the band its rims; drawHairline or drawBand paints it. What carries over between segments
 * is first_, last_ and vertices_, so a polyline has to be drawn in the order of its points. An end
 * may be moved on the way, to the picture's border or along a plane, and it is the moved end that
 * is recorded.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "tvlmain/brush/strokeway.h"
#include "tvlmain/document/document.h"
#include "tvlmain/pen/penimp.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// A band that goes around a panorama is straight only as seen from the eye: it is laid in pieces of at most
// this angle.
constexpr double LongestPiece = 0.25;

bool isFinite(const Vector<3>& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

// Where the straight way to a point beyond the picture leaves it.
PixelPoint lastInPicture(const VumoDocument& document, PixelPoint from, PixelPoint to) {
    double part = 1;
    const auto limit = [&](int start, int end, int size) {
        // From 90 to 120 in a width of 100 the bound is 99, so part becomes (99 - 90) / 30 = 0.3.
        // The smaller part of the two axes wins.
        const int bound = end < 0 ? 0 : size - 1;
        if (end != start && (end < 0 || end >= size))
            part = std::min(part, double(bound - start) / (double(end) - start));
    };
    limit(from.x, to.x, document.width());
    limit(from.y, to.y, document.height());
    if (part == 1) return to;
    // Negative when the start, too, lies beyond that border: from 110 to 120 gives -1.1. The way
    // then shrinks to its start.
    part = std::max(part, 0.0);
    return {Zuv::RoundToPixel(from.x + part * (double(to.x) - from.x)),
            Zuv::RoundToPixel(from.y + part * (double(to.y) - from.y))};
}

}  // namespace

bool PenImp::drawSegment(VumoDocument& document, FaceRects& changed) {
    PixelPoint from, to;
    Band band;
    if (!findSegment(document, from, to, band)) return false;
    // findSegment reads last_ and vertices_, so they change only after it. The first segment adds
    // two vertices, a later one adds one.
    if (vertices_.empty()) {
        first_ = band;
        vertices_.push_back(from);
    } else if (!isHairline()) {
        fillJoint(document, last_, band, changed);
    }
    if (isHairline())
        drawHairline(document, from, to, changed);
    else
        drawBand(document, band, changed);
    last_ = band;
    vertices_.push_back(to);
    return true;
}

bool PenImp::findSegment(VumoDocument& document, PixelPoint& from, PixelPoint& to, Band& band) const {
    Point<3>&start = band.start.middle, &end = band.end.middle;
    from = anchor_;
    to = {current_.x, current_.y};
    const bool closes = vertices_.size() > 2 && to == vertices_.front();
    if (isOnFlatPicture()) {
        if (plane_) {
            plane_->clippedDepthAt(from, to);
            // Only the first segment may have its start moved: a later one has to begin where the
            // one before ended.
            if (vertices_.empty()) plane_->clippedDepthAt(to, from);
        }
        start = {double(from.x), double(from.y), 0};
        end = {double(to.x), double(to.y), 0};
        return from != to && findSides(document, band);
    }

    const bool isPanorama = projection_ && projection_->isCubeMap();
    if (closes) {
        // Takes the first band's own start instead of working it out from the rounded pixel, so
        // that the ends meet exactly.
        end = first_.start.middle;
    } else if (!(isHeld_ && settings_.threed && constraint_->worldPoint(end))) {
        if (!isPanorama && !plane_) to = lastInPicture(document, from, to);
        end = surfacePoint(document, to);
    } else if (projection_) {
        // Here the constraint has set the end in the world, and the pixel follows from it.
        const Point<3> pixel = projection_->worldToPixel(end);
        to = {Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y)};
    }
    if (plane_) {
        const PixelPoint wanted = to;
        plane_->clippedDepthAt(from, to);
        if (to != wanted) end = surfacePoint(document, to);
        if (vertices_.empty()) plane_->clippedDepthAt(to, from);
    }
    start = vertices_.empty() ? surfacePoint(document, from) : last_.end.middle;
    if (from == to || !projection_) return false;

    if (!isPanorama) {
        std::array<Point<3>, 4> pieces;
        // The clipped ends are in view space. When the end moves, its pixel has to move along, for
        // drawSegment records that as the vertex.
        const SegmentClip clip = projection_->clipSegment(start, end, true, pieces);
        if (clip == SegmentClip::Nothing) return false;
        if (clip == SegmentClip::StartMoved) start = projection_->toWorld().preMultiply(pieces[0]);
        if (clip == SegmentClip::EndMoved) {
            end = projection_->toWorld().preMultiply(pieces[1]);
            const Point<3> pixel = projection_->viewToPixel(pieces[1]);
            to = {Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y)};
        }
    }
    return findSides(document, band);
}

// Where a pixel is for a line through the world.
Point<3> PenImp::surfacePoint(VumoDocument& document, PixelPoint pixel) const {
    if (!projection_) return {};
    std::uint32_t depth = NoDepth;  // on a panorama, lines that aren't in the scene lie behind all of it
    if (settings_.threed) {
        bool inFront = false;
        if (plane_) return projection_->pixelToWorld(plane_->pointAt(pixel.x, pixel.y, inFront));
        if (document.tiles.contains(pixel.x, pixel.y)) depth = document.workingDepthAt(pixel.x, pixel.y);
    }
    return projection_->pixelToWorld(pixel.x, pixel.y, depth);
}

// The band is as wide as the eye sees it best: it lies across the line of sight.
bool PenImp::findSides(VumoDocument& document, Band& band) const {
    BandEnd &start = band.start, &end = band.end;
    const Vector<3> way = end.middle - start.middle;
    if (isOnFlatPicture()) {
        const Vector<2> along = Vector<2>{way.x, way.y}.unit();
        const Vector<3> across{along.y, -along.x, 0};
        start.side = end.side = across * (settings_.thickness * 0.5);
        if (!settings_.antiAlias) {
            // The shift goes down or right whichever way the line is drawn, so both directions
            // take the same pixels. A level line of thickness 2 at y = 20 gets rims at 19.001 and
            // 21.001, which gives it rows 20 and 21.
            const bool isUpOrLeft = across.y < 0 || (across.y == 0 && across.x < 0);
            const Vector<3> aside = across * (isUpOrLeft ? -HardAside : HardAside);
            start.middle = start.middle + aside;
            end.middle = end.middle + aside;
        }
        return true;
    }
    const Point<3>& eye = document.camera.eye;
    const Vector<3> sight =
        projection_->kind() == ViewProj::Kind::Parallel ? projection_->viewingRay(0, 0) : start.middle - eye;
    const Vector<3> side = way.cross(sight).unit();
    // Where the way and the line of sight are parallel, their cross product is zero and gives no
    // direction to lay the band across. Without a finite side there is no segment.
    if (!isFinite(side)) return false;
    if (settings_.threed) {
        start.side = end.side = side * (settings_.width / MillimetresPerWorldUnit(document.camera) * 0.5);
    } else {
        // Half the thickness as an angle: a face spans 90 degrees, so a pixel at its middle takes
        // 2 / (faceSize - 1) of the distance, and the 2 cancels the half.
        const double angle = double(settings_.thickness) / (projection_->faceSize() - 1);
        start.side = side * (start.middle.distance(eye) * angle);
        end.side = side * (end.middle.distance(eye) * angle);
    }
    return true;
}

void PenImp::drawBand(VumoDocument& document, const Band& band, FaceRects& changed) {
    if (isOnFlatPicture() || settings_.threed) return fillBand(document, band, changed);

    const Point<3>& eye = document.camera.eye;
    const Vector<3> from = band.start.middle - eye, to = band.end.middle - eye;
    const double angle = std::atan2(from.cross(to).length(), dot(from, to));
    // An angle of 1 gives 4 pieces, one of 0.1 a single piece.
    const int pieces = std::max(1, int(std::ceil(angle / LongestPiece)));
    Band last, piece{band.start, {}};
    for (int i = 1; i <= pieces; ++i) {
        // Turns from the one direction to the other, by even steps.
        const double part = angle * i / pieces;
        const Vector<3> towards = from.unit() * std::sin(angle - part) + to.unit() * std::sin(part);
        // The pieces end as far from the eye as the band starts. The start's side is scaled for
        // that distance, so it can serve them all without a change in apparent thickness.
        piece.end = {eye + towards * (from.length() / std::sin(angle)), band.start.side};
        if (i > 1) fillJoint(document, last, piece, changed);
        fillBand(document, piece, changed);
        last = piece;
        piece.start = piece.end;
    }
}

// One pixel for each row of a steep line, or each column of a flat one.
void PenImp::drawHairline(VumoDocument& document, PixelPoint from, PixelPoint to, FaceRects& changed) {
    if (document.isCubeMap()) {
        const StrokeWay way(document, {from.x, from.y}, {to.x, to.y});
        for (int step = 0; step <= way.steps(); ++step) {
            // paintRow drops a pixel on a cube's edge unless it is the canonical one, from which
            // it paints the copies. Without this step the line would have gaps there.
            const PixelPoint pixel = CanonicalCubePixel(projection_->faceSize(), PixelOf(way.at(step)));
            float covered = 1;
            paintRow(document, pixel.x, pixel.y, 0, 1, &covered, changed);
        }
        return;
    }
    double dx = double(to.x) - from.x, dy = double(to.y) - from.y;
    const bool isSteep = std::abs(dy) >= std::abs(dx);
    // Walking both directions alike makes rounding give them the same pixels. As findSegment
    // refuses equal ends, the longer way, by which the code below divides, isn't zero.
    if (isSteep ? dy < 0 : dx < 0) {
        std::swap(from, to);
        dx = -dx;
        dy = -dy;
    }
    std::vector<float> row;
    const auto paint = [&](int x, int y, int count) {
        row.assign(count, 1.0f);
        changed.unite(applyCoverageRow(document, x, y, 0, count, row.data()));
    };
    if (isSteep) {
        for (int y = std::max(from.y, 0); y <= std::min(to.y, document.height() - 1); ++y)
            paint(Zuv::ToPixel(std::floor(from.x + (double(y) - from.y) * dx / dy + 0.5)), y, 1);
        return;
    }
    const auto rowAt = [&](int x) {
        return Zuv::ToPixel(std::floor(from.y + (double(x) - from.x) * dy / dx + 0.5));
    };
    const int end = std::min(to.x, document.width() - 1) + 1;
    // Neighbouring columns on the same row are painted as one run. From (0, 0) to (10, 3), row 0
    // takes columns 0 and 1, and row 1 takes columns 2 to 4.
    for (int x = std::max(from.x, 0), next; x < end; x = next) {
        next = x + 1;
        while (next < end && rowAt(next) == rowAt(x)) ++next;
        paint(x, rowAt(x), next - x);
    }
}
