/*
 * Draws an image's outline, turned and stretched, with a cross of two lines through its hook and
 * three handles. Both forms of drawHandles() end in draw(), which differs only in what lies at the
 * centre and how the scale is found. It stores the handles' places before drawHandleMarks() paints
 * from them, so that order has to stay.
 */
#include "toolkit/rasteranglethumb.h"

#include <algorithm>
#include <cmath>

#include "platform/context.h"

using namespace Platform;

double RasterAngleThumb::drawHandles(Context& context, Point centre, const Mark& mark) {
    return draw(context, centre, mark, {});
}

double RasterAngleThumb::drawHandles(Context& context, Point centre, const Mark& mark, double scale) {
    return draw(context, centre, mark, scale);
}

double RasterAngleThumb::draw(Context& context, Point centre, const Mark& mark, std::optional<double> scale) {
    // The room is measured from the origin to the centre: a centre at (50, 40) gives a radius of
    // 24.
    const double radius = 0.6 * std::min(centre.x, centre.y), aspect = mark.aspect;
    const double c = mark.angle.cos(), s = mark.angle.sin();
    // Takes u along the mark's direction and v across it. At a right angle, (10, 0) lands 10 below
    // the centre if y grows downwards.
    const auto place = [&](double u, double v) {
        return Point{centre.x + u * c - v * s, centre.y + u * s + v * c};
    };
    Point cross = centre;
    Point stretch[2] = {place(0, aspect * radius), place(0, -aspect * radius)};
    context.beginPath();
    if (mark.image) {
        const double width = mark.image->width, height = mark.image->height;
        // The point of the image that lies on the centre.
        const Point origin = scale ? Point{width / 2, height / 2} : mark.hook;
        double left = -origin.x, right = width - origin.x;
        double top = -origin.y * aspect, bottom = (height - origin.y) * aspect;
        // The largest distance along either axis is fitted to the radius. An image of 100 by 50
        // with its hook at (20, 25) and aspect 1 reaches 80 to the right, so a radius of 24 gives
        // k = 0.3. The tiny last value keeps an image without size from dividing by zero.
        const double farthest =
            std::max({std::abs(left), std::abs(right), std::abs(top), std::abs(bottom), 1e-9});
        const double k = scale.value_or(radius / farthest);
        left *= k, right *= k, top *= k, bottom *= k;
        context.moveTo(place(left, top));
        context.lineTo(place(left, bottom));
        context.lineTo(place(right, bottom));
        context.lineTo(place(right, top));
        context.closePath();
        // Up to aspect 1 the two handles lie on the bottom and top edges; above it both share one
        // place on the left edge.
        if (aspect <= 1) {
            stretch[0] = place((left + right) / 2, bottom);
            stretch[1] = place((left + right) / 2, top);
        } else {
            stretch[0] = stretch[1] = place(left, (top + bottom) / 2);
        }
        // Without a given scale this is the centre again, as the origin is the hook then.
        cross = place((mark.hook.x - origin.x) * k, (mark.hook.y - origin.y) * aspect * k);
    }
    const double reach = 10 * radius;
    context.moveTo({cross.x - reach * c, cross.y - reach * s});
    context.lineTo({cross.x + reach * c, cross.y + reach * s});
    context.moveTo({cross.x + reach * s, cross.y - reach * c});
    context.lineTo({cross.x - reach * s, cross.y + reach * c});
    context.strokePath();

    rotationHandle = handleAt(place(radius, 0));
    for (int i = 0; i < 2; i++) aspectHandles[i] = handleAt(stretch[i]);
    drawHandleMarks(context);
    drawnAngle = mark.angle;
    drawnAspect = aspect;
    return radius;
}

void RasterAngleThumb::drawRoundHandle(Context& context, const Rect& r) {
    const double left = r.x, top = r.y, right = r.right(), bottom = r.bottom();
    const double x = left + r.width / 2, y = top + r.height / 2;
    // An 8 wide handle gets control points 2.2 from the ends of each quarter.
    const double bend = 0.55 * r.width / 2;  // four curves that look like a circle
    const auto circle = [&] {
        context.beginPath();
        context.moveTo({right, y});
        context.curveTo({right, y + bend}, {x + bend, bottom}, {x, bottom});
        context.curveTo({x - bend, bottom}, {left, y + bend}, {left, y});
        context.curveTo({left, y - bend}, {x - bend, top}, {x, top});
        context.curveTo({x + bend, top}, {right, y - bend}, {right, y});
        context.closePath();
    };
    context.setFillColour(Colour(1, 1, 1));
    circle();
    context.fillPath();
    circle();
    context.strokePath();
}

void RasterAngleThumb::drawHandleMarks(Context& context) const {
    drawRoundHandle(context, rotationHandle);
    // Has to follow the round handle, which leaves the fill colour white.
    context.setFillColour(Colour(0, 0, 0));
    for (const Rect& handle : aspectHandles) {
        context.fillRect(handle);
        context.strokeRect(handle);
    }
}
