#pragma once

#include <cstdint>
#include <span>

#include "platform/image.h"

// What readers and writers of image files share.
namespace Platform::Internal {

// Whether an image of this size can be meant. Its pixels take up to 4 GB.
inline bool sizeIsReasonable(std::uint64_t width, std::uint64_t height) {
    return width > 0 && height > 0 && width < 1 << 20 && height < 1 << 20 && width * height <= 1 << 30;
}

// Device RGB for profiles that aren't about red, green and blue.
ColourSpace rgbSpaceFrom(std::span<const std::uint8_t> profile);

// Whether any of its pixels lets the ground shine through.
bool showsAlpha(const Image& image);

}  // namespace Platform::Internal
