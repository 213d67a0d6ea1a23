/*
 * Turns the pixels of a thumb into a platform image, with a branch each for coverage, packed
 * 16-bit colours and RGB. The image is made on the first call and kept, so pixels changed later
 * don't show in it.
 */
#include "zuvvumo/thumb.h"

#include <type_traits>

namespace {

// Widens a channel to 8 bits: its top bits fill the gap, so that the strongest stays the strongest.
std::uint8_t Widened(int value, int bits) {
    // For 5 bits, 31 gives 248 | 7 = 255 and 16 gives 128 | 4 = 132. With fewer than 4 bits the
    // right shift would be negative.
    return static_cast<std::uint8_t>(value << (8 - bits) | value >> (2 * bits - 8));
}

}  // namespace

template <class Pixel>
Platform::Image VectorThumb<Pixel>::image() {
    if (image_) return image_;
    std::vector<std::uint8_t> bytes;
    bytes.reserve(pixels.size() * 3);
    for (const Pixel& pixel : pixels) {
        if constexpr (std::is_same_v<Pixel, std::uint8_t>) {
            bytes.push_back(255 - pixel);  // in a mask, 0 paints
        } else if constexpr (std::is_same_v<Pixel, std::uint16_t>) {
            // Read as bytes, because the high byte comes first whatever the processor's own order.
            const auto* half = reinterpret_cast<const std::uint8_t*>(&pixel);
            const int packed = half[0] << 8 | half[1];
            bytes.insert(bytes.end(),
                         {Widened(packed >> 11, 5), Widened(packed >> 5 & 63, 6), Widened(packed & 31, 5)});
        } else {
            bytes.insert(bytes.end(), {pixel.red, pixel.green, pixel.blue});
        }
    }
    const auto form =
        std::is_same_v<Pixel, std::uint8_t> ? Platform::PixelForm::Mask : Platform::PixelForm::Rgb;
    image_ = Platform::Image::owning(
        std::move(bytes), {.width = width, .height = height, .form = form, .bottomRowFirst = true});
    return image_;
}

template class VectorThumb<std::uint8_t>;
template class VectorThumb<std::uint16_t>;
template class VectorThumb<RgbPixel>;
