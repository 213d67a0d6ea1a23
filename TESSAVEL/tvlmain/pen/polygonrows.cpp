#include "tvlmain/pen/polygonrows.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Vector;

namespace {

// Whether the straight way from a to b, seen from the eye, crosses that from p to q. All are unit vectors but
// a and b, between which `part` tells the place.
bool crosses(const Vector<3>& a, const Vector<3>& b, const Vector<3>& p, const Vector<3>& q, double& part) {
    const Vector<3> side = p.cross(q), way = a.cross(b);
    const double atA = dot(side, a), atB = dot(side, b);
    if ((atA >= 0) == (atB >= 0) || (dot(way, p) >= 0) == (dot(way, q) >= 0)) return false;
    part = atA / (atA - atB);
    return dot(a + (b - a) * part, p + q) > 0;  // not on the far side of the eye
}

}  // namespace

PolygonRows::PolygonRows(std::vector<PixelPoint> vertices, int faceSize)
    : vertices_(std::move(vertices)), faceSize_(faceSize) {
    if (faceSize_ == 0) return;
    Vector<3> sum;
    for (const PixelPoint& vertex : vertices_) {
        directions_.push_back(CubePixelToDirection(faceSize_, vertex).unit());
        sum += directions_.back();
    }
    outside_ = sum.length() > 1e-6 ? -sum.unit() : Vector<3>{0, 1, 0};
}

std::span<const std::pair<int, int>> PolygonRows::runs(int y, int left, int right) {
    crossings_.clear();
    runs_.clear();
    bool inside = false;
    if (faceSize_ != 0) {
        inside = findCrossingsAround(y, left);
    } else {
        for (std::size_t i = 0; i < vertices_.size(); ++i) {
            const PixelPoint &a = vertices_[i], &b = vertices_[i == 0 ? vertices_.size() - 1 : i - 1];
            if ((a.y <= y) != (b.y <= y))
                crossings_.push_back(a.x + (double(y) - a.y) * (double(b.x) - a.x) / (double(b.y) - a.y));
        }
    }
    std::sort(crossings_.begin(), crossings_.end());

    // A pixel is inside when its centre is.
    int first = left;
    const auto close = [&](int end) {
        if (inside && first < end) runs_.emplace_back(first, end);
        inside = !inside;
        first = end;
    };
    for (const double x : crossings_) close(std::clamp(Zuv::ToPixel(std::ceil(x)), left, right + 1));
    close(right + 1);
    return runs_;
}

// Finds where the polygon crosses a row of one face, and whether the row begins inside it.
bool PolygonRows::findCrossingsAround(int y, int left) {
    // From half a pixel before the face to half a pixel behind it. It runs a hair below the pixels' middles:
    // of a side that lay exactly in it, rounding errors would say where it is crossed.
    const double below = y + 1e-5;
    const Vector<3> first = CubePixelToDirection(faceSize_, Zuv::Point<2>{double(left), below});
    const Vector<3> last = CubePixelToDirection(faceSize_, Zuv::Point<2>{left + faceSize_ - 1.0, below});
    const Vector<3> half = (last - first) / (2.0 * std::max(faceSize_ - 1, 1));
    const Vector<3> start = first - half, end = last + half;

    // From outside to the row: over a third place when it lies nearly opposite, since all ways there are
    // straight.
    const bool isOpposite = dot(outside_, start.unit()) < -0.5;
    const Vector<3> between = isOpposite ? outside_.cross({0.35, 0.48, 0.8}).unit() : outside_;

    bool inside = false;
    for (std::size_t i = 0; i < directions_.size(); ++i) {
        const Vector<3>&p = directions_[i], &q = directions_[i == 0 ? directions_.size() - 1 : i - 1];
        double part = 0;
        if (isOpposite && crosses(outside_, between, p, q, part)) inside = !inside;
        if (crosses(between, start, p, q, part)) inside = !inside;
        if (crosses(start, end, p, q, part)) crossings_.push_back(left - 0.5 + part * faceSize_);
    }
    return inside;
}
