/*
 * Loads icons from drawings or pictures and renders them as square images in the size asked for.
 * Every source ends in an Art that copies of the icon share; numbered and stock also remember the
 * icon for each key. draw works out how many device pixels the icon will cover and gets an image
 * of that size from image, which leaves its result in the shared Art for the next call.
 */
#include "platform/icon.h"

#include <QSvgRenderer>
#include <algorithm>
#include <cmath>
#include <map>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/internal/canvas.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/painting.h"
#include "platform/internal/stockicons.h"
#include "platform/program.h"

namespace Platform {

// A drawing or, for want of one, a picture. The image made of it last is kept: a control is drawn again and
// again in the same size.
struct Icon::Art {
    // When this is set it is what gets rendered; otherwise the picture is scaled.
    std::unique_ptr<QSvgRenderer> drawing;
    Image picture;
    // Mutable because icons hold their Art as const; it changes nothing that a caller sees but
    // speed.
    mutable Image latest;

    // Null for a drawing that Qt can't read, so the icon made from it tests as false.
    static std::shared_ptr<const Art> fromSvg(const std::string& svg) {
        const auto art = std::make_shared<Art>();
        art->drawing = std::make_unique<QSvgRenderer>(QByteArray::fromStdString(svg));
        return art->drawing->isValid() ? art : nullptr;
    }
};

Icon Icon::numbered(int number) {
    if (!Internal::onMainThread()) return {};
    // Never destroyed: the library that draws them may be gone by then.
    static auto& known = *new std::map<int, Icon>;
    // An empty icon goes in at once, so a number without a file is remembered too and the disk
    // isn't searched again.
    const auto [at, isNew] = known.try_emplace(number);
    const std::string name = "icons/" + std::to_string(number);
    if (isNew) at->second = fromFile(resource(name + ".svg"));
    if (isNew && !at->second) at->second = fromFile(resource(name + ".png"));
    return at->second;
}

Icon Icon::fromFile(const std::filesystem::path& file) {
    Icon icon;
    std::string svg;
    ImageFile picture;
    if (file.extension() == ".svg") {
        if (readFile(file, svg) == NoError) icon.art_ = Art::fromSvg(svg);
    } else if (readImageFile(file, picture) == NoError) {
        const auto art = std::make_shared<Art>();
        art->picture = picture.image;
        icon.art_ = art;
    }
    return icon;
}

Icon Icon::stock(Code code) {
    if (!Internal::onMainThread()) return {};
    static auto& known = *new std::map<Code, Icon>;
    const auto [at, isNew] = known.try_emplace(code);
    if (isNew) at->second.art_ = Art::fromSvg(Internal::stockDrawing(code));
    return at->second;
}

Icon Icon::ofFile(const std::filesystem::path& file) {
    std::error_code error;
    // Follows symbolic links, so a link to a folder shows as a folder and a broken link as
    // missing. Where the status can't be read for another reason, the choice falls to the last
    // line.
    const auto kind = std::filesystem::status(file, error).type();
    if (kind == std::filesystem::file_type::not_found) return stock("nfil"_code);
    if (kind == std::filesystem::file_type::directory)
        return stock(volumeRoot(file) == file ? "disk"_code : "fldr"_code);
    return stock(isImageFile(file) ? "pict"_code : "docu"_code);
}

Image Icon::image(int side) const {
    if (!art_ || side < 1) return {};
    // Only one size is kept, so drawing the same icon in two sizes by turns renders it each time.
    if (art_->latest.width() == side) return art_->latest;
    if (art_->drawing) {
        QImage pixels(side, side, QImage::Format_ARGB32_Premultiplied);
        if (pixels.isNull()) return {};
        pixels.fill(Qt::transparent);
        QPainter painter(&pixels);
        art_->drawing->setAspectRatioMode(Qt::KeepAspectRatio);
        art_->drawing->render(&painter, QRectF(0, 0, side, side));
        // The painter must let go of the pixels before they are passed on.
        painter.end();
        art_->latest = Internal::fromQImage(pixels);
    } else {
        const double width = art_->picture.width(), height = art_->picture.height();
        // The longer side fills the square and the other is centred: 200 by 100 in a side of 50
        // has scale 0.25 and is drawn 50 by 25 at (0, 12.5).
        const double scale = side / std::max(width, height);
        BitmapContext bitmap(side, side, PixelForm::RgbaPremultiplied);
        bitmap.drawImage(
            {(side - width * scale) / 2, (side - height * scale) / 2, width * scale, height * scale},
            art_->picture);
        art_->latest = bitmap.image();
    }
    return art_->latest;
}

void Icon::draw(Context& context, const Rect& rect) const {
    const double side = std::min(rect.width, rect.height);
    if (!art_ || !(side > 0)) return;
    const QTransform device = Internal::painterOf(context).deviceTransform();
    constexpr double most = 1024;  // on paper, whose pixels are tiny
    // The length of the transformed x unit is the scale even when the context is rotated. A side
    // of 16 at scale 2 asks for 32 pixels.
    const double pixels = std::min(side * std::hypot(device.m11(), device.m12()), most);
    context.drawImage({rect.x + (rect.width - side) / 2, rect.y + (rect.height - side) / 2, side, side},
                      image(static_cast<int>(std::lround(pixels))));
}

}  // namespace Platform
