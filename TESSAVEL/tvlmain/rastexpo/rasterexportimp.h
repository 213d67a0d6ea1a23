/*
 * Declares the export that collects the whole picture in memory and passes it to one
 * ImageExporter; the three overrides differ only in where the pixels come from.
 */
#pragma once

#include "platform/imagefile.h"
#include "tvlmain/rastexpo/rasterexport.h"

class ExportRows;

// Still images of all common formats.
class RasterExportImp final : public RasterExport {
public:
    RasterExportImp(const std::filesystem::path& file, Platform::Code format, bool asksSettings);

private:
    int writeImage(const Zuv::Handle<RgbaBitmap>& image, const VumoDocument& document) override;
    int writeDocument(VumoDocument& document, const ExportRequest& request) override;
    int writeTexture(const ExportTexture& texture) override;

    bool isTooLarge(int width, int height) const;
    int write(ExportRows& rows, const VumoDocument& document);
    int write(Platform::Image image, double horizontalResolution, double verticalResolution);

    // Longest side in pixels that the format takes, compared with the size after scaling.
    const int largestSide;
    Platform::ImageExporter exporter;
};
