#include "platform/imagefile.h"

#include <QColorSpace>
#include <QImageReader>
#include <QMimeDatabase>
#include <QtEndian>
#include <fstream>

#include "platform/files.h"
#include "platform/internal/encode.h"
#include "platform/internal/imagedata.h"
#include "platform/internal/painting.h"
#include "platform/internal/printphoto.h"
#include "platform/internal/tga.h"
#include "platform/internal/tiff.h"
#include "zuvcore/memory.h"
#include "zuvcore/reachable.h"

namespace Platform {

namespace {

std::uint32_t bigEndianAt(std::string_view contents, std::size_t at) {
    return contents.size() >= at + 4 ? qFromBigEndian<quint32>(contents.data() + at) : 0;
}

// What stands before the pixels of a PNG file under that name; nothing when it isn't there.
std::string_view pngEntry(std::string_view contents, std::string_view name) {
    for (std::size_t at = 8; at + 8 < contents.size();) {
        const std::size_t size = bigEndianAt(contents, at);
        const std::string_view found = contents.substr(at + 4, 4);
        if (found == name) return contents.substr(at + 8, size);
        if (found == "IDAT") break;
        at += 12 + size;
    }
    return {};
}

// Qt gives a file that names no resolution the screen's. This tells whether it names one.
bool namesResolution(std::string_view contents, const QByteArray& format) {
    if (format == "png") {
        const std::string_view resolution = pngEntry(contents, "pHYs");
        return resolution.size() > 8 && resolution[8] == 1;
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

// Qt shows what there is of a photo or an animation that ends too early, and grey below.
bool isJpegCutShort(std::string_view contents) {
    std::size_t at = 2;
    const auto byteAt = [&](std::size_t i) { return std::uint8_t(contents[i]); };
    while (at + 2 <= contents.size()) {
        if (byteAt(at) != 0xFF) {  // the picture's own bytes, up to the next marker
            at = contents.find('\xFF', at);
            if (at == contents.npos) return true;
            continue;
        }
        const int marker = byteAt(at + 1);
        constexpr int end = 0xD9;
        const bool standsAlone = marker == 0 || marker == 1 || (marker >= 0xD0 && marker <= 0xD7);
        if (marker == end) return false;
        if (marker == 0xFF)
            at += 1;
        else if (standsAlone)
            at += 2;
        else if (at + 4 <= contents.size())
            at += std::size_t(2) + 256 * byteAt(at + 2) + byteAt(at + 3);
        else
            return true;
    }
    return true;
}

// Whether the first picture of the animation ends.
bool isGifCutShort(std::string_view contents) {
    const auto byteAt = [&](std::size_t i) { return i < contents.size() ? std::uint8_t(contents[i]) : 0; };
    const auto behindColours = [&](std::size_t at, int flags) {
        return at + (flags & 0x80 ? std::size_t(3) << ((flags & 7) + 1) : 0);
    };
    const auto behindBlocks = [&](std::size_t at) {
        while (byteAt(at)) at += std::size_t(1) + byteAt(at);
        return at + 1;
    };
    std::size_t at = behindColours(13, byteAt(10));
    while (byteAt(at) == '!') at = behindBlocks(at + 2);
    if (byteAt(at) != ',') return true;
    return behindBlocks(behindColours(at + 10, byteAt(at + 9)) + 1) > contents.size();
}

bool isCutShort(std::string_view contents, const QByteArray& format) {
    return format == "jpeg" ? isJpegCutShort(contents) : format == "gif" && isGifCutShort(contents);
}

// Pictures made of pixels. Qt's drawings (SVG) can refer to other files.
bool isPixelFormat(const QByteArray& format) { return !format.isEmpty() && !format.startsWith("svg"); }

// Many programs say no more of a plain picture than a gamma near that of the screen's curve.
bool isMeantAsSrgb(const QColorSpace& space, std::string_view contents, const QByteArray& format) {
    const QColorSpace srgb(QColorSpace::SRgb);
    return space == srgb ||
           (format == "png" && pngEntry(contents, "iCCP").empty() && std::abs(space.gamma() - 2.2f) < 0.03f &&
            space.withTransferFunction(QColorSpace::TransferFunction::SRgb) == srgb);
}

// Asks at each piece that is read whether to go on, from startAsking() on: while Qt finds out the format it
// holds a lock, and who is asked may want to know the format of another file. Of a QBuffer Qt would take all
// at once.
class AskingReader final : public QIODevice {
public:
    AskingReader(std::string_view bytes, const KeepsGoing& keepsGoing) : bytes_(bytes), ask_(keepsGoing) {
        open(ReadOnly | Unbuffered);
    }
    qint64 size() const override { return qint64(bytes_.size()); }
    void startAsking() { asks_ = bool(ask_); }
    bool isCancelled() {
        isCancelled_ = isCancelled_ || (asks_ && !ask_());
        return isCancelled_;
    }

private:
    qint64 readData(char* to, qint64 most) override {
        if (isCancelled()) return -1;
        if (pos() >= size()) return 0;  // damaged files send their readers there
        const std::string_view piece = bytes_.substr(std::size_t(pos()), std::size_t(most));
        std::copy(piece.begin(), piece.end(), to);
        return qint64(piece.size());
    }
    qint64 writeData(const char*, qint64) override { return -1; }

    const std::string_view bytes_;
    const KeepsGoing& ask_;
    bool asks_ = false, isCancelled_ = false;
};

Status readWithQt(const std::string& contents, ImageFile& result, const KeepsGoing& keepsGoing) {
    AskingReader device(contents, keepsGoing);
    QImageReader reader(&device);
    const QByteArray format = reader.format();
    if (!isPixelFormat(format)) return DamagedContents;
    const QSize size = reader.size();
    if (size.isValid() && !Internal::sizeIsReasonable(size.width(), size.height())) return DamagedContents;
    if (size.isValid() && !fitsMemory(size.width(), size.height())) return OutOfMemory;
    if (isCutOff(contents, format, size)) return DamagedContents;
    QImageReader::setAllocationLimit(4096);  // megabytes
    device.startAsking();
    const QImage image = reader.read();
    if (device.isCancelled()) return UserCancelled;  // a photo comes back all the same
    if (image.isNull()) return DamagedContents;

    ImageFile read;
    ColourSpace space;
    const QColorSpace named = image.colorSpace();
    if (!isMeantAsSrgb(named, contents, format)) {
        const QByteArray profile = named.iccProfile();
        space = Internal::spaceFrom({reinterpret_cast<const std::uint8_t*>(profile.data()),
                                     static_cast<std::size_t>(profile.size())});
    }
    if (format == "jpeg") read.image = Internal::readInks(contents, [&] { return !device.isCancelled(); });
    if (device.isCancelled()) return UserCancelled;
    if (!read.image) read.image = Internal::fromQImage(image, space);
    if (namesResolution(contents, format)) {
        read.pixelsPerMetreX = image.dotsPerMeterX();
        read.pixelsPerMetreY = image.dotsPerMeterY();
    }
    read.isCutShort = isCutShort(contents, format);
    read.grey = (image.depth() <= 8 || image.format() == QImage::Format_Grayscale16) && image.isGrayscale();
    // Qt would lose the colour space on the way.
    Internal::turnUpright(read, reader.transformation());
    result = std::move(read);
    return NoError;
}

}  // namespace

Status readImageFile(const std::filesystem::path& file, ImageFile& result, const KeepsGoing& keepsGoing) {
    std::string contents;
    if (const Status error = readFile(file, contents)) return error;
    return readImage(contents, result, keepsGoing);
}

Status readImage(const std::string& contents, ImageFile& result, const KeepsGoing& keepsGoing) {
    return Internal::isTiff(contents)  ? Internal::readTiff(contents, result)
           : Internal::isTga(contents) ? Internal::readTga(contents, result)
                                       : readWithQt(contents, result, keepsGoing);
}

bool isImageFile(const std::filesystem::path& file) {
    if (!Zuv::IsReachable(file, Zuv::WhileADiskStarts)) return false;
    std::error_code unknown;
    const auto size = std::filesystem::file_size(file, unknown);
    if (unknown || size == 0) return false;  // a pipe or a file of the system may never answer
    std::string head(Internal::TgaHeaderSize, '\0');
    std::ifstream begin(file, std::ios::binary);
    begin.read(head.data(), std::streamsize(head.size()));
    head.resize(std::size_t(begin.gcount()));
    return Internal::isTiff(head) || Internal::isTga(head) ||
           isPixelFormat(QImageReader::imageFormat(QString::fromStdString(file.string())));
}

bool fitsMemory(std::uint64_t width, std::uint64_t height) {
    constexpr std::uint64_t bytesForPixel = 24;  // read, converted, and taken over into a document
    return width * height * bytesForPixel <= Zuv::ReadSystemMemory().available;
}

std::wstring fileKind(const std::wstring& extension) {
    const QString name = QStringLiteral("file") + QString::fromStdWString(extension);
    return QMimeDatabase().mimeTypeForFile(name, QMimeDatabase::MatchExtension).comment().toStdWString();
}

}  // namespace Platform

namespace Platform::Internal {

ColourSpace spaceFrom(std::span<const std::uint8_t> profile, ColourModel model) {
    const auto space = ColourSpace::fromProfile(profile);
    return space && space->model() == model ? *space : ColourSpace();
}

void turnUpright(ImageFile& photo, QImageIOHandler::Transformations turns) {
    if (turns == QImageIOHandler::TransformationNone) return;
    const Image& stored = photo.image;
    const PixelLayout& layout = stored.data()->layout;
    // Whatever the four bytes mean: they are only moved.
    QImage turned = QImage(stored.data()->pixels, layout.width, layout.height, qsizetype(layout.rowBytes),
                           QImage::Format_RGBA8888)
                        .mirrored(turns & QImageIOHandler::TransformationMirror,
                                  turns & QImageIOHandler::TransformationFlip);
    if (turns & QImageIOHandler::TransformationRotate90) {
        turned = turned.transformed(QTransform().rotate(90));
        std::swap(photo.pixelsPerMetreX, photo.pixelsPerMetreY);
    }
    const auto kept = std::make_shared<const QImage>(std::move(turned));
    photo.image = Image::over(
        kept->constBits(), {kept->width(), kept->height(), layout.form, std::size_t(kept->bytesPerLine())},
        [kept] {}, stored.colourSpace(), stored.intent());
}

}  // namespace Platform::Internal
