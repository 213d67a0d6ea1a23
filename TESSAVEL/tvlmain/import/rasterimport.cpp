#include "tvlmain/import/rasterimport.h"

#include <algorithm>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/rastexpo/panoramamovie.h"
#include "zuvcore/messages.h"
#include "zuvtarve/smoothmodel.h"
#include "zuvvumo/filestatus.h"

namespace {

constexpr int CantRead = -2;
constexpr std::uint32_t ReadFailed = 10071;

}  // namespace

RasterImport::RasterImport(ImportPurpose purpose, bool reportFailures)
    : purpose_(purpose), reportFailures_(reportFailures) {}
RasterImport::~RasterImport() = default;

// Pictures of the common formats, and panorama movies. Depth images, layered files, models and web addresses
// are still to come.
bool RasterImport::load(const std::wstring& pathOrUrl) {
    raster_ = nullptr;
    const std::filesystem::path file = Platform::pathFromText(pathOrUrl);
    if (file.extension() == ".mov") return (status_ = readPanorama(file)) == Loaded;

    Platform::ImageFile picture;
    status_ = MacErrorToStatus(Platform::readImageFile(file, picture), CantRead);
    if (status_ != 0) {
        if (reportFailures_)
            UserDialogue::current().alertText(
                Zuv::FormatWideString(Zuv::MessageText(ReadFailed), Platform::displayName(file),
                                      Zuv::ErrorText(status_)),
                {}, AlertKind::Caution);
        return false;
    }
    path_ = pathOrUrl;

    raster_ = Zuv::MakeHandle<RasterArray>();
    raster_->width = picture.image.width();
    raster_->height = picture.image.height();
    raster_->xResolution = float(picture.pixelsPerMetreX);
    raster_->yResolution = float(picture.pixelsPerMetreY);
    raster_->greyScale = picture.grey;
    const std::vector<std::uint8_t> bytes = picture.image.pixels(Platform::PixelForm::Rgba);
    raster_->colour.reserve(bytes.size() / 4);
    raster_->alpha.reserve(bytes.size() / 4);
    for (std::size_t i = 0; i + 3 < bytes.size(); i += 4) {
        raster_->colour.push_back({bytes[i], bytes[i + 1], bytes[i + 2]});
        raster_->alpha.push_back(bytes[i + 3]);
    }
    // A picture that is opaque or clear all over has no alpha to speak of.
    const auto [least, most] = std::minmax_element(raster_->alpha.begin(), raster_->alpha.end());
    if (raster_->alpha.empty() || *most == 0 || *least == 255) raster_->alpha.clear();
    return true;
}

// As a strip of six faces. The reader says itself what is wrong with it.
int RasterImport::readPanorama(const std::filesystem::path& file) {
    CubeFaces faces;
    if (!ReadQtvrCube(file, faces)) return Unreadable;
    path_ = Platform::textFromPath(file);
    raster_ = Zuv::MakeHandle<RasterArray>();
    raster_->width = 6 * faces.size;
    raster_->height = faces.size;
    raster_->colour = std::move(faces.strip);
    return Loaded;
}
