#include "tvlmain/vumofile/planewriter.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "platform/tiffstream.h"
#include "toolkit/progress.h"
#include "tvlmain/document/tilebitmap.h"
#include "tvlmain/vumofile/inorder.h"
#include "tvlmain/vumofile/vumoformat.h"

namespace {

constexpr int RunBytes = 1 << 20;  // what one thread takes on at a time

// How the pixels of a plane look to other programs.
struct PlaneTags {
    PlaneTags(const TileBitmap& plane, bool lzw, bool overWhite)
        : geometry(plane.geometry()), compressed(lzw) {
        switch (plane.kind()) {
            case PixelKind::Rgba:
                samples = overWhite ? 3 : 4;
                photometric = PHOTOMETRIC_RGB;
                break;
            case PixelKind::Depth:
                bits = 32;
                break;
            case PixelKind::Material:
                bits = 16;
                differences = false;  // ids that follow each other have nothing in common
                break;
            case PixelKind::ByteAlpha:
                photometric = PHOTOMETRIC_MINISWHITE;
                break;
            default:
                throw PStatusSet(NotStorable);
        }
    }

    void set(TIFF* tiff) const {
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, bits);
        if (photometric >= 0) {
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, photometric);
            TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, samples);
        }
        const std::uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        if (samples == 4) TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
        if (compressed) TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
        if (compressed && differences) TIFFSetField(tiff, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, geometry.width);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, geometry.height);
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, geometry.tileWidth);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, geometry.tileHeight);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    }

    int pixelBytes() const { return bits / 8 * samples; }
    int tileBytes() const { return geometry.tileWidth * geometry.tileHeight * pixelBytes(); }

    const TileGeometry geometry;
    const bool compressed;
    int bits = 8, samples = 1;
    int photometric = -1;  // none
    bool differences = true;
};

// A tile as the file holds it: full size, what lies outside the image zero.
void FillTile(char* to, const TileBitmap& plane, int tile, const PlaneTags& tags) {
    const TileArea area = plane.geometry().area(tile);
    TileHandle holder;
    const char* from = static_cast<const char*>(plane.tileForRead(tile, holder));
    const std::size_t fromRow = std::size_t(area.width) * plane.bytesPerPixel();
    const std::size_t toRow = std::size_t(tags.geometry.tileWidth) * tags.pixelBytes();
    for (int y = 0; y < area.height; ++y, from += fromRow, to += toRow) {
        if (tags.pixelBytes() == plane.bytesPerPixel()) {
            std::memcpy(to, from, fromRow);
            continue;
        }
        const auto* pixels = reinterpret_cast<const RgbaPixel*>(from);
        std::transform(pixels, pixels + area.width, reinterpret_cast<RgbPixel*>(to), OverWhite);
    }
}

// A file in memory, to which the library appends.
struct MemoryFile {
    std::size_t read(void*, std::size_t) { return 0; }
    bool write(const void* from, std::size_t count) {
        bytes.replace(at, count, static_cast<const char*>(from), count);
        at += count;
        return true;
    }
    bool seek(std::uint64_t position) {
        at = position;
        return at <= bytes.size();
    }
    std::uint64_t position() const { return at; }
    std::uint64_t size() const { return bytes.size(); }

    std::string bytes;
    std::size_t at = 0;
};

// What the library makes of the tiles.
std::vector<std::string> Encode(const PlaneTags& tags, const std::string& tiles) {
    MemoryFile file;
    const Platform::Tiff tiff = Platform::openTiff(file, "w");
    if (!tiff) throw PStatusSet(WriteFailed);
    tags.set(tiff.get());
    std::vector<std::string> encoded;
    for (std::size_t at = 0; at < tiles.size(); at += tags.tileBytes()) {
        const std::size_t start = file.bytes.size();
        if (TIFFWriteEncodedTile(tiff.get(), encoded.size(), const_cast<char*>(&tiles[at]),
                                 tags.tileBytes()) < 0)
            throw PStatusSet(WriteFailed);
        encoded.push_back(file.bytes.substr(start));
    }
    return encoded;
}

}  // namespace

bool WritePlane(TIFF* tiff, const TileBitmap& plane, const TileBitmap* reference, bool compressed,
                bool overWhite) {
    const PlaneTags tags(plane, compressed, overWhite);
    tags.set(tiff);

    std::vector<int> stored;
    for (int tile = 0; tile < plane.slotCount(); ++tile)
        if (!reference || !(plane.tileAt(tile) == reference->tileAt(tile))) stored.push_back(tile);

    const int count = static_cast<int>(stored.size()), perRun = std::max(1, RunBytes / tags.tileBytes());
    const auto encodeRun = [&](int run) {
        const int first = run * perRun, end = std::min(first + perRun, count);
        std::string tiles(std::size_t(end - first) * tags.tileBytes(), '\0');
        for (int i = first; i < end; ++i)
            FillTile(&tiles[std::size_t(i - first) * tags.tileBytes()], plane, stored[i], tags);
        return [&tags, tiles = std::move(tiles)] { return Encode(tags, tiles); };
    };
    const auto writeRun = [&](int run, std::vector<std::string> encoded) {
        for (std::size_t i = 0; i < encoded.size(); ++i) {
            const int number = run * perRun + static_cast<int>(i);
            if (!SetProgress(double(number) / count)) throw PStatusSet(Cancelled);
            const auto bytes = static_cast<tmsize_t>(encoded[i].size());
            if (TIFFWriteRawTile(tiff, stored[number], encoded[i].data(), bytes) != bytes)
                throw PStatusSet(WriteFailed);
        }
    };
    RunInOrder((count + perRun - 1) / perRun, encodeRun, writeRun);
    return count < plane.slotCount();
}
