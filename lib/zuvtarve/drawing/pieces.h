#pragma once

#include <array>
#include <functional>
#include <vector>

#include "zuvcore/collection.h"
#include "zuvtarve/cameras.h"
#include "zuvtarve/triangle.h"

namespace Zuv {

// Pictures are drawn in bands of some rows each. The middle of a pixel is where its coordinates are whole
// numbers.
struct PictureSize {
    int width, height;
    int bandHeight;

    int bands() const { return (height + bandHeight - 1) / bandHeight; }
};

// The first pixel or row beyond a coordinate, from 0 to `end`. What lies between two edges covers the pixels
// from the one's first to before the other's first: so those on a common edge belong to one side alone.
inline int FirstBeyond(double coordinate, int end) {
    if (!(coordinate >= 0)) return 0;
    return coordinate < end ? static_cast<int>(coordinate) + 1 : end;
}

// A triangle as the picture shows it, or what of it lies before the eye. Corners are in view coordinates, the
// topmost first and the lowest last.
struct Piece {
    std::array<Point<3>, 3> corners;
    const Triangle* triangle;
    std::uint32_t sections;  // bit i: section plane i cuts it

    Piece(const Triangle& of, std::uint32_t cutBy, const Point<3>& a, const Point<3>& b, const Point<3>& c);
};

// Puts each vertex into the picture, and notes what cuts it away: section planes, or a border of the picture.
void ProjectVertices(Collection<TriVertex>& vertices, const Camera& camera, const PictureSize& size,
                     const std::vector<Plane>& sections, const std::function<void(double)>& progress);

// What of a model the picture may show, sorted by the bands of rows that it touches.
class SortedPieces {
public:
    // The vertices must have been projected. isDrawn says whose triangles are wanted at all.
    SortedPieces(Collection<Triangle>& triangles, const Camera& camera, const PictureSize& size,
                 const std::function<bool(const Material&)>& isDrawn,
                 const std::function<void(double)>& progress);

    // Shows each piece that touches a band, in the order of the model's triangles.
    template <class Show>
    void forEach(int band, Show show) const;

private:
    // From one stretch of the model's triangles. Nearly all can be made again from their triangle when they
    // are drawn, which is quicker than to keep them all.
    struct Part {
        // Numbers of triangles or, from CutPiece on, of cut pieces.
        std::vector<std::vector<std::uint32_t>> bands;
        std::vector<Piece> cut;  // by the plane of the eye
    };
    static constexpr std::uint32_t CutPiece = 1u << 31;
    class Sorter;

    static Piece pieceOf(const Triangle& triangle);

    const Collection<Triangle>& triangles;
    std::vector<Part> parts;
};

template <class Show>
void SortedPieces::forEach(int band, Show show) const {
    for (const Part& part : parts)
        for (const std::uint32_t number : part.bands[band])
            show(number & CutPiece ? part.cut[number & ~CutPiece] : pieceOf(triangles[number]));
}

}  // namespace Zuv
