/*
 * Finds for some rows of a picture which triangle each pixel shows, and then gives the pixels
 * their colours. The calls go begin, draw for each piece, colour, and then line. Drawing splits a
 * piece at its middle corner and fills the rows between two edges, with depths and hits as a depth
 * buffer. Pixels that are clear in part go to the veil arrays instead; once the opaque colours are
 * there, the veils are laid over them and may take over depth, hit and material.
 */
#include "zuvtarve/drawing/band.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "zuvtarve/drawing/shading.h"

namespace Zuv {

// What must be nearer by more than this to hide what was there first.
static constexpr double SameDepth = 1e-10;

// Later members take their length from earlier ones, as hits does from depths, so the order of
// declaration in the class matters.
Band::Band(const PictureSize& theSize, const Camera& theCamera, bool areThereTextures)
    : size(theSize),
      camera(theCamera),
      hasTextures(areThereTextures),
      depths(static_cast<std::size_t>(size.width) * size.bandHeight),
      hits(depths.size()),
      materials(depths.size()),
      colours(4 * depths.size()) {}

// Colours and materials needn't be cleared, since colour writes them for each pixel of the band.
// Veils are dropped by the flag alone: addVeil clears them when the next one comes.
void Band::begin(int number) {
    firstRow = number * size.bandHeight;
    // The last band can be shorter: with 40 rows in bands of 16, band 2 has rows 32 to 39.
    endRow = std::min(firstRow + size.bandHeight, size.height);
    std::fill(depths.begin(), depths.end(), std::numeric_limits<double>::max());
    std::fill(hits.begin(), hits.end(), nullptr);
    hasVeils = false;
}

struct Band::Edge {
    Edge(const Point<3>& from, const Point<3>& to) : start(from) {
        // The ends must differ in height, or this divides by zero. The tests in draw see to it: it
        // makes an edge only where at least one row lies between its ends.
        const double perRow = 1 / (to.y - from.y);
        slope = (to.x - from.x) * perRow;
        steepness = (to.z - from.z) * perRow;
    }

    double x(double row) const { return start.x + (row - start.y) * slope; }
    double depth(double row) const { return start.z + (row - start.y) * steepness; }

    Point<3> start;
    double slope, steepness;
};

void Band::draw(const Piece& piece, const std::vector<Plane>& sections) {
    const auto& [top, middle, bottom] = piece.corners;
    // With corners at heights 2.5, 4 and 7.2, first is 3, turn is 5 and end is 8: rows 3 and 4 lie
    // between the long edge and the upper short one, rows 5 to 7 between the long edge and the
    // lower one.
    const int first = std::max(firstRow, FirstBeyond(top.y, endRow)), end = FirstBeyond(bottom.y, endRow);
    if (first >= end) return;
    const int turn = std::clamp(FirstBeyond(middle.y, endRow), first, end);
    const Edge whole(top, bottom);
    if (first < turn) drawRows(piece, whole, Edge(top, middle), first, turn, sections);
    if (turn < end) drawRows(piece, whole, Edge(middle, bottom), turn, end, sections);
}

void Band::drawRows(const Piece& piece, const Edge& one, const Edge& other, int first, int end,
                    const std::vector<Plane>& sections) {
    for (int row = first; row < end; ++row) {
        double left = one.x(row), right = other.x(row);
        const bool swapped = left > right;
        if (swapped) std::swap(left, right);
        int x = FirstBeyond(left, size.width), stop = FirstBeyond(right, size.width);
        // Going on from here means that right is greater than left, so the division for the step
        // below can't be by zero.
        if (x >= stop) continue;

        const double leftDepth = (swapped ? other : one).depth(row);
        const double step = ((swapped ? one : other).depth(row) - leftDepth) / (right - left);
        const auto depthAt = [&](int at) { return leftDepth + (at - left) * step; };
        // Distance from a plane changes evenly along a row, so what is gone lies at one end of the
        // run. Trimming from both ends finds it without a test for each pixel between.
        for (std::size_t i = 0; piece.sections >> i; ++i) {
            if (!(piece.sections >> i & 1)) continue;
            const auto isGone = [&](int at) {
                return sections[i].distance(
                           {static_cast<double>(at), static_cast<double>(row), depthAt(at)}) < 0;
            };
            while (x < stop && isGone(x)) ++x;
            while (x < stop && isGone(stop - 1)) --stop;
        }

        const bool hasClearParts = hasTextures && piece.triangle->hasClearParts;
        double* const depthsHere = &depths[index(row)];
        const Triangle** const hitsHere = &hits[index(row)];
        for (; x < stop; ++x) {
            const double depth = depthAt(x);
            if (depth < depthsHere[x] - SameDepth) {
                if (hasClearParts) {
                    const std::uint8_t covered = cover(*piece.triangle, x, row, depth);
                    if (covered > 0 && covered < 255) addVeil(*piece.triangle, x, row, depth);
                    // Only a cover of 255 goes on to the depth buffer below. A cover of 0 leaves
                    // no trace, and 1 to 254 has just been noted as a veil.
                    if (covered < 255) continue;
                }
                depthsHere[x] = depth;
                hitsHere[x] = piece.triangle;
            }
        }
    }
}

std::uint8_t Band::cover(const Triangle& triangle, int x, int row, double depth) const {
    const Point<3> seen{static_cast<double>(x), static_cast<double>(row), depth};
    return CoverOf(triangle.texture->texelAt(camera.toWorld(seen)));
}

void Band::addVeil(const Triangle& triangle, int x, int row, double depth) {
    // Room for veils is made when a band first needs it. Old veil depths may stay, because they
    // count only where veils isn't null.
    if (!hasVeils) {
        hasVeils = true;
        veils.assign(hits.size(), nullptr);
        veilDepths.resize(hits.size());
        veilColours.resize(4 * static_cast<std::size_t>(size.width));
    }
    const std::size_t at = index(row) + x;
    const Triangle* behind = &triangle;
    if (!veils[at] || depth < veilDepths[at] - SameDepth) {
        // After the swaps, behind and depth tell of the veil that was there before, or behind is
        // null if there was none. Without them they still tell of the new one, which then lies
        // behind.
        std::swap(veils[at], behind);
        std::swap(veilDepths[at], depth);
    }
    // Behind a veil another one counts as opaque, or not at all.
    if (behind && depth > veilDepths[at] + SameDepth && depth < depths[at] - SameDepth &&
        cover(*behind, x, row, depth) >= HalfCover) {
        // A veil at depth 5 behind one at depth 3 lands here if it covers enough and nothing
        // opaque is nearer than 5. One at the same depth as the front veil is left out, so a
        // surface that occurs twice doesn't count twice.
        depths[at] = depth;
        hits[at] = behind;
    }
}

void Band::colour(Shading& shading, bool withAlpha) {
    hasAlpha = withAlpha;
    for (int row = firstRow; row < endRow; ++row) {
        const std::size_t start = index(row);
        for (int x = 0, next; x < size.width; x = next) {
            const Triangle* hit = hits[start + x];
            // Neighbours with the same triangle are coloured in one call, which saves the shading
            // from starting again for each pixel.
            for (next = x + 1; next < size.width && hits[start + next] == hit;) ++next;
            std::fill_n(&materials[start + x], next - x, hit ? hit->face->material : nullptr);
            std::uint8_t* const pixels = &colours[4 * (start + x)];
            if (hit)
                shading.colourRun(*hit, x, row, next - x, &depths[start + x], pixels);
            else
                std::fill_n(pixels, 4 * (next - x), std::uint8_t{0});
        }
        // Veils come first: they need four bytes to a pixel, and laying over black packs the row
        // into three.
        if (hasVeils) layVeils(shading, row);
        if (!withAlpha) layOverBlack(row);
    }
}

void Band::layVeils(Shading& shading, int row) {
    const std::size_t start = index(row);
    const auto veilAt = [&](int x) {
        // Something opaque may have come to stand in front after the veil was noted, so the depths
        // are compared again.
        return veilDepths[start + x] < depths[start + x] - SameDepth ? veils[start + x] : nullptr;
    };
    for (int x = 0, next; x < size.width; x = next) {
        const Triangle* const veil = veilAt(x);
        for (next = x + 1; next < size.width && veilAt(next) == veil;) ++next;
        if (!veil) continue;
        shading.colourRun(*veil, x, row, next - x, &veilDepths[start + x], veilColours.data());
        for (int i = x; i < next; ++i) {
            const std::uint8_t* const from = &veilColours[4 * static_cast<std::size_t>(i - x)];
            std::uint8_t* const to = &colours[4 * (start + i)];
            const int covered = from[3];
            if (hits[start + i]) {
                // Adding 127 before the division rounds to the nearest: 200 with a cover of 64
                // over 100 gives (12800 + 19100 + 127) / 255 = 125.
                for (int k = 0; k < 3; ++k)
                    to[k] =
                        static_cast<std::uint8_t>((from[k] * covered + to[k] * (255 - covered) + 127) / 255);
                to[3] = 255;
                // A thin veil tints the colour but leaves depth, hit and material to what is
                // behind it. From HalfCover on, the veil takes them over.
                if (covered < HalfCover) continue;
            } else {
                // With nothing behind, the veil keeps its own alpha and becomes the hit, however
                // thin it is.
                std::copy_n(from, 4, to);
            }
            depths[start + i] = veilDepths[start + i];
            hits[start + i] = veil;
            materials[start + i] = veil->face->material;
        }
    }
}

// What is wholly clear isn't hit at all then.
void Band::layOverBlack(int row) {
    std::uint8_t* const pixels = &colours[4 * index(row)];
    // The row is packed in place, so it must go from left to right: pixel 1 moves from bytes 4 to
    // 6 to bytes 3 to 5, and what is written never runs ahead of what is still to be read.
    for (int x = 0; x < size.width; ++x) {
        const std::uint8_t* from = pixels + 4 * x;
        std::uint8_t* to = pixels + 3 * x;
        const std::uint8_t alpha = from[3];
        for (int k = 0; k < 3; ++k)
            to[k] = alpha == 255 ? from[k] : static_cast<std::uint8_t>(from[k] * (alpha / 255.0f) + 0.5f);
        if (alpha == 0) {
            const std::size_t at = index(row) + x;
            depths[at] = std::numeric_limits<double>::max();
            hits[at] = nullptr;
            materials[at] = nullptr;
        }
    }
}

// The row must belong to the band. The pointers lead into the band's own arrays, which change as
// soon as it begins other rows.
Buffer::Line Band::line(int row) const {
    const std::size_t start = index(row), width = size.width;
    return {{&depths[start], width},
            {&materials[start], width},
            {&hits[start], width},
            {&colours[4 * start], (hasAlpha ? 4 : 3) * width}};
}

}  // namespace Zuv
