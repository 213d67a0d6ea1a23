/*
 * Runs the export of one file and picks the exporter for a format. The public operations go
 * through runOnce, which refuses a second export, shows progress and turns exceptions into a
 * status, and then on to the virtual write functions. The two exporters defined here can write
 * only documents; for images and textures they keep the base class's refusals. A status that a
 * constructor sets, such as after its settings dialog, stops the export before anything is
 * written.
 */
#include "tvlmain/rastexpo/rasterexport.h"

#include <exception>
#include <new>

#include "platform/imagefile.h"
#include "platform/safefile.h"
#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/writtenfile.h"
#include "tvlmain/program.h"
#include "tvlmain/rastexpo/exportrows.h"
#include "tvlmain/rastexpo/panoramamovie.h"
#include "tvlmain/rastexpo/rasterexportimp.h"
#include "tvlmain/rastexpo/rasterexportpsd.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvcore/errors.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

using Platform::operator""_code;

namespace {

constexpr std::uint32_t Exporting = 10168;
// All layers in one, in the form that other programs read too.
class RasterExportVumoV5 final : public RasterExport {
public:
    using RasterExport::RasterExport;

private:
    int writeDocument(VumoDocument& document, const ExportRequest&) override {
        Platform::SafeFile file(path);
        if (file.status()) return MacErrorToStatus(file.status(), WriteFailed);
        // A relative path is made absolute first, so that there is a folder even for a bare file
        // name. The empty part at the end adds a separator: "/a/b.x" gives "/a/".
        const std::wstring folder = Zuv::TextFromPath(std::filesystem::absolute(path).parent_path() / "");
        TessavelVumoFile format;
        return FinishWriting(file, format.Write(document, file, folder, true));
    }
};

// A panorama as a movie, looking where its view does.
class RasterExportQTVR final : public RasterExport {
public:
    RasterExportQTVR(const std::filesystem::path& file, bool asksSettings)
        : RasterExport(file), jpeg("JPEG"_code, file) {
        static int lastQuality = 90;  // of this run
        // Set before the dialog, so that it opens with the last quality; without a dialog that
        // quality is simply used.
        jpeg.setQuality(lastQuality);
        if (asksSettings) status = MacErrorToStatus(jpeg.askSettings(), NotStorable);
        lastQuality = jpeg.quality();
    }

private:
    int writeDocument(VumoDocument& document, const ExportRequest& request) override {
        PanoramaView view;
        // Without a view, the direction stays as PanoramaView starts out.
        if (request.view) view.direction = request.view->viewDirection(view.toEdge);
        ExportRows rows(document, request.channel, false, nullptr);
        return WriteCubicQtvr(path, jpeg, rows, document, view, true);
    }

    Platform::ImageExporter jpeg;
};

}  // namespace

// A status from before is returned untouched. `used` is set before the writing, so a failed
// attempt counts as well and a new exporter is needed to try again. Exceptions other than the two
// kinds caught here pass through to the caller.
template <class Write>
int RasterExport::runOnce(Write write) {
    if (status != 0) return status;
    if (used) return status = NotStorable;
    used = true;
    const ProgressLevel progress(Exporting);
    try {
        status = write();
    } catch (const std::bad_alloc&) {
        status = NoMemory;
    } catch (const Zuv::ZuvError&) {
        status = Malformed;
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

// One negative number resets both: (-1, 200) gives 0 and 0, while (0, 200) is kept as it is.
void RasterExport::setOutputSize(int width, int height) {
    const bool sensible = width >= 0 && height >= 0;
    outputWidth = sensible ? width : 0;
    outputHeight = sensible ? height : 0;
}

// Psd and DepthImage have no settings, so asksSettings has no effect on them. A format that isn't
// one of the program's own three goes to RasterExportImp, which is told which one it is.
Zuv::Handle<RasterExport> CreateRasterExport(const std::filesystem::path& path, Platform::Code format,
                                             bool asksSettings) {
    switch (format) {
        case RasterFormat::Psd:
            return Zuv::MakeHandle<RasterExportPSD>(path);
        case RasterFormat::DepthImage:
            return Zuv::MakeHandle<RasterExportVumoV5>(path);
        case RasterFormat::PanoramaMovie:
            return Zuv::MakeHandle<RasterExportQTVR>(path, asksSettings);
        default:
            return Zuv::MakeHandle<RasterExportImp>(path, format, asksSettings);
    }
}
