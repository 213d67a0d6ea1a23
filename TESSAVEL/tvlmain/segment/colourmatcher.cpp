/*
 * Answers nearest-colour queries with an octree over L*a*b*. The constructor inserts the palette's
 * colours one by one, and cells that get too full hand their entries to eight parts. A query
 * carries one Search down the tree: each nearer colour shrinks its box, and cells whose filled
 * extent misses the box are skipped. Queries leave the tree unchanged.
 */
#include "tvlmain/segment/colourmatcher.h"

#include <array>
#include <cmath>
#include <vector>

#include "zuvcore/extent.h"

using Zuv::Extent;
using Zuv::Point;

namespace {

constexpr std::size_t Capacity = 8;  // colours in a cell before it is divided
constexpr int GreatestDepth = 24;    // for colours that never part
const Extent<3> screenColours({0, -80, -120}, {100, 100, 100});

Point<3> placeOf(const ColourEx& colour) { return {colour.labL(), colour.labA(), colour.labB()}; }

struct Search {
    Point<3> wanted;
    Extent<3> within;  // shrinks with each nearer colour
    double best;       // squared distance
    int index = -1;
};

}  // namespace

// A part of the colour space: a list of colours or, when they are many, eight smaller parts.
class ColourMatcher::Cell {
public:
    Cell(const Extent<3>& itsBox, int itsDepth) : box(itsBox), depth(itsDepth) {
        for (int k = 0; k < 3; ++k) centre[k] = (box.min[k] + box.max[k]) / 2;
    }

    struct Entry {
        Point<3> place;
        int index;
    };
    void insert(const Entry& entry) {
        // Grows in each cell on the way down. The search prunes by this and not by box, since a
        // place outside box still lands in one of the outer parts.
        filled |= entry.place;
        if (isDivided) return partFor(entry.place).insert(entry);
        for (const Entry& other : entries)
            if (other.place == entry.place) return;  // the first of equal colours stands for all
        entries.push_back(entry);
        // The ninth different colour divides a cell. At the greatest depth the list just grows, so
        // that nearly equal colours can't divide cells without end.
        if (entries.size() <= Capacity || depth == GreatestDepth) return;
        isDivided = true;
        for (const Entry& each : entries) partFor(each.place).insert(each);
        entries = {};
    }

    void findNearest(Search& search) const {
        if ((search.within & filled).isEmpty()) return;
        if (isDivided) {
            const int own = octantOf(search.wanted);
            // The XOR flips axes: 1, 2 and 4 change one, 3, 6 and 5 two, 7 all three. From octant
            // 5, for instance, 1 leads to 4. Near parts come early because a close hit shrinks the
            // box and spares the rest.
            for (const int other : {0, 1, 2, 4, 3, 6, 5, 7})  // those beside it first
                if (const auto& part = parts[std::size_t(own ^ other)]) part->findNearest(search);
            return;
        }
        for (const Entry& entry : entries) {
            if (!search.within.contains(entry.place)) continue;
            const auto way = entry.place - search.wanted;
            const double distance = dot(way, way);
            // The box has corners farther away than best, so being inside it isn't enough. An
            // equal distance leaves the earlier find in place.
            if (!(distance < search.best)) continue;
            search.best = distance;
            search.index = entry.index;
            // A squared distance of 25 leaves a box that reaches 5 to each side of the wanted
            // place.
            search.within &= Extent<3>(search.wanted, search.wanted).expanded(std::sqrt(distance));
        }
    }

private:
    int octantOf(const Point<3>& p) const {
        int octant = 0;
        // Bit k is set when coordinate k is at or above the centre. In the root, with its centre
        // at (50, 10, -10), the place (60, 0, 0) gives 1 + 4 = 5.
        for (int k = 0; k < 3; ++k)
            if (!(p[k] < centre[k])) octant |= 1 << k;
        return octant;
    }
    Cell& partFor(const Point<3>& p) {
        const int octant = octantOf(p);
        auto& part = parts[std::size_t(octant)];
        if (!part) part = std::make_unique<Cell>(Extent<3>(centre, box.corner(octant)), depth + 1);
        return *part;
    }

    const Extent<3> box;
    const int depth;
    Point<3> centre;
    Extent<3> filled;
    bool isDivided = false;
    std::vector<Entry> entries;
    std::array<std::unique_ptr<Cell>, 8> parts;
};

ColourMatcher::ColourMatcher(const ColourPalette& palette) : root(std::make_unique<Cell>(screenColours, 0)) {
    for (std::size_t i = 0; i < palette.entries.size(); ++i)
        root->insert({placeOf(palette.entries[i].colour), int(i)});
}

ColourMatcher::~ColourMatcher() = default;

int ColourMatcher::nearestIndex(const ColourEx& colour) const {
    Search search{.wanted = placeOf(colour), .within = screenColours, .best = 0};
    // A wanted colour beyond the screen's range stretches the box as far as itself, so that it
    // still finds a neighbour.
    search.within |= search.wanted;
    const auto diagonal = search.within.max - search.within.min;
    // More than any squared distance inside the box, so the first entry met there is accepted even
    // from the opposite corner.
    search.best = dot(diagonal, diagonal) + 1;
    root->findNearest(search);
    return search.index;
}
