#pragma once

#include <functional>
#include <set>
#include <span>
#include <type_traits>
#include <vector>

#include "tvlmain/compositing/captureplanes.h"
#include "tvlmain/compositing/capturer.h"
#include "tvlmain/compositing/depthtolerance.h"
#include "tvlmain/compositing/spots.h"

// What a layer or a floating cutout shows in one tile.
struct CapturedTile {
    TileArea area;
    std::vector<RgbaPixel> pixels;
    std::vector<std::uint32_t> depth;  // codes
    bool isCutout = false;
    std::function<std::uint32_t(int x, int y)> depthAround;  // also of pixels beyond the tile, on any core
};

// The same as DepthTolerance for distances on the picture, in pixels.
struct PixelTolerance {
    explicit PixelTolerance(const VumoDocument&) {}
};
inline bool LiesBehind(float distance, float other, PixelTolerance) { return distance - other > 2; }

// Puts a document together again as it is seen from elsewhere. A subclass says where each pixel is seen, in
// one or more sights, and how far away; what is nearer hides what is farther. Floating cutouts may be partly
// transparent, so they wait until it is known what lies behind them.
//
// Some tiles at a time are worked on by all cores: first each finds where its pixels are seen, then each tile
// that they are seen in takes its own, in their order.
//
// Distances is the plane that holds them: ZBitmap or DistanceBitmap.
template <class Distances>
class MergingCapturer : public Capturer {
public:
    void setCutoutBlend(int blendType, float opacity) override;
    void addCutout(CFloatingCutoutItem& cutout, ZBitmap& cutoutDepth) override;
    void beginLayer() override;
    void addTile(int tile, const RgbaPixel* pixels, const ZBitmap& depth) override;
    void endLayer(int blendType, float opacity, bool isShadow) override;

    // Cutouts in front of all layers come onto the pictures. Before they are read.
    void flushCutouts();

    bool isCancelled() const { return cancelled; }  // by the user: the pictures lack the rest

protected:
    using Distance = typename Distances::Pixel;
    using Tolerance = std::conditional_t<std::is_same_v<Distance, float>, PixelTolerance, DepthTolerance>;

    struct Picture {
        explicit Picture(const VumoDocument& document);
        Zuv::Handle<RgbaBitmap> colour;
        Zuv::Handle<Distances> distance;  // counts where the colour isn't transparent
    };
    struct WaitingCutout {
        Picture picture;
        std::set<int> tiles;  // where it still waits
    };
    struct Sight {
        explicit Sight(const VumoDocument& document) : result(document), layer(document) {}

        Picture result, layer;  // layer: the one that is being captured
        std::vector<WaitingCutout> cutouts;
    };
    MergingCapturer(VumoDocument& document, int sightCount);

    // A tile in which spots are seen.
    struct Seen {
        TileArea area;
        RgbaPixel* colour;
        Distance* distance;
    };

    // Adds what the tile's pixels cover, in each sight. Called on any core.
    virtual void findSpots(const CapturedTile& tile, std::span<SpotsByTile> spots) = 0;
    // Draws the spots, as far as they lie in the tile, where they hide what is there. Called on any core.
    virtual void draw(std::span<const Spot> spots, const Seen& tile) const = 0;

    bool pollCancel();

    VumoDocument& document;
    std::vector<Sight> sights;

private:
    struct Fragment {
        int pixel;  // of a tile
        Distance depth;
        RgbaPixel colour;
    };

    // A tile whose pixels wait to be drawn.
    struct WaitingTile {
        CapturedTile tile;
        std::vector<SpotsByTile> spots;  // in each sight
    };

    // A tile of a layer that comes onto the picture.
    struct BlendedTile {
        TileArea area;
        const RgbaPixel* layer;
        const Distance* layerDistance;
        RgbaPixel* result;
        Distance* resultDistance;
        TileHandle holders[4];

        void blend(int blendType, float opacity, const Tolerance& tolerance);
    };

    CapturedTile& addWaiting(int tile, bool isCutout);  // to be filled in
    void drawWaiting();
    void keepCutout(Sight& sight);
    std::vector<Fragment> takeFragments(Sight& sight, int tile, bool all);
    void blendFragments(Sight& sight, int tile, std::vector<Fragment> fragments);

    const Tolerance tolerance;
    std::vector<WaitingTile> waiting;  // the first ones: the rest only keeps its memory
    std::size_t waitingCount = 0;
    bool cancelled = false;
    int cutoutBlend = 0;
    float cutoutOpacity = 1;
};
