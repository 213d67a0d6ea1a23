#pragma once

#include <string>

#include "platform/imagefile.h"

// Qt comes without a reader or writer for TIFF.
namespace Platform::Internal {

bool isTiff(std::string_view contents);
Status readTiff(const std::string& contents, ImageFile& result);

struct TiffSettings {
    double pixelsPerMetreX, pixelsPerMetreY;
    ColourSpace profile;
    KeepsGoing keepsGoing;
};
// Losslessly compressed, with alpha where the image has any.
Status writeTiff(const std::filesystem::path& file, const Image& image, const TiffSettings& settings);

}  // namespace Platform::Internal
