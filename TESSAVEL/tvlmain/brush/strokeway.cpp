/*
 * Works out where marks of a stroke go and which way they point. StrokeHeading gathers the mouse's
 * pixels through moveTo and gives an angle once the mouse has gone far enough, or once settle is
 * called. StrokeWay cuts the way between two points into straight pieces, one per face in a cube
 * map, and then answers for each step from 0 to steps(). Both treat flat pictures directly and
 * leave cube maps to directions around the eye.
 */
#include "tvlmain/brush/strokeway.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tvlmain/document/document.h"
#include "tvlmain/penmask/facingplane.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

// Each axis is rounded by itself: a distance of 10 at 45 degrees moves the point by 7 and 7.
void Scatter(const VumoDocument& document, StrokePoint& point, double distance, Zuv::QuickRandom& chance) {
    const double towards = 2 * std::numbers::pi * chance.unit();
    const int dx = Zuv::RoundToPixel(std::cos(towards) * distance);
    const int dy = Zuv::RoundToPixel(std::sin(towards) * distance);
    if (document.isCubeMap()) {
        StepCubePixel(document.projection()->faceSize(), point.x, point.y, dx, dy);
    } else {
        point.x += dx;
        point.y += dy;
    }
}

// ---- Where it goes

namespace {

// From one pixel to another, in pixels. In a cube map as it looks on a mark, which faces the eye.
Vector<2> wayBetween(const VumoDocument& document, PixelPoint from, PixelPoint to, PixelPoint mark) {
    // Made double before subtracting, so that points at opposite ends of the int range don't
    // overflow.
    if (!document.isCubeMap()) return {double(to.x) - from.x, double(to.y) - from.y};
    const int faceSize = document.projection()->faceSize();
    const FacingPlane plane(faceSize, mark);
    const Vector<2> way = plane.towards(faceSize, to) - plane.towards(faceSize, from);
    return way / dot(plane.right, plane.right);
}

}  // namespace

bool StrokeHeading::moveTo(const VumoDocument& document, PixelPoint mouse) {
    if (!way_.empty() && way_.back() == mouse) return false;
    // Searches from the newest pixel back. With a reach of 3 and pixels 0 to 3 in a row, a mouse
    // at 4 counts from 1, and 0 is dropped below.
    const auto far = std::find_if(way_.rbegin(), way_.rend(), [&](PixelPoint before) {
        return wayBetween(document, before, mouse, mouse).length() >= reach_;
    });
    if (far != way_.rend()) {
        from_ = *far;
        to_ = mouse;
        isKnown_ = true;
        // far.base() - 1 is the found pixel itself: it stays, and what is older goes.
        way_.erase(way_.begin(), far.base() - 1);
    }
    way_.push_back(mouse);
    return true;
}

void StrokeHeading::settle() {
    if (isKnown_ || way_.empty()) return;
    from_ = way_.front();
    to_ = way_.back();
    isKnown_ = true;
}

double StrokeHeading::at(const VumoDocument& document, PixelPoint mark) const {
    const Vector<2> way = wayBetween(document, from_, to_, mark);
    return std::atan2(way.y, way.x);
}

// ---- From point to point

StrokeWay::StrokeWay(const VumoDocument& document, const StrokePoint& from, const StrokePoint& to)
    : from_(from), to_(to) {
    if (!document.isCubeMap()) {
        length_ = std::hypot(double(to.x) - from.x, double(to.y) - from.y);
        pieces_ = {{PixelOf(from), PixelOf(to)}};
    } else {
        const int s = document.projection()->faceSize();
        const Vector<3> start = CubePixelToDirection(s, PixelOf(from)),
                        end = CubePixelToDirection(s, PixelOf(to));
        // Rounding can bring the product just past 1, where acos gives no number.
        const double cosine = std::clamp(dot(start.unit(), end.unit()), -1.0, 1.0);
        length_ = std::acos(cosine) * std::max(s - 1, 1) / 2;

        std::vector<PixelPoint> ends = CubeSegmentCrossings(s, PixelOf(from), PixelOf(to));
        int first = 0, last = 0;
        if (ends.empty()) {
            Point<3> none;
            CubeFaceExit(ToPoint(start), ToPoint(end), none, first);
            last = first;
        } else {
            first = ends.front().x / s, last = ends.back().x / s;
        }
        // A pixel on an edge may be named by the neighbouring face, so both ends are put on the
        // faces of their pieces. With them, the crossings pair up as beginning and end of each
        // piece.
        ends.insert(ends.begin(), CubeDirectionToPixelOnFace(s, ToPoint(start), first));
        ends.push_back(CubeDirectionToPixelOnFace(s, ToPoint(end), last));
        for (std::size_t i = 0; i < ends.size(); i += 2) pieces_.push_back({ends[i], ends[i + 1]});
    }
    for (const Piece& piece : pieces_) steps_ += piece.steps();
    // Two equal points have no steps, and at() divides by this number.
    steps_ = std::max(steps_, 1);
}

PixelPoint StrokeWay::pixelAt(int step) const {
    if (step == 0) return PixelOf(from_);
    for (const Piece& piece : pieces_) {
        if (step < piece.steps()) {
            const double part = double(step) / piece.steps();
            return {Zuv::RoundToPixel(piece.from.x + (double(piece.to.x) - piece.from.x) * part),
                    Zuv::RoundToPixel(piece.from.y + (double(piece.to.y) - piece.from.y) * part)};
        }
        step -= piece.steps();
        // An edge counts once: with pieces of 5 and 7 steps, step 5 is the first one's end and
        // step 6 is already one step into the second.
        if (step == 0 && &piece != &pieces_.back()) return piece.to;
    }
    return PixelOf(to_);
}

StrokePoint StrokeWay::at(int step) const {
    // All but place and pressure, such as the flags, is the second point's.
    StrokePoint point = to_;
    MoveTo(point, pixelAt(step));
    point.pressure = from_.pressure + (to_.pressure - from_.pressure) * float(step) / float(steps_);
    return point;
}
