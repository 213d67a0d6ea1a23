#include "tvlmain/vumofile/planereader.h"

#include <algorithm>
#include <cstring>

#include "toolkit/progress.h"
#include "tvlmain/document/tilebitmap.h"
#include "tvlmain/vumofile/inorder.h"
#include "tvlmain/vumofile/opendirectory.h"
#include "tvlmain/vumofile/vumoformat.h"

namespace {

constexpr std::int64_t RunBytes = 1 << 20;  // what one thread takes on at a time

// How the file divides the image: into tiles or strips, here both called pieces.
struct Pieces {
    explicit Pieces(const OpenDirectory& directory)
        : tiled(TIFFIsTiled(directory.get())),
          imageWidth(directory.tag<std::uint32_t>(TIFFTAG_IMAGEWIDTH)),
          imageHeight(directory.tag<std::uint32_t>(TIFFTAG_IMAGELENGTH)),
          width(tiled ? directory.tag<std::uint32_t>(TIFFTAG_TILEWIDTH) : imageWidth),
          height(tiled ? directory.tag<std::uint32_t>(TIFFTAG_TILELENGTH)
                       : std::min<std::int64_t>(directory.tag<std::uint32_t>(TIFFTAG_ROWSPERSTRIP),
                                                imageHeight)),
          pixelBytes(directory.tag<std::uint16_t>(TIFFTAG_BITSPERSAMPLE) / 8 *
                     directory.tag<std::uint16_t>(TIFFTAG_SAMPLESPERPIXEL)),
          bytes(tiled ? TIFFTileSize(directory.get()) : TIFFStripSize(directory.get())) {
        // Planes of single samples and reduced colour come in smaller pieces.
        if (width == 0 || height == 0 || bytes / width / height < pixelBytes) throw PStatusSet(UnknownLayout);
    }

    std::int64_t x(std::int64_t piece) const { return tiled ? piece % across() * width : 0; }
    std::int64_t y(std::int64_t piece) const { return (tiled ? piece / across() : piece) * height; }
    std::int64_t across() const { return (imageWidth - 1) / width + 1; }

    bool tiled;
    std::int64_t imageWidth, imageHeight, width, height;
    std::int64_t pixelBytes, bytes;
};

bool CanHold(PixelKind kind, int bitsPerSample) {
    if (kind == PixelKind::Depth) return bitsPerSample == 32;
    return bitsPerSample == 8 || (kind == PixelKind::Material && bitsPerSample == 16);
}

void CopyPixels(char* to, int toBytes, const char* from, int fromBytes, int count) {
    if (fromBytes == toBytes) {
        std::memcpy(to, from, std::size_t(count) * toBytes);
    } else if (fromBytes == 3) {  // colour without alpha
        for (; count > 0; --count, to += toBytes, from += fromBytes) {
            std::memcpy(to, from, 3);
            to[3] = '\xFF';
        }
    } else {  // material ids of one byte
        for (; count > 0; --count, to += toBytes, from += fromBytes) {
            const std::uint16_t id = static_cast<std::uint8_t>(*from);
            std::memcpy(to, &id, sizeof id);
        }
    }
}

}  // namespace

void PlaneReader::copyRow(TileBitmap& plane, int x, int y, int width, const char* pixels,
                          int pixelBytes) const {
    if (stackedFaces) {
        x += y / plane.height() * plane.height();
        y %= plane.height();
    }
    TileHandle holder;
    while (width > 0) {
        int tile;
        void* const to = plane.pixelForWrite(x, y, holder, &tile);
        const int count = std::min(width, plane.geometry().rowLength(tile) - (x & plane.geometry().maskX));
        CopyPixels(static_cast<char*>(to), plane.bytesPerPixel(), pixels, pixelBytes, count);
        x += count;
        width -= count;
        pixels += std::size_t(count) * pixelBytes;
    }
}

void PlaneReader::read(const TiffDirectory& directory, int samples, TileBitmap& plane) const {
    const OpenDirectory open(file_, input_, directory);
    if (open.tag<std::uint16_t>(TIFFTAG_SAMPLESPERPIXEL) != samples ||
        !CanHold(plane.kind(), open.tag<std::uint16_t>(TIFFTAG_BITSPERSAMPLE)))
        throw PStatusSet(UnknownLayout);
    const Pieces pieces(open);

    // Nothing gets memory before it is clear that the file can hold that much.
    std::vector<std::uint32_t> stored;
    const std::uint32_t count = pieces.tiled ? TIFFNumberOfTiles(open.get()) : TIFFNumberOfStrips(open.get());
    for (std::uint32_t piece = 0; piece < count; ++piece) {
        if (TIFFGetStrileOffset(open.get(), piece) == 0) continue;
        const std::uint64_t packed = TIFFGetStrileByteCount(open.get(), piece);
        input_.claim(packed);
        const std::int64_t rows = std::min(pieces.height, pieces.imageHeight - pieces.y(piece));
        if (pieces.width * rows * pieces.pixelBytes / MostPacked > std::int64_t(packed))
            throw PStatusSet(ReadFailed);
        stored.push_back(piece);
    }

    const std::size_t perRun = std::max<std::int64_t>(1, RunBytes / pieces.bytes);
    const auto readRun = [&](int run) {
        const std::size_t first = run * perRun, end = std::min(first + perRun, stored.size());
        return [&, first, end] {
            const OpenDirectory own(file_, input_, directory);
            std::vector<char> pixels(pieces.bytes * (end - first));
            const auto readPiece = pieces.tiled ? TIFFReadEncodedTile : TIFFReadEncodedStrip;
            for (std::size_t i = first; i < end; ++i)
                if (readPiece(own.get(), stored[i], &pixels[(i - first) * pieces.bytes], pieces.bytes) < 0)
                    throw PStatusSet(ReadFailed);
            return pixels;
        };
    };
    const auto takeRun = [&](int run, const std::vector<char>& pixels) {
        for (std::size_t i = 0; i < pixels.size() / pieces.bytes; ++i) {
            const std::size_t number = run * perRun + i;
            if (!SetProgress(double(number) / double(stored.size()))) throw PStatusSet(Cancelled);
            const std::int64_t x = pieces.x(stored[number]), y = pieces.y(stored[number]);
            const auto width = static_cast<int>(std::min(pieces.width, pieces.imageWidth - x));
            const std::int64_t rows = std::min(pieces.height, pieces.imageHeight - y);
            for (std::int64_t row = 0; row < rows; ++row)
                copyRow(plane, static_cast<int>(x), static_cast<int>(y + row), width,
                        &pixels[i * pieces.bytes + row * pieces.width * pieces.pixelBytes],
                        static_cast<int>(pieces.pixelBytes));
        }
    };
    RunInOrder(static_cast<int>((stored.size() + perRun - 1) / perRun), readRun, takeRun);

    if (panorama) plane.copyCubeFaceEdges(plane.height());
    plane.releaseZeroTiles();
}
