/*
 * Turns TIFF contents in memory into an ImageFile, and writes an Image as a TIFF file, both by way
 * of libtiff. For reading, Contents plays the file, and readPixels lets the library's RGBA reader
 * decode the page, with its own conversion replaced where inks or transparency would suffer. The
 * pixels arrive in stored order and are turned upright afterwards. The search for further pages
 * comes last, because it moves the library away from the first one. Writing goes through a
 * SafeFile, which is committed once the library has closed its side.
 */
#include "platform/internal/tiff.h"

#include <algorithm>
#include <cstring>

#include "platform/internal/encode.h"
#include "platform/safefile.h"
#include "platform/tiffstream.h"

namespace Platform::Internal {

namespace {

// A file for openTiff that can only be read. It holds a view, so the bytes must outlive it.
class Contents {
public:
    explicit Contents(std::string_view bytes) : bytes_(bytes) {}

    // Near the end this gives fewer bytes than asked for, and beyond it none. That is how a bad
    // position shows, since seek accepts any.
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

// Takes the place of the library's own routines, whose colours know no profile.
void keepInks(TIFFRGBAImage* from, std::uint32_t* to, std::uint32_t, std::uint32_t, std::uint32_t width,
              std::uint32_t height, std::int32_t fromSkip, std::int32_t toSkip, unsigned char* inks) {
    // The library counts fromSkip in pixels, hence the factor, and toSkip in pixels of the output.
    // Samples after the fourth are stepped over.
    for (; height > 0; height--, to += toSkip, inks += std::ptrdiff_t(fromSkip) * from->samplesperpixel)
        for (std::uint32_t x = 0; x < width; x++, inks += from->samplesperpixel) std::memcpy(to++, inks, 4);
}
void keepSeparateInks(TIFFRGBAImage*, std::uint32_t* to, std::uint32_t, std::uint32_t, std::uint32_t width,
                      std::uint32_t height, std::int32_t fromSkip, std::int32_t toSkip, unsigned char* cyan,
                      unsigned char* magenta, unsigned char* yellow, unsigned char* black) {
    // The four planes have the same layout, so one offset serves them all.
    std::ptrdiff_t at = 0;
    for (; height > 0; height--, to += toSkip, at += fromSkip)
        for (std::uint32_t x = 0; x < width; x++, at++) {
            const unsigned char inks[] = {cyan[at], magenta[at], yellow[at], black[at]};
            std::memcpy(to++, inks, 4);
        }
}

// So does this for shades of grey, and colours of a palette, with transparency: theirs lose it, or don't
// multiply it in.
void coverShades(TIFFRGBAImage* from, std::uint32_t* to, std::uint32_t, std::uint32_t, std::uint32_t width,
                 std::uint32_t height, std::int32_t fromSkip, std::int32_t toSkip, unsigned char* samples) {
    // Works on samples of one or two bytes, the alpha right behind the shade.
    const std::size_t sampleSize = from->bitspersample / 8, pixelSize = sampleSize * from->samplesperpixel;
    std::uint32_t* const* const shades = from->PALmap ? from->PALmap : from->BWmap;
    const auto sampleAt = [&](const unsigned char* at) -> unsigned {
        if (sampleSize == 1) return *at;
        std::uint16_t value;
        std::memcpy(&value, at, sizeof value);
        // Brings 16 bits to 8 with rounding: 65535 becomes 255, and 32768 becomes 128.
        return (value + 128u) / 257;
    };
    for (; height > 0;
         height--, to += toSkip, samples += std::ptrdiff_t(fromSkip) * std::ptrdiff_t(pixelSize))
        for (std::uint32_t x = 0; x < width; x++, samples += pixelSize) {
            // The library's maps hold, for each 8-bit value, a pointer to a finished pixel, so
            // inverted greys and palettes need no case of their own.
            const std::uint32_t shade = *shades[sampleAt(samples)];
            const unsigned alpha = sampleAt(samples + sampleSize);
            // Associated alpha is already multiplied in, and doing it twice would darken the
            // edges. Otherwise a value of 200 under an alpha of 128 becomes 100.
            const auto covered = [&](unsigned value) {
                return from->alpha == EXTRASAMPLE_ASSOCALPHA ? value : (value * alpha + 127) / 255;
            };
            *to++ = covered(TIFFGetR(shade)) | covered(TIFFGetG(shade)) << 8 |
                    covered(TIFFGetB(shade)) << 16 | alpha << 24;
        }
}

// The pixels as they are stored, from the first row on: red, green, blue, alpha (multiplied in), or four
// inks.
bool readPixels(TIFF* tiff, bool asInks, std::vector<std::uint8_t>& pixels) {
    char reason[1024];
    TIFFRGBAImage reader;
    if (!TIFFRGBAImageOK(tiff, reason) || !TIFFRGBAImageBegin(&reader, tiff, 1, reason)) return false;
    // With both orientations equal the library flips nothing. The turning is left to readTiff,
    // which knows all eight cases.
    reader.orientation = reader.req_orientation = ORIENTATION_TOPLEFT;
    // Only after TIFFRGBAImageBegin, which chooses routines itself. The two members share their
    // memory, so just the one that fits isContig may be set.
    if (asInks && reader.isContig) reader.put.contig = keepInks;
    if (asInks && !reader.isContig) reader.put.separate = keepSeparateInks;
    // Samples of less than a byte stay with the library, as coverShades steps by whole bytes.
    if (reader.alpha && reader.isContig && (reader.BWmap || reader.PALmap) && reader.bitspersample >= 8)
        reader.put.contig = coverShades;
    pixels.resize(std::size_t(4) * reader.width * reader.height);
    const bool isRead = TIFFRGBAImageGet(&reader, reinterpret_cast<std::uint32_t*>(pixels.data()),
                                         reader.width, reader.height);
    // Frees what the beginning allocated, whether or not the pixels could be read.
    TIFFRGBAImageEnd(&reader);
    return isRead;
}

// Smaller copies of a page, and what covers parts of it, are none.
bool hasMorePages(TIFF* tiff) {
    // Goes on from the current directory and leaves the library at another, so whatever is wanted
    // of the first page must be fetched before.
    while (TIFFReadDirectory(tiff)) {
        // Set anew for each directory, because a missing tag leaves it untouched.
        std::uint32_t type = 0;
        TIFFGetField(tiff, TIFFTAG_SUBFILETYPE, &type);
        if (!(type & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK))) return true;
    }
    return false;
}

QImageIOHandler::Transformations turnsOf(std::uint16_t orientation) {
    using enum QImageIOHandler::Transformation;
    // Indexed by the tag's value, which runs from 1 to 8; the entry for 0 only fills the place. A
    // value of 6, for example, is a quarter turn. Values beyond the table turn nothing.
    constexpr QImageIOHandler::Transformation turns[] = {
        TransformationNone,     TransformationNone,
        TransformationMirror,   TransformationRotate180,
        TransformationFlip,     TransformationFlipAndRotate90,
        TransformationRotate90, TransformationMirrorAndRotate90,
        TransformationRotate270};
    return orientation < std::size(turns) ? turns[orientation] : TransformationNone;
}

}  // namespace

bool isTiff(std::string_view contents) {
    using namespace std::string_view_literals;
    // The byte order, then 42 for the classic format or 43 for the one with 64-bit offsets. The
    // literals need their sv: as plain strings they would end at the zero byte.
    return contents.starts_with("II*\0"sv) || contents.starts_with("MM\0*"sv) ||
           contents.starts_with("II+\0"sv) || contents.starts_with("MM\0+"sv);
}

Status readTiff(const std::string& contents, ImageFile& result) {
    // Declared before the handle, so that it is still there when the library closes.
    Contents file(contents);
    // Not mapped: without functions for that tiffio reads.
    const Tiff tiff = openTiff(file, "rm");
    std::uint32_t width = 0, height = 0;
    if (!tiff || !TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width) ||
        !TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height) || !sizeIsReasonable(width, height))
        return DamagedContents;
    if (!fitsMemory(width, height)) return OutOfMemory;

    std::uint16_t photometric = PHOTOMETRIC_RGB;
    TIFFGetField(tiff.get(), TIFFTAG_PHOTOMETRIC, &photometric);
    std::uint32_t length = 0;
    const std::uint8_t* profile = nullptr;
    ColourSpace space;
    if (TIFFGetField(tiff.get(), TIFFTAG_ICCPROFILE, &length, &profile))
        space = spaceFrom({profile, length},
                          photometric == PHOTOMETRIC_SEPARATED ? ColourModel::Cmyk : ColourModel::Rgb);
    // Inks are kept only if a profile has given a space for them. Otherwise the library makes red,
    // green and blue of them.
    const bool inks = space.model() == ColourModel::Cmyk;
    std::vector<std::uint8_t> pixels;
    if (!readPixels(tiff.get(), inks, pixels)) return DamagedContents;

    ImageFile read;
    float x = 0, y = 0;
    std::uint16_t unit = RESUNIT_INCH, orientation = ORIENTATION_TOPLEFT;
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_RESOLUTIONUNIT, &unit);
    // 300 to the inch make 300 / 0.0254, about 11811 to the metre. Without a real unit the factor
    // is 0, the test below fails, and the resolution stays unset.
    const double unitsPerMetre = unit == RESUNIT_INCH ? 1 / 0.0254 : unit == RESUNIT_CENTIMETER ? 100 : 0;
    if (TIFFGetField(tiff.get(), TIFFTAG_XRESOLUTION, &x) &&
        TIFFGetField(tiff.get(), TIFFTAG_YRESOLUTION, &y) && x * unitsPerMetre > 0 && y * unitsPerMetre > 0) {
        read.pixelsPerMetreX = x * unitsPerMetre;
        read.pixelsPerMetreY = y * unitsPerMetre;
    }
    read.grey = photometric == PHOTOMETRIC_MINISBLACK || photometric == PHOTOMETRIC_MINISWHITE;

    bool opaque = true;
    // Stops at the first pixel that isn't opaque. For inks the fourth byte is black, but then the
    // form below doesn't ask for the answer.
    for (std::size_t i = 3; opaque && i < pixels.size(); i += 4) opaque = pixels[i] == 255;
    const PixelLayout layout{.width = static_cast<int>(width),
                             .height = static_cast<int>(height),
                             .form = inks     ? PixelForm::Cmyk
                                     : opaque ? PixelForm::Rgbx
                                              : PixelForm::RgbaPremultiplied};
    read.image = Image::owning(std::move(pixels), layout, space);
    // Must be read before hasMorePages moves on to another directory.
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_ORIENTATION, &orientation);
    turnUpright(read, turnsOf(orientation));
    read.hasMorePages = hasMorePages(tiff.get());
    result = std::move(read);
    return NoError;
}

Status writeTiff(const std::filesystem::path& target, const Image& image, const TiffSettings& settings) {
    const bool alpha = showsAlpha(image);
    const std::uint16_t samples = alpha ? 4 : 3;
    // Alpha isn't multiplied in here, which is what the tag for the extra sample says further
    // down.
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
        // The predictor belongs to the compression, and the library knows its tag only once that
        // is set.
        TIFFSetField(out, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
        // The default depends on the length of a row, so the width, the bits and the samples have
        // to be set first.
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
            // Asked before each row. A cancelled file is marked as failed, which ends the loop at
            // once; a row that can't be written ends it at the next check.
            if (settings.keepsGoing && !settings.keepsGoing()) file.fail(UserCancelled);
            if (file.status()) break;
            if (TIFFWriteScanline(out, row.data(), y) < 0) file.fail(InputOutputError);
        }
        // Done explicitly, because closing the handle reports no errors.
        if (!TIFFFlush(out)) file.fail(InputOutputError);
    }
    return file.commit();
}

}  // namespace Platform::Internal
