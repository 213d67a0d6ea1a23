#pragma once

#include <QImageIOHandler>
#include <cstdint>
#include <span>

#include "platform/imagefile.h"

// What readers and writers of image files share.
namespace Platform::Internal {

// Whether an image of this size can be meant. Its pixels take up to 4 GB.
inline bool sizeIsReasonable(std::uint64_t width, std::uint64_t height) {
    return width > 0 && height > 0 && width < 1 << 20 && height < 1 << 20 && width * height <= 1 << 30;
}

// Device RGB for profiles of another model.
ColourSpace spaceFrom(std::span<const std::uint8_t> profile, ColourModel model = ColourModel::Rgb);

// Photographs say how the camera was held.
void turnUpright(ImageFile& photo, QImageIOHandler::Transformations turns);

// Whether any of its pixels lets the ground shine through.
bool showsAlpha(const Image& image);

}  // namespace Platform::Internal
