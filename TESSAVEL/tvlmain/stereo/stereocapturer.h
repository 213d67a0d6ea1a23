#pragma once

#include <array>
#include <set>
#include <vector>

#include "tvlmain/compositing/capturer.h"
#include "zuvcore/extent.h"
#include "zuvvumo/tilebitmapaccess.h"
#include "zuvvumo/viewproj.h"

// Makes two pictures of a document: as a left and a right eye would see what it shows. CompositeForCapture
// feeds it. Both eyes look at the same point, where the document's own picture stays as it is; what lies
// nearer or farther moves sideways, and nearer things hide farther ones.
//
// In a panorama each eye lies beside the middle in every direction that one looks, and a distance takes the
// point's place.
class StereoCapturer : public Capturer {
public:
    // The angle lies between an eye's way there and the middle's; the depth is a code.
    StereoCapturer(VumoDocument& document, Zuv::Angle halfAngle, double convergenceDepth);
    ~StereoCapturer() override;

    void setCutoutBlend(int blendType, float opacity) override;
    void addCutout(CFloatingCutoutItem& cutout, ZBitmap& cutoutDepth) override;
    void beginLayer() override;
    void addTile(int tile, const RgbaPixel* pixels, const ZBitmap& depth) override;
    void endLayer(int blendType, float opacity, bool isShadow) override;

    // What is still in front of all layers comes onto the pictures. Before they are read.
    void flushDeferred();

    const Zuv::Handle<RgbaBitmap>& leftColour() const { return eyes[0].result.colour; }
    const Zuv::Handle<RgbaBitmap>& rightColour() const { return eyes[1].result.colour; }
    bool isCancelled() const { return cancelled; }  // by the user: the pictures lack the rest

private:
    struct Picture {
        explicit Picture(const VumoDocument& document);
        Zuv::Handle<RgbaBitmap> colour;
        Zuv::Handle<ZBitmap> depth;  // counts where the colour isn't transparent
    };
    // What a floating cutout shows that no layer has hidden or covered yet.
    struct DeferredCutout {
        Picture picture;
        std::set<int> tiles;  // where it does
    };
    struct Eye {
        Eye(const VumoDocument& document, double itsSide)
            : side(itsSide), result(document), layer(document) {}

        void clearLayer();
        void letGo();  // of the layer's tiles, so that others can write there
        void fill(const Zuv::IntExtent& covered, const Zuv::IntExtent& room, std::uint32_t code,
                  RgbaPixel pixel);

        double side;  // 1 for the left one, -1 for the right one
        Picture result, layer;
        TileBitmapAccess<RgbaPixel> colour;  // of the layer
        TileBitmapAccess<std::uint32_t> depth;
        Zuv::NonUniformTransform<3> turn;  // of flat documents, in projection space
        std::vector<DeferredCutout> deferred;
    };
    struct Fragment {
        int pixel;  // of a tile
        std::uint32_t depth;
        RgbaPixel colour;
    };

    void splatPixel(int x, int y, std::uint32_t code, RgbaPixel colour);
    void splatFlat(Eye& eye, const std::array<Zuv::Point<3>, 5>& spots, RgbaPixel colour);
    void splatCube(Eye& eye, const std::array<Zuv::Point<3>, 5>& spots, RgbaPixel colour);
    std::vector<Fragment> takeFragments(Eye& eye, int tile, bool all);
    void blendFragments(Eye& eye, int tile, std::vector<Fragment> fragments);
    void blendLayer(Eye& eye, int tile, int blendType, float opacity);
    bool pollCancel();

    VumoDocument& document;
    const Zuv::Handle<ViewProj> projection;
    const double convergence;  // from the eye, in steps of the depth code
    const double tangent;
    std::array<Eye, 2> eyes;
    std::array<std::array<Zuv::Vector<3>, 2>, 6>
        faceSteps;  // a pixel across and down, on each face of a cube map
    bool cancelled = false;
    int cutoutBlend = 0;
    float cutoutOpacity = 1;
};
