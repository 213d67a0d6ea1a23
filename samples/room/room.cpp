/*
 * Builds a furnished room of boxes and balls, and finds what a ray meets first in it. The
 * constructor passes every shape through box() or ball(), which add it to the last Thing and widen
 * the bounds of that; a new Thing is therefore begun before each piece of furniture. nearest()
 * tests the bounds first and the shapes inside only when those are met. The hit it carries along
 * holds the shortest distance so far, which rules out whatever lies behind.
 */
#include "room/room.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <utility>

namespace SampleRoom {

// Indexed by Material, so the rows must keep the order of that enumeration, whatever their names
// are.
const std::array<MaterialLook, Count> looks = {{
    {L"Sky", {0.62, 0.78, 0.94}},          {L"Oak floor", {0.72, 0.54, 0.36}},
    {L"Wall", {0.93, 0.91, 0.86}},         {L"Blue wall", {0.36, 0.50, 0.58}},
    {L"Ceiling", {0.97, 0.97, 0.96}},      {L"Skirting board", {0.98, 0.98, 0.97}},
    {L"Window frame", {0.96, 0.96, 0.95}}, {L"Walnut", {0.45, 0.29, 0.18}},
    {L"Rug", {0.76, 0.33, 0.24}},          {L"Sofa", {0.56, 0.60, 0.52}},
    {L"Cushions", {0.90, 0.68, 0.30}},     {L"Metal", {0.30, 0.31, 0.33}},
    {L"Clay pot", {0.74, 0.42, 0.28}},     {L"Leaves", {0.27, 0.48, 0.26}},
    {L"Red books", {0.62, 0.26, 0.24}},    {L"Picture frame", {0.14, 0.13, 0.13}},
    {L"Painting", {0.88, 0.80, 0.62}},     {L"Lamp shade", {0.98, 0.92, 0.78}},
    {L"Red cushion", {0.76, 0.33, 0.24}},  {L"Blue books", {0.36, 0.50, 0.58}},
    {L"Yellow books", {0.90, 0.68, 0.30}}, {L"Grey books", {0.56, 0.60, 0.52}},
    {L"Green books", {0.27, 0.48, 0.26}},  {L"White books", {0.93, 0.91, 0.86}},
}};

namespace {

// Whether the ray comes into the box before the distance, and where: the axis is that of the side, -1
// when it starts inside.
bool enters(const Zuv::Extent<3>& box, const Point<3>& from, const Vector<3>& way, double& distance,
            int& axis) {
    // The ray is inside the box between in and out. As out starts at the given distance, a box
    // that begins behind the nearest hit so far fails.
    double in = 1e-6, out = distance;
    axis = -1;
    for (int k = 0; k < 3; ++k) {
        // A ray parallel to a pair of sides divides by zero. The infinities that gives leave in
        // and out alone when it runs between the sides, and fail the test when it runs beside
        // them.
        double near = (box.min[k] - from[k]) / way[k], far = (box.max[k] - from[k]) / way[k];
        if (near > far) std::swap(near, far);
        // The side entered last is where the ray comes into the box. If it enters x at 2 and y at
        // 5, and leaves both later, it comes in at 5 through a y side.
        if (near > in) in = near, axis = k;
        out = std::min(out, far);
        if (!(in < out)) return false;
    }
    distance = in;
    return true;
}

void intersect(const Box& b, const Point<3>& from, const Vector<3>& way, Hit& hit) {
    double distance = hit.distance;
    int axis;
    // A box isn't seen from inside. nearest() does accept an axis of -1 for the bounds of a Thing,
    // because a ray may well start within those.
    if (!enters(b.extent, from, way, distance, axis) || axis < 0) return;
    hit.distance = distance;
    hit.normal = {};
    // The normal points against the ray: one that runs towards greater x meets a side that faces
    // lesser x.
    hit.normal[axis] = way[axis] > 0 ? -1 : 1;
    hit.material = b.material;
}

void intersect(const Ball& b, const Point<3>& from, const Vector<3>& way, Hit& hit) {
    const Vector<3> to = b.centre - from;
    // This needs a way of length 1. For a centre 5 straight ahead and a radius of 2, along is 5
    // and inside is 25 - 25 + 4 = 4, which makes the distance 5 - 2 = 3.
    const double along = dot(to, way), inside = along * along - dot(to, to) + b.radius * b.radius;
    if (inside < 0) return;
    const double distance = along - std::sqrt(inside);
    // Only the nearer crossing counts, so a ball around the starting point isn't hit.
    if (distance < 1e-3 || distance >= hit.distance) return;
    hit.distance = distance;
    hit.normal = (from + way * distance - b.centre).unit();
    hit.material = b.material;
}

}  // namespace

Room::Room(bool open) {
    const double out = 200;  // how thick the walls are
    // In an open room the floor and the walls that remain end at 0, instead of reaching under or
    // behind walls that aren't there.
    const double edge = open ? 0 : -out;
    box({edge, edge, -out}, {Wide + out, Long + out, 0}, Floor);
    if (!open) {
        box({-out, -out, High}, {Wide + out, Long + out, High + out}, Ceiling);
        box({-out, -out, 0}, {0, Long, High}, Wall);
        box({0, -out, 0}, {Wide, 0, High}, Wall);
    }
    box({edge, Long, 0}, {Wide + out, Long + out, High}, AccentWall);
    // The right wall has a window.
    const double y0 = 1500, y1 = 3300, z0 = 850, z1 = 2250, x = Wide;
    // Four boxes leave the opening free: below it, above it, and one at either end.
    box({x, edge, 0}, {x + out, Long, z0}, Wall);
    box({x, edge, z1}, {x + out, Long, High}, Wall);
    box({x, edge, z0}, {x + out, y0, z1}, Wall);
    box({x, y1, z0}, {x + out, Long, z1}, Wall);
    const double f = 55;
    // Posts at 1500, 2372.5 and 3245: the last one ends at 3300, where the opening does.
    for (const double y : {y0, (y0 + y1 - f) / 2, y1 - f})
        box({x + 60, y, z0}, {x + 110, y + f, z1}, WindowFrame);
    for (const double z : {z0, z1 - f}) box({x + 60, y0, z}, {x + 110, y1, z + f}, WindowFrame);
    box({x - 120, y0 - 60, z0 - 40}, {x + 60, y1 + 60, z0}, WindowFrame);  // the sill
    for (const auto& [a, b] : {std::pair<Point<3>, Point<3>>{{0, 0, 0}, {18, Long, 90}},
                               {{x - 18, 0, 0}, {x, Long, 90}},
                               {{0, Long - 18, 0}, {x, Long, 90}}})
        box(a, b, Skirting);

    box({1300, 1300, 0}, {3900, 3000, 12}, Rug);
    // What was added so far, the rug too, stays in things[0]. WriteDrawing() writes that as faces
    // and each later Thing as a block placed by its index, so the order of these groups shapes the
    // drawing.
    things.emplace_back();
    table({2050, 1750, 12}, 1150, 650, 420);
    things.emplace_back();
    sofa({1450, 3200, 0});
    things.emplace_back();
    shelf({150, 900, 0});
    things.emplace_back();
    plant({4450, 3750, 0});
    things.emplace_back();

    box({2150, Long - 35, 1450}, {3150, Long, 2150}, PictureFrame);
    // Stands 3 mm out from its frame, so that a ray from the room meets the painting first.
    box({2200, Long - 38, 1500}, {3100, Long - 20, 2100}, Picture);

    if (!open) {
        box({1950, 0, 0}, {3050, 25, 2140}, WindowFrame);  // the door, behind the first picture's camera
        box({2030, 0, 0}, {2970, 35, 2060}, Wood);
        box({2090, 35, 1010}, {2220, 75, 1035}, Metal);
        box({3600, 0, 1300}, {4300, 30, 1850}, PictureFrame);
        box({3640, 0, 1340}, {4260, 33, 1810}, Picture);
    }

    box({740, 3790, 0}, {960, 4010, 25}, Metal);  // a standard lamp
    box({838, 3888, 25}, {862, 3912, 1450}, Metal);
    ball({850, 3900, 1560}, 190, Lamp);
}

Hit Room::nearest(const Point<3>& from, const Vector<3>& way) const {
    Hit hit;
    for (const Thing& thing : things) {
        // A copy, as entering the bounds is not yet a hit: the ray may pass between the shapes
        // inside.
        double distance = hit.distance;
        int axis;
        if (!enters(thing.bounds, from, way, distance, axis)) continue;
        for (const Box& b : thing.boxes) intersect(b, from, way, hit);
        for (const Ball& b : thing.balls) intersect(b, from, way, hit);
    }
    // A ray that meets nothing keeps the infinite distance and Sky, and its place is not set.
    if (hit) hit.at = from + way * hit.distance;
    return hit;
}

void Room::box(const Point<3>& a, const Point<3>& b, Material material) {
    things.back().boxes.push_back({{a, b}, material});
    (things.back().bounds |= a) |= b;
}
void Room::ball(const Point<3>& centre, double radius, Material material) {
    things.back().balls.push_back({centre, radius, material});
    const Vector<3> reach{radius, radius, radius};
    (things.back().bounds |= centre - reach) |= centre + reach;
}
void Room::piece(const Point<3>& at, const Vector<3>& size, Material material) {
    box(at, at + size, material);
}

void Room::table(const Point<3>& at, double width, double depth, double height) {
    piece(at + Vector<3>{0, 0, height - 35}, {width, depth, 35}, Wood);
    // The legs are 50 thick and stand 40 in from each edge: at a width of 1150 they start at 40
    // and 1060.
    for (const double x : {40.0, width - 90})
        for (const double y : {40.0, depth - 90}) piece(at + Vector<3>{x, y, 0}, {50, 50, height - 35}, Wood);
    piece(at + Vector<3>{180, 170, height}, {290, 210, 32}, RedBook);
    piece(at + Vector<3>{200, 185, height + 32}, {250, 180, 26}, YellowBook);
    // Its centre is 78 above the top with a radius of 80, so it sinks in by 2 rather than touch at
    // a point.
    ball(at + Vector<3>{width - 260, depth - 250, height + 78}, 80, Pot);
}

void Room::sofa(const Point<3>& at) {
    const double width = 2100, depth = 850;
    piece(at + Vector<3>{0, 0, 90}, {width, depth, 300}, Fabric);
    piece(at + Vector<3>{0, depth - 200, 390}, {width, 200, 420}, Fabric);
    for (const double x : {0.0, width - 170})
        piece(at + Vector<3>{x, 0, 390}, {170, depth - 200, 200}, Fabric);
    for (const double x : {60.0, width - 120})
        for (const double y : {60.0, depth - 120}) piece(at + Vector<3>{x, y, 0}, {60, 60, 90}, Wood);
    piece(at + Vector<3>{230, 440, 390}, {420, 150, 380}, Cushion);
    piece(at + Vector<3>{1480, 450, 390}, {400, 140, 360}, RedCushion);
}

void Room::shelf(const Point<3>& at) {
    const double width = 330, length = 1300, height = 1850;
    piece(at, {width, 30, height}, Wood);
    piece(at + Vector<3>{0, length - 30, 0}, {width, 30, height}, Wood);
    for (int i = 0; i < 6; ++i) {
        // The boards lie 356 apart, from 40 to 1820; the last ends at 1848, just below the top of
        // the sides.
        const double z = 40 + i * (height - 70) / 5;
        piece(at + Vector<3>{0, 0, z}, {width, length, 28}, Wood);
        if (i == 5) break;
        // Books of their own heights, fewer on each board further up.
        for (double y = 45; y < length - 120 - i * 170;) {
            // The generator has a fixed seed, and only the shelf draws from it, so open and closed
            // rooms get the same books. Another draw, or another order of these, changes all books
            // after it.
            const double thick = 24 + random.unit() * 34, tall = 190 + random.unit() * 110;
            const Material covers[] = {RedBook, BlueBook, YellowBook, GreyBook, GreenBook, WhiteBook};
            piece(at + Vector<3>{20, y, z + 28}, {205, thick, tall},
                  covers[random.next() % std::size(covers)]);
            y += thick + 2;
        }
    }
}

void Room::plant(const Point<3>& at) {
    piece(at + Vector<3>{-150, -150, 0}, {300, 300, 340}, Pot);
    for (int i = 0; i < 42; ++i) {
        // 2.4 radians are about 137.5 degrees, which keeps leaves that follow each other from
        // standing in line. The reach starts at 205, is widest at 290 about a third of the way up,
        // and shrinks to 60.
        const double turn = i * 2.4, up = i / 42.0;
        const double reach = 290 * std::sin(std::numbers::pi * (0.25 + 0.7 * up));
        ball(at + Vector<3>{reach * std::cos(turn), reach * std::sin(turn), 430 + 800 * up}, 95 - 40 * up,
             Leaves);
    }
}

}  // namespace SampleRoom
