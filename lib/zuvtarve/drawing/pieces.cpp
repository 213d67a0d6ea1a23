#include "zuvtarve/drawing/pieces.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/parallel.h"

namespace Zuv {

namespace {

constexpr std::size_t PartSize = 1 << 14;  // vertices or triangles that one thread takes at a time

// What cuts a vertex away, after the bits of the section planes.
enum : std::uint32_t {
    SectionBits = 0xff,
    BehindEye = 1 << 8,
    LeftOfPicture = 1 << 9,
    RightOfPicture = 1 << 10,
    AbovePicture = 1 << 11,
    BelowPicture = 1 << 12,
    Nowhere = 1 << 13,
};

int Parts(std::size_t count) { return static_cast<int>((count + PartSize - 1) / PartSize); }

std::uint32_t WhatCutsAway(const TriVertex& vertex, const Camera& camera, const PictureSize& size,
                           const std::vector<Plane>& sections) {
    std::uint32_t bits = 0;
    for (std::size_t i = 0; i < sections.size(); ++i)
        if (sections[i].distance(vertex.position) < 0) bits |= 1u << i;
    const Point<3>& p = vertex.viewPosition;
    if (!std::isfinite(p.x + p.y + p.z)) return bits | Nowhere;
    if (!camera.isInFront(vertex.position)) return bits | BehindEye;
    if (p.x < 0) bits |= LeftOfPicture;
    if (p.x >= size.width - 1) bits |= RightOfPicture;
    if (p.y < 0) bits |= AbovePicture;
    if (p.y >= size.height - 1) bits |= BelowPicture;
    return bits;
}

// Where the line from a corner before the eye to one behind it leaves the picture: far outside.
Point<3> EndBeforeEye(const Point<3>& seen, const Point<3>& unseen, const Camera& camera) {
    const Vector<3> way = unseen - seen;
    double before = 0, behind = 1;
    for (int i = 0; i < 60; ++i) {
        const double middle = (before + behind) / 2;
        (camera.isInFront(seen + way * middle) ? before : behind) = middle;
    }
    return camera.toView(seen + way * (before * (1 - 1e-6)));
}

class BandSorter {
public:
    BandSorter(const Camera& theCamera, const PictureSize& theSize)
        : camera(theCamera), size(theSize), bands(theSize.bands()) {}

    void add(Triangle& triangle);
    BandPieces take() { return std::move(bands); }

private:
    void add(const Triangle& triangle, std::uint32_t sections, Point<3> a, Point<3> b, Point<3> c);
    void addSeenPart(const Triangle& triangle, std::uint32_t sections);

    const Camera& camera;
    const PictureSize size;
    BandPieces bands;
};

void BandSorter::add(Triangle& triangle) {
    const std::uint32_t a = triangle.corners[0]->sectionMask, b = triangle.corners[1]->sectionMask,
                        c = triangle.corners[2]->sectionMask;
    const std::uint32_t any = a | b | c;
    if ((a & b & c) || (any & Nowhere)) return;
    triangle.backFacing = !camera.facesCamera(triangle.plane);
    if (any & BehindEye)
        addSeenPart(triangle, any & SectionBits);
    else
        add(triangle, any & SectionBits, triangle.corners[0]->viewPosition, triangle.corners[1]->viewPosition,
            triangle.corners[2]->viewPosition);
}

void BandSorter::addSeenPart(const Triangle& triangle, std::uint32_t sections) {
    std::array<Point<3>, 4> outline;
    int count = 0;
    for (int k = 0; k < 3; ++k) {
        const TriVertex &corner = *triangle.corners[k], &next = *triangle.corners[(k + 1) % 3];
        const bool seen = !(corner.sectionMask & BehindEye), nextSeen = !(next.sectionMask & BehindEye);
        if (seen) outline[count++] = corner.viewPosition;
        if (seen != nextSeen)
            outline[count++] = seen ? EndBeforeEye(corner.position, next.position, camera)
                                    : EndBeforeEye(next.position, corner.position, camera);
    }
    for (int k = 2; k < count; ++k) add(triangle, sections, outline[0], outline[k - 1], outline[k]);
}

void BandSorter::add(const Triangle& triangle, std::uint32_t sections, Point<3> a, Point<3> b, Point<3> c) {
    // An edge must run the same way in both triangles that share it: then they agree to the last bit where it
    // is.
    const auto isBelow = [](const Point<3>& p, const Point<3>& q) {
        return p.y > q.y || (p.y == q.y && p.x > q.x);
    };
    if (isBelow(a, b)) std::swap(a, b);
    if (isBelow(b, c)) std::swap(b, c);
    if (isBelow(a, b)) std::swap(a, b);

    const double top = std::floor(a.y) + 1, bottom = std::floor(c.y);
    if (!(top <= bottom && top < size.height && bottom >= 0)) return;
    if (std::floor(std::min({a.x, b.x, c.x})) == std::floor(std::max({a.x, b.x, c.x}))) return;
    const int first = static_cast<int>(std::max(top, 0.0)) / size.bandHeight;
    const int last = static_cast<int>(std::min(bottom, size.height - 1.0)) / size.bandHeight;
    for (int band = first; band <= last; ++band) bands[band].push_back({{a, b, c}, &triangle, sections});
}

}  // namespace

void ProjectVertices(Collection<TriVertex>& vertices, const Camera& camera, const PictureSize& size,
                     const std::vector<Plane>& sections, const std::function<void(double)>& progress) {
    const int parts = Parts(vertices.size());
    RunInOrder(
        parts,
        [&](int part) {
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

std::vector<BandPieces> SortIntoBands(Collection<Triangle>& triangles, const Camera& camera,
                                      const PictureSize& size,
                                      const std::function<bool(const Material&)>& isDrawn,
                                      const std::function<void(double)>& progress) {
    const int parts = Parts(triangles.size());
    std::vector<BandPieces> result(parts);
    RunInOrder(
        parts,
        [&](int part) {
            return [&, part] {
                BandSorter sorter(camera, size);
                const std::size_t end = std::min(triangles.size(), (part + 1) * PartSize);
                const TriFace* face = nullptr;
                bool drawn = false;
                for (std::size_t i = part * PartSize; i < end; ++i) {
                    Triangle& triangle = triangles[i];
                    if (triangle.face != face) {
                        face = triangle.face;
                        drawn = isDrawn(*face->material);
                    }
                    if (drawn) sorter.add(triangle);
                }
                return sorter.take();
            };
        },
        [&](int part, BandPieces pieces) {
            result[part] = std::move(pieces);
            progress((part + 1.0) / parts);
        });
    return result;
}

}  // namespace Zuv
