#pragma once

#include <array>
#include <functional>
#include <vector>

#include "zuvcore/collection.h"
#include "zuvtarve/cameras.h"
#include "zuvtarve/triangle.h"

namespace Zuv {

// A triangle as the picture shows it, or what of it lies before the eye. Corners are in view coordinates, the
// topmost first and the lowest last.
struct Piece {
    std::array<Point<3>, 3> corners;
    const Triangle* triangle;
    std::uint32_t sections;  // bit i: section plane i cuts it
};

// The pieces for some rows of the picture, in the order of the model's triangles, but in several lists.
using BandPieces = std::vector<std::vector<Piece>>;

// Pieces cover the pixels whose middle lies in them; those of a common edge belong to one side alone. The
// middle of a pixel is where its coordinates are whole numbers.
struct PictureSize {
    int width, height;
    int bandHeight;

    int bands() const { return (height + bandHeight - 1) / bandHeight; }
};

// Puts each vertex into the picture, and notes what cuts it away: section planes, or a border of the picture.
void ProjectVertices(Collection<TriVertex>& vertices, const Camera& camera, const PictureSize& size,
                     const std::vector<Plane>& sections, const std::function<void(double)>& progress);

// Sorts all triangles that the picture may show by the bands that they touch. isDrawn says whose triangles
// are wanted at all. The vertices must have been projected.
std::vector<BandPieces> SortIntoBands(Collection<Triangle>& triangles, const Camera& camera,
                                      const PictureSize& size,
                                      const std::function<bool(const Material&)>& isDrawn,
                                      const std::function<void(double)>& progress);

}  // namespace Zuv
