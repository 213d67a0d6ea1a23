#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "zuvcore/extent.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/tilegeometry.h"

// The rectangle that a pixel covers when it is seen from elsewhere. Millions wait at a time, so it is small.
struct Spot {
    Spot(const Zuv::IntExtent& area, RgbaPixel itsColour, std::uint32_t itsOrigin)  // at most 255 pixels wide
        : x(area.min.x),
          y(area.min.y),
          width(std::uint8_t(area.max.x - area.min.x + 1)),
          height(std::uint8_t(area.max.y - area.min.y + 1)),
          colour(itsColour),
          origin(itsOrigin) {}

    int x, y;
    std::uint8_t width, height;
    bool fillsColumn = false, fillsRow = false;  // the last one is only there in case that nothing else is
    RgbaPixel colour;
    std::uint32_t origin;  // tells how far away it is: the depth's code, or the pixel's number in the picture
};

// Spots in the order in which they were added, apart for each tile that they lie in.
class SpotsByTile {
public:
    void clear(const TileGeometry& grid) {
        geometry = &grid;
        used = 0;
        lastParts.assign(std::size_t(grid.tileCount()), None);
    }
    void add(const Spot& spot) {  // within the image
        const int first = geometry->tileAt(spot.x, spot.y),
                  last = geometry->tileAt(spot.x + spot.width - 1, spot.y + spot.height - 1);
        if (first == last) return add(first, spot);
        const int across = geometry->tilesAcross, more = last % across - first % across;
        for (int left = first; left <= last; left += across)
            for (int tile = left; tile <= left + more; ++tile) add(tile, spot);
    }
    // Calls work(tile, spots), several times for tiles with many.
    template <class Work>
    void forEachTile(Work work) const {
        for (std::size_t i = 0; i < used; ++i) work(parts[i].tile, std::span<const Spot>(parts[i].spots));
    }

private:
    static constexpr std::size_t None = std::size_t(-1), Most = 2048;
    struct Part {
        int tile;
        std::vector<Spot> spots;
    };

    void add(int tile, const Spot& spot) {
        std::size_t& part = lastParts[std::size_t(tile)];
        if (part == None || parts[part].spots.size() == Most) {
            part = used++;
            if (part == parts.size()) parts.emplace_back();
            parts[part].tile = tile;
            parts[part].spots.clear();
        }
        parts[part].spots.push_back(spot);
    }

    const TileGeometry* geometry = nullptr;
    std::vector<Part> parts;  // those that aren't used keep their memory
    std::size_t used = 0;
    std::vector<std::size_t> lastParts;  // of each tile
};
