/*
 * Collects the pixels of a printed page on white and draws them as one image, and works out where
 * a document goes on the sheet. PrintedPicture is filled row by row with put and then drawn once,
 * as draw gives its bytes away to the image. MakeRGBImage gives such bytes the working colour
 * space.
 */
#include "tessavel/documentwindow/printedpicture.h"

#include <cmath>

#include "platform/printing.h"
#include "toolkit/colourmanagement.h"
#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/errors.h"

using namespace Platform;

PrintedPicture::PrintedPicture(int itsWidth, int itsHeight)
    : width(itsWidth),
      height(itsHeight),
      rgb(3 * Zuv::Narrowed<std::size_t>(width) * Zuv::Narrowed<std::size_t>(height), 255) {}

void PrintedPicture::put(int x, int y, int count, const RgbaPixel* pixels) {
    // Three bytes a pixel without padding: in a picture 100 wide, x 2 and y 1 begin at byte 306.
    // Nothing checks the range here.
    std::uint8_t* out = &rgb[3 * (std::size_t(y) * std::size_t(width) + std::size_t(x))];
    for (const RgbaPixel* pixel = pixels; pixel != pixels + count; ++pixel) {
        const RgbPixel onPaper = OverWhite(*pixel);
        *out++ = onPaper.red;
        *out++ = onPaper.green;
        *out++ = onPaper.blue;
    }
}

void PrintedPicture::draw(Context& context, const Rect& on) {
    bool smooth = true;
    GetPrefAntiAlias(smooth);
    context.save();
    context.setInterpolation(smooth ? Interpolation::High : Interpolation::None);
    // The bytes are moved out, so neither put nor draw may follow.
    context.drawImage(on, MakeRGBImage(width, height, std::move(rgb)));
    context.restore();
}

Rect PlaceOnPaper(const VumoDocument& document, const PrintSession& session) {
    const Rect paper = session.format.paperRect(), page = session.format.pageRect();
    if (!session.writesFile() || document.isCubeMap()) return page;
    const auto points = [](int pixels, float perMetre) {
        constexpr double pointsPerMetre = 72 / 0.0254;
        // At 11811 pixels a metre, 2480 pixels make about 595.2 points. Without a resolution a
        // pixel counts as a point.
        return perMetre > 0 ? pixels * pointsPerMetre / double(perMetre) : pixels;
    };
    const double width = points(document.width(), document.xResolution),
                 height = points(document.height(), document.yResolution);
    const double wider = paper.width - width, higher = paper.height - height;
    constexpr double reach = 3;
    // Up to 3 points of difference, larger or smaller, still count as the same size, since whole
    // pixels seldom meet a paper size exactly.
    if (std::abs(wider) > reach || std::abs(higher) > reach) return page;
    // Centred: a picture 0.2 points wider than the paper begins 0.1 to the left of it.
    return {paper.x + wider / 2, paper.y + higher / 2, width, height};
}

Image MakeRGBImage(int width, int height, std::vector<std::uint8_t> rgb) {
    const ColourManagement& colours = ColourManagement::instance();
    return Image::owning(std::move(rgb), {width, height, PixelForm::Rgb}, colours.createWorkingColourSpace(),
                         colours.renderingIntent());
}
