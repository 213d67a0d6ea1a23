/*
 * Holds pictures as shared pixel data with a layout and a colour space, and reads them in other
 * forms. over and owning let complete check the layout before they build a Data, while sharing
 * makes another Data on the same pixels with attributes of its own. All conversion goes through
 * ImageReader: decode turns part of a row into QRgb words, and readStraight or readPremultiplied
 * then bring the alpha into the state the caller needs. pixels and convertedTo write new bytes
 * from those rows.
 */
#include "platform/image.h"

#include <QtEndian>
#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>

#include "platform/internal/colourconversion.h"
#include "platform/internal/imagedata.h"

namespace Platform {

using Internal::ColourConversion;
using Internal::ImageReader;

int bytesPerPixel(PixelForm form) { return form == PixelForm::Mask ? 1 : form == PixelForm::Rgb ? 3 : 4; }

// There is no default case, so a compiler can warn when a new form isn't sorted in here. A mask
// counts as alpha because its bytes say how much of a colour shows.
bool hasAlpha(PixelForm form) {
    switch (form) {
        case PixelForm::Rgba:
        case PixelForm::Argb:
        case PixelForm::RgbaPremultiplied:
        case PixelForm::ArgbPremultiplied:
        case PixelForm::Mask:
            return true;
        case PixelForm::Rgb:
        case PixelForm::Rgbx:
        case PixelForm::Cmyk:
            break;
    }
    return false;
}

namespace {

bool premultiplied(PixelForm form) {
    return form == PixelForm::RgbaPremultiplied || form == PixelForm::ArgbPremultiplied;
}

// Fills in the length of a row. False for a picture that can't be.
bool complete(PixelLayout& layout, const ColourSpace& space) {
    if (layout.width < 1 || layout.height < 1) return false;
    // CMYK pixels need a CMYK space and other colours must not have one. A mask has no colours, so
    // its space doesn't matter.
    if (layout.form != PixelForm::Mask &&
        (layout.form == PixelForm::Cmyk) != (space.model() == ColourModel::Cmyk))
        return false;
    const std::size_t row = static_cast<std::size_t>(layout.width) * bytesPerPixel(layout.form);
    // Zero stands for rows without padding: 10 pixels of Rgb make 30 bytes. A caller may give
    // more, such as 32, but not less.
    if (layout.rowBytes == 0) layout.rowBytes = row;
    // Dividing the limit instead of multiplying the sizes keeps the test itself from overflowing.
    // Later products of row length and height rely on it.
    return layout.rowBytes >= row && layout.rowBytes <= std::numeric_limits<std::ptrdiff_t>::max() /
                                                            static_cast<std::size_t>(layout.height);
}

}  // namespace

// The order of the colours doesn't matter. Mostly there is nothing to do: long stretches are opaque, or hold
// nothing at all.
void multiplyAlphaIn(std::uint32_t* pixels, int count) {
    constexpr int stretch = 64;
    for (std::uint32_t* const end = pixels + count; pixels != end;) {
        std::uint32_t* const next = end - pixels > stretch ? pixels + stretch : end;
        // The alpha of "all" is 255 only if each pixel in the stretch is opaque, and that of "any"
        // is 0 only if each is fully transparent. Alphas 255 and 128 give 128 and 255, so that
        // stretch is multiplied.
        std::uint32_t all = ~std::uint32_t(0), any = 0;
        for (const std::uint32_t* pixel = pixels; pixel != next; pixel++) {
            all &= *pixel;
            any |= *pixel;
        }
        // Transparent pixels may still carry colour, which has to become zero in premultiplied
        // form.
        if (qAlpha(any) == 0)
            std::fill(pixels, next, 0);
        else if (qAlpha(all) != 255)
            std::transform(pixels, next, pixels, [](QRgb pixel) { return qPremultiply(pixel); });
        pixels = next;
    }
}

// Gets an empty release, since the pixels belong to the other Data. Holding that one as the base
// keeps them alive as long as this one needs them.
std::shared_ptr<Image::Data> Image::Data::sharing(const std::shared_ptr<const Data>& other) {
    const auto data = std::make_shared<Data>(Release());
    data->layout = other->layout;
    data->space = other->space;
    data->intent = other->intent;
    data->pixels = other->pixels;
    data->base = other;
    data->proof = other->proof;
    data->proofIntent = other->proofIntent;
    return data;
}

Image Image::over(const void* pixels, const PixelLayout& layout, std::function<void()> release,
                  const ColourSpace& space, RenderingIntent intent) {
    // Wrapped before the checks, so the function has one owner on both paths: a refused picture
    // destroys the wrapper on return, a good one moves it into the data.
    Data::Release then(std::move(release));
    PixelLayout whole = layout;
    if (!pixels || !complete(whole, space)) return {};
    const auto data = std::make_shared<Data>(std::move(then));
    data->layout = whole;
    data->space = space;
    data->intent = intent;
    data->pixels = static_cast<const std::uint8_t*>(pixels);
    return Image(data);
}

Image Image::owning(std::vector<std::uint8_t> pixels, const PixelLayout& layout, const ColourSpace& space,
                    RenderingIntent intent) {
    PixelLayout whole = layout;
    if (!complete(whole, space)) return {};
    // The last row needs no padding: 10 by 3 pixels of Rgb in rows of 32 bytes need 2 * 32 + 30 =
    // 94 bytes.
    const std::size_t needed = whole.rowBytes * static_cast<std::size_t>(whole.height - 1) +
                               static_cast<std::size_t>(whole.width) * bytesPerPixel(whole.form);
    if (pixels.size() < needed) return {};
    const auto data = std::make_shared<Data>(Data::Release());
    data->layout = whole;
    data->space = space;
    data->intent = intent;
    data->owned = std::move(pixels);
    // Taken after the move, from the vector in its final place.
    data->pixels = data->owned.data();
    return Image(data);
}

// These also answer for an image without data, with zero or a default value, so callers needn't
// test first.
int Image::width() const { return data_ ? data_->layout.width : 0; }
int Image::height() const { return data_ ? data_->layout.height : 0; }
PixelForm Image::form() const { return data_ ? data_->layout.form : PixelForm::Rgba; }
bool Image::hasAlpha() const { return data_ && Platform::hasAlpha(data_->layout.form); }
ColourSpace Image::colourSpace() const { return data_ ? data_->space : ColourSpace(); }
RenderingIntent Image::intent() const { return data_ ? data_->intent : RenderingIntent::Default; }

// Only notes the device and intent in a new Data; the pixels stay shared and this image stays as
// it was.
Image Image::proofed(const ColourSpace& device, RenderingIntent how) const {
    if (!data_) return {};
    const auto data = Data::sharing(data_);
    data->proof = device;
    data->proofIntent = how;
    return Image(data);
}

std::vector<std::uint8_t> Image::pixels(PixelForm form) const {
    // Masks and CMYK can be copied out but not made from another form; such a request gives an
    // empty vector.
    if (!data_ || ((form == PixelForm::Mask || form == PixelForm::Cmyk) && form != this->form())) return {};
    const int width = this->width(), height = this->height();
    const std::size_t rowBytes = static_cast<std::size_t>(width) * bytesPerPixel(form);
    std::vector<std::uint8_t> bytes(rowBytes * height);
    std::uint8_t* out = bytes.data();
    if (form == this->form()) {
        // Row by row, because the result has no padding even where the source does.
        for (int y = 0; y < height; y++, out += rowBytes) std::copy_n(data_->row(y), rowBytes, out);
        return bytes;
    }

    const ImageReader reader(*data_);
    std::vector<QRgb> row(width);
    for (int y = 0; y < height; y++) {
        // Asking for the alpha state of the target spares a needless round of multiplying and
        // dividing. Rgb and Rgbx get straight colours, so half transparent red comes out as full
        // red.
        if (premultiplied(form))
            reader.readPremultiplied(0, y, width, row.data());
        else
            reader.readStraight(0, y, width, row.data());
        for (const QRgb pixel : row) {
            const bool alphaFirst = form == PixelForm::Argb || form == PixelForm::ArgbPremultiplied;
            if (alphaFirst) *out++ = qAlpha(pixel);
            *out++ = qRed(pixel);
            *out++ = qGreen(pixel);
            *out++ = qBlue(pixel);
            if (!alphaFirst && form != PixelForm::Rgb) *out++ = form == PixelForm::Rgbx ? 255 : qAlpha(pixel);
        }
    }
    return bytes;
}

Image Image::convertedTo(const ColourSpace& space, RenderingIntent how) const {
    if (!data_ || form() == PixelForm::Mask || space.model() != ColourModel::Rgb) return *this;
    const ImageReader reader(*data_);
    const auto conversion = ColourConversion::between(reader.space(), space, how);
    // With no conversion the image can stay as it is, except for CMYK: the reader has already made
    // RGB of it, which must be stored anew.
    if (!conversion && form() != PixelForm::Cmyk) return *this;
    // Starting with size_t makes the whole product that wide; in int it could overflow for a large
    // picture.
    std::vector<std::uint8_t> bytes(std::size_t(4) * width() * height());
    std::uint8_t* out = bytes.data();
    std::vector<QRgb> row(width());
    for (int y = 0; y < height(); y++) {
        reader.readStraight(0, y, width(), row.data());
        if (conversion) conversion->convert(row.data(), row.data(), row.size());
        for (const QRgb pixel : row)
            for (const int value : {qRed(pixel), qGreen(pixel), qBlue(pixel), qAlpha(pixel)})
                *out++ = std::uint8_t(value);
    }
    // The rows were read straight, so premultiplied sources become Rgba as well, and those without
    // alpha Rgbx.
    return owning(std::move(bytes), {width(), height(), hasAlpha() ? PixelForm::Rgba : PixelForm::Rgbx},
                  space, how);
}

}  // namespace Platform

namespace Platform::Internal {

// The shifts and the byte swap in decode hold for this byte order only.
static_assert(std::endian::native == std::endian::little,
              "QRgb is taken for blue, green, red, alpha in memory");

// The reader's space is that of the colours it hands out, not of those stored: masks and CMYK come
// out in the default space. It must be set before the conversion is made, which has it as its
// target.
ImageReader::ImageReader(const Image::Data& image, QRgb maskColour)
    : image_(image), maskColour_(maskColour), space_(image.space) {
    if (image.layout.form == PixelForm::Mask) space_ = {};
    if (image.layout.form != PixelForm::Cmyk) return;
    space_ = {};
    fromCmyk_ = ColourConversion::between(image.space, space_, image.intent);
}

// The alpha is multiplied in where the form says so.
void ImageReader::decode(int x, int y, int count, QRgb* pixels) const {
    const PixelForm form = image_.layout.form;
    // The part asked for must lie within the row, and the output must have room for count pixels.
    const std::uint8_t* from = image_.row(y) + static_cast<std::size_t>(x) * bytesPerPixel(form);
    QRgb* const end = pixels + count;
    switch (form) {
        case PixelForm::Rgb:
            for (; pixels != end; from += 3) *pixels++ = qRgb(from[0], from[1], from[2]);
            break;
        case PixelForm::Rgbx:
            for (; pixels != end; from += 4) *pixels++ = qRgb(from[0], from[1], from[2]);
            break;
        // Whole words at a time, which the compiler makes vectors of.
        case PixelForm::Rgba:
        case PixelForm::RgbaPremultiplied:
            for (; pixels != end; pixels++, from += 4) {
                QRgb pixel;
                // Copied because the bytes needn't be aligned for a word. Bytes 11 22 33 44 (hex)
                // load as 0x44332211 and become 0x44112233: green and alpha stay while red and
                // blue change places.
                std::memcpy(&pixel, from, 4);
                *pixels = (pixel & 0xFF00FF00) | (pixel >> 16 & 0xFF) | (pixel & 0xFF) << 16;
            }
            break;
        case PixelForm::Argb:
        case PixelForm::ArgbPremultiplied:
            std::memcpy(pixels, from, std::size_t(4) * count);
            // Alpha, red, green, blue in memory is a QRgb with its highest byte first, so one swap
            // puts it right.
            for (; pixels != end; pixels++) *pixels = qFromBigEndian(*pixels);
            break;
        case PixelForm::Cmyk:
            fromCmyk_->convert(from, pixels, count);
            // CMYK has no alpha, so each pixel is made opaque.
            for (; pixels != end; pixels++) *pixels |= 0xFF000000;
            break;
        case PixelForm::Mask:
            // Mask bytes count backwards: 0 gives the full colour and 255 none. With a colour of
            // alpha 128, a byte of 51 gives 128 * 204 / 255 = 102.
            for (; pixels != end; from++)
                *pixels++ = (maskColour_ & 0xFFFFFF) | QRgb(qAlpha(maskColour_) * (255 - *from) / 255) << 24;
            break;
    }
}

void ImageReader::readPremultiplied(int x, int y, int count, QRgb* pixels) const {
    // Forms without alpha are opaque and premultiplied ones are ready, so both need only decoding.
    // A mask takes the first branch, as its colour comes out straight.
    if (hasAlpha(image_.layout.form) && !premultiplied(image_.layout.form)) {
        readStraight(x, y, count, pixels);
        multiplyAlphaIn(pixels, count);
    } else {
        decode(x, y, count, pixels);
    }
}

// Dividing the alpha out again can't restore what rounding to eight bits lost, which shows most
// where the alpha is small.
void ImageReader::readStraight(int x, int y, int count, QRgb* pixels) const {
    decode(x, y, count, pixels);
    if (premultiplied(image_.layout.form))
        for (int i = 0; i < count; i++) pixels[i] = qUnpremultiply(pixels[i]);
}

}  // namespace Platform::Internal
