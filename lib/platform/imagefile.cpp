#include "platform/imagefile.h"

#include <QBuffer>
#include <QColorSpace>
#include <QImageReader>
#include <QMimeDatabase>
#include <QtEndian>
#include <fstream>

#include "platform/files.h"
#include "platform/internal/encode.h"
#include "platform/internal/painting.h"
#include "platform/internal/tiff.h"
#include "zuvcore/memory.h"

namespace Platform {

namespace {

std::uint32_t bigEndianAt(std::string_view contents, std::size_t at) {
    return contents.size() >= at + 4 ? qFromBigEndian<quint32>(contents.data() + at) : 0;
}

// Qt gives a file that names no resolution the screen's. This tells whether it names one.
bool namesResolution(std::string_view contents, const QByteArray& format) {
    if (format == "png") {
        for (std::size_t at = 8; at + 8 < contents.size();
             at += std::size_t(12) + bigEndianAt(contents, at)) {
            const std::string_view chunk = contents.substr(at + 4, 4);
            if (chunk == "pHYs") return contents.size() > at + 16 && contents[at + 16] == 1;
            if (chunk == "IDAT") break;
        }
        return false;
    }
    if (format == "jpeg") return contents.substr(6, 4) == "JFIF" && contents.size() > 13 && contents[13] != 0;
    if (format == "bmp") return bigEndianAt(contents, 38) != 0;
    return false;
}

// Qt shows what there is of a bitmap that was cut off, and chance below.
bool isCutOff(std::string_view contents, const QByteArray& format, QSize size) {
    if (format != "bmp" || contents.size() < 54) return format == "bmp";
    const auto at = [&](std::size_t offset) { return qFromLittleEndian<quint32>(contents.data() + offset); };
    const std::uint64_t bits = at(28) & 0xFFFF;
    const bool compressed = at(30) == 1 || at(30) == 2;
    return !compressed &&
           at(10) + (size.width() * bits + 31) / 32 * 4 * std::abs(size.height()) > contents.size();
}

// Pictures made of pixels. Qt's drawings (SVG) can refer to other files.
bool isPixelFormat(const QByteArray& format) { return !format.isEmpty() && !format.startsWith("svg"); }

Status readWithQt(const std::string& contents, ImageFile& result) {
    QBuffer buffer;
    buffer.setData(QByteArray::fromRawData(contents.data(), qsizetype(contents.size())));
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer);
    const QByteArray format = reader.format();
    if (!isPixelFormat(format)) return DamagedContents;
    const QSize size = reader.size();
    if (size.isValid() && !Internal::sizeIsReasonable(size.width(), size.height())) return DamagedContents;
    if (size.isValid() && !Internal::fitsMemory(size.width(), size.height())) return OutOfMemory;
    if (isCutOff(contents, format, size)) return DamagedContents;
    QImageReader::setAllocationLimit(4096);  // megabytes
    reader.setAutoTransform(true);           // photographs say how the camera was held
    const QImage image = reader.read();
    if (image.isNull()) return DamagedContents;

    ImageFile read;
    ColourSpace space;
    const QColorSpace named = image.colorSpace();
    if (named != QColorSpace(QColorSpace::SRgb)) {
        const QByteArray profile = named.iccProfile();
        space = Internal::rgbSpaceFrom({reinterpret_cast<const std::uint8_t*>(profile.data()),
                                        static_cast<std::size_t>(profile.size())});
    }
    read.image = Internal::fromQImage(image, space);
    if (namesResolution(contents, format)) {
        read.pixelsPerMetreX = image.dotsPerMeterX();
        read.pixelsPerMetreY = image.dotsPerMeterY();
    }
    read.grey = (image.depth() <= 8 || image.format() == QImage::Format_Grayscale16) && image.isGrayscale();
    result = std::move(read);
    return NoError;
}

}  // namespace

Status readImageFile(const std::filesystem::path& file, ImageFile& result) {
    std::string contents;
    if (const Status error = readFile(file, contents)) return error;
    return readImage(contents, result);
}

Status readImage(const std::string& contents, ImageFile& result) {
    return Internal::isTiff(contents) ? Internal::readTiff(contents, result) : readWithQt(contents, result);
}

bool isImageFile(const std::filesystem::path& file) {
    std::error_code unknown;
    const auto size = std::filesystem::file_size(file, unknown);
    if (unknown || size == 0) return false;  // a pipe or a file of the system may never answer
    std::string head(4, '\0');
    if (!std::ifstream(file, std::ios::binary).read(head.data(), 4)) return false;
    return Internal::isTiff(head) ||
           isPixelFormat(QImageReader::imageFormat(QString::fromStdString(file.string())));
}

std::wstring fileKind(const std::wstring& extension) {
    const QString name = QStringLiteral("file") + QString::fromStdWString(extension);
    return QMimeDatabase().mimeTypeForFile(name, QMimeDatabase::MatchExtension).comment().toStdWString();
}

}  // namespace Platform

namespace Platform::Internal {

bool fitsMemory(std::uint64_t width, std::uint64_t height) {
    constexpr std::uint64_t bytesForPixel = 24;  // read, converted, and taken over into a document
    return width * height * bytesForPixel <= Zuv::ReadSystemMemory().available;
}

ColourSpace rgbSpaceFrom(std::span<const std::uint8_t> profile) {
    const auto space = ColourSpace::fromProfile(profile);
    return space && space->model() == ColourModel::Rgb ? *space : ColourSpace();
}

}  // namespace Platform::Internal
