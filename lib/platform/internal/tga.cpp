/*
 * Reads TGA images, plain or run-length packed, into rows of four-byte pixels from the top left.
 * Header takes the fixed fields apart, and isTga judges by them whether the contents can be such
 * an image at all. readTga checks sizes before it allocates, then walks the stored pixels once,
 * turning each into a Colour and putting it where the header's flags say.
 */
#include "platform/internal/tga.h"

#include <algorithm>
#include <array>

#include "platform/internal/encode.h"

namespace Platform::Internal {

namespace {

using Colour = std::array<std::uint8_t, 4>;  // red, green, blue, alpha

struct Header {
    enum Kind { Indexed = 1, Coloured = 2, Grey = 3 };

    // Needs all 18 bytes to be there. Numbers of two bytes have the low one first: 128 and 2 make
    // 128 + 256 × 2 = 640.
    explicit Header(std::string_view head) {
        const auto byte = [&](std::size_t at) { return int(std::uint8_t(head[at])); };
        const auto word = [&](std::size_t at) { return byte(at) + 256 * byte(at + 1); };
        commentSize = byte(0);
        hasTable = byte(1);
        // The bit for 8 only says that the pixels are packed: 10 is kind 2, packed.
        kind = byte(2) & ~8;
        packed = byte(2) & 8;
        firstEntry = word(3);
        entries = hasTable ? word(5) : 0;
        entryBits = byte(7);
        width = word(12);
        height = word(14);
        bits = byte(16);
        flags = byte(17);
    }

    // With no signature to go by, the fields must fit one another. A table beside a coloured or
    // grey image is allowed, and is then just skipped.
    bool makesSense() const {
        const auto holdsColour = [](int count) {
            return count == 15 || count == 16 || count == 24 || count == 32;
        };
        const bool fits = kind == Indexed    ? hasTable && bits == 8 && holdsColour(entryBits)
                          : kind == Coloured ? holdsColour(bits)
                                             : kind == Grey && (bits == 8 || bits == 16);
        constexpr int interleaved = 0xC0;
        return fits && hasTable <= 1 && width > 0 && height > 0 && !(flags & interleaved);
    }

    int commentSize, hasTable, kind, firstEntry, entries, entryBits, width, height, bits, flags;
    bool packed;
};

int bytesFor(int bits) { return (bits + 7) / 8; }

// Serves pixels and table entries alike. Colours are stored with blue first; grey of 16 bits is a
// shade followed by its alpha.
Colour colourAt(std::string_view bytes, int bits, const Header& header) {
    const auto byte = [&](std::size_t at) { return std::uint8_t(bytes[at]); };
    if (header.kind == Header::Grey)
        return {byte(0), byte(0), byte(0), bits == 16 ? byte(1) : std::uint8_t(255)};
    if (bits >= 24) return {byte(2), byte(1), byte(0), bits == 32 ? byte(3) : std::uint8_t(255)};
    const int value = byte(0) + 256 * byte(1);
    // Stretches five bits to eight: 31 becomes 255, and 16 becomes 131.
    const auto part = [&](int shift) { return std::uint8_t((value >> shift & 31) * 255 / 31); };
    // The top bit counts as alpha only if the header announces exactly one bit of it; otherwise
    // the pixel is opaque.
    const bool tellsClear = bits == 16 && (header.flags & 15) == 1;
    return {part(10), part(5), part(0), std::uint8_t(tellsClear && !(value & 0x8000) ? 0 : 255)};
}

}  // namespace

bool isTga(std::string_view head) { return head.size() >= TgaHeaderSize && Header(head).makesSense(); }

// Expects contents that isTga has accepted, as the header isn't checked again here. The result is
// assigned at the very end, so a failure leaves it as it was.
Status readTga(std::string_view contents, ImageFile& result) {
    const Header header(contents);
    const std::size_t width = std::size_t(header.width), height = std::size_t(header.height);
    if (!sizeIsReasonable(width, height)) return DamagedContents;
    if (!fitsMemory(width, height)) return OutOfMemory;

    const std::size_t entrySize = std::size_t(bytesFor(header.entryBits)),
                      pixelSize = std::size_t(bytesFor(header.bits));
    const std::size_t table = TgaHeaderSize + std::size_t(header.commentSize);
    std::size_t at = table + std::size_t(header.entries) * entrySize;
    constexpr std::size_t longestRun = 128;
    // The fewest bytes the pixels can take: a packed run covers up to 128 pixels with a head and
    // one pixel. For 640 × 480 in 24 bits that is 2400 × 4 = 9600. Shorter contents are refused
    // before memory is taken for the pixels.
    const std::size_t least = header.packed ? (width * height + longestRun - 1) / longestRun * (1 + pixelSize)
                                            : width * height * pixelSize;
    if (contents.size() < at || contents.size() - at < least) return DamagedContents;

    const auto colour = [&] {
        if (header.kind != Header::Indexed) return colourAt(contents.substr(at), header.bits, header);
        // The index counts from firstEntry. One outside the table gives opaque black.
        const int entry = std::uint8_t(contents[at]) - header.firstEntry;
        if (entry < 0 || entry >= header.entries) return Colour{0, 0, 0, 255};
        return colourAt(contents.substr(table + std::size_t(entry) * entrySize), header.entryBits, header);
    };
    constexpr int fromTheRight = 16, fromTheTop = 32;
    std::vector<std::uint8_t> pixels(4 * width * height);
    bool isOpaque = true, isClear = true;
    std::size_t run = 0;  // pixels to come before the next head
    bool repeats = false;
    for (std::size_t i = 0; i < width * height; i++) {
        if (header.packed && run == 0) {
            if (at >= contents.size()) return DamagedContents;
            // A head of 131 means one pixel repeated 4 times, a head of 3 means 4 separate pixels.
            const int head = std::uint8_t(contents[at++]);
            repeats = head & 128;
            run = std::size_t(head & 127) + 1;
        }
        if (contents.size() < at + pixelSize) return DamagedContents;
        const Colour pixel = colour();
        // The count must go down before repeats is looked at. A repeated pixel is read again until
        // its run ends, and only then is it stepped over.
        if (!header.packed || --run == 0 || !repeats) at += pixelSize;

        // Unless flagged otherwise, rows come from the bottom up: in an image of 4 × 3, pixel 5
        // goes to column 1 of row 1.
        const std::size_t x = header.flags & fromTheRight ? width - 1 - i % width : i % width,
                          y = header.flags & fromTheTop ? i / width : height - 1 - i / width;
        std::ranges::copy(pixel, &pixels[4 * (y * width + x)]);
        isOpaque = isOpaque && pixel[3] == 255;
        isClear = isClear && pixel[3] == 0;
    }

    ImageFile read;
    read.grey = header.kind == Header::Grey;
    // Many programs leave the fourth byte empty.
    read.image =
        Image::owning(std::move(pixels), {.width = header.width,
                                          .height = header.height,
                                          .form = isOpaque || isClear ? PixelForm::Rgbx : PixelForm::Rgba});
    result = std::move(read);
    return NoError;
}

}  // namespace Platform::Internal
