#pragma once

#include <memory>
#include <span>
#include <vector>

#include "zuvcore/extent.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/pixelkinds.h"

class CubicDrawable;
class VumoDocument;
class VumoViewBase;

// The pixels to be exported, row by row: of an image, or of a document's channel. Where only the visible part
// of a panorama is wanted, they are what its view shows, over white.
class ExportRows {
public:
    explicit ExportRows(const Zuv::Handle<RgbaBitmap>& image);
    ExportRows(VumoDocument& document, int channel, bool viewOnly, VumoViewBase* view);
    ~ExportRows();

    const Zuv::IntExtent& extent() const { return area; }
    int width() const { return area.max.x - area.min.x + 1; }
    int height() const { return area.max.y - area.min.y + 1; }

    // Good until the next call. Counted from the top of the extent.
    std::span<const RgbaPixel> row(int index);

private:
    class ViewPicture;

    VumoDocument* document = nullptr;
    int channel = 0;
    Zuv::Handle<RgbaBitmap> bitmap;
    Zuv::IntExtent area;
    std::unique_ptr<ViewPicture> picture;
    std::vector<RgbaPixel> pixels;
};

// What of the document is exported: all of it, or what the view shows.
Zuv::IntExtent ExportExtent(const VumoDocument& document, bool viewOnly, const VumoViewBase* view);
