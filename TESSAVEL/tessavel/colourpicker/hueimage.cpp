/*
 * Computes a hexagonal ring of hues around a triangle of lightness and saturation. HueRingHit and
 * TriangleHitAt turn points into values, and HueMarker and TriangleMarker go the other way with
 * the same geometry. ColourPickerImage asks for the hits once, in its constructor, to paint the
 * ring and to list the triangle's pixels; setHue then recolours only those.
 */
#include "tessavel/colourpicker/hueimage.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tvlmain/colour/colourex.h"
#include "zuvcore/rounding.h"

namespace {

using Point = Zuv::Point<2>;
using Vector = Zuv::Vector<2>;

constexpr double Cos30 = 0.86602540378443865;
constexpr double RingWidth = 0.1, Inset = 5;  // of the size; in pixels, of the triangle's corners

// Corners of the hexagon, clockwise from the top. The hue falls by 60 degrees from each to the next.
Point corner(int k, double size) {
    static constexpr double x[] = {0, Cos30, Cos30, 0, -Cos30, -Cos30}, y[] = {-1, -0.5, 0.5, 1, 0.5, -0.5};
    // Adds 6 because the remainder of a negative number is negative: -1 becomes 5.
    k = (k % 6 + 6) % 6;
    return {(0.5 + 0.4 * x[k]) * size, (0.5 + 0.4 * y[k]) * size};
}

// How far along from a to b the point lies: 0 to 1.
double along(const Point& a, const Point& b, const Point& p) {
    const Vector edge = b - a;
    return std::clamp(dot(p - a, edge) / dot(edge, edge), 0.0, 1.0);
}

struct Triangle {
    // The base lies on the line from corner 4 to corner 2, at 0.5 + 0.4 * 0.5 = 0.7 of the size.
    // The top is corner 0, moved down by Inset.
    explicit Triangle(double size)
        : top(0.5 * size, 0.1 * size + Inset),
          left(corner(4, size).x + Inset, 0.7 * size),
          right(corner(2, size).x - Inset, 0.7 * size) {}
    double width() const { return right.x - left.x; }
    double height() const { return left.y - top.y; }

    const Point top, left, right;
};

// The largest chroma at a lightness: 1 at 0.5, 0.5 at 0.25, and 0 at black and white.
double room(double lightness) { return lightness <= 0.5 ? 2 * lightness : 2 - 2 * lightness; }

// Positive to the right of the way from a to b, on a picture whose y grows downwards.
double side(const Point& a, const Point& b, const Point& p) {
    return (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x);
}

}  // namespace

HueHit HueRingHit(const Point& p, double size) {
    const Point centre{0.5 * size, 0.5 * size};
    const double direction = std::atan2(p.y - centre.y, p.x - centre.x) * 180 / std::numbers::pi;
    // Straight up is -90 degrees, as y grows downwards: -90 + 450 = 360 gives edge 0. Straight
    // right gives 450 / 60 = 7.5, and so edge 1.
    const int k = int(std::floor((direction + 450) / 60)) % 6;
    const Point a = corner(k, size), b = corner(k + 1, size);
    const double t = along(a, b, p);
    const Point nearest = a + (b - a) * t;
    const double away = (p - nearest).length();
    // Clockwise, the inside of the hexagon is to the right, so the ring is where side isn't
    // positive. The middle of edge 1 has the hue 360 - 60 * 1.5 = 270; fmod turns 360 into 0.
    return {side(a, b, p) <= 0 && away <= RingWidth * size,
            Zuv::Angle::fromDegrees(std::fmod(360 - 60 * (k + t), 360))};
}

TriangleHit TriangleHitAt(const Point& p, double size) {
    const Triangle t(size);
    const auto lightnessAt = [&](double x) { return std::clamp((x - t.left.x) / t.width(), 0.0, 1.0); };
    const bool isBelow = p.y > t.left.y, isLeft = side(t.left, t.top, p) < 0,
               isRight = side(t.top, t.right, p) < 0;
    // Points outside still get values from the triangle's border: saturation 0 below the base, 1
    // beyond the slopes.
    if (isBelow) return {false, lightnessAt(p.x), 0};
    if (isLeft && isRight) return {false, 0.5, 1};
    if (isLeft) return {false, std::min(0.5 * along(t.left, t.top, p), 0.5), 1};
    if (isRight) return {false, 0.5 + 0.5 * along(t.top, t.right, p), 1};
    // Saturation is the share of the height available at this lightness. At 0.25 that is half the
    // triangle, so a point a quarter of the way up has 0.5. At the lower corners nothing is
    // available, and the division is left out.
    const double lightness = lightnessAt(p.x), most = room(lightness) * t.height();
    return {true, lightness, most > 0 ? std::clamp((t.left.y - p.y) / most, 0.0, 1.0) : 0};
}

Point HueMarker(const Zuv::Angle& hue, double size) {
    const int degrees = (Zuv::RoundToPixel(hue.degrees()) % 360 + 360) % 360;
    const Point centre{0.5 * size, 0.5 * size};
    // Hue 90 lies between corners -1 and -2, which are 5 and 4, at 30 / 60 of the edge. The
    // division rounds towards zero.
    const Point from = corner(-degrees / 60, size);
    // At a corner two edges meet, so the marker moves out from the centre instead, from 0.4 to
    // 0.45 of the size.
    if (degrees % 60 == 0) return centre + (from - centre) * (0.45 / 0.4);
    const Point to = corner(-degrees / 60 - 1, size);
    const Vector edge = to - from;
    // Counter-clockwise, so outside is to the right.
    const Vector outwards = Vector{-edge.y, edge.x} * (0.05 * size / edge.length());
    return from + edge * (degrees % 60 / 60.0) + outwards;
}

Point TriangleMarker(double lightness, double saturation, double size) {
    const Triangle t(size);
    return {0.5 * size + (lightness - 0.5) * t.width(), t.left.y - room(lightness) * saturation * t.height()};
}

ColourPickerImage::ColourPickerImage(int viewSize, const Zuv::Angle& hue)
    : side(2 * viewSize), picture(std::size_t(side) * side) {
    const double size = viewSize;
    for (int y = 0, index = 0; y < side; ++y)
        for (int x = 0; x < side; ++x, ++index) {
            const Point p(x / 2.0, y / 2.0);
            if (const HueHit ring = HueRingHit(p, size); ring.isOnRing) {
                const RgbPixel pure = ColourEx::toRgbBytes(Zuv::Colour::fromHLS(ring.hue, 0.5, 1));
                picture[std::size_t(index)] = {pure.red, pure.green, pure.blue, 255};
            } else if (const TriangleHit in = TriangleHitAt(p, size); in.isInside) {
                picture[std::size_t(index)].alpha = 255;
                // Neither number depends on the hue, so they stay valid for each setHue. The 0.5
                // rounds the grey when it is cut to a byte.
                triangle.push_back({index, float(255 * in.lightness + 0.5),
                                    float(255 * in.saturation * room(in.lightness))});
            }
        }
    setHue(hue);
}

void ColourPickerImage::setHue(const Zuv::Angle& hue) {
    const Zuv::Colour pure = Zuv::Colour::fromHLS(hue, 0.5, 1);
    // For pure red at lightness 0.5 and saturation 1, grey is 128 and chroma 255: red becomes 128
    // + 127.5, cut to 255, and the others 128 - 127.5, cut to 0.
    const float red = float(pure.red() - 0.5), green = float(pure.green() - 0.5),
                blue = float(pure.blue() - 0.5);
    for (const TrianglePixel& pixel : triangle)
        picture[std::size_t(pixel.index)] = {std::uint8_t(pixel.grey + red * pixel.chroma),
                                             std::uint8_t(pixel.grey + green * pixel.chroma),
                                             std::uint8_t(pixel.grey + blue * pixel.chroma), 255};
}

Platform::Image ColourPickerImage::image() const {
    // The callback does nothing but hold a handle, which keeps picture alive for as long as the
    // callback exists.
    return Platform::Image::over(picture.data(), {side, side, Platform::PixelForm::RgbaPremultiplied},
                                 [kept = Zuv::Handle<const ColourPickerImage>(this)] {});
}
