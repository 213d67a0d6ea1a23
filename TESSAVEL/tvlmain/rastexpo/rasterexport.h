#pragma once

#include <filesystem>
#include <vector>

#include "platform/code.h"
#include "tvlmain/texture/exporttexture.h"
#include "zuvcore/handle.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/pixelkinds.h"

class VumoDocument;
class VumoViewBase;

// The program's own formats. All others are those of Platform::exportFormats.
namespace RasterFormat {
using namespace Platform;
inline constexpr Code Psd = "8BPS"_code, DepthImage = "VMX5"_code, PanoramaMovie = "MooV"_code;
}  // namespace RasterFormat

// What the user chose in the export dialog.
struct ExportRequest {
    VumoViewBase* view = nullptr;  // whose document is exported
    int channel = 1;               // a Channel
    std::filesystem::path path;
    Platform::Code format = 0;
    bool asksSettings = true;  // if the format has some; else they are the usual ones
    bool viewOnly = false;     // only what shows of it
    bool resize = false;       // to the next two
    int width = 0, height = 0;

    // PSD
    bool materialLayers = false;  // a hidden mask for each material
    bool mergeCutouts = true;     // all floating cutouts as one layer, not each in a group
};

// Writes one file. Each operation returns 0 or a negative status; -11 means that the user cancelled. An
// exporter exports once.
class RasterExport : public Zuv::Handlable {
public:
    explicit RasterExport(std::filesystem::path file) : path(std::move(file)) {}

    int exportImage(const Zuv::Handle<RgbaBitmap>& image, const VumoDocument& document);
    int exportDocument(VumoDocument& document, const ExportRequest& request);
    int exportTexture(const ExportTexture& texture);

    // 0 for the natural size. Only still images have another one.
    void setOutputSize(int width, int height);

protected:
    virtual int writeImage(const Zuv::Handle<RgbaBitmap>&, const VumoDocument&) { return NotStorable; }
    virtual int writeDocument(VumoDocument&, const ExportRequest&) = 0;
    virtual int writeTexture(const ExportTexture&) { return NotPossible; }

    const std::filesystem::path path;
    int outputWidth = 0, outputHeight = 0;
    int status = 0;  // a format may fail before it is asked to export

private:
    template <class Write>
    int runOnce(Write write);
    bool used = false;
};

// Formats with settings of their own ask for them at once, or take the usual ones.
Zuv::Handle<RasterExport> CreateRasterExport(const std::filesystem::path& path, Platform::Code format,
                                             bool asksSettings = true);
