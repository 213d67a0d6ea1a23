#pragma once

#include <vector>

#include "zuvtarve/buffer.h"
#include "zuvtarve/drawing/pieces.h"

namespace Zuv {

class Shading;

// Some rows of a picture: first each pixel finds the triangle that is seen there, then it gets its colour. A
// band can be used again for other rows.
class Band {
public:
    explicit Band(const PictureSize& size);

    void begin(int number);  // of the picture's bands
    // Shows the piece where it is nearer than what is there. Sections are the planes, in view coordinates,
    // that its bits stand for.
    void draw(const Piece& piece, const std::vector<Plane>& sections);
    // Colours are red, green, blue and alpha or, laid over black, the first three alone.
    void colour(Shading& shading, bool withAlpha);

    int first() const { return firstRow; }
    int end() const { return endRow; }
    Buffer::Line line(int row) const;  // once it has its colours

private:
    struct Edge;

    std::size_t index(int row) const { return static_cast<std::size_t>(row - firstRow) * size.width; }
    void drawRows(const Piece& piece, const Edge& one, const Edge& other, int first, int end,
                  const std::vector<Plane>& sections);
    void layOverBlack(int row);

    const PictureSize size;
    int firstRow = 0, endRow = 0;
    bool hasAlpha = true;
    std::vector<double> depths;
    std::vector<const Triangle*> hits;
    std::vector<const Material*> materials;
    // 4 bytes to a pixel, of which a row may use only the first 3 for each.
    std::vector<std::uint8_t> colours;
};

}  // namespace Zuv
