/*
 * Marks the squares of a room that extents and path lines touch, and gives them back as
 * rectangles. Every mark is made by add, which first clips to the room; a path reaches it through
 * addLine, piece by piece. Marks are set but not cleared, so a changed drawing needs a new object.
 */
#include "tessavel/documentwindow/touchedarea.h"

#include <algorithm>
#include <cmath>

#include "platform/pathlines.h"
#include "zuvcore/rounding.h"

using Platform::Point;
using Zuv::ToPixel;

namespace {
constexpr int Side = 32;
constexpr double LineMargin = 3;  // half its width, and what smooth edges add
}  // namespace

TouchedArea::TouchedArea(const Zuv::IntExtent& itsRoom) : room(itsRoom) {
    // Columns stay 0 here; rects then finds no square and so never divides by them.
    if (room.isEmpty()) return;
    // Both ends count: x from 0 to 63 needs 2 columns, 0 to 64 needs 3.
    columns = (room.max.x - room.min.x) / Side + 1;
    squares.resize(std::size_t(columns) * std::size_t((room.max.y - room.min.y) / Side + 1));
}

void TouchedArea::add(const Zuv::IntExtent& points) {
    const Zuv::IntExtent inside = points & room;
    if (inside.isEmpty()) return;
    const int left = (inside.min.x - room.min.x) / Side, right = (inside.max.x - room.min.x) / Side;
    for (int row = (inside.min.y - room.min.y) / Side; row <= (inside.max.y - room.min.y) / Side; ++row)
        std::fill_n(&squares[std::size_t(row) * std::size_t(columns) + std::size_t(left)], right - left + 1,
                    1);
}

// In pieces as long as a square, so that their bounds hold little else.
void TouchedArea::addLine(Point from, Point to) {
    const double longer = std::max(std::abs(to.x - from.x), std::abs(to.y - from.y));
    // From (0, 0) to (100, 40), 100 / 32 = 3.125 gives 4 pieces of 25 by 10. A line without length
    // still gets one piece.
    const int pieces = std::max(1, ToPixel(std::ceil(longer / Side)));
    for (int i = 0; i < pieces; ++i) {
        const Point a = from + (to - from) * (double(i) / pieces),
                    b = from + (to - from) * (double(i + 1) / pieces);
        add({{ToPixel(std::floor(std::min(a.x, b.x) - LineMargin)),
              ToPixel(std::floor(std::min(a.y, b.y) - LineMargin))},
             {ToPixel(std::ceil(std::max(a.x, b.x) + LineMargin)),
              ToPixel(std::ceil(std::max(a.y, b.y) + LineMargin))}});
    }
}

void TouchedArea::addPath(const Platform::Context& context) {
    Platform::eachPathLine(context, [this](Point from, Point to) { addLine(from, to); });
}

std::vector<Platform::Rect> TouchedArea::rects() const {
    std::vector<Platform::Rect> all;
    for (auto run = squares.begin(); (run = std::find(run, squares.end(), 1)) != squares.end();) {
        const auto index = int(run - squares.begin());
        // A run ends with its row: with 4 columns, marks 6, 7 and 8 become one rectangle 64 wide
        // in row 1 and one 32 wide in row 2.
        const auto rowEnd = squares.begin() + (index / columns + 1) * columns,
                   end = std::find(run, rowEnd, 0);
        all.push_back({double(room.min.x + index % columns * Side),
                       double(room.min.y + index / columns * Side), double(Side * (end - run)),
                       double(Side)});
        run = end;
    }
    return all;
}
