// Draws the pictures that the sample room is painted with: surfaces that repeat without a seam, a tree and
// a palm with nothing around them, and a photo of the palm, to cut it out.
//
//     makepictures FOLDER

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <numbers>
#include <vector>

#include "platform/code.h"
#include "platform/imagefile.h"
#include "zuvcore/geometry.h"
#include "zuvcore/random.h"
#include "zuvcore/rounding.h"

namespace {

using Colour = Zuv::Vector<3>;
using namespace Platform::Literals;
using Zuv::Point;
using Zuv::Vector;

// Colours a grid of pixels from small functions: a shape tells, for the centre of a pixel, its
// colour and how much of the pixel it covers, and lay() blends that over what is there. Shapes
// drawn later therefore hide earlier ones. A new canvas is fully transparent; write() turns the
// blended sums back into plain colours.
class Canvas {
public:
    Canvas(int itsWidth, int itsHeight) : width(itsWidth), height(itsHeight), pixels(4u * width * height) {}

    // Every pixel anew.
    template <class ColourAt>
    void cover(ColourAt colourAt) {
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) lay(x, y, colourAt(x + 0.5, y + 0.5), 1);
    }
    void disk(Point<2> at, double radius, const Colour& colour) {
        // The edge fades over one pixel: with radius 10, a centre 9.5 away is covered fully, one
        // at 10 by half and one at 10.5 not at all.
        around(at, radius, [&](Point<2> p) { return std::pair(colour, radius - (p - at).length() + 0.5); });
    }
    // Pointed at both ends, with a lighter rib.
    void leaf(Point<2> from, Point<2> to, double broad, const Colour& colour) {
        const Vector<2> way = to - from;
        const double length = way.length();
        const Point<2> middle = from + way * 0.5;
        around(middle, length / 2, [&](Point<2> p) {
            const Vector<2> d = p - from;
            // Runs from 0 at the first point to 1 at the second. The two must differ, as the
            // length is divided by.
            const double along = (d.x * way.x + d.y * way.y) / length / length;
            const double across = (d.x * way.y - d.y * way.x) / length;
            // The power moves the broadest place towards the first point: the sine peaks where
            // along is about 0.37, not 0.5. The clamp keeps negative numbers out of the power.
            const double edge =
                broad * std::sin(std::numbers::pi * std::pow(std::clamp(along, 0.0, 1.0), 0.7));
            const double light = std::abs(across) < 0.9 ? 1.25 : across > 0 ? 1.06 : 0.9;
            return std::pair(colour * light, edge - std::abs(across));
        });
    }
    // Bends towards the second point and gets thinner.
    void stem(Point<2> from, Point<2> by, Point<2> to, double thick, const Colour& colour) {
        // At the end the radius is 1 - 200 / 320 = 0.375 of the first, so 15 shrinks to about 5.6.
        // The number of disks is fixed: a much longer or thinner stem would fall apart into dots.
        for (int i = 0; i <= 200; ++i) disk(onStem(from, by, to, i / 200.0), thick * (1 - i / 320.0), colour);
    }
    static Point<2> onStem(Point<2> from, Point<2> by, Point<2> to, double t) {
        const auto mix = [t](double a, double b, double c) {
            return (1 - t) * (1 - t) * a + 2 * t * (1 - t) * b + t * t * c;
        };
        return {mix(from.x, by.x, to.x), mix(from.y, by.y, to.y)};
    }

    bool write(const std::filesystem::path& file) const {
        const bool isPhoto = file.extension() == ".jpg";
        const double step = isPhoto ? 1 : 8;  // fewer colours make the other files smaller
        std::vector<std::uint8_t> bytes;
        for (std::size_t i = 0; i < pixels.size(); i += 4) {
            const double alpha = pixels[i + 3];
            // Dividing by alpha undoes the blending with transparency; where nothing was drawn it
            // would be 0 / 0, so black is written. With a step of 8, a half-bright channel becomes
            // round(15.94) * 8 = 128.
            for (std::size_t channel = 0; channel < 3; ++channel)
                bytes.push_back(Zuv::RoundToByte(
                    alpha > 0 ? step * std::round(255 / step * pixels[i + channel] / alpha) : 0));
            bytes.push_back(Zuv::RoundToByte(255 * alpha));
        }
        return !Platform::ImageExporter(isPhoto ? "JPEG"_code : "PNGf"_code, file)
                    .write(Platform::Image::owning(std::move(bytes), {.width = width, .height = height}));
    }

    // Declared before the pixels because members are set up in this order and the size of the
    // vector comes from these two.
    const int width, height;

private:
    template <class Paint>
    void around(Point<2> middle, double reach, Paint paint) {
        for (int y = std::max(0, int(middle.y - reach - 1)); y < std::min(height, int(middle.y + reach + 2));
             ++y)
            for (int x = std::max(0, int(middle.x - reach - 1));
                 x < std::min(width, int(middle.x + reach + 2)); ++x) {
                const auto [colour, cover] = paint(Point<2>{x + 0.5, y + 0.5});
                lay(x, y, colour, std::clamp(cover, 0.0, 1.0));
            }
    }
    void lay(int x, int y, const Colour& colour, double cover) {
        double* pixel = &pixels[4u * (std::size_t(y) * width + x)];
        const double own[] = {colour.x, colour.y, colour.z, 1};
        // Alpha goes towards 1 in the same way as the colours: half a cover of red on an empty
        // pixel gives 0.5, 0, 0, 0.5, which write() divides back to full red.
        for (int i = 0; i < 4; ++i) pixel[i] += cover * (own[i] - pixel[i]);
    }

    std::vector<double> pixels;  // red, green, blue, alpha; alpha multiplied in
};

// Smooth chance between 0 and 1 that comes again after so many cells each way.
double noise(double x, double y, int across, int down) {
    // The seed depends just on the cell after wrapping, so a corner has the same value at each
    // call and on both sides of the seam. The second remainder is for negative cells: with 12
    // across, -1 becomes 11.
    const auto corner = [=](int i, int j) {
        Zuv::RandomGenerator random(1 + ((i % across + across) % across) * 7919 +
                                    ((j % down + down) % down) * 104729);
        random.next();
        return random.unit();
    };
    const int i = int(std::floor(x)), j = int(std::floor(y));
    const auto ease = [](double t) { return t * t * (3 - 2 * t); };
    const double u = ease(x - i), v = ease(y - j);
    return std::lerp(std::lerp(corner(i, j), corner(i + 1, j), u),
                     std::lerp(corner(i, j + 1), corner(i + 1, j + 1), u), v);
}

// Six boards side by side, each with a joint at another height.
Canvas boards() {
    Canvas canvas(768, 768);
    constexpr double wide = 128, high = 768;
    canvas.cover([](double x, double y) {
        const int board = int(x / wide);
        // The joints go down like stairs: board 1 is shifted by 640 and has its joint at 128,
        // board 2 by 512 with its joint at 256. The remainder lets a board run on over the lower
        // edge into the upper one.
        const double across = x - board * wide, end = std::fmod(y + board * 5 % 6 * high / 6, high);
        const double shade = 0.84 + 0.26 * std::fmod(board * 0.618 + 0.3, 1.0);
        // Rings of the wood, drawn out along the board.
        const double bend = 9 * noise(x / 64, y / 192, 12, 4);
        const double grain = 0.5 + 0.5 * std::sin(across / 3.4 + board * 2.1 + bend * 2.2);
        // Cells times their size must give the 768 pixels, or a seam shows: here 384 * 2 across
        // and 16 * 48 down, for the bend above 12 * 64 and 4 * 192.
        const double fibre = noise(x / 2, y / 48, 384, 16);
        const double gap = std::min({across, wide - across, end, high - end});
        const double light = shade * (0.90 + 0.08 * grain + 0.07 * fibre) * (gap < 1.6 ? 0.45 : 1);
        return Colour{0.74, 0.53, 0.33} * light;
    });
    return canvas;
}

// Stars and diamonds, as on an old rug.
Canvas rug() {
    Canvas canvas(256, 256);
    canvas.cover([](double x, double y) {
        const Colour blue{0.13, 0.24, 0.36}, cream{0.93, 0.87, 0.74}, red{0.70, 0.24, 0.18},
            gold{0.85, 0.62, 0.28};
        // Measured from the middle, so the pattern is mirrored both ways and opposite edges match.
        // Where four tiles meet, their corners make one diamond together.
        const double u = std::abs(x - 128), v = std::abs(y - 128);
        const double diamond = u + v, corner = (128 - u) + (128 - v);
        const double star = std::max(u, v) + 0.42 * std::min(u, v);
        // Blocks of two by two pixels take turns at 0.965 and 0.895. This comes again after 4
        // pixels, and 256 is a multiple of that.
        const double weave =
            0.93 + 0.07 * std::sin(x * std::numbers::pi / 2) * std::sin(y * std::numbers::pi / 2);
        // The first match wins, so the tests go from the middle outwards. At u = v = 100, star is
        // 142, diamond 200 and corner 56, which gives cream.
        const Colour colour = star < 18       ? cream
                              : star < 30     ? red
                              : star < 52     ? gold
                              : star < 58     ? cream
                              : diamond < 104 ? blue
                              : diamond < 112 ? cream
                              : corner < 22   ? gold
                              : corner < 52   ? blue
                              : corner < 60   ? cream
                                              : red;
        return colour * weave;
    });
    return canvas;
}

// The places are fixed numbers for a canvas of 420 by 720. The seed is fixed too, so the cut-out
// and the photo show the same palm at the same place.
void drawPalm(Canvas& canvas) {
    Zuv::RandomGenerator random(5);
    const Point<2> foot{210, 600};
    for (int i = 0; i < 15; ++i) {
        // 7 and 15 have no common factor, so each of the 15 places from -0.97 to 0.97 comes once,
        // but in mixed order: first the far left, then the middle, then the far right.
        const double side = -1 + 2 * ((i * 7 % 15) + 0.5) / 15, light = 0.72 + 0.4 * random.unit();
        const Point<2> by{foot.x + 70 * side, 250 - 60 * random.unit()};
        const Point<2> tip{foot.x + 185 * side, 130 + 260 * side * side + 60 * random.unit()};
        const Colour green = Colour{0.24, 0.44, 0.20} * light;
        canvas.stem(foot, by, tip, 3.2, green * 0.9);
        for (double t = 0.42; t < 1; t += 0.035) {
            const Point<2> at = Canvas::onStem(foot, by, tip, t),
                           next = Canvas::onStem(foot, by, tip, t + 0.02);
            const Vector<2> way = (next - at).unit();
            const double length = 74 * std::sin(std::numbers::pi * std::min(1.0, 0.25 + 0.8 * (t - 0.4)));
            for (const double turn : {-1.0, 1.0}) {
                const Vector<2> out = way * 0.75 + Vector<2>{-way.y, way.x} * turn + Vector<2>{0, 0.35};
                canvas.leaf(at, at + out.unit() * length, 5.5, green * (turn > 0 ? 1.0 : 1.15));
            }
        }
    }
    // Drawn last, so that the basket hides where the stems come together at y = 600.
    for (int y = 575; y < 715; ++y)
        for (int x = 0; x < 420; ++x) {
            const double half = 72 - 0.12 * (y - 575), u = (x - 210) / half;
            if (std::abs(u) >= 1) continue;
            const double weave = ((x / 9 + y / 7) % 2 ? 1.0 : 0.86) * (y < 587 ? 1.1 : 1);
            canvas.disk({x + 0.5, y + 0.5}, 0.6,
                        Colour{0.76, 0.60, 0.40} * (weave * (0.95 - 0.4 * u * u - 0.1 * u)));
        }
}

// A palm in a basket, with nothing around it.
Canvas palm() {
    Canvas canvas(420, 720);
    drawPalm(canvas);
    return canvas;
}

// As somebody took it before a white wall.
Canvas photoOfPalm() {
    Canvas canvas(420, 720);
    constexpr double floor = 640;
    // Has to come before the palm, as it replaces each pixel.
    canvas.cover([](double x, double y) {
        const double light =
            1 - 0.05 * std::hypot(x - 120, y - 200) / 500 + 0.01 * noise(x / 3, y / 3, 140, 240);
        if (y < floor) return Colour{0.90, 0.90, 0.88} * light;
        const double shadow = std::exp(-std::pow((x - 270) / 90, 4) - std::pow((y - 700) / 16, 4));
        return Colour{0.62, 0.60, 0.62} * (light * (1 - 0.12 * shadow));
    });
    drawPalm(canvas);
    return canvas;
}

// Hills at sunset, in a frame, for the wall.
Canvas hills() {
    Canvas canvas(360, 252);
    canvas.cover([](double x, double y) {
        const double edge = std::min({x, 360 - x, y, 252 - y});
        if (edge < 12) return Colour{0.42, 0.28, 0.18} * (edge < 1 ? 0.5 : edge < 3 || edge > 9 ? 0.7 : 1.1);
        constexpr int ranges = 5;
        // The nearest range is asked first and hides those behind it. Its ridge lies lowest,
        // between 155 and 210, the farthest one between 59 and 114.
        for (int i = ranges; i > 0; --i) {
            const double ridge = 90 + 24 * i - 55 * noise(x / (90 - 9 * i) + 7 * i, i, 64, 64);
            if (y > ridge) return Colour{0.88 - 0.14 * i, 0.58 - 0.07 * i, 0.50 - 0.03 * i};
        }
        const bool isSun = std::hypot(x - 240, y - 66) < 20;
        return isSun ? Colour{1, 0.94, 0.74} : Colour{0.97, 0.80 - 0.0012 * y, 0.50 + 0.0008 * y};
    });
    return canvas;
}

// For the garden.
Canvas tree() {
    Canvas canvas(480, 640);
    Zuv::RandomGenerator random(11);
    const Colour bark{0.36, 0.28, 0.21};
    canvas.stem({240, 636}, {236, 480}, {244, 260}, 15, bark);
    for (const double side : {-1.0, 1.0, -0.5, 0.6})
        canvas.stem({240, 500 - 40 * std::abs(side)}, {240 + 50 * side, 400}, {240 + 150 * side, 300}, 7,
                    bark);
    // From the dark inside to the leaves in the sun, at the upper left.
    for (int i = 0; i < 5200; ++i) {
        // Leaves drawn later lie on top. The root spreads them evenly over the disk; without it
        // they would crowd in the middle.
        const double depth = i / 5200.0, turn = random.unit() * 2 * std::numbers::pi,
                     out = std::sqrt(random.unit());
        const double lump = 1 + 0.10 * std::sin(5 * turn + 1) + 0.06 * std::sin(9 * turn);
        const Point<2> at{240 + 205 * lump * out * std::cos(turn), 235 + 200 * lump * out * std::sin(turn)};
        // Positive towards the upper left. Multiplied by depth below, it hardly changes the leaves
        // drawn first.
        const double facing = -(0.5 * (at.x - 240) + 0.85 * (at.y - 235)) / 200;
        const double light = 0.45 + 0.42 * depth + 0.33 * facing * depth + 0.16 * random.unit();
        const double way = random.unit() * 2 * std::numbers::pi;
        canvas.leaf(at, at + Vector<2>{std::cos(way), std::sin(way)} * (13 + 7 * random.unit()), 4.5,
                    Colour{0.42, 0.56, 0.24} * light);
    }
    return canvas;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "usage: makepictures FOLDER\n");
        return 2;
    }
    const std::filesystem::path folder = argv[1];
    // Stops at the first file that fails; those written before it stay.
    for (const auto& [name, draw] : {std::pair{"boards.png", &boards},
                                     {"rug.png", &rug},
                                     {"palm.jpg", &photoOfPalm},
                                     {"palm.png", &palm},
                                     {"hills.png", &hills},
                                     {"tree.png", &tree}})
        if (!draw().write(folder / name)) {
            std::fprintf(stderr, "%s could not be written.\n", name);
            return 1;
        }
    return 0;
}
