/*
 * Strokes the marks for target and eye into a context, around a given point. The eye is drawn from
 * the side, turned towards what it looks at, or from the front when the two points nearly
 * coincide.
 */
#include "tarvek/palette/viewmarkers.h"

#include <cmath>
#include <initializer_list>

using namespace Platform;

void DrawTargetMark(Context& context, Point at) {
    context.setStrokeColour(Colour(0.1, 0.3, 1));
    context.setLineWidth(2);
    context.moveTo({at.x - 10, at.y});
    context.lineTo({at.x + 10, at.y});
    context.moveTo({at.x, at.y - 10});
    context.lineTo({at.x, at.y + 10});
    context.strokePath();
}

void DrawEyeMark(Context& context, Point at, Point lookingTo) {
    const Zuv::Vector<2> sight = lookingTo - at;
    // A sight line this short has no usable direction, and one of length zero could not be made a
    // unit vector.
    const bool isFromAbove = std::abs(sight.x) <= 1 && std::abs(sight.y) <= 1;
    const Zuv::Vector<2> along = isFromAbove ? Zuv::Vector<2>{1, 0} : sight.unit();
    const auto addLine = [&](std::initializer_list<Point> points) {
        bool isFirst = true;
        for (const Point& p : points) {
            // Turns the figure so that its x axis points along the sight. With along {0, 1} the
            // point {2, 9} lands at {-9, 2} from the centre.
            const Point turned{at.x + along.x * p.x - along.y * p.y, at.y + along.y * p.x + along.x * p.y};
            isFirst ? context.moveTo(turned) : context.lineTo(turned);
            isFirst = false;
        }
    };
    context.setStrokeColour(Colour(0, 0.75, 0.1));
    context.setLineWidth(2);
    if (isFromAbove) {
        addLine({{-9, 0}, {-5, 3}, {0, 5}, {5, 3}, {9, 0}, {5, -3}, {0, -5}, {-5, -3}, {-9, 0}});
        addLine({{-4, 4}, {-5, 0}, {-4, -4}});
        addLine({{4, 4}, {5, 0}, {4, -4}});
    } else {
        addLine({{2, 9}, {-6, 0}, {2, -9}});
        addLine({{0, -6}, {2, -3}, {3, 0}, {2, 3}, {0, 6}});
        addLine({{2, 3}, {1, 0}, {2, -3}});
    }
    context.strokePath();
}
