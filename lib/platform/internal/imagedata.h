#pragma once

#include <QImage>
#include <optional>

#include "platform/image.h"

namespace Platform {

// What the copies of an image share.
struct Image::Data {
    // Calls the caller's function when it goes.
    struct Release {
        explicit Release(std::function<void()> then = {}) : call(std::move(then)) {}
        Release(Release&& other) noexcept : call(std::exchange(other.call, nullptr)) {}
        ~Release() {
            if (call) call();
        }
        std::function<void()> call;
    };

    PixelLayout layout;  // with rowBytes filled in
    ColourSpace space;
    RenderingIntent intent = RenderingIntent::Default;
    const std::uint8_t* pixels = nullptr;
    std::vector<std::uint8_t> owned;
    std::shared_ptr<const Data> base;  // the image whose pixels these are, when it isn't this one
    std::optional<ColourSpace> proof;  // the device that it is to look like
    RenderingIntent proofIntent = RenderingIntent::Default;
    Release release;

    explicit Data(Release&& then) : release(std::move(then)) {}
    // Another image of the same pixels, to be changed.
    static std::shared_ptr<Data> sharing(const std::shared_ptr<const Data>& other);

    const std::uint8_t* row(int y) const {
        const int stored = layout.bottomRowFirst ? layout.height - 1 - y : y;
        return pixels + static_cast<std::size_t>(stored) * layout.rowBytes;
    }
};

}  // namespace Platform

namespace Platform::Internal {

// Hands out an image's pixels in Qt's own order, CMYK as device RGB. Those of a mask have the given colour.
class ImageReader {
public:
    explicit ImageReader(const Image::Data& image, QRgb maskColour = 0xFF000000);

    int width() const { return image_.layout.width; }
    int height() const { return image_.layout.height; }
    const ColourSpace& space() const { return space_; }  // that of the pixels handed out

    void readPremultiplied(int x, int y, int count, QRgb* pixels) const;
    void readStraight(int x, int y, int count, QRgb* pixels) const;  // alpha not multiplied in

private:
    void decode(int x, int y, int count, QRgb* pixels) const;

    const Image::Data& image_;
    QRgb maskColour_;
    ColourSpace space_;
    std::shared_ptr<const class ColourConversion> fromCmyk_;
};

}  // namespace Platform::Internal
