/*
 * Compresses the tiles of a plane and puts the finished bytes into an open TIFF directory.
 * WritePlane lists the tiles to store, AlikeTiles picks one of those that share their memory, and
 * the picked ones are split into runs. A Run encodes its tiles into a TIFF of its own in memory, a
 * MemoryFile, and the resulting strings go through AlikeTiles into the real file as raw tiles.
 * Both files take their tags from the same PlaneTags, because the raw bytes can be read only where
 * compression, predictor and tile size agree.
 */
#include "tvlmain/vumofile/planewriter.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "platform/tiffstream.h"
#include "toolkit/progress.h"
#include "zuvcore/parallel.h"
#include "zuvvumo/tilebitmap.h"
#include "zuvvumo/vumoformat.h"

namespace {

constexpr int RunBytes = 1 << 20;  // what one thread takes on at a time

// How the pixels of a plane look to other programs.
struct PlaneTags {
    // The layout follows from the kind: a pixel takes 4 bytes for Rgba, or 3 if it is laid over
    // white, 4 for Depth, 2 for Material and 1 for ByteAlpha. Other kinds end in NotStorable
    // before a tag is set.
    PlaneTags(const TileBitmap& plane, bool lzw, bool overWhite)
        : geometry(plane.geometry()), planeBytes(plane.bytesPerPixel()), compressed(lzw) {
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
        // Depth and Material keep -1 and get neither tag; without a count, TIFF takes a pixel to
        // have one sample.
        if (photometric >= 0) {
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, photometric);
            TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, samples);
        }
        const std::uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        if (samples == 4) TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
        if (compressed) TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
        // In libtiff the predictor belongs to the codec, so the compression has to be set before
        // it.
        if (compressed && differences) TIFFSetField(tiff, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, geometry.width);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, geometry.height);
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, geometry.tileWidth);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, geometry.tileHeight);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    }

    int pixelBytes() const { return bits / 8 * samples; }
    // Whether a tile in memory is just what the file holds.
    bool fits(const TileArea& area) const {
        // Tiles at the right and lower edges may be cut to the image, and Rgba over white has 3
        // bytes in the file for 4 in memory; both must go through FillTile.
        return area.width == geometry.tileWidth && area.height == geometry.tileHeight &&
               planeBytes == pixelBytes();
    }
    int tileBytes() const { return geometry.tileWidth * geometry.tileHeight * pixelBytes(); }

    const TileGeometry geometry;
    const int planeBytes;  // of a pixel in memory
    const bool compressed;
    int bits = 8, samples = 1;
    int photometric = -1;  // none
    bool differences = true;
};

// A tile as the file holds it: full size, what lies outside the image zero.
void FillTile(std::vector<char>& tile, const char* from, const TileArea& area, const PlaneTags& tags) {
    tile.assign(tags.tileBytes(), 0);
    char* to = tile.data();
    // Rows in memory are as wide as the area, not the tile. With tiles 16 wide, an area 4 wide and
    // 4 bytes a pixel, the source moves on by 16 bytes a row and the target by 64.
    const std::size_t fromRow = std::size_t(area.width) * tags.planeBytes;
    const std::size_t toRow = std::size_t(tags.geometry.tileWidth) * tags.pixelBytes();
    for (int y = 0; y < area.height; ++y, from += fromRow, to += toRow) {
        if (tags.pixelBytes() == tags.planeBytes) {
            std::memcpy(to, from, fromRow);
        } else {
            // The sizes differ just for Rgba over white, so the source can be read as RgbaPixel.
            const auto* pixels = reinterpret_cast<const RgbaPixel*>(from);
            std::transform(pixels, pixels + area.width, reinterpret_cast<RgbPixel*>(to), OverWhite);
        }
    }
}

// A file in memory, of which only what was written since the last take is kept.
class MemoryFile {
public:
    std::size_t read(void*, std::size_t) { return 0; }
    bool write(const void* from, std::size_t count) {
        // Overwrites what is held from the position on and appends the rest: with 10 bytes held
        // and the position at 8, writing 5 leaves 13.
        bytes_.replace(position_ - start_, count, static_cast<const char*>(from), count);
        position_ += count;
        return true;
    }
    bool seek(std::uint64_t position) {
        // Bytes already taken can't be reached again, and no gap may arise behind the end.
        const bool held = start_ <= position && position <= size();
        if (held) position_ = position;
        return held;
    }
    std::uint64_t position() const { return position_; }
    std::uint64_t size() const { return start_ + bytes_.size(); }

    std::string take() {
        // Positions go on counting after a take, since the library remembers them as offsets in
        // the file.
        start_ += bytes_.size();
        return std::exchange(bytes_, {});
    }

private:
    std::string bytes_;
    std::uint64_t start_ = 0, position_ = 0;
};

// What one thread turns into the bytes that the file is to hold.
struct Run {
    void encode(const PlaneTags& tags) {
        MemoryFile file;
        // Declared after the file, so that it is closed first, while the file it writes to still
        // exists.
        const Platform::Tiff tiff = Platform::openTiff(file, "w");
        if (!tiff) throw PStatusSet(WriteFailed);
        tags.set(tiff.get());
        std::vector<char> filled;
        for (std::size_t i = 0; i < tiles.size(); ++i) {
            const TileArea area = tags.geometry.area(numbers[i]);
            char* pixels = reinterpret_cast<char*>(tiles[i]->data());  // the library doesn't write there
            if (!tags.fits(area)) {
                FillTile(filled, pixels, area, tags);
                pixels = filled.data();
            }
            // Drops what was written before, such as the header, so that the next take gives the
            // bytes of this tile alone.
            file.take();
            // The number here is the place in the run; the tile gets its number in the plane when
            // WritePlane writes it raw.
            if (TIFFWriteEncodedTile(tiff.get(), i, pixels, tags.tileBytes()) < 0)
                throw PStatusSet(WriteFailed);
            encoded.push_back(file.take());
        }
    }

    std::vector<int> numbers;
    std::vector<TileHandle> tiles;
    std::vector<std::string> encoded;
};

// Which tiles are the same one in memory, as all are where nobody has painted: they are encoded once.
class AlikeTiles {
public:
    AlikeTiles(const TileBitmap& plane, const std::vector<int>& tiles) {
        std::map<std::tuple<const TileBitmapTile*, int, int>, std::size_t> seen;
        for (std::size_t place = 0; place < tiles.size(); ++place) {
            const TileArea area = plane.geometry().area(tiles[place]);
            // The size belongs to the key: the same memory at the edge of the image is padded and
            // gives other bytes.
            const auto [found, isNew] =
                seen.try_emplace({plane.tileAt(tiles[place]).get(), area.width, area.height}, place);
            // For the tiles A B A, toEncode_ becomes 0 1, first becomes 0 1 0, and last becomes 2
            // 1 2.
            if (isNew) toEncode_.push_back(place);
            first.push_back(found->second);
            last.push_back(place);
            last[found->second] = place;
        }
        encoded.resize(tiles.size());
    }

    // The first of each, as places in the list.
    const std::vector<std::size_t>& toEncode() const { return toEncode_; }
    void keep(std::size_t place, std::string bytes) { encoded[place] = std::move(bytes); }
    std::string take(std::size_t place) {
        std::string& bytes = encoded[first[place]];
        // Copies while a later place still needs the bytes and moves them out at the last one,
        // which frees them early. So places must be taken in rising order, once each.
        return place == last[first[place]] ? std::move(bytes) : bytes;
    }

private:
    std::vector<std::size_t> toEncode_, first, last;
    std::vector<std::string> encoded;
};

}  // namespace

bool WritePlane(TIFF* tiff, const TileBitmap& plane, const TileBitmap* reference, bool compressed,
                bool overWhite) {
    const PlaneTags tags(plane, compressed, overWhite);
    tags.set(tiff);

    std::vector<int> stored;
    for (int tile = 0; tile < plane.slotCount(); ++tile)
        if (!reference || !(plane.tileAt(tile) == reference->tileAt(tile))) stored.push_back(tile);
    AlikeTiles alike(plane, stored);

    const std::vector<std::size_t>& places = alike.toEncode();
    // At least one, as a tile may be larger than RunBytes. Tiles of 128 × 128 pixels with 4 bytes
    // each take 65536 bytes, so 16 make a run.
    const std::size_t perRun = std::max(1, RunBytes / tags.tileBytes());
    const auto encodeRun = [&](int number) {
        Run run;
        for (std::size_t i = number * perRun; i < std::min((number + 1) * perRun, places.size()); ++i) {
            run.numbers.push_back(stored[places[i]]);
            run.tiles.push_back(plane.tileAt(stored[places[i]]));
        }
        // The run carries handles to its tiles, but tags is held by reference and must outlive
        // this work.
        return [&tags, run = std::move(run)]() mutable {
            run.encode(tags);
            return std::move(run);
        };
    };
    std::size_t next = 0;  // to be written
    const auto writeRun = [&](int number, Run run) {
        if (!SetProgress(double(next) / double(stored.size()))) throw PStatusSet(Cancelled);
        const std::size_t first = number * perRun, end = first + run.encoded.size();
        for (std::size_t i = first; i < end; ++i) alike.keep(places[i], std::move(run.encoded[i - first]));
        // Goes on up to the first tile that a later run encodes, and so takes in repeats of tiles
        // already kept. For A A B A with one tile a run, places is 0 2: run 0 writes places 0 and
        // 1, run 1 writes 2 and 3. This needs the runs in their order.
        for (; next < (end < places.size() ? places[end] : stored.size()); ++next) {
            std::string bytes = alike.take(next);
            const auto count = static_cast<tmsize_t>(bytes.size());
            if (TIFFWriteRawTile(tiff, stored[next], bytes.data(), count) != count)
                throw PStatusSet(WriteFailed);
        }
    };
    // Rounded up: 17 places at 16 a run make 2 runs. With nothing to store there are no runs, and
    // the division by stored.size() isn't reached.
    RunInOrder(static_cast<int>((places.size() + perRun - 1) / perRun), encodeRun, writeRun);
    return stored.size() < std::size_t(plane.slotCount());
}
