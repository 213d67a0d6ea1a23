/*
 * Paints in a rectangle of the document through mouse events, as a user would, and saves what is
 * seen there. Places are given as fractions of the rectangle, which at() turns into workspace
 * points.
 */
#include "roompainter.h"

#include "platform/imagefile.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"

using namespace Platform;

// Undoes until nothing is left, steps from before this painter included. A picture must be saved
// before this.
RoomPainter::~RoomPainter() {
    while (view.document().paintingState.canUndo()) Platform::Testing::key('z', CommandKey);
}

Point RoomPainter::at(Zuv::Point<2> where) const {
    return ::Testing::onWorkspace(view, corner.x + where.x * width, corner.y + where.y * height);
}

void RoomPainter::stroke(const Way& way) const {
    Platform::Testing::press(at(way.front()));
    // Six moves to each leg, from one point to the next. The way needs at least one point.
    for (std::size_t i = 1; i < way.size(); ++i)
        for (int step = 1; step <= 6; ++step)
            Platform::Testing::moveTo(at(way[i - 1] + (way[i] - way[i - 1]) * (step / 6.0)));
    Platform::Testing::release(at(way.back()));
}

void RoomPainter::click(Zuv::Point<2> where) const { Platform::Testing::click(at(where)); }

void RoomPainter::wave() const {
    stroke({{0.15, 0.7}, {0.3, 0.3}, {0.45, 0.3}, {0.55, 0.7}, {0.7, 0.7}, {0.85, 0.3}});
}

void RoomPainter::cover() const {
    constexpr int lines = 8;
    // Nine lines in one stroke, every second one backwards, so that each begins on the side where
    // the last ended.
    Way way;
    for (int line = 0; line <= lines; ++line)
        for (const double x : {0.05, 0.95}) way.push_back({line % 2 ? 1 - x : x, double(line) / lines});
    stroke(way);
}

void RoomPainter::savePicture(const std::filesystem::path& file) const {
    std::vector<std::uint8_t> pixels;
    TileHandle tile;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const RgbaPixel p = *view.document().compositeColourPixel(corner.x + x, corner.y + y, tile);
            pixels.insert(pixels.end(), {p.red, p.green, p.blue});
        }
    ImageExporter("PNGf"_code, file)
        .write(Image::owning(std::move(pixels), {.width = width, .height = height, .form = PixelForm::Rgb}));
}
