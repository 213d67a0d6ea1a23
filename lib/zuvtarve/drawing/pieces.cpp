/*
 * Puts the vertices into the picture and sorts the triangles by the bands of rows that they touch.
 * ProjectVertices has to run first: it leaves in each vertex the view position and a mask of what
 * cuts it away. From these the Sorter drops triangles that can't be seen, cuts those that reach
 * behind the eye, and notes a number in the list of each band touched. Vertices and triangles are
 * worked on in parts, and each part of the triangles fills lists of its own.
 */
#include "zuvtarve/drawing/pieces.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/parallel.h"

namespace Zuv {

namespace {

constexpr std::size_t PartSize = 1 << 15;  // vertices or triangles that one thread takes at a time

// What cuts a vertex away, after the bits of the section planes.
enum : std::uint32_t {
    // Room for eight planes; SectionPlanes makes at most six, two for each axis.
    SectionBits = 0xff,
    BehindEye = 1 << 8,
    LeftOfPicture = 1 << 9,
    RightOfPicture = 1 << 10,
    AbovePicture = 1 << 11,
    BelowPicture = 1 << 12,
    Nowhere = 1 << 13,
};

// Rounds up: 32769 things make two parts, and none make no part.
int Parts(std::size_t count) { return static_cast<int>((count + PartSize - 1) / PartSize); }

std::uint32_t WhatCutsAway(const TriVertex& vertex, const Camera& camera, const PictureSize& size,
                           const std::vector<Plane>& sections) {
    std::uint32_t bits = 0;
    for (std::size_t i = 0; i < sections.size(); ++i)
        if (sections[i].distance(vertex.position) < 0) bits |= 1u << i;
    const Point<3>& p = vertex.viewPosition;
    // A single coordinate that is infinite or not a number makes the sum so too, so one test does
    // for all three.
    if (!std::isfinite(p.x + p.y + p.z)) return bits | Nowhere;
    // Behind the eye a view position is no place in the picture, so the borders aren't tested.
    if (!camera.isInFront(vertex.position)) return bits | BehindEye;
    if (p.x < 0) bits |= LeftOfPicture;
    // Matches FirstBeyond: in a picture 100 wide, a triangle that starts at 99 would have 100 as
    // its first pixel, which is outside.
    if (p.x >= size.width - 1) bits |= RightOfPicture;
    if (p.y < 0) bits |= AbovePicture;
    if (p.y >= size.height - 1) bits |= BelowPicture;
    return bits;
}

// Where the line from a corner before the eye to one behind it leaves the picture: far outside.
Point<3> EndBeforeEye(const Point<3>& seen, const Point<3>& unseen, const Camera& camera) {
    const Vector<3> way = unseen - seen;
    double before = 0, behind = 1;
    // Halves the stretch 60 times, about as finely as a double can tell. The fraction called
    // before always belongs to a point in front of the eye.
    for (int i = 0; i < 60; ++i) {
        const double middle = (before + behind) / 2;
        (camera.isInFront(seen + way * middle) ? before : behind) = middle;
    }
    // Steps back by a millionth, since right at the plane of the eye a point may have no finite
    // place in the picture.
    return camera.toView(seen + way * (before * (1 - 1e-6)));
}

}  // namespace

// An edge must run the same way in both triangles that share it: then they agree to the last bit where it is.
Piece::Piece(const Triangle& of, std::uint32_t cutBy, const Point<3>& a, const Point<3>& b, const Point<3>& c)
    : corners{a, b, c}, triangle(&of), sections(cutBy) {
    const auto order = [&](int first, int second) {
        Point<3>&p = corners[first], &q = corners[second];
        if (p.y > q.y || (p.y == q.y && p.x > q.x)) std::swap(p, q);
    };
    // The first two steps bring the lowest corner to the end, and the third puts the other two in
    // order.
    order(0, 1);
    order(1, 2);
    order(0, 1);
}

void ProjectVertices(Collection<TriVertex>& vertices, const Camera& camera, const PictureSize& size,
                     const std::vector<Plane>& sections, const std::function<void(double)>& progress) {
    const int parts = Parts(vertices.size());
    RunInOrder(
        parts,
        [&](int part) {
            // The part is copied because it is a parameter of the outer function and would be gone
            // when the work runs later.
            return [&, part] {
                const std::size_t end = std::min(vertices.size(), (part + 1) * PartSize);
                for (std::size_t i = part * PartSize; i < end; ++i) {
                    TriVertex& vertex = vertices[i];
                    vertex.viewPosition = camera.toView(vertex.position);
                    vertex.sectionMask = WhatCutsAway(vertex, camera, size, sections);
                }
                return true;
            };
        },
        [&](int part, bool) { progress((part + 1.0) / parts); });
}

// Makes again what the Sorter noted by number alone. It takes the view positions as they are, so
// it suits only triangles wholly before the eye; cut ones are kept as pieces.
Piece SortedPieces::pieceOf(const Triangle& triangle) {
    const TriVertex &a = *triangle.corners[0], &b = *triangle.corners[1], &c = *triangle.corners[2];
    return {triangle, (a.sectionMask | b.sectionMask | c.sectionMask) & SectionBits, a.viewPosition,
            b.viewPosition, c.viewPosition};
}

class SortedPieces::Sorter {
public:
    Sorter(const Camera& theCamera, const PictureSize& theSize) : camera(theCamera), size(theSize) {
        part.bands.resize(size.bands());
    }

    void add(Triangle& triangle, std::uint32_t number);
    // Moves the lists out, so it comes last, after all triangles have been added.
    Part take() { return std::move(part); }

private:
    void addSeenPart(const Triangle& triangle, std::uint32_t sections);
    void add(std::uint32_t number, const Point<3>& a, const Point<3>& b, const Point<3>& c);

    const Camera& camera;
    const PictureSize size;
    Part part;
};

void SortedPieces::Sorter::add(Triangle& triangle, std::uint32_t number) {
    const TriVertex &a = *triangle.corners[0], &b = *triangle.corners[1], &c = *triangle.corners[2];
    const std::uint32_t any = a.sectionMask | b.sectionMask | c.sectionMask;
    // A bit common to all three corners means that the whole triangle lies beyond one plane or
    // border. With one corner to the left and another above there is no common bit, and the
    // triangle stays, as it may still cross the picture.
    if ((a.sectionMask & b.sectionMask & c.sectionMask) || (any & Nowhere)) return;
    // Noted here for the shading, which turns normals to the viewer by it. Each triangle belongs
    // to one part, so no two parts write the same one.
    triangle.backFacing = !camera.facesCamera(triangle.plane);
    if (any & BehindEye)
        addSeenPart(triangle, any & SectionBits);
    else
        add(number, a.viewPosition, b.viewPosition, c.viewPosition);
}

void SortedPieces::Sorter::addSeenPart(const Triangle& triangle, std::uint32_t sections) {
    // One corner behind the eye leaves an outline of four, two leave three. All three behind can't
    // occur here, since add has dropped those.
    std::array<Point<3>, 4> outline;
    int count = 0;
    for (int k = 0; k < 3; ++k) {
        const TriVertex &corner = *triangle.corners[k], &next = *triangle.corners[(k + 1) % 3];
        const bool seen = !(corner.sectionMask & BehindEye), nextSeen = !(next.sectionMask & BehindEye);
        if (seen) outline[count++] = corner.viewPosition;
        // The corner before the eye is passed first whichever way the triangle runs, so two
        // triangles with a common edge get exactly the same end point.
        if (seen != nextSeen)
            outline[count++] = seen ? EndBeforeEye(corner.position, next.position, camera)
                                    : EndBeforeEye(next.position, corner.position, camera);
    }
    // Splits the outline into a fan around its first corner: 0, 1, 2 and, if there are four, 0, 2,
    // 3.
    for (int k = 2; k < count; ++k) {
        part.cut.push_back({triangle, sections, outline[0], outline[k - 1], outline[k]});
        // The top bit tells an index into the cut pieces from the number of a triangle, so
        // triangle numbers must stay below it.
        add(static_cast<std::uint32_t>(part.cut.size() - 1) | CutPiece, outline[0], outline[k - 1],
            outline[k]);
    }
}

void SortedPieces::Sorter::add(std::uint32_t number, const Point<3>& a, const Point<3>& b,
                               const Point<3>& c) {
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
    const int first = FirstBeyond(top, size.height), end = FirstBeyond(bottom, size.height);
    // Drops what lies between the middles of the pixels and so would cover none.
    if (first >= end || FirstBeyond(left, size.width) >= FirstBeyond(right, size.width)) return;
    // With bands of 16 rows, a piece with first 14 and end 35 goes into bands 0, 1 and 2.
    for (int band = first / size.bandHeight; band * size.bandHeight < end; ++band)
        part.bands[band].push_back(number);
}

SortedPieces::SortedPieces(Collection<Triangle>& theTriangles, const Camera& camera, const PictureSize& size,
                           const std::function<bool(const Material&)>& isDrawn,
                           const std::function<void(double)>& progress)
    : triangles(theTriangles), parts(Parts(theTriangles.size())) {
    RunInOrder(
        static_cast<int>(parts.size()),
        [&](int number) {
            return [&, number] {
                Sorter sorter(camera, size);
                const std::size_t end = std::min(theTriangles.size(), (number + 1) * PartSize);
                const TriFace* face = nullptr;
                bool drawn = false;
                for (std::size_t i = number * PartSize; i < end; ++i) {
                    Triangle& triangle = theTriangles[i];
                    // Triangles of one face often follow each other, and then the material is
                    // asked about only once for them.
                    if (triangle.face != face) {
                        face = triangle.face;
                        drawn = isDrawn(*face->material);
                    }
                    if (drawn) sorter.add(triangle, static_cast<std::uint32_t>(i));
                }
                return sorter.take();
            };
        },
        [&](int number, Part part) {
            // Parts are stored by number, so the order of the pieces is that of the triangles,
            // whichever part is ready first.
            parts[number] = std::move(part);
            progress((number + 1.0) / parts.size());
        });
}

}  // namespace Zuv
