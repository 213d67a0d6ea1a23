#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "platform/colourspace.h"

namespace Platform {

// The bytes of a pixel in memory order, 8 bits each. Alpha isn't multiplied in unless the name says so.
enum class PixelForm {
    Rgb,   // 3 bytes
    Rgbx,  // 4 bytes, the last is ignored
    Rgba,
    Argb,
    RgbaPremultiplied,
    ArgbPremultiplied,
    Cmyk,  // 4 bytes, 0 is no ink
    Mask,  // 1 byte: 0 paints, 255 leaves the ground alone. Drawn in the context's fill colour.
};
int bytesPerPixel(PixelForm form);
bool hasAlpha(PixelForm form);
// Makes Rgba pixels RgbaPremultiplied ones.
void multiplyAlphaIn(std::uint32_t* pixels, int count);

struct PixelLayout {
    int width = 0, height = 0;
    PixelForm form = PixelForm::Rgba;
    std::size_t rowBytes = 0;     // from one row to the next; 0 means without a gap
    bool bottomRowFirst = false;  // the first row in memory is the lowest of the picture
};

// A picture of fixed size. Copies share its pixels. May be made, read and drawn into bitmaps on any thread.
class Image {
public:
    Image() = default;  // no image

    // Shows the caller's pixels without copying them. They must stay until `release` is called: exactly once,
    // when the last copy of the image has gone (on the thread that drops it), or at once when the layout
    // makes no sense and the result is no image.
    static Image over(const void* pixels, const PixelLayout& layout, std::function<void()> release,
                      const ColourSpace& space = {}, RenderingIntent intent = RenderingIntent::Default);
    // The same over bytes that the image keeps. No image when they are too few for the layout.
    static Image owning(std::vector<std::uint8_t> pixels, const PixelLayout& layout,
                        const ColourSpace& space = {}, RenderingIntent intent = RenderingIntent::Default);

    explicit operator bool() const { return data_ != nullptr; }
    int width() const;
    int height() const;
    PixelForm form() const;
    bool hasAlpha() const;
    ColourSpace colourSpace() const;
    RenderingIntent intent() const;

    // The same image as another device, such as a printer, would show it. Only what is drawn gets converted.
    Image proofed(const ColourSpace& device, RenderingIntent how) const;

    // A copy of the pixels, top row first and without gaps. Their numbers keep the image's colour space,
    // except that CMYK becomes device RGB and RGB never becomes CMYK: drawing into a bitmap of that space
    // does that.
    std::vector<std::uint8_t> pixels(PixelForm form) const;
    // The same picture with the numbers of that RGB space. Alpha stays as it is, not multiplied in.
    Image convertedTo(const ColourSpace& space, RenderingIntent how) const;

    struct Data;
    explicit Image(std::shared_ptr<const Data> data) : data_(std::move(data)) {}
    const Data* data() const { return data_.get(); }

    friend bool operator==(const Image& a, const Image& b) { return a.data_ == b.data_; }

private:
    std::shared_ptr<const Data> data_;
};

}  // namespace Platform
