/*
 * Decodes a JPEG of four components into CMYK rows with the colour space of its embedded profile.
 * The reader wraps each decoding call in a step that turns the library's error into false; the
 * header is read on construction, then come the profile, the start and the rows from top to
 * bottom. Any failure gives an empty image.
 */
#include "platform/internal/printphoto.h"

#include <cstdio>
// Wants stdio.
#include <jpeglib.h>

#include <csetjmp>
#include <cstdlib>

#include "platform/internal/encode.h"

namespace Platform::Internal {

namespace {

// The library ends a call that fails by a long jump: over nothing that wants destroying. A step that returns
// false has failed.
class PhotoReader {
public:
    explicit PhotoReader(const std::string& photo) {
        jpeg_.err = jpeg_std_error(&errors_);
        errors_.error_exit = [](j_common_ptr jpeg) {
            std::longjmp(static_cast<PhotoReader*>(jpeg->client_data)->failed_, 1);
        };
        errors_.emit_message = [](j_common_ptr, int) {};
        // Set before the decompressor is created, which keeps this pointer and the error handler
        // while it clears the rest. An error can come from that very call.
        jpeg_.client_data = this;
        hasBegun_ = step([&] {
            jpeg_create_decompress(&jpeg_);
            jpeg_mem_src(&jpeg_, reinterpret_cast<const unsigned char*>(photo.data()), photo.size());
            constexpr int profiles = JPEG_APP0 + 2;
            // Must precede the reading of the header, or the markers with the profile are skipped.
            // The memory source doesn't copy the photo, so the string has to outlive the reader.
            jpeg_save_markers(&jpeg_, profiles, 0xFFFF);
            jpeg_read_header(&jpeg_, TRUE);
        });
    }
    ~PhotoReader() {
        std::free(profile_);
        jpeg_destroy_decompress(&jpeg_);
    }
    PhotoReader(const PhotoReader&) = delete;
    PhotoReader& operator=(const PhotoReader&) = delete;

    bool hasInks() const { return hasBegun_ && jpeg_.num_components == 4; }
    int width() const { return int(jpeg_.image_width); }
    int height() const { return int(jpeg_.image_height); }

    std::span<const std::uint8_t> profile() {
        unsigned size = 0;
        if (!profile_ && !step([&] { jpeg_read_icc_profile(&jpeg_, &profile_, &size); })) return {};
        return {profile_, size};
    }
    bool start() {
        return step([&] {
            // Between header and start: the header sets a default that this replaces, and the
            // start fixes the choice.
            jpeg_.out_color_space = JCS_CMYK;
            jpeg_start_decompress(&jpeg_);
        });
    }
    bool readRow(std::uint8_t* inks) {
        if (!step([&] { jpeg_read_scanlines(&jpeg_, &inks, 1); })) return false;
        if (!jpeg_.saw_Adobe_marker) return true;
        for (std::uint8_t* const end = inks + std::size_t(4) * jpeg_.image_width; inks != end; inks++)
            *inks = std::uint8_t(255 - *inks);  // Adobe's programs store what is left white
        return true;
    }

private:
    template <class Call>
    bool step(const Call& call) {
        // Set anew for each call, because a long jump may only go to a function that is still
        // running. A single setjmp in the constructor would be stale by the first row.
        if (setjmp(failed_)) return false;
        call();
        return true;
    }

    jpeg_decompress_struct jpeg_ = {};
    jpeg_error_mgr errors_ = {};
    std::jmp_buf failed_;
    bool hasBegun_ = false;
    JOCTET* profile_ = nullptr;
};

}  // namespace

Image readInks(const std::string& photo, const KeepsGoing& keepsGoing) {
    PhotoReader reader(photo);
    if (!reader.hasInks()) return {};
    const ColourSpace space = spaceFrom(reader.profile(), ColourModel::Cmyk);
    if (space.isDeviceRgb() || !reader.start()) return {};
    // Widened before multiplying: 30000 by 20000 pixels need 2,400,000,000 bytes, more than an int
    // holds.
    const std::size_t rowBytes = std::size_t(4) * std::size_t(reader.width());
    std::vector<std::uint8_t> inks(rowBytes * std::size_t(reader.height()));
    // Asked before each row, so giving up costs at most one row more; the rows read so far are
    // dropped.
    for (int y = 0; y < reader.height(); y++)
        if (!keepsGoing() || !reader.readRow(&inks[std::size_t(y) * rowBytes])) return {};
    return Image::owning(std::move(inks), {reader.width(), reader.height(), PixelForm::Cmyk}, space);
}

}  // namespace Platform::Internal
