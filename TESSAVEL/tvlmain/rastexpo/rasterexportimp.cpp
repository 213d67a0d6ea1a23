/*
 * Writes a picture as a still image through Platform::ImageExporter. Document rows, a single
 * bitmap or the pixels of a texture are gathered into one block of RGBA bytes, which imageOf gives
 * the working colour space. The last write then scales the image if asked, sets resolution and
 * profile and hands it to exporter. What the constructor finds wrong is left in status, and
 * isTooLarge is asked before the block is allocated.
 */
#include "tvlmain/rastexpo/rasterexportimp.h"

#include <algorithm>
#include <limits>

#include "platform/context.h"
#include "toolkit/colourmanagement.h"
#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/rastexpo/exportrows.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

using namespace Platform;

namespace {

constexpr double ReadingPart = 0.9;  // of the progress

Image imageOf(std::vector<std::uint8_t> bytes, int width, int height) {
    const ColourManagement& colours = ColourManagement::instance();
    return Image::owning(std::move(bytes), {width, height, PixelForm::Rgba},
                         colours.createWorkingColourSpace(), colours.renderingIntent());
}

Image resized(const Image& image, int width, int height) {
    // The context is premultiplied, unlike the Rgba form that imageOf uses, so the pixel form
    // changes here while the colour space is carried over.
    BitmapContext context(width, height, PixelForm::RgbaPremultiplied, image.colourSpace());
    context.setInterpolation(Interpolation::High);
    context.drawImage({0, 0, double(width), double(height)}, image);
    return context.image();
}

}  // namespace

RasterExportImp::RasterExportImp(const std::filesystem::path& file, Code format, bool asksSettings)
    : RasterExport(file),
      largestSide(format == "JPEG"_code ? 65'500 : std::numeric_limits<int>::max()),
      exporter(format, file) {
    // Settings are asked for only if there is an exporter to ask, and an error from asking becomes
    // the status.
    if (!exporter.exists())
        status = NotStorable;
    else if (asksSettings && exporter.hasSettings())
        status = MacErrorToStatus(exporter.askSettings(), NotStorable);
}

int RasterExportImp::writeImage(const Zuv::Handle<RgbaBitmap>& image, const VumoDocument& document) {
    ExportRows rows(image);
    return write(rows, document);
}

int RasterExportImp::writeDocument(VumoDocument& document, const ExportRequest& request) {
    ExportRows rows(document, request.channel, request.viewOnly, request.view);
    return rows.extent().isEmpty() ? NotStorable : write(rows, document);
}

// Of what it becomes in the file.
bool RasterExportImp::isTooLarge(int width, int height) const {
    // Both sides must be set to count. A JPEG of 65,501 by 2 is too large by itself, but passes
    // when it is to become 3000 by 1.
    const bool isResized = outputWidth > 0 && outputHeight > 0;
    return std::max(isResized ? outputWidth : width, isResized ? outputHeight : height) > largestSide;
}

int RasterExportImp::write(ExportRows& rows, const VumoDocument& document) {
    const int width = rows.width(), height = rows.height();
    if (isTooLarge(width, height)) return TooLarge;
    // The cast comes first so that the product isn't computed as an int: 30,000 by 30,000 pixels
    // take 3.6 billion bytes.
    std::vector<std::uint8_t> bytes(static_cast<std::size_t>(width) * height * sizeof(RgbaPixel));
    {
        const ProgressRange reading(ReadingPart);
        for (int y = 0; y < height; ++y) {
            const auto row = std::as_bytes(rows.row(y));
            // The row is viewed as bytes, so its size is already four times the width and row y
            // starts at that size times y.
            std::copy_n(reinterpret_cast<const std::uint8_t*>(row.data()), row.size(),
                        bytes.data() + row.size() * y);
            // A cancel returns before exporter has been given an image.
            if (!SetProgress(double(y) / height)) return Cancelled;
        }
    }
    return write(imageOf(std::move(bytes), width, height), document.xResolution, document.yResolution);
}

int RasterExportImp::writeTexture(const ExportTexture& texture) {
    if (!texture.colourPixels() || !texture.alphaPixels()) return NotStorable;
    if (isTooLarge(texture.width(), texture.height())) return TooLarge;
    const std::size_t count = static_cast<std::size_t>(texture.width()) * texture.height();
    std::vector<std::uint8_t> bytes;
    bytes.reserve(count * sizeof(RgbaPixel));
    for (std::size_t i = 0; i < count; ++i) {
        const RgbPixel& c = texture.colourPixels()[i];
        bytes.insert(bytes.end(), {c.red, c.green, c.blue, texture.alphaPixels()[i]});
    }
    return write(imageOf(std::move(bytes), texture.width(), texture.height()), texture.xResolution(),
                 texture.yResolution());
}

int RasterExportImp::write(Image image, double horizontalResolution, double verticalResolution) {
    // An image that already has the wanted size isn't drawn again, which would only cost time and
    // sharpness.
    const bool otherSize = outputWidth != image.width() || outputHeight != image.height();
    if (outputWidth > 0 && outputHeight > 0 && otherSize) image = resized(image, outputWidth, outputHeight);
    exporter.setResolution(horizontalResolution, verticalResolution);
    const ColourManagement& colours = ColourManagement::instance();
    if (!colours.workingProfile().empty()) exporter.setProfile(colours.createWorkingColourSpace());
    // Asked while the file is being written, when the row loop with its own check for a cancel is
    // over.
    exporter.setKeepsGoing([] { return !::UserCancelled(); });
    return MacErrorToStatus(exporter.write(image), WriteFailed);
}
