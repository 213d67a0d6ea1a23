#include "tvlmain/rastexpo/rasterexport.h"

#include <exception>
#include <new>

#include "platform/files.h"
#include "platform/safefile.h"
#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/filestatus.h"
#include "tvlmain/rastexpo/rasterexportimp.h"
#include "tvlmain/rastexpo/rasterexportpsd.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvcore/errors.h"

namespace {

constexpr std::uint32_t Exporting = 10168;
constexpr int OutOfMemory = -10;

// All layers in one, in the form that other programs read too.
class RasterExportVumoV5 final : public RasterExport {
public:
    using RasterExport::RasterExport;

private:
    int writeDocument(VumoDocument& document, const ExportRequest&) override {
        Platform::SafeFile file(path);
        if (file.status()) return MacErrorToStatus(file.status(), CantWrite);
        const std::wstring folder =
            Platform::textFromPath(std::filesystem::absolute(path).parent_path() / "");
        TessavelVumoFile format;
        if (const int failed = format.Write(document, file, folder, true)) return failed;
        return MacErrorToStatus(file.commit(), CantWrite);
    }
};

}  // namespace

template <class Write>
int RasterExport::runOnce(Write write) {
    if (status != Done) return status;
    if (used) return status = WrongUse;
    used = true;
    const ProgressLevel progress(Exporting);
    try {
        status = write();
    } catch (const std::bad_alloc&) {
        status = OutOfMemory;
    } catch (const Zuv::ZuvError&) {
        status = Unfinished;
    }
    return status;
}

int RasterExport::exportImage(const Zuv::Handle<RgbaBitmap>& image, const VumoDocument& document) {
    return runOnce([&] { return writeImage(image, document); });
}

int RasterExport::exportDocument(VumoDocument& document, const ExportRequest& request) {
    return runOnce([&] { return writeDocument(document, request); });
}

int RasterExport::exportTexture(const ExportTexture& texture) {
    return runOnce([&] { return writeTexture(texture); });
}

void RasterExport::setOutputSize(int width, int height) {
    const bool sensible = width >= 0 && height >= 0;
    outputWidth = sensible ? width : 0;
    outputHeight = sensible ? height : 0;
}

Zuv::Handle<RasterExport> CreateRasterExport(const std::filesystem::path& path, Platform::Code format) {
    switch (format) {
        case RasterFormat::Psd:
            return Zuv::MakeHandle<RasterExportPSD>(path);
        case RasterFormat::DepthImage:
            return Zuv::MakeHandle<RasterExportVumoV5>(path);
        default:
            return Zuv::MakeHandle<RasterExportImp>(path, format);
    }
}
