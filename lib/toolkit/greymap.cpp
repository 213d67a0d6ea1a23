/*
 * Fills a map by asking the source for one grey value at the middle-based position of each pixel,
 * led through the transform.
 */
#include "toolkit/greymap.h"

#include "zuvcore/rounding.h"

// A width of 5 becomes 8. The pixels are counted with the rounded width, which is set before them.
GreyMap::GreyMap(int itsWidth, int itsHeight)
    : width((itsWidth + 3) / 4 * 4), height(itsHeight), pixels(std::size_t(width) * height) {}

void DrawGreyMap(GreyMap& map, const GreySource& source, const Zuv::Transform<2>& transform, double scale,
                 double aspect) {
    for (int row = 0; row < map.height; row++) {
        std::uint8_t* const line = map.pixels.data() + std::size_t(map.height - 1 - row) * map.width;
        for (int column = 0; column < map.width; column++) {
            const Zuv::Point<2> at =
                transform.preMultiply(Zuv::Point<2>{column - map.width / 2.0, row - map.height / 2.0});
            line[column] =
                Zuv::RoundToByte(255 * source.valueAt({at.x * scale + source.width() / 2,
                                                       at.y * scale / aspect + source.height() / 2}));
        }
    }
}
