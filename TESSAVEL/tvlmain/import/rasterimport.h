#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "tvlmain/import/rasterarray.h"
#include "zuvcore/handle.h"

class VumoDocument;

// Loads a picture, or a depth image, for one purpose.
class RasterImport : public Zuv::Handlable {
public:
    explicit RasterImport(int purpose, bool reportFailures = true);
    ~RasterImport() override;

    bool load(const std::wstring& pathOrUrl);  // shows the failure itself, if it is to report

    int status() const { return status_; }
    const std::wstring& path() const { return path_; }
    // Either of these is there after a load.
    const Zuv::Handle<RasterArray>& raster() const { return raster_; }
    VumoDocument* importDocument() const { return document_.get(); }

private:
    bool loadPanorama(const std::filesystem::path& file);

    int purpose_;
    bool reportFailures_;
    int status_ = 0;
    std::wstring path_;
    Zuv::Handle<RasterArray> raster_;
    std::unique_ptr<VumoDocument> document_;
};
