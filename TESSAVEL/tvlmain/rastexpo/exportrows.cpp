/*
 * Supplies an image for export one row at a time, from a bitmap, from a document's channel or from
 * a panorama as its view shows it. The constructor settles the source and the area, and row then
 * fills the one buffer that all rows share. The span it returns is therefore overwritten by the
 * next call and must be used before that.
 */
#include "tvlmain/rastexpo/exportrows.h"

#include <algorithm>

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvvumo/cubicdrawable.h"

Zuv::IntExtent ExportExtent(const VumoDocument& document, bool viewOnly, const VumoViewBase* view) {
    if (viewOnly && view) return view->visibleRect();
    // The greatest corner is inside the extent: a width of 800 gives 0 to 799.
    return document.width() > 0 && document.height() > 0
               ? Zuv::IntExtent({0, 0}, {document.width() - 1, document.height() - 1})
               : Zuv::IntExtent();
}

// A panorama as its view shows it, drawn a row at a time.
class ExportRows::ViewPicture final : public CubicDrawable {
public:
    ViewPicture(const CubicDrawable& view, int width, int height, const VumoDocument& document)
        : CubicDrawable(view, width, height, 1), everything(document) {
        everything.addRect({{0, 0}, {document.width() - 1, document.height() - 1}});
        updateFaceTransforms();
    }

    void drawRun(int x, int, int count, const RgbaPixel* drawn, const TileHandle&) override {
        // Only one row is drawn at a time, so y is ignored and x alone gives the place in the
        // buffer.
        std::transform(drawn, drawn + count, row + x, [](const RgbaPixel& c) {
            const RgbPixel seen = OverWhite(c);
            return RgbaPixel{seen.red, seen.green, seen.blue, 255};
        });
    }

    FaceRects everything;
    RgbaPixel* row = nullptr;
};

ExportRows::ExportRows(const Zuv::Handle<RgbaBitmap>& image)
    : bitmap(image), area({0, 0}, {image->width() - 1, image->height() - 1}), pixels(image->width()) {}

ExportRows::ExportRows(VumoDocument& of, int ofChannel, bool viewOnly, VumoViewBase* view)
    : document(&of), channel(ofChannel), area(ExportExtent(of, viewOnly, view)) {
    // An empty area leaves the buffer empty too, and no picture is made.
    if (area.isEmpty()) return;
    pixels.resize(width());
    const auto* panorama = dynamic_cast<const CubicDrawable*>(view);
    if (viewOnly && of.isCubeMap() && panorama)
        picture = std::make_unique<ViewPicture>(*panorama, width(), height(), of);
}

ExportRows::~ExportRows() = default;

std::span<const RgbaPixel> ExportRows::row(int index) {
    if (picture) {
        // Runs overwrite only the pixels they cover, so without this the rest would keep the row
        // before.
        std::fill(pixels.begin(), pixels.end(), RgbaPixel{255, 255, 255, 255});
        picture->row = pixels.data();
        document->drawCubic(*picture, channel, picture->everything, {{0, index}, {width() - 1, index}});
        return pixels;
    }
    const int y = area.min.y + index;
    if (bitmap) {
        bitmap->readRow(area.min.x, y, pixels);
        return pixels;
    }
    for (int x = area.min.x; x <= area.max.x;) {
        const TileArea tile = document->tiles.area(document->tiles.tileAt(x, y));
        // Stops at the end of the tile or of the area, whichever comes first: from x = 256 in a
        // tile that ends before 512, with a last column of 300, it is 45.
        const int count = std::min(tile.x + tile.width, area.max.x + 1) - x;
        TileHandle holder;
        const RgbaPixel* shown = document->channelBlockRGBA(channel, x, y, count, 1, holder);
        RgbaPixel* to = pixels.data() + (x - area.min.x);
        // A block without pixels is filled with default ones, since the buffer still holds the
        // previous row.
        if (shown)
            std::copy_n(shown, count, to);
        else
            std::fill_n(to, count, RgbaPixel());
        x += count;
    }
    return pixels;
}
