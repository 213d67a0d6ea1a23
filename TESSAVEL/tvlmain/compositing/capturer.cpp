/*
 * Feeds a Capturer with a document's picture, tile by tile, while keeping one plane with the
 * nearest depth met so far at each pixel. Cutouts go first, because the depths that the capturer
 * writes for them are needed when the shadows' turn comes. Each layer's pixels are cleared where
 * that plane shows something nearer, then the layer's own depths lower the plane for the layers
 * after it. The layer lock is held, shared, for the whole run.
 */
#include "tvlmain/compositing/capturer.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "toolkit/progress.h"
#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/compositing/layertile.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"

namespace {

class CaptureFeed {
public:
    CaptureFeed(VumoDocument& of, Capturer& to)
        : document(of),
          capturer(to),
          tolerance(of),
          grid(of.tiles),
          cutoutDepth(Zuv::MakeHandle<ZBitmap>(of)),
          depth(Zuv::MakeHandle<ZBitmap>(of)) {
        // Stays empty when the document hides its cutouts, and then run() leaves out the shadows
        // too.
        if (document.showsCutouts && document.floatingCutouts)
            document.floatingCutouts->visibleCutouts(cutouts);
        // The running depth starts at NoDepth everywhere. cutoutDepth isn't filled, as there 0
        // stands for no cutout.
        for (int t = 0; t < grid.tileCount(); ++t) {
            TileHandle holder;
            std::fill_n(depth->tileForWrite(t, holder), pixelsOf(t), NoDepth);
        }
    }

    void run() {
        const Zuv::SharedInterlock reading(document.layerInterlock);
        // One step for each cutout and layer, and one for the shadows: 2 cutouts and 3 layers make
        // 6. With neither, steps is 0, but then nothing calls next and nothing is divided by it.
        const std::size_t steps = cutouts.size() + document.layers.size() + (cutouts.empty() ? 0 : 1);
        std::size_t done = 0;
        ProgressRange progress;
        const auto next = [&] { progress.step(static_cast<double>(++done) / static_cast<double>(steps)); };

        const CutoutDefaults& defaults = document.cutoutDefaults;
        capturer.setCutoutBlend(defaults.blendType, defaults.blendOpacity);
        for (const auto& cutout : cutouts) {
            next();
            capturer.addCutout(*cutout, *cutoutDepth);
        }
        const int count = static_cast<int>(document.layers.size());
        // A position outside the stack is allowed: 5 with 3 layers becomes 3, and the shadows come
        // after all of them.
        const int below = std::clamp(document.cutoutLayerPosition, 0, count);
        const auto addLayers = [&](int first, int end) {
            for (int i = first; i < end; ++i) {
                // Hidden layers count as well, or the progress would not reach 1.
                next();
                if (document.layers[i].visible) addLayer(document.layers[i]);
            }
        };
        addLayers(0, below);
        if (!cutouts.empty()) {
            next();
            addShadows();
        }
        addLayers(below, count);
    }

private:
    int pixelsOf(int tile) const {
        const TileArea area = grid.area(tile);
        return area.width * area.height;
    }

    template <class Work>
    void forEachTile(Work work) {
        ProgressRange progress;
        for (int t = 0; t < grid.tileCount(); ++t) {
            // Leaves room for the final step: 4 tiles report 0.2, 0.4, 0.6 and 0.8, and 1 follows
            // after the loop.
            progress.step(static_cast<double>(t + 1) / (grid.tileCount() + 1));
            work(t);
        }
        progress.step(1);
    }

    void addLayer(const DocumentLayer& layer) {
        // A layer without colour isn't announced, but its depths still hide what comes later.
        if (layer.colour) capturer.beginLayer();
        std::vector<RgbaPixel> seen;
        forEachTile([&](int t) {
            const LayerTile tile(layer, t);
            const RgbaPixel* pixels = tile.colour;
            if (tile.depth) {
                TileHandle holder;
                std::uint32_t* nearest = depth->tileForWrite(t, holder);
                // The clearing below works on a copy, so the layer itself keeps its pixels.
                if (pixels) seen.assign(pixels, pixels + pixelsOf(t));
                for (int p = 0; p < pixelsOf(t); ++p) {
                    // Any mask above 0 lets a pixel be hidden, but only a full one lets it hide
                    // others. Where the mask is 0 the colour stays, whatever its depth.
                    const std::uint8_t mask = tile.depthMask[p];
                    if (pixels && mask != 0 && LiesBehind(tile.depth[p], nearest[p], tolerance)) seen[p] = {};
                    if (mask >= FullMask) nearest[p] = std::min(nearest[p], tile.depth[p]);
                }
                if (pixels) pixels = seen.data();
            }
            if (pixels) capturer.addTile(t, pixels, *depth);
        });
        if (layer.colour) capturer.endLayer(layer.blendType, layer.opacity, false);
    }

    void addShadows() {
        capturer.beginLayer();
        const CutoutDefaults& defaults = document.cutoutDefaults;
        const RgbPixel& c = defaults.shadowColour;
        std::vector<RgbaPixel> pixels;
        // The cutouts' depths are merged in once, for all tiles, before the first shadow tile is
        // handed over. When no shadow falls anywhere, the layers above meet the depths as the
        // layers below left them.
        bool lowered = false;
        forEachTile([&](int t) {
            const CutoutTile tile(cutouts, grid, t);
            if (tile.shadow.empty()) return;
            if (!lowered) lowerDepthToCutouts();
            lowered = true;
            pixels.resize(tile.shadow.size());
            std::transform(tile.shadow.begin(), tile.shadow.end(), pixels.begin(), [&](float coverage) {
                return RgbaPixel{c.red, c.green, c.blue, ShadowAlpha(coverage)};
            });
            capturer.addTile(t, pixels.data(), *depth);
        });
        capturer.endLayer(static_cast<int>(BlendType::Multiply),
                          defaults.shadowStrength * defaults.blendOpacity, true);
    }

    // Shadows fall on the cutouts too.
    void lowerDepthToCutouts() {
        for (int t = 0; t < grid.tileCount(); ++t) {
            if (cutoutDepth->isEmptyTile(t)) continue;
            TileHandle holder, cutoutHolder;
            std::uint32_t* nearest = depth->tileForWrite(t, holder);
            const std::uint32_t* stored = cutoutDepth->tileForRead(t, cutoutHolder);
            // Takes off the 1 that the capturer added: 501 stored over a nearest depth of 800
            // gives 500.
            for (int p = 0; p < pixelsOf(t); ++p)
                if (stored[p] != 0) nearest[p] = std::min(nearest[p], stored[p] - 1);
        }
    }

    VumoDocument& document;
    Capturer& capturer;
    const DepthTolerance tolerance;
    const TileGeometry& grid;
    CutoutSet cutouts;
    const Zuv::Handle<ZBitmap> cutoutDepth, depth;
};

}  // namespace

void CompositeForCapture(VumoDocument& document, Capturer& capturer) {
    CaptureFeed(document, capturer).run();
}
