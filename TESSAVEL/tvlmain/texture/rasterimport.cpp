/*
 * Reads a picture file into a new raster, with colour and alpha in separate planes that share one
 * index for each pixel. The old raster is dropped before reading, so a failed load leaves none
 * behind, while the path changes only on success. The status is 0 exactly when load returns true.
 */
#include "tvlmain/texture/rasterimport.h"

#include <algorithm>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/filestatus.h"
#include "tvlmain/program.h"
#include "zuvcore/messages.h"

RasterImport::RasterImport(int purpose, bool reportFailures)
    : purpose_(purpose), reportFailures_(reportFailures) {}
RasterImport::~RasterImport() = default;

// Pictures of the common formats. Depth images, layered files, panoramas, models and web addresses are still
// to come.
bool RasterImport::load(const std::wstring& pathOrUrl) {
    constexpr int cantRead = -2;
    raster_ = nullptr;
    Platform::ImageFile file;
    status_ = MacErrorToStatus(Platform::readImageFile(Platform::pathFromText(pathOrUrl), file), cantRead);
    if (status_ != 0) {
        if (reportFailures_)
            UserDialogue::current().alertText(Zuv::ErrorText(status_), pathOrUrl, UserDialogue::Caution);
        return false;
    }
    path_ = pathOrUrl;

    raster_ = Zuv::MakeHandle<RasterArray>();
    raster_->width = file.image.width();
    raster_->height = file.image.height();
    raster_->xResolution = float(file.pixelsPerMetreX);
    raster_->yResolution = float(file.pixelsPerMetreY);
    raster_->greyScale = file.grey;
    const std::vector<std::uint8_t> bytes = file.image.pixels(Platform::PixelForm::Rgba);
    raster_->colour.reserve(bytes.size() / 4);
    raster_->alpha.reserve(bytes.size() / 4);
    // Four bytes give one colour and one alpha. The bound i + 3 leaves out an incomplete group at
    // the end.
    for (std::size_t i = 0; i + 3 < bytes.size(); i += 4) {
        raster_->colour.push_back({bytes[i], bytes[i + 1], bytes[i + 2]});
        raster_->alpha.push_back(bytes[i + 3]);
    }
    // A picture that is opaque or clear all over has no alpha to speak of.
    const auto [least, most] = std::minmax_element(raster_->alpha.begin(), raster_->alpha.end());
    // The test for emptiness must come first, as the iterators of an empty plane can't be
    // dereferenced. A single 254 among values of 255 keeps the plane.
    if (raster_->alpha.empty() || *most == 0 || *least == 255) raster_->alpha.clear();
    return true;
}
