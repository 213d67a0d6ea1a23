// Merged cutouts leave the picture as it is, whatever it is.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <string>

#include "tvlmain/compositing/layertile.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/testing/flatcutout.h"
#include "tvlmain/testing/testdocument.h"
#include "zuvcore/random.h"

namespace {

// Places for depths lie 10000 codes apart, a hundred times the tolerance, so flat things are
// clearly on one surface or clearly not.
constexpr std::uint32_t Wall = 100000, Tolerance = 100;

// A picture with layers and cutouts of all kinds: behind, before and on one another and the wall, slanting,
// with soft edges and shadows, to be seen through.
class RandomPicture {
public:
    // Everything is drawn from the generator in a fixed order, so the same generator state gives
    // the same picture again. The cutouts go in between two groups of layers, of which either may
    // be empty.
    explicit RandomPicture(Zuv::RandomGenerator& by) : random(by) {
        const bool isPanorama = oneIn(3);
        document.createNew(isPanorama ? BlankParams(240, 40, NewDocumentParams::CubeMap)
                                      : BlankParams(130, 70));
        document.depthTolerance = Tolerance;
        document.layers[0].depth->fill(Wall);
        // The depth code 0 makes paint() leave the depth alone, so the wall keeps what was filled
        // in above.
        paint(document.layers[0], whole(), 255, 0);

        CutoutDefaults& defaults = document.cutoutDefaults;
        defaults = {};
        isMultiplied = oneIn(8);
        if (isMultiplied) defaults.blendType = int(BlendType::Multiply);
        if (oneIn(3)) defaults.blendOpacity = 0.6f;
        if (oneIn(3)) defaults.shadowColour = colour();
        document.showsCutouts = !oneIn(12);

        for (int i = below(3); i > 0; --i) addLayer();
        document.cutoutLayerPosition = int(document.layers.size());
        slants = oneIn(3);
        for (int i = 2 + below(4); i > 0; --i) addCutout();
        for (int i = below(3); i > 0; --i) addLayer();
        // Half of the time the layer right below the cutouts is current, the one place where
        // canGoIntoCurrentLayer() can say yes; otherwise it is any layer, even one above them.
        document.currentLayer =
            oneIn(2) ? document.cutoutLayerPosition - 1 : below(int(document.layers.size()));
        mark();
        document.paintingState.undoBuffer()->record(1);
    }

    // Whether all that is merged lies right over a plain layer.
    bool canGoIntoCurrentLayer() const {
        // The test demands a merge without a new layer only where this holds. Where it doesn't,
        // the number of layers is left open and only the look is checked.
        const DocumentLayer& current = document.layers[std::size_t(document.currentLayer)];
        return document.showsCutouts && all && !isMultiplied && !hasGlass && current.visible &&
               current.opacity == 1 && document.cutoutDefaults.shadowColour == RgbPixel{} &&
               document.currentLayer == document.cutoutLayerPosition - 1;
    }

    TestDocument document;

private:
    // Gives 0 to count - 1, as long as unit() stays below 1. So oneIn(1) is always true.
    int below(int count) { return int(random.unit() * count); }
    bool oneIn(int count) { return below(count) == 0; }
    std::uint8_t byte() { return std::uint8_t(below(256)); }
    RgbPixel colour() { return {byte(), byte(), byte()}; }
    Zuv::IntExtent whole() const { return {{0, 0}, {document.width() - 1, document.height() - 1}}; }
    // Around the middle, so that most of them meet.
    Zuv::IntExtent area() {
        // The far corner stays inside: for a height of 70 the near one is at most 34, and 17 + 16
        // at most is added, which makes 67. Wide panoramas use only their first 130 columns.
        const int w = std::min(document.width(), 130), h = document.height();
        const PixelPoint corner{below(w / 2), below(h / 2)};
        return {corner, {corner.x + w / 4 + below(w / 4), corner.y + h / 4 + below(h / 4)}};
    }
    // On something that is there already, or anywhere.
    std::uint32_t depth() {
        // Drawn places are kept, repeated ones too, so a place that was used often is more likely
        // to come again. The wall is in the list from the start.
        const std::uint32_t place = depths.empty() || oneIn(2)
                                        ? std::uint32_t(50000 + below(8) * 10000)
                                        : depths[std::size_t(below(int(depths.size())))];
        depths.push_back(place);
        // The shift is at most 49, so two things at one place stay within the tolerance of 100
        // while their codes still differ.
        return place + (slants ? 0 : std::uint32_t(below(Tolerance / 2)));
    }

    void paint(DocumentLayer& layer, const Zuv::IntExtent& where, std::uint8_t alpha,
               std::uint32_t depthCode) {
        // Green grows by one with each column and wraps after 255, so that paint that slipped
        // sideways would show.
        const RgbPixel c = colour();
        for (int y = where.min.y; y <= where.max.y; ++y)
            for (int x = where.min.x; x <= where.max.x; ++x) {
                TileHandle a, b, m;
                *layer.colour->pixelForWrite(x, y, a) = {c.red, std::uint8_t(c.green + x), c.blue, alpha};
                if (depthCode == 0) continue;
                *layer.depth->pixelForWrite(x, y, b) = depthCode;
                *layer.depthMask->pixelForWrite(x, y, m) = 255;
            }
    }
    void addLayer() {
        DocumentLayer& layer = document.layers.emplace_back();
        layer.colour = Zuv::MakeHandle<RgbaBitmap>(document);
        layer.depth = Zuv::MakeHandle<ZBitmap>(document);
        layer.depthMask = Zuv::MakeHandle<ByteAlphaBitmap>(document);
        // One layer in four keeps its planes but gets no paint, so empty layers are tried as well.
        if (oneIn(4)) return;
        if (oneIn(8)) layer.visible = false;
        const bool hasDepth = oneIn(2), isGlass = oneIn(3);
        if (isGlass && !isMultiplied && oneIn(2)) layer.opacity = 0.5f;
        // Only glass with a depth sets this, even on a hidden layer. mark() then marks all
        // cutouts, and the merge isn't expected to go into the current layer.
        hasGlass = hasGlass || (hasDepth && isGlass && !isMultiplied);
        // Under Multiply a layer with a depth stays opaque, so see-through paint with a depth
        // never meets multiplied cutouts.
        paint(layer, area(), isGlass && !(isMultiplied && hasDepth) ? 120 : 255, hasDepth ? depth() : 0);
    }
    void addCutout() {
        const Zuv::IntExtent where = area();
        const auto data = Zuv::MakeHandle<FlatData>(document, where, colour(), depth(), std::uint16_t(0));
        // The depth changes by 300 codes a column, three times the tolerance, so slanting cutouts
        // can cross others from one column to the next.
        if (slants && oneIn(2)) data->nearerByColumn = 3 * int(Tolerance) * (oneIn(2) ? 1 : -1);
        // With a soft edge, coverage rises from 1/8 at the rim to 1 at the eighth pixel inwards.
        // With 0 the loop below ends at once, which also keeps the division by edge from being
        // reached.
        const int edge = oneIn(2) ? 8 : 0;
        const auto outer = [&](int x, int y) {
            return std::min({x - where.min.x, where.max.x - x, y - where.min.y, where.max.y - y}) + 1;
        };
        for (int y = where.min.y; y <= where.max.y; ++y)
            for (int x = where.min.x; x <= where.max.x && edge > 0; ++x) {
                TileHandle holder;
                *data->coverage()->pixelForWrite(x, y, holder) = std::min(1.0f, float(outer(x, y)) / edge);
            }
        if (oneIn(2)) {
            // The shadow gets an area of its own, so it may fall beside its cutout, under it or on
            // others.
            const Zuv::IntExtent shade = area();
            const float strength = float(random.unit());
            for (int y = shade.min.y; y <= shade.max.y; ++y)
                for (int x = shade.min.x; x <= shade.max.x; ++x) data->castShadow(x, y, strength);
        }
        PlacedCutouts(document)->addCutout(
            Zuv::MakeHandle<FlatCutout>(++cutouts, data, oneIn(3) ? 0.6f : 1.0f));
    }
    void mark() {
        CutoutSet placed;
        PlacedCutouts(document)->visibleCutouts(placed);
        // Multiplied cutouts, and those in a picture with glass, are marked all together;
        // otherwise some may be left unmarked among the merged ones.
        all = isMultiplied || hasGlass || oneIn(2);
        const int one = below(cutouts);
        int i = 0;
        // The cutout at position one is marked whatever is drawn for it. The count stands before
        // oneIn(), so it moves on for each cutout.
        for (const auto& cutout : placed) cutout->setMarked(all || i++ == one || oneIn(2));
        // Now and then the cutouts are hidden after they were marked, so the merge meets marks on
        // things that don't show.
        if (oneIn(6))
            for (const auto& cutout : placed) cutout->setVisible(false);
    }

    Zuv::RandomGenerator& random;
    std::vector<std::uint32_t> depths{Wall};
    int cutouts = 0;
    bool slants = false, isMultiplied = false, hasGlass = false, all = false;
};

// How many pixels look different, or lie somewhere else, but for roundings.
int differences(VumoDocument& document, const RgbaBitmap& colour, const ZBitmap& depth) {
    constexpr int rounding = 4;
    // Every tile is composed anew, so the count judges the document's present layers and cutouts
    // and not tiles left from before.
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile) document.markTileDirty(tile);
    document.flattenAll();
    const DepthTolerance tolerance(document);
    int count = 0;
    TileHandle holders[4];
    for (int y = 0; y < document.height(); ++y)
        for (int x = 0; x < document.width(); ++x) {
            const RgbaPixel &a = *colour.pixelForRead(x, y, holders[0]),
                            &b = *document.compositeColour->pixelForRead(x, y, holders[1]);
            const std::uint32_t then = *depth.pixelForRead(x, y, holders[2]),
                                now = *document.compositeDepth->pixelForRead(x, y, holders[3]);
            // A pixel counts once, even if both its colour and its depth are off. Depths may
            // differ within the tolerance, since a merge may settle on either of two codes for one
            // surface.
            count += std::abs(a.red - b.red) > rounding || std::abs(a.green - b.green) > rounding ||
                     std::abs(a.blue - b.blue) > rounding || !LieOnOneSurface(then, now, tolerance);
        }
    return count;
}

// How many pixels of a layer have lost their paint where none of the cutouts came to it. What the layer shows
// of them doesn't matter.
int lostPixels(const RgbaBitmap& before, const DocumentLayer& layer, const CutoutSet& merged) {
    const auto reaches = [&merged](int x, int y) {
        return std::ranges::any_of(merged, [x, y](const auto& cutout) {
            const auto isIn = [x, y](const Zuv::Handle<AlphaBitmap>& plane) {
                TileHandle holder;
                return plane && *plane->pixelForRead(x, y, holder) != 0;
            };
            // A cutout that isn't visible excuses no lost paint. For the others any trace of
            // coverage or shadow does.
            return cutout->isVisible() && (isIn(cutout->data().coverage()) || isIn(cutout->data().shadow()));
        });
    };
    int count = 0;
    TileHandle holders[2];
    for (int y = 0; y < before.height(); ++y)
        for (int x = 0; x < before.width(); ++x) {
            const RgbaPixel paint = *before.pixelForRead(x, y, holders[0]);
            if (paint.alpha == 0 || reaches(x, y)) continue;
            // Here nothing is left for rounding: paint that no cutout reached must come through
            // exactly, and a layer without a colour plane has lost it.
            count += !layer.colour || !(*layer.colour->pixelForRead(x, y, holders[1]) == paint);
        }
    return count;
}

}  // namespace

TEST(MergedCutouts, LeaveThePictureAsItIs) {
    UseTestTexts();
    Zuv::RandomGenerator random;
    int folded = 0;
    for (int number = 0; number < 60; ++number)
        for (const Zuv::RandomGenerator start = random; const bool folds : {false, true}) {
            random = start;
            RandomPicture picture(random);
            VumoDocument& document = picture.document;
            SCOPED_TRACE("picture " + std::to_string(number) + (folds ? ", into the current layer" : ""));
            const std::size_t layers = document.layers.size();
            document.flattenAll();
            // Copies are taken because differences() composes into the document's own planes, and
            // the layer's paint may change with the merge.
            const RgbaBitmap colour = *document.compositeColour;
            const ZBitmap depth = *document.compositeDepth;
            const RgbaBitmap paint = *document.currentLayerRecord()->colour;
            // The marked cutouts are gathered before the merge; lostPixels() still needs their
            // planes after it.
            CutoutSet merged;
            PlacedCutouts(document)->markedCutouts(0, merged);
            const auto run = [&](DocumentOperation operation, const DocumentArgument& argument = {}) {
                EXPECT_EQ(DoDocumentOperation(document.paintingState, operation, argument), 0);
                return differences(document, colour, depth);
            };
            EXPECT_EQ(run(DocumentOperation::MergeCutouts, folds), 0);
            EXPECT_EQ(lostPixels(paint, *document.currentLayerRecord(), merged), 0);
            if (folds && picture.canGoIntoCurrentLayer()) {
                EXPECT_EQ(document.layers.size(), layers);
                ++folded;
            }
            // Undo must bring back the number of layers as well as the look, and redo is held
            // against the same first picture.
            EXPECT_EQ(run(DocumentOperation::Undo), 0);
            EXPECT_EQ(document.layers.size(), layers);
            EXPECT_EQ(run(DocumentOperation::Redo), 0);
        }
    // Fails if no picture met the conditions, as the check for a merge without a new layer would
    // then never have run.
    EXPECT_GT(folded, 0);
}
