#pragma once

#include <array>

#include "tvlmain/compositing/mergingcapturer.h"
#include "zuvcore/extent.h"
#include "zuvcore/transform.h"
#include "zuvvumo/viewproj.h"
#include "zuvvumo/worldplane.h"

// How a mirror that isn't quite even shifts what it shows.
struct Ripples {
    double strength = 0;  // a share of how far the light has come over the picture; 0 for an even mirror
    double size = 1;      // in pixels
};

// Makes the picture that a document would show in a mirror: the plane of the surface at one of its pixels.
// CompositeForCapture feeds it.
//
// Each pixel on the viewer's side of the plane lands where its mirror image is seen, and fills the rectangle
// between the images of the pixels beside it: so neighbours on one surface leave no holes. Where several
// land, the one that is nearest on the picture shows. What stands before the mirror stays clear.
class Reflecter final : public MergingCapturer<DistanceBitmap> {
public:
    Reflecter(VumoDocument& document, PixelPoint mirror);
    ~Reflecter() override;

    // Completes the picture, once. Returns where there is something in it.
    Zuv::IntExtent finish(const Ripples& ripples);
    const Zuv::Handle<RgbaBitmap>& picture() const { return sights[0].result.colour; }

private:
    // Where a pixel's mirror image is seen.
    struct Image {
        PixelPoint pixel, seenAt;
        std::uint32_t depth = NoDepth;
        bool isSeen = false;    // not behind the eye
        bool isBefore = false;  // before the mirror
    };
    using Beside = std::array<const Image*, 4>;  // left, right, upper, lower

    void capture(const CapturedTile& tile) override;
    void findImages(const CapturedTile& tile);
    Image imageOf(PixelPoint pixel, std::uint32_t depth) const;
    bool isSmooth(const Image& image, const Beside& beside) const;
    void splat(const Image& image, const Beside* beside, RgbaPixel colour);
    template <class DistanceTo>
    void fill(const Zuv::IntExtent& area, RgbaPixel colour, DistanceTo distanceTo);

    void ripple(const Ripples& ripples);
    void joinFaces();

    const Zuv::Handle<ViewProj> projection;
    const WorldPlane mirror;
    const double tolerance;                // of what lies on the mirror, in world units
    const double pixelSize;                // in steps of the depth code, for each of them from the eye
    Zuv::NonUniformTransform<3> reflect;   // in projection space
    TileBitmapAccess<std::uint8_t> hides;  // pixels that stand before the mirror

    std::vector<Image> images;  // of a tile's pixels and those around it
};
