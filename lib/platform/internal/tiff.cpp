#include "platform/internal/tiff.h"

#include <algorithm>
#include <cstring>

#include "platform/internal/encode.h"
#include "platform/safefile.h"
#include "platform/tiffstream.h"

namespace Platform::Internal {

namespace {

class Contents {
public:
    explicit Contents(std::string_view bytes) : bytes_(bytes) {}

    std::size_t read(void* to, std::size_t count) {
        count = position_ < bytes_.size() ? std::min(count, bytes_.size() - position_) : 0;
        std::memcpy(to, bytes_.data() + position_, count);
        position_ += count;
        return count;
    }
    bool write(const void*, std::size_t) { return false; }
    bool seek(std::uint64_t position) {
        position_ = position;
        return true;
    }
    std::uint64_t position() const { return position_; }
    std::uint64_t size() const { return bytes_.size(); }

private:
    std::string_view bytes_;
    std::uint64_t position_ = 0;
};

}  // namespace

bool isTiff(std::string_view contents) {
    using namespace std::string_view_literals;
    return contents.starts_with("II*\0"sv) || contents.starts_with("MM\0*"sv) ||
           contents.starts_with("II+\0"sv) || contents.starts_with("MM\0+"sv);
}

Status readTiff(const std::string& contents, ImageFile& result) {
    Contents file(contents);
    // Not mapped: without functions for that tiffio reads.
    const Tiff tiff = openTiff(file, "rm");
    std::uint32_t width = 0, height = 0;
    if (!tiff || !TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width) ||
        !TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height) || !sizeIsReasonable(width, height))
        return DamagedContents;
    if (!fitsMemory(width, height)) return OutOfMemory;

    std::vector<std::uint8_t> pixels(std::size_t(4) * width * height);
    if (!TIFFReadRGBAImageOriented(tiff.get(), width, height, reinterpret_cast<std::uint32_t*>(pixels.data()),
                                   ORIENTATION_TOPLEFT, 1))
        return DamagedContents;

    ImageFile read;
    float x = 0, y = 0;
    std::uint16_t unit = RESUNIT_INCH, photometric = PHOTOMETRIC_RGB;
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_RESOLUTIONUNIT, &unit);
    const double unitsPerMetre = unit == RESUNIT_INCH ? 1 / 0.0254 : unit == RESUNIT_CENTIMETER ? 100 : 0;
    if (TIFFGetField(tiff.get(), TIFFTAG_XRESOLUTION, &x) &&
        TIFFGetField(tiff.get(), TIFFTAG_YRESOLUTION, &y) && x * unitsPerMetre > 0 && y * unitsPerMetre > 0) {
        read.pixelsPerMetreX = x * unitsPerMetre;
        read.pixelsPerMetreY = y * unitsPerMetre;
    }
    TIFFGetField(tiff.get(), TIFFTAG_PHOTOMETRIC, &photometric);
    read.grey = photometric == PHOTOMETRIC_MINISBLACK || photometric == PHOTOMETRIC_MINISWHITE;

    std::uint32_t length = 0;
    const std::uint8_t* profile = nullptr;
    ColourSpace space;
    if (photometric == PHOTOMETRIC_RGB && TIFFGetField(tiff.get(), TIFFTAG_ICCPROFILE, &length, &profile))
        space = rgbSpaceFrom({profile, length});
    bool opaque = true;
    for (std::size_t i = 3; opaque && i < pixels.size(); i += 4) opaque = pixels[i] == 255;
    const PixelLayout layout{.width = static_cast<int>(width),
                             .height = static_cast<int>(height),
                             .form = opaque ? PixelForm::Rgbx : PixelForm::RgbaPremultiplied};
    read.image = Image::owning(std::move(pixels), layout, space);
    result = std::move(read);
    return NoError;
}

Status writeTiff(const std::filesystem::path& target, const Image& image, const TiffSettings& settings) {
    const bool alpha = showsAlpha(image);
    const std::uint16_t samples = alpha ? 4 : 3;
    const std::vector<std::uint8_t> pixels = image.pixels(alpha ? PixelForm::Rgba : PixelForm::Rgb);

    SafeFile file(target);
    {
        const Tiff tiff = openTiff(file, "w");
        TIFF* out = tiff.get();
        if (!out) return file.status() ? file.status() : InputOutputError;
        TIFFSetField(out, TIFFTAG_IMAGEWIDTH, image.width());
        TIFFSetField(out, TIFFTAG_IMAGELENGTH, image.height());
        TIFFSetField(out, TIFFTAG_BITSPERSAMPLE, 8);
        TIFFSetField(out, TIFFTAG_SAMPLESPERPIXEL, samples);
        TIFFSetField(out, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
        TIFFSetField(out, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(out, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
        TIFFSetField(out, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
        TIFFSetField(out, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(out, 0));
        TIFFSetField(out, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
        TIFFSetField(out, TIFFTAG_XRESOLUTION, settings.pixelsPerMetreX * 0.0254);
        TIFFSetField(out, TIFFTAG_YRESOLUTION, settings.pixelsPerMetreY * 0.0254);
        const std::uint16_t straight = EXTRASAMPLE_UNASSALPHA;
        if (alpha) TIFFSetField(out, TIFFTAG_EXTRASAMPLES, 1, &straight);
        const auto profile = settings.profile.profileBytes();
        if (!profile.empty())
            TIFFSetField(out, TIFFTAG_ICCPROFILE, static_cast<std::uint32_t>(profile.size()), profile.data());

        std::vector<std::uint8_t> row(std::size_t(samples) * image.width());  // the predictor works in place
        for (int y = 0; y < image.height(); y++) {
            std::copy_n(pixels.begin() + std::ptrdiff_t(y) * std::ptrdiff_t(row.size()), row.size(),
                        row.begin());
            if (settings.keepsGoing && !settings.keepsGoing()) file.fail(UserCancelled);
            if (file.status()) break;
            if (TIFFWriteScanline(out, row.data(), y) < 0) file.fail(InputOutputError);
        }
        if (!TIFFFlush(out)) file.fail(InputOutputError);
    }
    return file.commit();
}

}  // namespace Platform::Internal
