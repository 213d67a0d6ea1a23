#pragma once

#include <span>
#include <utility>
#include <vector>

#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

// Which pixels lie in a polygon, row by row. Where it crosses itself, every other part is inside.
class PolygonRows {
public:
    // On a flat picture, or with a face size on a cube map. There the polygon's sides are straight as seen
    // from the eye, and its inside is the smaller part of what is around the eye.
    explicit PolygonRows(std::vector<PixelPoint> vertices, int faceSize = 0);

    // The runs [first, end) of row y between two columns, both included, of one face. Valid until the next
    // call.
    std::span<const std::pair<int, int>> runs(int y, int left, int right);

private:
    bool findCrossingsAround(int y, int left);

    std::vector<PixelPoint> vertices_;
    int faceSize_;
    std::vector<Zuv::Vector<3>> directions_;  // of the vertices; cube maps only
    Zuv::Vector<3> outside_;

    std::vector<double> crossings_;
    std::vector<std::pair<int, int>> runs_;
};
