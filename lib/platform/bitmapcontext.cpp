/*
 * Makes contexts that draw into QImages in memory and hands the result out as an Image. The
 * constructor checks size, form and colour space, then sets up one QImage with its own QPainter
 * for RGB forms and two for CMYK. Drawing goes through those painters; image() reads the QImages
 * back and interleaves them into four bytes a pixel, in the order that the form asks for.
 */
#include <stdexcept>

#include "platform/internal/canvas.h"
#include "platform/internal/colourconversion.h"

namespace Platform {

namespace {

struct Bitmap : Context::Canvas {
    Bitmap(int width, int height, PixelForm pixelForm, const ColourSpace& colours, RenderingIntent wanted)
        : form(pixelForm) {
        space = colours;
        intent = wanted;
        // For CMYK the first image holds cyan, magenta and yellow as red, green and blue, the
        // second holds black in its red channel. The vector gets its full size before the loop,
        // since each painter keeps a pointer to its image.
        images.resize(form == PixelForm::Cmyk ? 2 : 1);
        for (QImage& image : images) {
            image = QImage(width, height,
                           hasAlpha(form) ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
            if (image.isNull()) throw std::bad_alloc();
            image.fill(hasAlpha(form) ? Qt::transparent : Qt::black);
            painters.push_back(std::make_unique<QPainter>(&image));
            add(*painters.back());
        }
    }
    ~Bitmap() override { finish(); }  // before the painters go

    PixelForm form;
    // Declared before the painters and so destroyed after them: a QPainter has to end while its
    // image still exists.
    std::vector<QImage> images;
    std::vector<std::unique_ptr<QPainter>> painters;
};

std::unique_ptr<Bitmap> makeBitmap(int width, int height, PixelForm form, const ColourSpace& space,
                                   RenderingIntent intent) {
    const bool cmyk = space.model() == ColourModel::Cmyk;
    const bool fits = cmyk ? form == PixelForm::Cmyk
                           : form == PixelForm::RgbaPremultiplied || form == PixelForm::ArgbPremultiplied ||
                                 form == PixelForm::Rgbx;
    if (width < 1 || height < 1 || !fits) throw std::invalid_argument("no such bitmap");
    if (!Internal::ColourConversion::possible({}, space))
        throw std::invalid_argument("a profile for reading only");
    return std::make_unique<Bitmap>(width, height, form, space, intent);
}

}  // namespace

BitmapContext::BitmapContext(int width, int height, PixelForm form, const ColourSpace& space,
                             RenderingIntent intent)
    : Context(makeBitmap(width, height, form, space, intent)) {}

Image BitmapContext::image() const {
    const auto& bitmap = static_cast<const Bitmap&>(canvas());
    const QImage& first = bitmap.images.front();
    const int width = first.width(), height = first.height();
    // The 4 is a size_t so that the product isn't computed as int: 30000 by 30000 pixels need
    // 3,600,000,000 bytes.
    std::vector<std::uint8_t> pixels(std::size_t(4) * width * height);
    std::uint8_t* out = pixels.data();
    for (int y = 0; y < height; y++) {
        const auto* row = reinterpret_cast<const QRgb*>(first.constScanLine(y));
        // For the RGB forms this is the first image again, and the row stays unused.
        const auto* black = reinterpret_cast<const QRgb*>(bitmap.images.back().constScanLine(y));
        for (int x = 0; x < width; x++) {
            const QRgb pixel = row[x];
            if (bitmap.form == PixelForm::ArgbPremultiplied) *out++ = qAlpha(pixel);
            *out++ = qRed(pixel);
            *out++ = qGreen(pixel);
            *out++ = qBlue(pixel);
            if (bitmap.form == PixelForm::Cmyk) *out++ = qRed(black[x]);
            if (bitmap.form == PixelForm::Rgbx || bitmap.form == PixelForm::RgbaPremultiplied)
                *out++ = qAlpha(pixel);
        }
    }
    return Image::owning(std::move(pixels), {.width = width, .height = height, .form = bitmap.form},
                         bitmap.space, bitmap.intent);
}

}  // namespace Platform
