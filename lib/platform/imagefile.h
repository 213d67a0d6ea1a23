#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/code.h"
#include "platform/errors.h"
#include "platform/image.h"
#include "platform/window.h"

// Pictures in files of the common formats.
namespace Platform {

struct ImageFile {
    Image image;  // upright, in the colour space that the file names
    double pixelsPerMetreX = 72 / 0.0254, pixelsPerMetreY = 72 / 0.0254;
    bool grey = false;          // holds shades of grey, here spread over red, green and blue
    bool isCutShort = false;    // the file ends before the picture does
    bool hasMorePages = false;  // behind this one
};

// For long work: is asked now and then whether to go on. After a no the work ends with UserCancelled.
using KeepsGoing = std::function<bool()>;

// DamagedContents for what is no picture or a broken one. The result is left alone on an error.
Status readImageFile(const std::filesystem::path& file, ImageFile& result, const KeepsGoing& keepsGoing = {});
// Of such a file.
Status readImage(const std::string& contents, ImageFile& result, const KeepsGoing& keepsGoing = {});
// Whether it looks like a picture that can be read, by its first bytes.
bool isImageFile(const std::filesystem::path& file);

// Whether there is memory for an image of this size and what a program makes of it, so that a few bytes that
// claim to be a giant don't bring the machine to a halt.
bool fitsMemory(std::uint64_t width, std::uint64_t height);

// What people call a file with this extension (".png"): "PNG image".
std::wstring fileKind(const std::wstring& extension);

// A format for still images.
struct ExportFormat {
    Code code;               // "PNGf"
    std::wstring extension;  // ".png"
    std::wstring kind;
    bool hasSettings;
};
std::span<const ExportFormat> exportFormats();  // always in the same order

// Writes one image to one file, in place of what is there:
//
//     ImageExporter exporter("JPEG"_code, file);
//     if (exporter.hasSettings())
//         if (Status cancelled = exporter.askSettings()) return cancelled;
//     exporter.setResolution(11811, 11811);
//     return exporter.write(image);
class ImageExporter {
public:
    ImageExporter(Code format, std::filesystem::path file);  // exists() tells whether there is such a format

    bool exists() const { return format_ != nullptr; }
    bool hasSettings() const { return format_ && format_->hasSettings; }
    Status askSettings();          // in a dialog; UserCancelled when the user gives up
    void setQuality(int percent);  // the same without a dialog; JPEG's is 90 at first
    int quality() const { return quality_; }

    void setResolution(double pixelsPerMetreX, double pixelsPerMetreY);
    // Says what the image's numbers mean. They stay as they are. Without it the image's own space is named.
    void setProfile(const ColourSpace& space);
    void setKeepsGoing(KeepsGoing ask) { keepsGoing_ = std::move(ask); }

    // Formats without alpha show the image on white.
    Status write(const Image& image);
    // What would stand in the file, for those who put it into one of their own. TIFF gives BadParameter.
    Status encode(const Image& image, std::string& contents) const;

private:
    ColourSpace writtenSpace(const Image& image) const;

    const ExportFormat* format_;
    std::filesystem::path file_;
    int quality_ = 90;
    double pixelsPerMetreX_ = 72 / 0.0254, pixelsPerMetreY_ = 72 / 0.0254;
    std::optional<ColourSpace> profile_;
    KeepsGoing keepsGoing_;
};

}  // namespace Platform
