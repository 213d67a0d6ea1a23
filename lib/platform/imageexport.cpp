/*
 * Turns an Image into the bytes of a PNG, JPEG or BMP file, or hands it on to be written as a
 * TIFF. The constructor looks the format up in a fixed table, and the setters only store values,
 * so they have to be called before encode() or write() to count. encode() copies the pixels into a
 * QImage, with alpha or flattened onto white, adds resolution and profile, and lets Qt write into
 * a string through a device that can stop the work. write() puts that string in place of the file
 * once it is complete.
 */
#include <QColorSpace>
#include <QIODevice>
#include <QImageWriter>
#include <algorithm>

#include "platform/imagefile.h"
#include "platform/internal/encode.h"
#include "platform/internal/imagedata.h"
#include "platform/internal/tiff.h"
#include "platform/safefile.h"

namespace Platform {

namespace {

enum : Code { Png = "PNGf"_code, Jpeg = "JPEG"_code, Tiff = "TIFF"_code, Bmp = "BMPf"_code };

// Red, green and blue as they are where nothing shines through, else over white.
QImage onWhite(const Image& image) {
    QImage result(image.width(), image.height(), QImage::Format_RGB32);
    // A QImage is null when its memory can't be had; encode() turns that into OutOfMemory.
    if (result.isNull()) return result;
    const Internal::ImageReader reader(*image.data());
    for (int y = 0; y < result.height(); y++) {
        auto* row = reinterpret_cast<QRgb*>(result.scanLine(y));
        reader.readPremultiplied(0, y, result.width(), row);
        for (int x = 0; x < result.width(); x++) {
            // Premultiplied channels are never above alpha, so the sums stay within 255.
            // Half-transparent red, read as 128, 0, 0 with alpha 128, gets 127 added and becomes
            // 255, 127, 127.
            const int white = 255 - qAlpha(row[x]);
            row[x] = qRgb(qRed(row[x]) + white, qGreen(row[x]) + white, qBlue(row[x]) + white);
        }
    }
    return result;
}

// Format_ARGB32 holds colours without alpha multiplied in, hence readStraight() here and
// readPremultiplied() in onWhite().
QImage withAlpha(const Image& image) {
    QImage result(image.width(), image.height(), QImage::Format_ARGB32);
    if (result.isNull()) return result;
    const Internal::ImageReader reader(*image.data());
    for (int y = 0; y < result.height(); y++)
        reader.readStraight(0, y, result.width(), reinterpret_cast<QRgb*>(result.scanLine(y)));
    return result;
}

// Asks at each piece that is written whether to go on.
class AskingWriter final : public QIODevice {
public:
    // Keeps references to both arguments, so they have to outlive the device.
    AskingWriter(std::string& bytes, const KeepsGoing& keepsGoing) : bytes_(bytes), ask_(keepsGoing) {
        open(WriteOnly | Unbuffered);
    }
    bool isCancelled() const { return isCancelled_; }

private:
    qint64 readData(char*, qint64) override { return -1; }
    qint64 writeData(const char* from, qint64 count) override {
        // A no is final: the function isn't asked again, and each later write fails too. An empty
        // function never cancels.
        isCancelled_ = isCancelled_ || (ask_ && !ask_());
        if (isCancelled_) return -1;
        const std::size_t at = std::size_t(pos());
        // Writes go to the current position, not to the end, because an encoder may seek back to
        // fill in a header. The string grows only when needed: 10 bytes at position 4 of 8 make it
        // 14 long.
        if (bytes_.size() < at + std::size_t(count)) bytes_.resize(at + std::size_t(count));
        std::copy_n(from, count, bytes_.begin() + std::ptrdiff_t(at));
        return count;
    }

    std::string& bytes_;
    const KeepsGoing& ask_;
    bool isCancelled_ = false;
};

}  // namespace

std::span<const ExportFormat> exportFormats() {
    // Built once and never changed afterwards, so the span and each exporter's pointer into it
    // stay valid.
    static const auto formats = [] {
        std::vector<ExportFormat> all = {{Png, L".png", {}, false},
                                         {Jpeg, L".jpg", {}, true},
                                         {Tiff, L".tif", {}, false},
                                         {Bmp, L".bmp", {}, false}};
        for (ExportFormat& format : all) format.kind = fileKind(format.extension);
        return all;
    }();
    return formats;
}

ImageExporter::ImageExporter(Code format, std::filesystem::path file) : file_(std::move(file)) {
    const auto formats = exportFormats();
    const auto found = std::ranges::find(formats, format, &ExportFormat::code);
    // With an unknown code the pointer stays null, which encode() and write() answer with
    // BadParameter.
    format_ = found == formats.end() ? nullptr : &*found;
}

void ImageExporter::setQuality(int percent) { quality_ = std::clamp(percent, 0, 100); }

void ImageExporter::setResolution(double pixelsPerMetreX, double pixelsPerMetreY) {
    pixelsPerMetreX_ = pixelsPerMetreX;
    pixelsPerMetreY_ = pixelsPerMetreY;
}

void ImageExporter::setProfile(const ColourSpace& space) { profile_ = space; }

// CMYK is written as device RGB.
ColourSpace ImageExporter::writtenSpace(const Image& image) const {
    const bool isRgb = image.colourSpace().model() == ColourModel::Rgb;
    // A space given to setProfile() comes first, whatever the image's colour model.
    return profile_.value_or(isRgb ? image.colourSpace() : ColourSpace());
}

Status ImageExporter::encode(const Image& image, std::string& contents) const {
    if (!format_ || !image || format_->code == Tiff) return BadParameter;
    // A PNG whose pixels are all opaque takes the path without alpha.
    const bool alpha = format_->code == Png && Internal::showsAlpha(image);
    QImage pixels = alpha ? withAlpha(image) : onWhite(image);
    if (pixels.isNull()) return OutOfMemory;
    // Qt takes whole dots per metre: the initial 72 / 0.0254, about 2834.6, becomes 2835.
    pixels.setDotsPerMeterX(qRound(pixelsPerMetreX_));
    pixels.setDotsPerMeterY(qRound(pixelsPerMetreY_));
    const ColourSpace space = writtenSpace(image);
    const auto profile = space.profileBytes();
    // Setting the space only labels the pixels and converts nothing. Without profile bytes the
    // picture stays unlabelled.
    if (!profile.empty())
        pixels.setColorSpace(QColorSpace::fromIccProfile(
            QByteArray(reinterpret_cast<const char*>(profile.data()), qsizetype(profile.size()))));

    std::string written;
    AskingWriter device(written, keepsGoing_);
    QImageWriter writer(&device, format_->code == Png ? "png" : format_->code == Jpeg ? "jpeg" : "bmp");
    if (format_->code == Jpeg) writer.setQuality(quality_);
    const bool isWhole = writer.write(pixels);
    // Comes before the check of isWhole, since a cancelled write fails as well and would pass for
    // an InputOutputError.
    if (device.isCancelled()) return UserCancelled;
    if (!isWhole) return InputOutputError;
    // Only now does the caller's string change; after an error it is as it was.
    contents = std::move(written);
    return NoError;
}

Status ImageExporter::write(const Image& image) {
    if (!format_ || !image) return BadParameter;
    if (format_->code == Tiff)
        return Internal::writeTiff(file_, image,
                                   {pixelsPerMetreX_, pixelsPerMetreY_, writtenSpace(image), keepsGoing_});
    std::string contents;
    // Encoding ends before the file is touched, so a failure or a cancel here leaves the old file
    // alone.
    if (const Status error = encode(image, contents)) return error;
    return replaceFile(file_, contents);
}

}  // namespace Platform

namespace Platform::Internal {

bool showsAlpha(const Image& image) {
    if (!image.hasAlpha()) return false;
    const ImageReader reader(*image.data());
    std::vector<QRgb> row(image.width());
    // Goes row by row and stops at the first pixel that isn't opaque; only a fully opaque image is
    // read to its end.
    for (int y = 0; y < image.height(); y++) {
        reader.readStraight(0, y, image.width(), row.data());
        if (std::ranges::any_of(row, [](QRgb pixel) { return qAlpha(pixel) != 255; })) return true;
    }
    return false;
}

}  // namespace Platform::Internal
