#pragma once

#include "tvlmain/rastexpo/rasterexport.h"

// PSD files: one flat picture, or a document with its layers, floating cutouts, shadows and materials.
class RasterExportPSD final : public RasterExport {
public:
    using RasterExport::RasterExport;

private:
    int writeImage(const Zuv::Handle<RgbaBitmap>& image, const VumoDocument& document) override;
    int writeDocument(VumoDocument& document, const ExportRequest& request) override;
};
