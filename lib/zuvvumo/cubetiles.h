#pragma once

#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/tilebitmap.h"

class FaceRects;

// A cube map's shown pixels, ready to be looked at from any side. They are read when somebody first looks
// there, and kept until they are forgotten.
class CubeTiles {
public:
    // Gives a block that lies within one of the grid's tiles, as TileBitmap::rgbaBlock does.
    struct Source {
        const TileGeometry& grid;
        std::function<const RgbaPixel*(int x, int y, int width, int height, TileHandle& tile)> block;
    };

    // How the next pictures see them: each side halved so many times, and either blended or one by one.
    void prepare(int faceSize, int halvings, bool blended);

    // The pixels at (p.x / p.z, p.y / p.z) for p = start + i·step, all on the same face.
    void read(const Source& source, int face, const Zuv::Point<3>& start, const Zuv::Vector<3>& step,
              int count, RgbaPixel* pixels);

    void forget(const FaceRects& region);  // it has changed

private:
    // One column and row more than it is long, so that all neighbours of its pixels lie in it.
    static constexpr int Shift = 6, Length = 1 << Shift, Stride = Length + 1;
    using Tile = std::array<RgbaPixel, Stride * Stride>;

    const RgbaPixel* tile(const Source& source, int face, int across, int down);
    void copy(const Source& source, const Zuv::IntExtent& area, Tile& to) const;
    void shrink(const Source& source, const Zuv::IntExtent& area, Tile& to) const;

    int faceSize_ = 0, halvings_ = 0;
    int side_ = 0;         // of a face, in the pixels kept here
    int tilesAcross_ = 0;  // likewise
    int held_ = 0;
    bool blended_ = false;
    std::vector<std::unique_ptr<Tile>> tiles_;  // face by face, row by row
};
