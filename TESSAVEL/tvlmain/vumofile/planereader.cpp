/*
 * Decodes the pixels of one TIFF directory into the tiles of a plane. `read` first checks the
 * layout and the packed size of each stored piece, and only then divides the pieces into runs.
 * Each run is decoded through a directory of its own: a piece that matches a tile of the plane
 * goes straight into it, the others into buffers that takeRun copies over row by row. What
 * concerns the plane as a whole waits until the runs are done.
 */
#include "tvlmain/vumofile/planereader.h"

#include <algorithm>
#include <cstring>

#include "toolkit/progress.h"
#include "tvlmain/vumofile/opendirectory.h"
#include "zuvcore/parallel.h"
#include "zuvvumo/tilebitmap.h"
#include "zuvvumo/vumoformat.h"

namespace {

constexpr std::int64_t RunBytes = 1 << 20;  // what one thread takes on at a time

// How the file divides the image: into tiles or strips, here both called pieces.
struct Pieces {
    // The division finds the bytes that a piece has for each pixel. A 256 by 256 tile of three
    // 8-bit samples has 196608, which gives 3; with its samples in separate planes it has 65536,
    // which gives 1 and is refused.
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
    // Rounds up, so that a partly filled last column counts. An image 1000 wide with tiles of 256
    // has 4 across, and piece 5 starts at x 256, y 256.
    std::int64_t across() const { return (imageWidth - 1) / width + 1; }

    // The plane's tile that has just these pixels, in the same form; -1 for none.
    int tileOf(std::int64_t piece, const TileBitmap& plane) const {
        const int tile = plane.geometry().tileAt(static_cast<int>(x(piece)), static_cast<int>(y(piece)));
        const TileArea area = plane.geometry().area(tile);
        // The library writes a whole piece, padding included, so the tile must agree in corner,
        // size and bytes per pixel, or rows would land in the wrong place.
        const bool same = area.x == x(piece) && area.y == y(piece) && area.width == width &&
                          area.height == height && pixelBytes == plane.bytesPerPixel() &&
                          bytes == width * height * pixelBytes;
        return same ? tile : -1;
    }

    // The initialisers of the constructor read members declared before them, so this order has to
    // stay.
    bool tiled;
    std::int64_t imageWidth, imageHeight, width, height;
    std::int64_t pixelBytes, bytes;
};

// What one thread reads. Pieces that are tiles of the document go straight there, the others into memory of
// their own.
struct Run {
    void read(const OpenDirectory& directory, const Pieces& of) {
        pixels.resize(pieces.size());
        const auto readPiece = of.tiled ? TIFFReadEncodedTile : TIFFReadEncodedStrip;
        for (std::size_t i = 0; i < pieces.size(); ++i) {
            // Left unset, since the library fills it. A last strip can be shorter, but takeRun
            // copies only the rows inside the image.
            if (!tiles[i]) pixels[i] = std::make_unique_for_overwrite<char[]>(of.bytes);
            void* const to = tiles[i] ? static_cast<void*>(tiles[i]->data()) : pixels[i].get();
            if (readPiece(directory.get(), pieces[i], to, of.bytes) < 0) throw PStatusSet(ReadFailed);
        }
    }

    std::vector<std::uint32_t> pieces;
    std::vector<TileHandle> tiles;
    std::vector<std::unique_ptr<char[]>> pixels;
};

bool CanHold(PixelKind kind, int bitsPerSample) {
    if (kind == PixelKind::Depth) return bitsPerSample == 32;
    return bitsPerSample == 8 || (kind == PixelKind::Material && bitsPerSample == 16);
}

void CopyPixels(char* to, int toBytes, const char* from, int fromBytes, int count) {
    // Relies on the checks in `read`: once the sizes differ, three bytes can only be colour, and
    // what remains is ids to be widened.
    if (fromBytes == toBytes) {
        std::memcpy(to, from, std::size_t(count) * toBytes);
    } else if (fromBytes == 3) {  // colour without alpha
        for (; count > 0; --count, to += toBytes, from += fromBytes) {
            std::memcpy(to, from, 3);
            to[3] = '\xFF';
        }
    } else {  // material ids of one byte
        for (; count > 0; --count, to += toBytes, from += fromBytes) {
            // By way of an unsigned byte, as a signed char would turn id 200 into 65480.
            const std::uint16_t id = static_cast<std::uint8_t>(*from);
            std::memcpy(to, &id, sizeof id);
        }
    }
}

}  // namespace

void PlaneReader::copyRow(TileBitmap& plane, int x, int y, int width, const char* pixels,
                          int pixelBytes) const {
    // The file has the faces one below the other, the plane side by side. With faces 512 high, row
    // 1030 is row 6 of the third face, so x grows by 1024.
    if (stackedFaces) {
        x += y / plane.height() * plane.height();
        y %= plane.height();
    }
    TileHandle holder;
    while (width > 0) {
        int tile;
        void* const to = plane.pixelForWrite(x, y, holder, &tile);
        // Goes up to the end of the tile's row at most. With maskX 255 and a row length of 256, x
        // 300 is 44 into its tile and leaves 212 pixels.
        const int count = std::min(width, plane.geometry().rowLength(tile) - (x & plane.geometry().maskX));
        CopyPixels(static_cast<char*>(to), plane.bytesPerPixel(), pixels, pixelBytes, count);
        x += count;
        width -= count;
        pixels += std::size_t(count) * pixelBytes;
    }
}

void PlaneReader::read(const TiffDirectory& directory, int samples, TileBitmap& plane) const {
    const OpenDirectory open(file_, input_, directory);
    // Has to come before Pieces, whose sum of bytes per pixel divides the bits by 8 and needs
    // whole bytes.
    if (open.tag<std::uint16_t>(TIFFTAG_SAMPLESPERPIXEL) != samples ||
        !CanHold(plane.kind(), open.tag<std::uint16_t>(TIFFTAG_BITSPERSAMPLE)))
        throw PStatusSet(UnknownLayout);
    const Pieces pieces(open);

    // Nothing gets memory before it is clear that the file can hold that much.
    std::vector<std::uint32_t> stored;
    const std::uint32_t count = pieces.tiled ? TIFFNumberOfTiles(open.get()) : TIFFNumberOfStrips(open.get());
    for (std::uint32_t piece = 0; piece < count; ++piece) {
        // A piece without an offset isn't stored in the file; the plane keeps what it has there.
        if (TIFFGetStrileOffset(open.get(), piece) == 0) continue;
        const std::uint64_t packed = TIFFGetStrileByteCount(open.get(), piece);
        input_.claim(packed);
        const std::int64_t rows = std::min(pieces.height, pieces.imageHeight - pieces.y(piece));
        // A piece that would unpack to more than MostPacked times its packed bytes counts as
        // broken. Rows below the image are left out of the sum, as the last strip needn't have
        // them.
        if (pieces.width * rows * pieces.pixelBytes / MostPacked > std::int64_t(packed))
            throw PStatusSet(ReadFailed);
        stored.push_back(piece);
    }

    // Tiles of 262144 bytes go 4 to a run, so 10 of them make runs of 4, 4 and 2. A piece larger
    // than RunBytes gets a run to itself.
    const std::size_t perRun = std::max<std::int64_t>(1, RunBytes / pieces.bytes);
    const auto readRun = [&](int number) {
        Run run;
        const std::size_t first = number * perRun;
        run.pieces.assign(&stored[first], &stored[first] + std::min(perRun, stored.size() - first));
        run.tiles.resize(run.pieces.size());
        // With stacked faces a piece's place in the file isn't its place in the plane, so all
        // pieces take the way through copyRow.
        if (!stackedFaces)
            for (std::size_t i = 0; i < run.pieces.size(); ++i)
                if (const int tile = pieces.tileOf(run.pieces[i], plane); tile >= 0)
                    plane.tileForOverwrite(tile, run.tiles[i]);
        return [&, run = std::move(run)]() mutable {
            // A TIFF handle keeps the state of its decoder and can't serve two threads at once,
            // hence one for each run.
            run.read(OpenDirectory(file_, input_, directory), pieces);
            return std::move(run);
        };
    };
    const auto takeRun = [&](int number, const Run& run) {
        // A false result ends the read with Cancelled, and the plane may be partly filled by then.
        if (!SetProgress(double(number * perRun) / double(stored.size()))) throw PStatusSet(Cancelled);
        for (std::size_t i = 0; i < run.pieces.size(); ++i) {
            if (run.tiles[i]) continue;
            const std::int64_t x = pieces.x(run.pieces[i]), y = pieces.y(run.pieces[i]);
            // Cuts off the padding at the right: of a 256 wide tile at x 768 in an image 1000
            // wide, 232 pixels count. The source still advances by the full width of the piece for
            // each row.
            const auto width = static_cast<int>(std::min(pieces.width, pieces.imageWidth - x));
            const std::int64_t rows = std::min(pieces.height, pieces.imageHeight - y);
            for (std::int64_t row = 0; row < rows; ++row)
                copyRow(plane, static_cast<int>(x), static_cast<int>(y + row), width,
                        &run.pixels[i][row * pieces.width * pieces.pixelBytes],
                        static_cast<int>(pieces.pixelBytes));
        }
    };
    RunInOrder(static_cast<int>((stored.size() + perRun - 1) / perRun), readRun, takeRun);

    // Comes after the last run, since edges copied earlier could miss pixels that were yet to be
    // read.
    if (panorama) plane.copyCubeFaceEdges(plane.height());
    plane.releaseZeroTiles();
}
