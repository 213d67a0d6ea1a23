// Saving and opening a document of four full layers, against the TIFF library writing and reading the same
// planes with the same compression. "memory" is what opening takes at its peak, in times of the planes' own.
#include <tiffio.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <limits>
#include <string>
#include <vector>

#include "platform/safefile.h"
#include "ratio.h"
#include "tvlmain/document/document.h"
#include "tvlmain/vumofile/tessavelvumofile.h"

namespace {

constexpr int Width = 4000, Height = 3000;

class BenchmarkDocument : public VumoDocument {
    void setModified(bool) override {}
};

const std::filesystem::path Folder = std::filesystem::temp_directory_path();
const std::filesystem::path Saved = Folder / "benchmark.vmx", Plain = Folder / "benchmark.tif";

// Something like a photograph: smooth, with grain in the lowest bits. On the first tiles, or on all.
template <class Plane>
Zuv::Handle<Plane> Filled(const VumoDocument& document, int seed, int tiles) {
    const auto plane = Zuv::MakeHandle<Plane>(document);
    TileHandle holder;
    // The same seed gives the same grain in every run, so the compressed sizes and times stay
    // comparable.
    std::uint32_t random = std::uint32_t(seed) + 1;
    for (int tile = 0; tile < std::min(tiles, plane->slotCount()); ++tile) {
        const TileArea area = plane->geometry().area(tile);
        // The pixels of a tile lie without gaps, area.width to a row, so one pointer goes through
        // them all, in the narrower tiles at the edge too.
        auto* pixel = plane->tileForWrite(tile, holder);
        for (int y = area.y; y < area.y + area.height; ++y)
            for (int x = area.x; x < area.x + area.width; ++x, ++pixel) {
                random = random * 1664525 + 1013904223;
                // The two highest bits, a value from 0 to 3. In a generator of this kind the low
                // bits repeat after a few steps.
                const std::uint32_t grain = random >> 30;
                // The divisors fit the size: 3999 / 16 + 3 = 252 still goes into a byte, and the
                // greatest depth, about 610 million, into 32 bits. The last branch serves
                // materials and masks, with values from 1 to 13 + 14 + 1 = 28, so no pixel there
                // is 0.
                if constexpr (std::is_same_v<Plane, RgbaBitmap>)
                    *pixel = {std::uint8_t(x / 16 + grain), std::uint8_t(y / 12 + grain),
                              std::uint8_t((x + y) / 28), std::uint8_t(255 - seed)};
                else if constexpr (std::is_same_v<Plane, ZBitmap>)
                    *pixel = std::uint32_t(x) * 100000 + std::uint32_t(y) * 70000 + grain;
                else
                    *pixel = typename Plane::Pixel(x / 300 + y / 200 + 1);
            }
    }
    return plane;
}

struct Picture {
    explicit Picture(int layers, int tiles = std::numeric_limits<int>::max()) {
        NewDocumentParams params;
        params.width = Width;
        params.height = Height;
        params.farDepth = 100;
        document.createNew(params);
        // The base takes seed 0 and layer i takes i + 1, which changes grain and alpha: 255 in the
        // base, 251 in the fourth layer.
        document.baseColour = Filled<RgbaBitmap>(document, 0, tiles);
        document.baseDepth = Filled<ZBitmap>(document, 0, tiles);
        document.baseMaterial = Filled<MatBitmap>(document, 0, tiles);
        document.layers.resize(layers);
        for (int i = 0; i < layers; ++i) {
            DocumentLayer& layer = document.layers[i];
            layer.colour = Filled<RgbaBitmap>(document, i + 1, tiles);
            layer.depth = Filled<ZBitmap>(document, i + 1, tiles);
            layer.material = Filled<MatBitmap>(document, i + 1, tiles);
            layer.depthMask = Filled<ByteAlphaBitmap>(document, i + 1, tiles);
            layer.materialMask = Filled<ByteAlphaBitmap>(document, i + 1, tiles);
        }
        document.flattenAll();  // as it is while somebody looks at it
        // Gathered last, when the planes have been put in place: these are bare pointers into the
        // document and own nothing.
        planes = {document.baseColour.get(), document.baseDepth.get(), document.baseMaterial.get()};
        for (const DocumentLayer& layer : document.layers)
            layer.forEachPlane([&](const TileBitmap& plane) { planes.push_back(&plane); });
    }
    // Any Picture that goes away takes both files with it, also those written from another one.
    // Whoever reads them has to write them first.
    ~Picture() {
        std::filesystem::remove(Saved);
        std::filesystem::remove(Plain);
    }

    BenchmarkDocument document;
    std::vector<const TileBitmap*> planes;
};
Picture& picture() {
    // Made at the first call and kept until the program ends, as Saving and Opening share it.
    static Picture picture(4);
    return picture;
}

void writePlain(const std::vector<const TileBitmap*>& planes) {
    TIFF* const tiff = TIFFOpen(Plain.c_str(), "w");
    for (const TileBitmap* plane : planes) {
        const TileGeometry& grid = plane->geometry();
        // A pixel of 4 bytes becomes four samples of 8 bits if it is a colour, and otherwise one
        // of 32.
        const int bytes = plane->bytesPerPixel(), samples = plane->kind() == PixelKind::Rgba ? 4 : 1;
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, grid.width);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, grid.height);
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, grid.tileWidth);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, grid.tileHeight);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, bytes * 8 / samples);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, samples);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
        // The predictor stores the differences between neighbours, which are small in smooth
        // colours and depths. Materials are mere numbers in even patches, which compress well as
        // they are.
        if (plane->kind() != PixelKind::Material) TIFFSetField(tiff, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
        // TIFF wants each tile in its full size, also at the right and lower edge. There the rows
        // of the plane are shorter than those of the buffer, so they are copied one by one;
        // readers ignore what lies beyond the picture.
        std::vector<char> buffer(std::size_t(grid.tileWidth) * grid.tileHeight * bytes);
        TileHandle holder;
        for (int tile = 0; tile < plane->slotCount(); ++tile) {
            const std::size_t row = std::size_t(grid.area(tile).width) * bytes;
            const auto* pixels = static_cast<const char*>(plane->tileForRead(tile, holder));
            for (int y = 0; y < grid.area(tile).height; ++y, pixels += row)
                std::copy_n(pixels, row, &buffer[std::size_t(y) * grid.tileWidth * bytes]);
            TIFFWriteEncodedTile(tiff, tile, buffer.data(), buffer.size());
        }
        // Ends the directory of this plane and begins an empty one, so the tags are set anew for
        // each plane.
        TIFFWriteDirectory(tiff);
    }
    TIFFClose(tiff);
}

void readPlain() {
    TIFF* const tiff = TIFFOpen(Plain.c_str(), "r");
    std::vector<std::vector<char>> planes;  // a document keeps them all
    // TIFFOpen has read the first directory already, so the loop asks for the next one only after
    // the tiles. TIFFReadDirectory returns 0 after the last.
    do {
        std::vector<char>& plane = planes.emplace_back(TIFFTileSize(tiff) * TIFFNumberOfTiles(tiff));
        for (std::uint32_t tile = 0; tile < TIFFNumberOfTiles(tiff); ++tile)
            TIFFReadEncodedTile(tiff, tile, &plane[tile * TIFFTileSize(tiff)], TIFFTileSize(tiff));
    } while (TIFFReadDirectory(tiff));
    TIFFClose(tiff);
}

void save(Picture& picture) {
    // The commit belongs to the time of saving. A failure ends the program, since the time of a
    // save that failed would tell nothing.
    Platform::SafeFile file(Saved);
    if (TessavelVumoFile().Write(picture.document, file, L"/", false) != 0 || file.commit() != 0)
        std::abort();
}

void Saving(benchmark::State& state) {
    // Makes the picture before the clock runs; otherwise the first save would pay for it.
    picture();
    CompareWithPlain(
        state, [] { save(picture()); }, [] { writePlain(picture().planes); });
}

// With a patch of paint on each.
void SavingNearlyEmptyLayers(benchmark::State& state) {
    // Four tiles in each plane have pixels. writePlain() still writes every slot, the empty ones
    // too.
    Picture picture(60, 4);
    CompareWithPlain<ProcessorTime>(
        state, [&] { save(picture); }, [&] { writePlain(picture.planes); });
}

// In bytes, from the system's account of this process: VmRSS now, VmHWM at its peak.
double memory(const std::string& what) {
    std::ifstream status("/proc/self/status");
    // For a line "VmRSS:", a tab and "12345 kB", stod skips the blanks and stops at the unit,
    // which gives 12345 * 1024 = 12,641,280. Without such a line the result is 0.
    for (std::string line; std::getline(status, line);)
        if (line.starts_with(what)) return std::stod(line.substr(what.size() + 1)) * 1024;
    return 0;
}

void Opening(benchmark::State& state) {
    // Written here again, as this benchmark may run alone or after a Picture that removed the
    // files.
    save(picture());
    writePlain(picture().planes);
    double planes = 0, most = 0;
    // Tiles without content don't count, and each of the others counts in full. This is the amount
    // that "memory" is measured against.
    for (const TileBitmap* plane : picture().planes)
        planes += double(plane->nonEmptyCount()) * double(plane->fullTileBytes());
    CompareWithPlain(
        state,
        [&] {
            // Linux sets VmHWM back to the present VmRSS when 5 is written here. The stream is a
            // temporary, so it is closed, and the 5 written, before the next line reads the
            // memory.
            std::ofstream("/proc/self/clear_refs") << 5;  // the peak begins here
            const double before = memory("VmRSS:");
            BenchmarkDocument document;
            if (TessavelVumoFile().Read(document, Saved, false) != 0) std::abort();
            most = std::max(most, memory("VmHWM:") - before);
        },
        readPlain);
    // 1.5 would mean that the worst run needed half as much again as the planes themselves.
    state.counters["memory"] = most / planes;
}

}  // namespace

BENCHMARK(Saving)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);
BENCHMARK(SavingNearlyEmptyLayers)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);
BENCHMARK(Opening)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);
