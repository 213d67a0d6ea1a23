#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <vector>

#include "zuvcore/extent.h"
#include "zuvcore/random.h"

// A small furnished room, made of boxes and balls. Millimetres: x to the right, y away from the door, z up.
namespace SampleRoom {

template <int N>
using Point = Zuv::Point<N>;
template <int N>
using Vector = Zuv::Vector<N>;

constexpr double Wide = 5000, Long = 4200, High = 2600;

enum Material : std::uint16_t {
    Sky,
    Floor,
    Wall,
    AccentWall,
    Ceiling,
    Skirting,
    WindowFrame,
    Wood,
    Rug,
    Fabric,
    Cushion,
    Metal,
    Pot,
    Leaves,
    RedBook,
    PictureFrame,
    Picture,
    Lamp,
    RedCushion,
    BlueBook,
    YellowBook,
    GreyBook,
    GreenBook,
    WhiteBook,
    Count
};

struct MaterialLook {
    const wchar_t* name;
    Vector<3> colour;
};
extern const std::array<MaterialLook, Count> looks;

struct Hit {
    double distance = std::numeric_limits<double>::infinity();
    Point<3> at;
    Vector<3> normal;
    Material material = Sky;

    explicit operator bool() const { return distance < std::numeric_limits<double>::infinity(); }
};

struct Box {
    Zuv::Extent<3> extent;
    Material material;
};
struct Ball {
    Point<3> centre;
    double radius;
    Material material;
};

// What stands together is looked at only when a ray meets the box around it.
struct Thing {
    Zuv::Extent<3> bounds;
    std::vector<Box> boxes;
    std::vector<Ball> balls;
};

class Room {
public:
    // To look into an open room from outside, over the corner at (0, 0): it has no ceiling, no left wall and
    // no wall with the door.
    explicit Room(bool open = false);

    std::vector<Thing> things{1};

    Hit nearest(const Point<3>& from, const Vector<3>& way) const;

private:
    void box(const Point<3>& a, const Point<3>& b, Material material);
    void ball(const Point<3>& centre, double radius, Material material);
    void piece(const Point<3>& at, const Vector<3>& size, Material material);  // a box at a corner

    void table(const Point<3>& at, double width, double depth, double height);
    void sofa(const Point<3>& at);
    void shelf(const Point<3>& at);
    void plant(const Point<3>& at);

    Zuv::RandomGenerator random{7};
};

// Where the picture of the room is taken from.
struct RoomCamera {
    Zuv::Point<3> eye{1000, 150, 1520};
    Zuv::Vector<3> towards{0.33, 1, -0.16};
    double halfWidth = 0.82, halfHeight = 0.82 * 2 / 3;  // of the picture at distance 1
    int width = 900, height = 600;                       // in pixels
};

}  // namespace SampleRoom
