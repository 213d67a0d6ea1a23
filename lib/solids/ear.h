#pragma once

#include <cstdint>

#include "solids/clump.h"
#include "zuvcore/spatialindex.h"

// A face while it is being cut: rings of its corners, seen in its plane.
namespace Zuv::TriFist {

struct EarLeaf;

// A corner. It and its two neighbours make a triangle, which can be cut off when nothing is in the way.
struct Ear {
    Ear *next = nullptr, *previous = nullptr;
    Point<3> position;  // x and y in the plane of the face, z off it
    int id = 0;         // in the order in which they were made
    int loop = 0;       // the number of the loop it comes from; 0 is the one around the face
    unsigned rank = 0;  // place among all corners, by x, then y; the same for the same place
    SolidModeller::Edge* edge = nullptr;  // the one that starts here; null once it has been cut off

    // How the ring turns here. Ears that turn left may be cut off; the others may be in their way.
    enum Turn { FoldsOut = -2, Left, Straight, Right, FoldsIn } turn = Left;
    Extent<2> box;         // of its triangle
    double quality = 0;    // the best are cut off first
    Handle<EarLeaf> leaf;  // its place in the index of those in the way

    Point<2> at() const { return {position.x, position.y}; }
    bool isAt(const Ear& other) const { return rank == other.rank; }

    Turn findTurn() const;
    bool isFlat() const;  // two corners of its triangle are one: it goes first, and nothing can be in its way
    double findQuality() const;
};

struct EarLeaf : SILeaf<2> {
    explicit EarLeaf(Ear& it) : ear(&it) { box = {it.at(), it.at()}; }
    Ear* ear;
};

// Left, Right or Straight: how one turns who goes from a to b and then to c. Whatever the order of the three,
// the answers agree with each other.
Ear::Turn Orientation(const Ear& a, const Ear& b, const Ear& c);

// Whether p, looked for along the line from a to b, lies between the two.
bool IsBetween(const Ear& p, const Ear& a, const Ear& b);

// Where a point lies as seen from the corner a-b-c, which turns as given: inside the face, outside, or
// neither surely.
enum class Side { Inside, Undecided, Outside };
Side ConeTest(const Ear& p, const Ear& a, const Ear& b, Ear::Turn turn, const Ear& c);

// Twice the area of the ears from one to another, and back in a straight line; negative when that runs
// clockwise.
double ChainArea(const Ear& from, const Ear& to);

// An edge of a ring, from an ear to another.
struct EarEdge : SILeaf<2> {
    EarEdge(const Ear& from, const Ear& to) : start(&from), end(&to) { box = {from.at(), to.at()}; }

    // Whether the two cross or touch. Edges that share an end don't count as meeting.
    bool meets(const EarEdge& other) const;

    const Ear *start, *end;
};
using EdgeTree = SITree<EarEdge, 2>;

bool CrossesAny(const EarEdge& edge, const EdgeTree& tree);

// A ring of ears: the one around the face, or a hole.
struct EarLoop {
    Ear* head = nullptr;
    std::size_t count = 0;
    Ear *min = nullptr, *max = nullptr;  // the first and the last by rank
    Extent<2> box;

    void update();          // finds min, max and box
    void append(Ear& ear);  // before the head
    void remove(Ear& ear);
    EarLoop cut(Ear& start, Ear& stop);  // takes out the ears from start up to the one before stop
    void splice(EarLoop& other);         // puts all ears of the other before the head
    int winding(const Point<2>& p) const;
    void insertEdges(EdgeTree& tree) const;
};

}  // namespace Zuv::TriFist
