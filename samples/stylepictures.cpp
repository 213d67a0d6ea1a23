/*
 * Makes three PNG files in a folder: two things cut out of the room's composite by their material,
 * and a leaf worked out from a formula. Both ways fill a byte vector row by row from the top, as
 * red, green, blue and alpha, and hand it to write().
 */
#include "stylepictures.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "platform/imagefile.h"
#include "room/room.h"
#include "tvlmain/document/document.h"

using namespace Platform;

namespace {

void write(const std::filesystem::path& file, std::vector<std::uint8_t> pixels, int width, int height) {
    ImageExporter("PNGf"_code, file)
        .write(Image::owning(std::move(pixels), {.width = width, .height = height}));
}

// What is made of these materials in that part of the room, and nothing around it.
void cutOut(VumoDocument& room, const Zuv::IntExtent& part,
            std::initializer_list<SampleRoom::Material> materials, const std::filesystem::path& file) {
    const auto belongs = [&](int x, int y) {
        return std::ranges::find(materials, room.compositeMaterialAt(x, y)) != materials.end();
    };
    // Shrinks the part to the box around matching pixels. Both its ends are inside, hence the + 1
    // in the size below.
    Zuv::IntExtent found;
    for (int y = part.min.y; y <= part.max.y; ++y)
        for (int x = part.min.x; x <= part.max.x; ++x)
            if (belongs(x, y)) found.include({x, y});
    std::vector<std::uint8_t> pixels;
    TileHandle tile;
    for (int y = found.min.y; y <= found.max.y; ++y)
        for (int x = found.min.x; x <= found.max.x; ++x) {
            const RgbaPixel p = *room.compositeColourPixel(x, y, tile);
            // Other pixels in the box keep their colour but get alpha 0, so the rows stay
            // complete.
            pixels.insert(pixels.end(), {p.red, p.green, p.blue, std::uint8_t(belongs(x, y) ? 255 : 0)});
        }
    write(file, std::move(pixels), found.max.x - found.min.x + 1, found.max.y - found.min.y + 1);
}

// Pointed at both ends, lighter along its middle.
void drawLeaf(const std::filesystem::path& file) {
    constexpr int width = 64, height = 32;
    std::vector<std::uint8_t> pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const double along = (x + 0.5) / width * 2 - 1, across = std::abs(y + 0.5 - height / 2.0);
            // Half the thickness is 15 pixels at the middle and falls to 0 at the ends; edge is
            // positive inside.
            const double edge = (1 - along * along) * (height / 2.0 - 1) - across;
            // The 0.5 softens the outline over one pixel. Only rows 15 and 16 have across below 1,
            // so their alpha is at most 153.
            const double cover = std::clamp(edge + 0.5, 0.0, 1.0) * (across < 1 ? 0.6 : 1);
            pixels.insert(pixels.end(), {60, 120, 40, std::uint8_t(std::lround(cover * 255))});
        }
    write(file, std::move(pixels), width, height);
}

}  // namespace

void MakeStylePictures(VumoDocument& room, const std::filesystem::path& folder) {
    cutOut(room, {{640, 230}, {790, 412}}, {SampleRoom::Leaves, SampleRoom::Pot}, folder / "plant.png");
    cutOut(room, {{410, 110}, {570, 240}}, {SampleRoom::PictureFrame, SampleRoom::Picture},
           folder / "painting.png");
    drawLeaf(folder / "leaf.png");
}
