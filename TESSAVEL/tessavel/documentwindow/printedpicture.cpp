#include "tessavel/documentwindow/printedpicture.h"

#include "toolkit/colourmanagement.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/errors.h"

using namespace Platform;

PrintedPicture::PrintedPicture(int itsWidth, int itsHeight)
    : width(itsWidth),
      height(itsHeight),
      rgb(3 * Zuv::Narrowed<std::size_t>(width) * Zuv::Narrowed<std::size_t>(height), 255) {}

void PrintedPicture::put(int x, int y, int count, const RgbaPixel* pixels) {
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
    context.drawImage(on, MakeRGBImage(width, height, std::move(rgb)));
    context.restore();
}

Image MakeRGBImage(int width, int height, std::vector<std::uint8_t> rgb) {
    const ColourManagement& colours = ColourManagement::instance();
    return Image::owning(std::move(rgb), {width, height, PixelForm::Rgb}, colours.createWorkingColourSpace(),
                         colours.renderingIntent());
}
