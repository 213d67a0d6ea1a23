#pragma once

#include <vector>

#include "zuvtarve/drawing/pieces.h"

namespace Zuv {

// Some rows of the picture, and what is seen at each of their pixels.
class Band {
public:
    Band(int firstRow, int rows, int width);

    // Shows the piece where it is nearer than what is there. Sections are the planes, in view coordinates,
    // that its bits stand for.
    void draw(const Piece& piece, const std::vector<Plane>& sections);

    double* depths(int row) { return depths_.data() + index(row); }
    const Triangle** hits(int row) { return hits_.data() + index(row); }

private:
    struct Edge;

    std::size_t index(int row) const { return static_cast<std::size_t>(row - firstRow) * width; }
    void drawRows(const Piece& piece, const Edge& one, const Edge& other, double top, double bottom,
                  const std::vector<Plane>& sections);

    int firstRow, rows, width;
    std::vector<double> depths_;
    std::vector<const Triangle*> hits_;
};

}  // namespace Zuv
