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

    // Completes the picture, once. Returns where there is something in it; nothing when the user cancels.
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

    void findSpots(const CapturedTile& tile, std::span<SpotsByTile> spots) override;
    void draw(std::span<const Spot> spots, const Seen& tile) const override;
    std::vector<Image> imagesOf(const CapturedTile& tile) const;  // of its pixels and those around it
    Image imageOf(PixelPoint pixel, std::uint32_t depth) const;
    bool isSmooth(const Image& image, const Beside& beside) const;
    void addSpots(const Image& image, const Beside* beside, RgbaPixel colour, SpotsByTile& spots) const;
    template <class DistanceTo>
    static void drawSpot(const Spot& spot, const Seen& tile, DistanceTo distanceTo);

    std::size_t pixelNumber(PixelPoint pixel) const {
        return std::size_t(pixel.y) * std::size_t(projection->width()) + std::size_t(pixel.x);
    }

    void ripple(const Ripples& ripples);
    void joinFaces();

    const Zuv::Handle<ViewProj> projection;
    const WorldPlane mirror;
    Zuv::NonUniformTransform<3> reflect;  // in projection space
    std::vector<std::uint8_t> hides;      // 1 for pixels that stand before the mirror, row by row
};
