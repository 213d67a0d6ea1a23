/*
 * Writes PSD files in the order the format demands: header and resources, the layers, then the
 * flat picture. A single bitmap gets an empty layer section, while a document has its layers
 * collected by MakePsdLayers before anything is put into the file. One RowProgress is shared by
 * all the writing steps, so a cancel in one is seen after the last. Only then is the SafeFile
 * committed.
 */
#include "tvlmain/rastexpo/rasterexportpsd.h"

#include <algorithm>

#include "toolkit/colourmanagement.h"
#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/rastexpo/exportrows.h"
#include "tvlmain/rastexpo/psdlayers.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

namespace {

enum Resource { Resolution = 1005, LayerState = 1024, IccProfile = 1039 };

// Pixels per metre as a fixed-point number of pixels per inch.
int resolutionOf(float perMetre) { return Zuv::RoundToPixel(double(perMetre * 0.0254f) * 65536); }

void putHeader(PsdFile& psd, int width, int height, const VumoDocument& document) {
    psd.put("8BPS");
    psd.put16(1);
    psd.put(std::string_view("\0\0\0\0\0\0", 6));
    psd.put16(3);  // channels
    psd.put32(height);
    psd.put32(width);
    psd.put16(8);  // bits
    psd.put16(3);  // RGB
    psd.put32(0);

    // Lengths nest: this one spans all the resources, and each resource has its own inside it. The
    // inner one must end before the next resource starts.
    PsdFile::Length resources(psd);
    const auto resource = [&](int id, const auto& putData) {
        psd.put("8BIM");
        psd.put16(id);
        // An empty name: a length byte of zero and one byte that pads it to an even size.
        psd.put16(0);
        PsdFile::Length length(psd);
        putData();
        length.end();
    };
    resource(Resolution, [&] {
        for (const float perMetre : {document.xResolution, document.yResolution}) {
            psd.put32(resolutionOf(perMetre));
            psd.put16(1);  // per inch
            psd.put16(1);
        }
    });
    resource(LayerState, [&] { psd.put16(0); });
    const auto profile = ColourManagement::instance().workingProfile();
    // Without a working profile the resource is left out rather than written empty.
    if (!profile.empty())
        resource(IccProfile, [&] {
            psd.put({reinterpret_cast<const char*>(profile.data()), profile.size()});
        });
    resources.end();
}

// Red, then green, then blue, over white as in a window.
void putPicture(PsdFile& psd, ExportRows& rows, const std::function<bool()>& goesOn) {
    std::vector<std::uint8_t> row(rows.width());
    psd.put16(1);
    psd.putRows(
        3 * rows.height(),
        [&](int i) {
            // The rows are numbered through all three channels. With 90 rows, i = 100 is row 10 of
            // green, so each row of the picture is fetched three times.
            const int channel = i / rows.height();
            const auto pixels = rows.row(i % rows.height());
            for (std::size_t x = 0; x < row.size(); ++x) {
                const RgbPixel c = OverWhite(pixels[x]);
                row[x] = channel == 0 ? c.red : channel == 1 ? c.green : c.blue;
            }
            // The span points into the one buffer that the next call overwrites, so it must be
            // used up before then.
            return std::span<const std::uint8_t>(row);
        },
        goesOn);
}

// Reports how many rows are done, and remembers a cancel.
class RowProgress {
public:
    explicit RowProgress(double all) : total(all) {}
    // Once false, going stays false: the short circuit neither counts nor reports further rows.
    bool operator()() { return going = going && SetProgress(++done / total); }
    bool isCancelled() const { return !going; }

private:
    const double total;
    double done = 0;
    bool going = true;
};

bool isTooLarge(const ExportRows& rows) { return std::max(rows.width(), rows.height()) > LargestPsdSide; }

}  // namespace

int RasterExportPSD::writeImage(const Zuv::Handle<RgbaBitmap>& image, const VumoDocument& document) {
    ExportRows rows(image);
    if (isTooLarge(rows)) return TooLarge;
    Platform::SafeFile file(path);
    PsdFile psd(file);
    RowProgress progress(3.0 * rows.height());
    putHeader(psd, rows.width(), rows.height(), document);
    psd.put32(0);  // no layers
    // Passed by reference, since std::function would otherwise keep a copy and isCancelled would
    // never learn of a cancel.
    putPicture(psd, rows, std::ref(progress));
    return progress.isCancelled() ? Cancelled : MacErrorToStatus(file.commit(), WriteFailed);
}

int RasterExportPSD::writeDocument(VumoDocument& document, const ExportRequest& request) {
    // A cube map is exported whole even if only the view was asked for.
    const bool viewOnly = request.viewOnly && !document.isCubeMap();
    ExportRows rows(document, request.channel, viewOnly, request.view);
    if (rows.extent().isEmpty()) return NotStorable;
    if (isTooLarge(rows)) return TooLarge;
    Platform::SafeFile file(path);
    PsdFile psd(file);
    constexpr double findingPart = 0.1;  // of the progress
    ProgressRange part(findingPart);
    const auto layers = MakePsdLayers(document, request, rows.extent());
    if (!layers) return Cancelled;
    // Ends the tenth given to MakePsdLayers before the rows are reported.
    part.step(1);
    // Taken after the layers are collected and held until the function returns, thus while all
    // rows are read.
    const Zuv::SharedInterlock reading(document.layerInterlock);

    // Three channels for the picture and four for each layer that has a reader. The area includes
    // its last row, hence the + 1: rows 64 to 127 are 64 rows, or 256 steps.
    double total = 3.0 * rows.height();
    for (const PsdLayer& layer : *layers)
        if (layer.read) total += 4.0 * (layer.area.max.y - layer.area.min.y + 1);
    RowProgress progress(total);
    putHeader(psd, rows.width(), rows.height(), document);
    if (PutPsdLayers(psd, *layers, std::ref(progress))) putPicture(psd, rows, std::ref(progress));
    return progress.isCancelled() ? Cancelled : MacErrorToStatus(file.commit(), WriteFailed);
}
