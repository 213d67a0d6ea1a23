/*
 * Works on whole documents: stretches lightness, bakes the composite into the base, places an
 * imported image, merges material ids and adds up memory. Pixel work goes tile by tile, leaves
 * empty or fully clear tiles alone where it can, and marks the layer tiles it writes as dirty.
 * autoLevels measures the painting state's colour through lightnessHistogram but alters only the
 * current layer. Planes, cutouts and undo history may each be absent and are then passed over.
 */
#include <algorithm>
#include <cmath>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/program.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/stages/coverage.h"
#include "zuvcore/colour.h"
#include "zuvvumo/drawable.h"
#include "zuvvumo/histogram.h"
#include "zuvvumo/materialremap.h"

namespace {

constexpr std::uint32_t MeasuringMessage = 12042, AdjustingMessage = 12043;

// Twice the lightness.
int lightnessSum(RgbaPixel p) {
    // Ranges from 0 to 510. The list form of minmax returns values, so nothing refers to the
    // temporary list afterwards. Red 200, green 100, blue 40 give 240, which the histogram halves
    // to bin 120.
    const auto [least, most] = std::minmax({p.red, p.green, p.blue});
    return least + most;
}

// How a level of lightness from 0 to 1 is to change.
struct LevelChange {
    // Lightness at the pivot becomes base, and distances from it are multiplied by gain. With low
    // 51 and high 204 the pivot is 0.2 and the gain 255/153, about 1.67: 0.2 goes to 0, 0.5 stays
    // 0.5 and 0.8 goes to 1. What lies outside is clamped.
    double pivot, gain, base;

    double operator()(double lightness) const {
        return std::clamp((lightness - pivot) * gain + base, 0.0, 1.0);
    }
};

RgbaPixel changeLightness(RgbaPixel pixel, const LevelChange& change) {
    const Zuv::Colour old = Zuv::Colour::fromBGR(pixel.blue, pixel.green, pixel.red);
    // Writes through references to the three colour channels only, so alpha stays as it was.
    Zuv::Colour::fromHLS(old.hlsHue(), change(old.lightness()), old.hlsSaturation())
        .toBGR(pixel.blue, pixel.green, pixel.red);
    return pixel;
}

}  // namespace

Histogram VumoDocument::lightnessHistogram(bool useBase) {
    Histogram histogram;
    const Zuv::Handle<RgbaBitmap> plane = useBase ? baseColour : paintingState.colourBitmap();
    // Without a plane the histogram comes back empty, with a total of 0, which autoLevels checks
    // for.
    if (!plane) return histogram;
    TileHandle holder;
    for (int tile = 0; tile < plane->slotCount(); ++tile) {
        const RgbaPixel* pixels = plane->tileForRead(tile, holder);
        const TileArea area = plane->geometry().area(tile);
        for (int i = 0; i < area.width * area.height; ++i) {
            // Fully transparent pixels add 0 to both bin and total, so colour left under them
            // doesn't count.
            const int visible = pixels[i].alpha != 0;
            histogram.bins[lightnessSum(pixels[i]) / 2] += visible;
            histogram.total += visible;
        }
    }
    histogram.largestBin = *std::max_element(histogram.bins.begin(), histogram.bins.end());
    return histogram;
}

int VumoDocument::autoLevels() {
    ShowStatusMessage(MeasuringMessage);
    // Must come before the measuring, which reads the painting state's bitmap.
    EnsureDocumentBuffers(paintingState);
    const Histogram histogram = lightnessHistogram(false);

    // Half a percent at either end may be lost.
    const int cut = histogram.total / 200;
    int low = 0, high = 255;
    // Moves inwards while the bins passed still fit into the cut. With a total of 1000 the cut is
    // 5; bins of 3, 1 and 4 leave 2, then 1, then -3, so low stops at 2 and four pixels are lost.
    for (int left = cut; low < 255 && (left -= histogram.bins[low]) >= 0;) ++low;
    for (int left = cut; high > 0 && (left -= histogram.bins[high]) >= 0;) --high;

    const DocumentLayer* layer = currentLayerRecord();
    // An empty histogram would drive low to 255 and high to 0, hence the check of the total. If
    // the levels already reach both ends there is nothing to stretch.
    if (histogram.total > 0 && (low > 0 || high < 255) && layer && layer->colour) {
        ShowStatusMessage(AdjustingMessage);
        // With a single level all is either black or white.
        const LevelChange change =
            high > low ? LevelChange{low / 255.0, 255.0 / (high - low), 0} : LevelChange{0.5, 1e16, 0.5};
        const Zuv::Handle<RgbaBitmap> plane = layer->colour;
        TileHandle holder;
        for (int tile = 0; tile < plane->slotCount(); ++tile) {
            if (plane->isEmptyTile(tile)) continue;
            const TileArea area = tiles.area(tile);
            RgbaPixel* pixels = layerColourPixel(area.x, area.y, holder);
            markTileDirty(tile);
            // The last conversion is kept, so a run of equal pixels costs only one. The comparison
            // takes in alpha because the result carries it along.
            RgbaPixel known = pixels[0], result = changeLightness(known, change);
            for (int i = 0; i < area.width * area.height; ++i) {
                if (pixels[i] != known) {
                    known = pixels[i];
                    result = changeLightness(known, change);
                }
                pixels[i] = result;
            }
        }
    }
    HideProgressWindow();
    return 0;
}

void VumoDocument::bakeComposite() {
    // The composite has to be up to date before the base takes its tiles.
    flattenAll();
    if (baseColour) baseColour->shareAllTiles(*compositeColour, true);
    if (baseDepth) baseDepth->shareAllTiles(*compositeDepth, true);
    if (baseMaterial) baseMaterial->shareAllTiles(*compositeMaterial, true);

    // dropMaterialUse erases a provisional entry with its last use. Clearing the flag lets the
    // materials of the shown cutouts outlast them.
    if (showsCutouts && floatingCutouts) {
        CutoutSet placed;
        floatingCutouts->visibleCutouts(placed);
        for (const auto& item : placed)
            for (const CutoutMaterialEntry& material : item->data().materials)
                if (const auto entry = materials.find(material.id); entry != materials.end())
                    entry->second.provisional = false;
    }
    if (const auto undo = paintingState.undoBuffer()) undo->keepExistingMaterials();
}

void VumoDocument::putImageInCurrentLayer(const RasterArray& image) {
    // A negative width or height counts as 0. An image with too few colours for its size is
    // ignored, and alpha is used only if it covers every pixel.
    const std::size_t count = std::size_t(std::max(image.width, 0)) * std::size_t(std::max(image.height, 0));
    if (count == 0 || image.colour.size() < count) return;
    const bool hasAlpha = image.alpha.size() >= count;

    // The image's pixel (0, 0) comes to (left, top).
    const int left = image.centred ? -((image.width - width()) / 2) : image.left;
    const int top = image.centred ? -((image.height - height()) / 2) : image.top;
    const Zuv::IntExtent place({left, top}, {left + image.width - 1, top + image.height - 1});

    // One tile's width is enough for every row, since ForEachBlock never hands out a part that
    // crosses a tile border.
    std::vector<float> coverage(tiles.tileWidth);
    ForEachBlock(tiles, place, [&](const TileArea& part, int rowLength) {
        // Takes a row within the part to the image index of its first pixel. With left -100, top 0
        // and width 300, the part at (0, 0) starts at index 100, and its next row at 400.
        const auto indexOf = [&](int y) {
            return std::size_t(part.y + y - top) * std::size_t(image.width) + std::size_t(part.x - left);
        };
        const auto isClear = [&](int y) {
            const std::uint8_t* alpha = &image.alpha[indexOf(y)];
            return std::all_of(alpha, alpha + part.width, [](std::uint8_t a) { return a == 0; });
        };
        // A part that shows nothing takes no memory in the layer.
        bool paints = !hasAlpha;
        for (int y = 0; y < part.height && !paints; ++y) paints = !isClear(y);
        if (!paints) return true;

        TileHandle holder;
        RgbaPixel* pixels = layerColourPixel(part.x, part.y, holder);
        // Returning false ends the walk; parts already painted stay.
        if (!pixels) return false;
        markTileDirty(tiles.tileAt(part.x, part.y));
        for (int y = 0; y < part.height; ++y, pixels += rowLength) {
            const RgbPixel* colour = &image.colour[indexOf(y)];
            if (hasAlpha) {
                const std::uint8_t* alpha = &image.alpha[indexOf(y)];
                int first = 0, end = part.width;
                // A row with nothing to paint is skipped, and the loop header still moves pixels
                // on to the next one.
                if (!TrimByteSpan(alpha, first, end)) continue;
                std::transform(alpha, alpha + part.width, coverage.begin(),
                               [](std::uint8_t a) { return float(a) / 255.0f; });
                BlendPaintRow(pixels, colour, pixels, int(BlendType::Normal), 1, coverage.data(), first, end,
                              part.x, part.y + y);
            } else {
                // Without alpha the image is opaque, so the layer's pixels are simply replaced.
                std::transform(colour, colour + part.width, pixels, [](RgbPixel p) {
                    return RgbaPixel{p.red, p.green, p.blue, 255};
                });
            }
        }
        return true;
    });

    // The faces are painted separately, so the seams are matched once all parts are in.
    if (isCubeMap()) {
        const Zuv::SharedInterlock reading(layerInterlock);
        if (const DocumentLayer* layer = currentLayerRecord(); layer && layer->colour)
            MatchLayerSeams(*this, *layer->colour);
    }
}

// The first id survives: {4, 7, 9} turns the pixels of 7 and 9 into 4. The entries in the material
// table are not removed here. Fewer than two ids leave nothing to merge.
int VumoDocument::mergeMaterials(const std::vector<std::uint16_t>& ids) {
    if (ids.size() < 2) return 0;
    MaterialRemap remap;
    for (const std::uint16_t id : ids) remap.set(id, ids.front());

    if (baseMaterial) remap.apply(*baseMaterial, [](int) {});
    {
        const Zuv::SharedInterlock reading(layerInterlock);
        for (const DocumentLayer& layer : layers)
            if (layer.material) remap.apply(*layer.material, [this](int tile) { markTileDirty(tile); });
    }
    // The history has to follow, or undoing could bring back the replaced ids. The survivor is
    // left out of the set.
    if (const auto undo = paintingState.undoBuffer())
        undo->replaceMaterials({ids.begin() + 1, ids.end()}, ids.front());
    return 0;
}

// The result is the difference to the document beside it, so it is negative for a smaller new one.
// A size of 1000 by 1000 alone gives about 20. Multiplying as double keeps large sizes from
// overflowing int.
double NewDocumentMemoryMB(int width, int height, const VumoDocument* beside) {
    constexpr double bytesPerPixel = 21;
    const double there = beside ? double(beside->width()) * beside->height() : 0;
    return (double(width) * height - there) * bytesPerPixel / 1024 / 1024;
}

std::uint64_t VumoDocument::memoryUse() {
    constexpr std::uint64_t record = 1380, materialEntry = 36;
    // The same tally goes through planes, cutouts and history, so a new holder of tiles should be
    // given it too.
    MemoryTally tally;
    std::uint64_t bytes = record + materialEntry * materials.size();
    const auto add = [&](const TileBitmap& plane) { bytes += plane.tallyMemory(tally); };
    for (const TileBitmap* plane : std::initializer_list<const TileBitmap*>{
             compositeColour.get(), compositeDepth.get(), compositeMaterial.get(), baseColour.get(),
             baseDepth.get(), baseMaterial.get()})
        if (plane) add(*plane);
    {
        const Zuv::SharedInterlock reading(layerInterlock);
        for (const DocumentLayer& layer : layers) layer.forEachPlane(add);
    }
    // Marked and unmarked cutouts are fetched as separate sets, so both are needed for the full
    // sum.
    for (const int marked : {0, 1}) {
        if (!floatingCutouts) break;
        CutoutSet cutouts;
        floatingCutouts->markedCutouts(marked, cutouts);
        for (const auto& item : cutouts) bytes += item->data().tallyMemory(tally);
    }
    if (floatingCutouts) bytes += floatingCutouts->tallyMemory(tally);
    if (const auto undo = paintingState.undoBuffer()) bytes += undo->tallyMemory(tally);
    return bytes;
}
