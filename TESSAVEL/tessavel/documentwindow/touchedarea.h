#pragma once

#include <vector>

#include "platform/geometry.h"
#include "zuvcore/extent.h"

namespace Platform {
class Context;
}

// Which part of a view is drawn on, in small squares: long thin lines touch few of those that lie between
// their ends, and only these need to be drawn again when the lines move.
class TouchedArea {
public:
    TouchedArea() = default;
    explicit TouchedArea(const Zuv::IntExtent& itsRoom);  // the points that count

    void add(const Zuv::IntExtent& points);
    void addPath(const Platform::Context& context);  // as a thin line
    std::vector<Platform::Rect> rects() const;

private:
    void addLine(Platform::Point from, Platform::Point to);

    Zuv::IntExtent room;
    int columns = 0;
    std::vector<char> squares;  // row by row
};
