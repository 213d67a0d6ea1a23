/*
 * Maps between directions and the pixels of a cube map whose six faces of s by s pixels lie side
 * by side: front, right, back, left, up, down. A pixel's x is face * s plus its column, and y runs
 * downwards. The centres of border pixels lie on the edges of the cube, so neighbouring faces each
 * have a copy of the pixels along their edge. Pixel vectors are whole numbers of half pixels,
 * which lets these copies be found by exact comparison.
 */
#include "zuvvumo/cubemap.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "zuvcore/rounding.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// What lies right, up and ahead for somebody who looks at a face, in the camera frame.
Vector<3> FromFace(int face, double right, double up, double ahead) {
    switch (face) {
        case 0:
            return {right, up, ahead};
        case 1:
            return {ahead, up, -right};
        case 2:
            return {-right, up, -ahead};
        case 3:
            return {-ahead, up, right};
        case 4:
            return {right, ahead, -up};
        default:
            return {right, -ahead, up};
    }
}
Vector<3> RightOf(int face) { return FromFace(face, 1, 0, 0); }
Vector<3> UpOf(int face) { return FromFace(face, 0, 1, 0); }
Vector<3> AheadOf(int face) { return FromFace(face, 0, 0, 1); }

int WrapFace(int face) { return (face % 6 + 6) % 6; }

// From the middle of a face to its border pixels, in half pixels. A face of one pixel has no border: any
// length serves.
double HalfSide(int s) { return std::max(s - 1, 1); }

// With s = 4 the columns 0 to 3 give -3, -1, 1 and 3, and the face lies 3 ahead.
Vector<3> FacePositionVector(int s, int face, double column, double row) {
    return FromFace(face, 2 * column - (s - 1), (s - 1) - 2 * row, HalfSide(s));
}

// One bit for each face to which the direction belongs: several near an edge, none when it isn't a number.
unsigned FacesOf(const Point<3>& d) {
    // A component within about 1e-8 of the largest counts as equal to it, so that rounding doesn't
    // lose an edge. The zero vector gets all six bits.
    const double least = 0.99999999 * std::max({std::abs(d.x), std::abs(d.y), std::abs(d.z)});
    return (d.z >= least) | (d.x >= least) << 1 | (d.z <= -least) << 2 | (d.x <= -least) << 3 |
           (d.y >= least) << 4 | (d.y <= -least) << 5;
}

// At least one bit has to be set, or the loop finds no end.
int LowestFace(unsigned faces) {
    int face = 0;
    while (!(faces >> face & 1)) ++face;
    return face;
}

Point<3> ScaledToCube(const Point<3>& d) {
    const double largest = std::max({std::abs(d.x), std::abs(d.y), std::abs(d.z)});
    return largest == 0 ? d : Point<3>{d.x / largest, d.y / largest, d.z / largest};
}

// Between opposite directions any way is straight. These are the ones taken, by the faces of the start: the
// components of the exit that aren't the start's own, and the face they lie on.
struct OppositeWay {
    unsigned faces;
    Point<3> exit;
    int face;
};
constexpr unsigned Front = 1, Right = 2, Back = 4, Left = 8, Up = 16, Down = 32;
constexpr OppositeWay OppositeWays[] = {
    {Front, {1, 0, 1}, 0},
    {Right, {1, 0, 1}, 1},
    {Back, {-1, 0, -1}, 2},
    {Left, {-1, 0, -1}, 3},
    {Front | Right, {0, 0, -1}, 1},
    {Right | Back, {0, 0, 1}, 1},
    {Front | Left, {0, 0, -1}, 3},
    {Back | Left, {0, 0, 1}, 3},
    {Up, {0, 1, 1}, 4},
    {Down, {0, -1, 1}, 5},
    {Up | Front, {0, -1, 0}, 0},
    {Up | Front | Right, {0, -1, 0}, 0},
    {Up | Front | Left, {0, -1, 0}, 0},
    {Up | Right, {0, -1, 0}, 1},
    {Up | Back, {0, -1, 0}, 2},
    {Up | Right | Back, {0, -1, 0}, 2},
    {Up | Back | Left, {0, -1, 0}, 2},
    {Up | Left, {0, -1, 0}, 3},
    {Down | Front, {0, 1, 0}, 0},
    {Down | Front | Right, {0, 1, 0}, 0},
    {Down | Front | Left, {0, 1, 0}, 0},
    {Down | Right, {0, 1, 0}, 1},
    {Down | Back, {0, 1, 0}, 2},
    {Down | Right | Back, {0, 1, 0}, 2},
    {Down | Back | Left, {0, 1, 0}, 2},
    {Down | Left, {0, 1, 0}, 3},
};

bool ExitTowardsOpposite(const Point<3>& a, unsigned faces, Point<3>& exit, int& face) {
    face = -1;
    for (const OppositeWay& way : OppositeWays) {
        if (way.faces != faces) continue;
        // From (0.2, 0.3, 1) on the front the way runs to (1, 0.3, 1), on the edge with the right
        // face.
        for (int k = 0; k < 3; ++k) exit[k] = way.exit[k] == 0 ? a[k] : way.exit[k];
        face = way.face;
    }
    return face >= 0;
}

}  // namespace

Vector<3> CubePixelVector(int s, PixelPoint pixel) {
    // Rounds down for negative x too: with s = 4, -1 is column 3 of face -1, which wraps to 5.
    const int column = pixel.x >= 0 ? pixel.x / s : -((s - 1 - pixel.x) / s);
    return FacePositionVector(s, WrapFace(column), pixel.x - column * s, pixel.y);
}

Vector<3> CubePixelToDirection(int s, const Point<2>& pixel) {
    const double column = std::floor(pixel.x / s);
    const double wrapped = column - 6 * std::floor(column / 6);
    return FacePositionVector(s, Zuv::ToPixel(wrapped), pixel.x - column * s, pixel.y) / HalfSide(s);
}

Vector<3> InCubeFaceFrame(int face, const Vector<3>& d) {
    return {dot(d, RightOf(face)), dot(d, UpOf(face)), dot(d, AheadOf(face))};
}

// A step in pixels on one face, as the change of (x * w, y * w, w) on the other, w being how far
// ahead of the other the point lies when the first face is 1 away. Unlike x and y these change
// evenly, so steps can be added up before dividing by w. On the same face the result is (step.x,
// step.y, 0).
Vector<3> CubeStepOnFace(int s, int face, const Zuv::Vector<2>& step, int other) {
    const Vector<3> seen = InCubeFaceFrame(other, RightOf(face) * step.x - UpOf(face) * step.y);
    const double half = HalfSide(s) / 2, ahead = seen.z / half;
    return {seen.x + (other * s + half) * ahead, half * ahead - seen.y, ahead};
}

// The third value is the size of the largest component. Among equal ones z goes before y and y
// before x, whereas LowestFace takes right before up.
Point<3> DirectionToCubePixel(int s, const Point<3>& d) {
    const double x = std::abs(d.x), y = std::abs(d.y), z = std::abs(d.z);
    int face;
    if (x > y && x > z)
        face = d.x > 0 ? 1 : 3;
    else if (y > z)
        face = d.y > 0 ? 4 : 5;
    else
        face = d.z > 0 ? 0 : 2;
    const Point<2> pixel = CubeDirectionOnFace(s, d, face);
    return {pixel.x, pixel.y, std::max({x, y, z})};
}

Point<2> CubeDirectionOnFace(int s, const Point<3>& direction, int face) {
    const double half = (s - 1) / 2.0;
    if (face < 0 || face > 5) return {double(face) * s + half, half};
    const Vector<3> d = InCubeFaceFrame(face, direction - Point<3>{});
    // With s = 5 half is 2, so straight ahead on face 1 is x = 7, y = 2. Directions beyond the
    // edge give places outside the face.
    return {double(face) * s + (1 + d.x / d.z) * half, (1 - d.y / d.z) * half};
}

PixelPoint CubeDirectionToPixelOnFace(int s, const Point<3>& direction, int face) {
    const Point<2> exact = CubeDirectionOnFace(s, direction, face);
    return {std::clamp(Zuv::RoundToPixel(exact.x), face * s, face * s + s - 1),
            std::clamp(Zuv::RoundToPixel(exact.y), 0, s - 1)};
}

PixelPoint CubeDirectionToFacePixel(int s, const Point<3>& direction) {
    const unsigned faces = FacesOf(direction);
    return faces ? CubeDirectionToPixelOnFace(s, direction, LowestFace(faces)) : PixelPoint{};
}

bool CubePixelCopy(int s, PixelPoint pixel, int face, PixelPoint& copy) {
    const Vector<3> v = CubePixelVector(s, pixel);
    // Only a pixel on a shared edge lies in the other face's plane as well. With s = 4, pixel (3,
    // 1) has the vector (3, 1, 3), so its copy on face 1 is (4, 1).
    if (dot(v, AheadOf(face)) != HalfSide(s)) return false;
    copy = {face * s + int(dot(v, RightOf(face)) + (s - 1)) / 2, int((s - 1) - dot(v, UpOf(face))) / 2};
    return true;
}

// The copy on the lowest face stands for all of them; a pixel without a lower one stands for
// itself.
PixelPoint CanonicalCubePixel(int s, PixelPoint pixel) {
    const int own = pixel.x / s, column = pixel.x - own * s;
    if (column > 0 && column < s - 1 && pixel.y > 0 && pixel.y < s - 1) return pixel;
    PixelPoint copy = pixel;
    for (int face = 0; face < own && !CubePixelCopy(s, pixel, face, copy);) ++face;
    return copy;
}

Point<2> CubeFaceCoords(int s, const Point<2>& position, int from, int to) {
    if (from == to) return position;
    if (const bool opposite = dot(AheadOf(from), AheadOf(to)) < 0) {
        // Opposite faces share no edge, so the way leads over one between: 1 for 0 and 2, 2 for 1
        // and 3, the front for up and down.
        const int between = opposite && from < 4 ? (from + to) / 2 : 0;
        return CubeFaceCoords(s, CubeFaceCoords(s, position, from, between), between, to);
    }
    // Turns the face about the edge that both share until it lies in the other's plane.
    Vector<3> v = FacePositionVector(s, from, position.x - double(from) * s, position.y);
    v += AheadOf(from) * (HalfSide(s) - dot(v, AheadOf(to)));
    // With s = 4, x = 2 on the front becomes 3 for face 1, one column left of its first at 4. That
    // place lies in the plane of face 1, though the number looks like one of face 0.
    return {double(to) * s + (dot(v, RightOf(to)) + (s - 1)) / 2, ((s - 1) - dot(v, UpOf(to))) / 2};
}

PixelPoint CubeFaceCoords(int s, int x, int y, int face) {
    const Point<2> p = CubeFaceCoords(s, Point<2>{double(x), double(y)}, WrapFace(x / s), WrapFace(face));
    return {Zuv::ToPixel(p.x), Zuv::ToPixel(p.y)};
}

Zuv::IntExtent CubeFaceRect(int s, int x, int y, int radius, int face) {
    face = WrapFace(face);
    const PixelPoint p = CubeFaceCoords(s, x, y, face);
    return Zuv::IntExtent({p.x - radius, p.y - radius}, {p.x + radius, p.y + radius}) &
           Zuv::IntExtent({face * s, 0}, {face * s + s - 1, s - 1});
}

bool StepCubePixel(int s, int& x, int& y, int dx, int dy) {
    if (s < 2) return false;  // every step would cross an edge and stay where it is
    int face = WrapFace(x / s);
    const int round = 4 * (s - 1);  // a way once around the cube ends where it began

    struct Motion {
        Vector<3> direction;
        int steps;
    };
    Motion across = {RightOf(face) * (dx < 0 ? -1 : 1), std::abs(dx % round)};
    Motion down = {UpOf(face) * (dy < 0 ? 1 : -1), std::abs(dy % round)};
    bool crossed = dx / round != 0 || dy / round != 0;

    // The longer way goes first; between equal ones an odd dx decides for across. Near a corner of
    // the cube the order can change where the walk ends.
    const bool acrossFirst = std::abs(dx) == std::abs(dy) ? dx % 2 != 0 : std::abs(dx) > std::abs(dy);
    PixelPoint p = {x - face * s, y};  // on the face
    for (Motion* walked : {acrossFirst ? &across : &down, acrossFirst ? &down : &across}) {
        while (walked->steps > 0) {
            const int right = int(dot(walked->direction, RightOf(face)));
            const int lower = -int(dot(walked->direction, UpOf(face)));
            const int at = right ? p.x : p.y, sign = right + lower;
            const int steps = std::min(walked->steps, sign > 0 ? s - 1 - at : at);
            p.x += right * steps;
            p.y += lower * steps;
            walked->steps -= steps;
            if (walked->steps == 0) break;

            // Going over the edge takes no step: p becomes its own copy on the face towards which
            // the walk leads.
            int next = 0;
            while (!(AheadOf(next) == walked->direction)) ++next;
            CubePixelCopy(s, {face * s + p.x, p.y}, next, p);
            p.x -= next * s;
            // A walk to the right from the front goes on towards the back, (0, 0, -1). The other
            // motion runs along the edge that was crossed, so its direction still holds.
            walked->direction = -AheadOf(face);
            face = next;
            crossed = true;
        }
    }
    x = face * s + p.x;
    y = p.y;
    return crossed;
}

// True when the way leaves the start's face before it ends; exit is then on the border of that
// face. False with a face that both ends share, or with -1 when either is no direction.
bool CubeFaceExit(const Point<3>& from, const Point<3>& to, Point<3>& exit, int& face) {
    face = -1;
    const Point<3> a = ScaledToCube(from);
    const unsigned faces = FacesOf(a);
    if (!faces || !FacesOf(to)) return false;
    if (const unsigned shared = FacesOf(to) & faces) {
        face = LowestFace(shared);
        return false;
    }
    // Halves the way until its end lies on a's face too.
    Point<3> end = ScaledToCube(to);
    while (!(FacesOf(end) & faces)) {
        end = Point<3>::midPoint(a, end);
        // Both ends lie on the cube, so only opposite ones have their middle at zero, which gives
        // no direction to go on with.
        if (end == Point<3>{}) return ExitTowardsOpposite(a, faces, exit, face);
        end = ScaledToCube(end);
    }
    face = LowestFace(FacesOf(end) & faces);

    // On the face it goes on to the first border. The third coordinate hardly changes, and must not be taken
    // for one that reaches a border.
    const Vector<3> way = (end - a).unit();
    double length = INFINITY;
    for (int k = 0; k < 3; ++k) {
        if (way[k] == 0 || AheadOf(face)[k] != 0) continue;
        length = std::min(length, (std::copysign(1, way[k]) - a[k]) / way[k]);
    }
    exit = a + way * length;
    return true;
}

std::vector<PixelPoint> CubeSegmentCrossings(int s, PixelPoint from, PixelPoint to) {
    std::vector<PixelPoint> crossings;
    Point<3> at = Point<3>{} + CubePixelToDirection(s, from), exit;
    const Point<3> end = Point<3>{} + CubePixelToDirection(s, to);
    int face;
    // Each border passed gives two pixels, the last on one face and the same place on the next:
    // from the front over the right to the back makes four. The final one is added after the loop,
    // when face is that of the end.
    while (CubeFaceExit(at, end, exit, face)) {
        if (!crossings.empty()) crossings.push_back(CubeDirectionToPixelOnFace(s, at, face));
        crossings.push_back(CubeDirectionToPixelOnFace(s, exit, face));
        at = exit;
    }
    if (!crossings.empty()) crossings.push_back(CubeDirectionToPixelOnFace(s, at, face));
    return crossings;
}
