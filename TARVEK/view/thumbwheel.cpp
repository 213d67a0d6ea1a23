/*
 * Places a wheel along the picture's edge, turns pointer positions into angles and draws the ribs
 * as on a cylinder seen from the side. A turn begins with press, goes on with drag and ends with
 * release or letGo. Meanwhile value keeps the angle from before and dragValue the one to show.
 * What release returns isn't stored in value: that is left to the caller.
 */
#include "tarvek/view/thumbwheel.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>

#include "platform/text.h"

using namespace Platform;

namespace {

constexpr double degree = std::numbers::pi / 180;

Colour grey(double level) {
    const auto value = float(std::clamp(level, 0.0, 1.0));
    return {value, value, value, 1};
}

// Draws across a wheel at places along it.
struct Stripes {
    Context& context;
    const Rect wheel;
    const bool isUpright;

    double start() const { return isUpright ? wheel.y : wheel.x; }
    double length() const { return isUpright ? wheel.height : wheel.width; }

    // Clips to the wheel, so ribs and grooves near its ends may ask for more than there is.
    void fill(double from, double to, double level) {
        from = std::max(from, start());
        to = std::min(to, start() + length());
        if (to <= from) return;
        context.setFillColour(grey(level));
        context.fillRect(isUpright ? Rect{wheel.x, from, wheel.width, to - from}
                                   : Rect{from, wheel.y, to - from, wheel.height});
    }
    void line(double at, double level) { fill(std::floor(at), std::floor(at) + 1, level); }
};

}  // namespace

// One thickness is taken off the room for the corner that both wheels would share. A picture 500
// high leaves 485, so the wheel gets its full 300 and starts floor(92.5) = 92 below the top. In
// too small a picture the length is 0.
Rect Thumbwheel::rect(const Rect& picture) const {
    constexpr double longest = 300;
    const double room = (edge == Edge::Right ? picture.height : picture.width) - thickness;
    const double length = std::max(std::min(room, longest), 0.0), gap = std::floor((room - length) / 2);
    if (edge == Edge::Right) return {picture.right() - thickness + 1, picture.y + gap, thickness - 1, length};
    return {picture.x + gap, picture.bottom() - thickness + 1, length, thickness - 1};
}

double Thumbwheel::angleAt(Point pointer, const Rect& picture) const {
    const Rect wheel = rect(picture);
    const double start = edge == Edge::Right ? wheel.y : wheel.x;
    const double length = edge == Edge::Right ? wheel.height : wheel.width;
    if (!(length > 0)) return 0;
    const double along = ((edge == Edge::Right ? pointer.y : pointer.x) - start) / length;
    // The arcsine undoes the sine by which draw places the ribs. A quarter of the way from the top
    // or left, 2 * 0.25 - 1 = -0.5 gives 30 degrees. Beyond the ends it stays at 90 or -90.
    return -std::asin(std::clamp(2 * along - 1, -1.0, 1.0)) / degree;
}

// One can't tilt the view beyond the zenith.
double Thumbwheel::limited(double angle) const {
    return edge == Edge::Right ? std::clamp(angle, -90.0, 90.0) : angle;
}

// The wheel at the bottom may turn past a full circle; 270 is shown as -90.
double Thumbwheel::shownValue() const { return std::remainder(dragging ? dragValue : value, 360); }

void Thumbwheel::press(Point pointer, const Rect& picture) {
    dragging = true;
    moved = false;
    dragValue = value;
    anchor = angleAt(pointer, picture);
}

bool Thumbwheel::drag(Point pointer, const Rect& picture) {
    // Counted from the press and not from the last move, so rounding doesn't add up. With value
    // 20, pressed at 30 and now at 0, it is -10.
    const double now = limited(value + angleAt(pointer, picture) - anchor);
    if (now == dragValue) return false;
    dragValue = now;
    return moved = true;
}

double Thumbwheel::release(Point pointer, const Rect& picture) {
    // A click without a drag turns by a third of the angle under the pointer: one at 30 degrees
    // turns by 10.
    const double turned = moved ? angleAt(pointer, picture) - anchor : angleAt(pointer, picture) / 3;
    dragging = false;
    constexpr double nearly = 0.001;  // a whole degree that a view holds as 29.9999
    const double angle = limited(value + turned);
    // Whole degrees, cut towards zero. The small step goes away from zero, so 29.9999 gives 30 and
    // -29.9999 gives -30, while 29.5 gives 29.
    return std::trunc(angle + std::copysign(nearly, angle));
}

void Thumbwheel::draw(Context& context, const Rect& picture) const {
    constexpr double spacing = 5;  // of the ribs, in degrees
    Stripes stripes{context, rect(picture), edge == Edge::Right};
    const double half = stripes.length() / 2, middle = stripes.start() + half;
    // Negated so that the ribs follow the finger: at a value of 30 the groove of 0 degrees lies
    // half way from the middle to the top or left end.
    const double turned = -shownValue();
    const auto place = [&](double rib) { return middle - half * std::sin((rib - turned) * degree); };

    // Starts at the first multiple of 5 past turned - 90 and covers the half of the wheel that
    // faces the user, from the bottom or right end towards the other.
    for (double rib = spacing * std::floor(turned / spacing) + spacing - 90; rib < turned + 90;
         rib += spacing) {
        const double next = std::min(rib + spacing, turned + 90), at = place(rib);
        // The faces darken towards the ends: 0.9 in the middle, 0.45 at 60 degrees, 0 at 90.
        const double level = 0.9 * std::cos((next - turned) * degree);
        stripes.fill(place(next), at + 1, level);
        const double outwards = at < middle ? -1 : 1;
        if (std::lround(rib) == 0) {  // a soft groove
            // Outwards the shade rises from black to that of the face, inwards it falls from white
            // to it, over eight pixels each.
            for (int k = 0; k < 8; ++k) {
                stripes.line(at + outwards * (k + 1), k / 8.0 * level);
                stripes.line(at - outwards * k, 1 - k / 8.0 + k / 8.0 * level);
            }
        } else {
            stripes.line(at + outwards, 0);
            stripes.line(at - outwards, 0.9);
        }
    }

    const long shown = std::lround(shownValue());
    const std::wstring text = std::to_wstring(std::abs(shown));
    const Size size = measureText(text, SystemFont::SmallSystem);
    const Rect& wheel = stripes.wheel;
    const double width = stripes.isUpright ? wheel.width : size.width + 4;
    const double height = stripes.isUpright ? size.height : wheel.height;
    const Rect box{std::floor(wheel.x + (wheel.width - width) / 2),
                   std::floor(wheel.y + (wheel.height - height) / 2), std::ceil(width), std::ceil(height)};
    context.setFillColour(grey(1));
    context.fillRect(box);
    // The number has no sign, so the frame alone tells 30 from -30.
    if (shown > 0) {
        context.setStrokeColour(grey(0));
        context.setLineWidth(1);
        context.strokeRect(box.inset(0.5, 0.5));
    }
    context.setFillColour(grey(0));
    drawText(context, text, SystemFont::SmallSystem,
             {box.x, box.y + (box.height - size.height) / 2, box.width, size.height}, Alignment::Centre);
}
