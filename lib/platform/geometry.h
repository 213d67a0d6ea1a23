#pragma once

#include <algorithm>
#include <vector>

#include "zuvcore/point.h"

namespace Platform {

// Positions and sizes in points: one pixel of the workspace at scale 1. In views, windows and the workspace y
// grows downwards.
using Point = Zuv::Point<2>;

struct Size {
    double width = 0, height = 0;

    friend bool operator==(const Size&, const Size&) = default;
};

struct Rect {
    double x = 0, y = 0, width = 0, height = 0;

    double right() const { return x + width; }
    double bottom() const { return y + height; }
    bool empty() const { return !(width > 0 && height > 0); }
    // The right and bottom edges don't belong to it.
    bool contains(Point p) const { return p.x >= x && p.x < right() && p.y >= y && p.y < bottom(); }
    bool contains(const Rect& r) const {
        return r.x >= x && r.y >= y && r.right() <= right() && r.bottom() <= bottom();
    }
    bool intersects(const Rect& r) const { return !intersected(r).empty(); }
    Rect inset(double dx, double dy) const { return {x + dx, y + dy, width - 2 * dx, height - 2 * dy}; }
    Rect offset(double dx, double dy) const { return {x + dx, y + dy, width, height}; }

    // What both share; all zero when they share nothing.
    Rect intersected(const Rect& r) const {
        const double left = std::max(x, r.x), top = std::max(y, r.y);
        const Rect common{left, top, std::min(right(), r.right()) - left,
                          std::min(bottom(), r.bottom()) - top};
        return common.empty() ? Rect{} : common;
    }
    // The smallest rectangle around both; an empty one adds nothing.
    Rect united(const Rect& r) const {
        if (empty()) return r;
        if (r.empty()) return *this;
        const double left = std::min(x, r.x), top = std::min(y, r.y);
        return {left, top, std::max(right(), r.right()) - left, std::max(bottom(), r.bottom()) - top};
    }

    friend bool operator==(const Rect&, const Rect&) = default;
};

// The part of a view that is to be drawn: rectangles that don't overlap.
class Area {
public:
    Area() = default;
    Area(const Rect& r) : Area(std::vector{r}) {}
    explicit Area(std::vector<Rect> rects) : rects_(std::move(rects)) {
        std::erase_if(rects_, [](const Rect& r) { return r.empty(); });
    }

    bool empty() const { return rects_.empty(); }
    const std::vector<Rect>& rects() const { return rects_; }
    Rect bounds() const {
        Rect all;
        for (const Rect& r : rects_) all = all.united(r);
        return all;
    }
    Area intersected(const Rect& with) const {
        std::vector<Rect> parts;
        for (const Rect& r : rects_) parts.push_back(r.intersected(with));
        return Area(std::move(parts));
    }

private:
    std::vector<Rect> rects_;
};

// Where a window lies in the workspace: whole points, right and bottom just outside.
struct Bounds {
    int left = 0, top = 0, right = 0, bottom = 0;

    int width() const { return right - left; }
    int height() const { return bottom - top; }
    bool empty() const { return right <= left || bottom <= top; }
    bool contains(Point p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
    Bounds offset(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
    Rect rect() const { return {double(left), double(top), double(width()), double(height())}; }

    friend bool operator==(const Bounds&, const Bounds&) = default;
};

}  // namespace Platform
