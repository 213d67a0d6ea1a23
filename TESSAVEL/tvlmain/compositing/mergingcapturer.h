#pragma once

#include <functional>
#include <set>
#include <vector>

#include "tvlmain/compositing/captureplanes.h"
#include "tvlmain/compositing/capturer.h"
#include "zuvvumo/tilebitmapaccess.h"

// What a layer or a floating cutout shows in one tile.
struct CapturedTile {
    TileArea area;
    const RgbaPixel* pixels;
    const std::uint32_t* depth;  // codes
    bool isCutout;
    std::function<std::uint32_t(int x, int y)> depthAround;  // also of pixels beyond the tile
};

// Puts a document together again as it is seen from elsewhere. A subclass says where each pixel is seen, in
// one or more sights, and how far away; what is nearer hides what is farther. Floating cutouts may be partly
// transparent, so they wait until it is known what lies behind them.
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

        // The layer that is being captured: capture() writes here.
        TileBitmapAccess<RgbaPixel> colour;
        TileBitmapAccess<Distance> distance;

        Picture result, layer;
        std::vector<WaitingCutout> cutouts;
    };
    // Where a cutout lies that is just as far away as a layer, or as a cutout before it.
    enum class Equal { InFront, Behind };

    MergingCapturer(VumoDocument& document, int sightCount, Equal equal);

    virtual void capture(const CapturedTile& tile) = 0;

    bool pollCancel();

    VumoDocument& document;
    std::vector<Sight> sights;

private:
    struct Fragment {
        int pixel;  // of a tile
        Distance distance;
        RgbaPixel colour;
    };

    void letGoOfLayers();
    void keepCutout(Sight& sight);
    std::vector<Fragment> takeFragments(Sight& sight, int tile, bool all);
    void blendFragments(Sight& sight, int tile, std::vector<Fragment> fragments);
    void blendLayer(Sight& sight, int tile, int blendType, float opacity);

    const Equal equalCutouts;
    bool cancelled = false;
    int cutoutBlend = 0;
    float cutoutOpacity = 1;
};
