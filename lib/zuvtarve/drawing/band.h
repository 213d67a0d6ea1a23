#pragma once

#include <vector>

#include "zuvtarve/buffer.h"
#include "zuvtarve/drawing/pieces.h"

namespace Zuv {

class Shading;

// Some rows of a picture: first each pixel finds the triangle that is seen there, then it gets its colour. A
// band can be used again for other rows.
//
// Where the texture of a triangle is clear, one sees what is behind it. Where it is clear in part, it is a
// veil: the nearest one lies over the colour of what is behind it.
class Band {
public:
    // Without textures all triangles are opaque.
    Band(const PictureSize& size, const Camera& camera, bool hasTextures);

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
    // Of the triangle's texture where the pixel shows it.
    std::uint8_t cover(const Triangle& triangle, int x, int row, double depth) const;
    void addVeil(const Triangle& triangle, int x, int row, double depth);
    void layVeils(Shading& shading, int row);
    void layOverBlack(int row);

    const PictureSize size;
    const Camera& camera;
    const bool hasTextures;
    int firstRow = 0, endRow = 0;
    bool hasAlpha = true;
    std::vector<double> depths;
    std::vector<const Triangle*> hits;
    std::vector<const Material*> materials;
    // 4 bytes to a pixel, of which a row may use only the first 3 for each.
    std::vector<std::uint8_t> colours;

    bool hasVeils = false;
    std::vector<double> veilDepths;
    std::vector<const Triangle*> veils;  // null for none
    std::vector<std::uint8_t> veilColours;
};

}  // namespace Zuv
