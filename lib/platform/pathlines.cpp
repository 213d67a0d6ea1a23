/*
 * Hands a context's path to a function line by line. The canvas holds the path with the transform
 * already applied, so it is first mapped back to the coordinates of the present transform.
 */
#include "platform/pathlines.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/context.h"
#include "platform/internal/canvas.h"

namespace Platform {

void eachPathLine(const Context& context, const std::function<void(Point from, Point to)>& take) {
    constexpr double length = 16;  // of a curve's lines, about
    const Context::Canvas& canvas = context.canvas();
    const QPainterPath path = canvas.state.transform.inverted().map(canvas.path);
    Point last;
    for (int i = 0; i < path.elementCount(); i++) {
        const auto at = [&](int more) {
            const QPainterPath::Element element = path.elementAt(i + more);
            return Point{element.x, element.y};
        };
        const Point next = at(0);
        if (path.elementAt(i).isCurveTo()) {
            // Qt stores a curve as three elements: both control points, then the end. With the
            // step below, the loop moves past all three.
            const std::array<Point, 4> curve{last, next, at(1), at(2)};
            i += 2;
            // The way along the control points is never shorter than the curve. A way of 100 gives
            // ceil(6.25) = 7 lines, one of 10 the minimum of 4.
            const double way = (curve[1] - curve[0]).length() + (curve[2] - curve[1]).length() +
                               (curve[3] - curve[2]).length();
            const int count = static_cast<int>(std::clamp(std::ceil(way / length), 4.0, 1e4));
            for (int line = 1; line <= count; line++) {
                const double t = double(line) / count, s = 1 - t;
                const Point end = Point() + (curve[0] - Point()) * (s * s * s) +
                                  (curve[1] - Point()) * (3 * s * s * t) +
                                  (curve[2] - Point()) * (3 * s * t * t) + (curve[3] - Point()) * (t * t * t);
                take(last, end);
                last = end;
            }
            continue;
        }
        if (path.elementAt(i).isLineTo()) take(last, next);
        // A move draws nothing and only sets where the next line starts.
        last = next;
    }
}

}  // namespace Platform
