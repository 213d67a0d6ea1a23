#pragma once

#include <array>

#include "tvlmain/compositing/mergingcapturer.h"
#include "zuvcore/extent.h"
#include "zuvvumo/viewproj.h"

// Makes two pictures of a document: as a left and a right eye would see what it shows. CompositeForCapture
// feeds it. Both eyes look at the same point, where the document's own picture stays as it is; what lies
// nearer or farther moves sideways, and nearer things hide farther ones.
//
// In a panorama each eye lies beside the middle in every direction that one looks, and a distance takes the
// point's place.
class StereoCapturer final : public MergingCapturer<ZBitmap> {
public:
    // The angle lies between an eye's way there and the middle's; the depth is a code.
    StereoCapturer(VumoDocument& document, Zuv::Angle halfAngle, double convergenceDepth);
    ~StereoCapturer() override;

    // Once the cutouts are flushed.
    const Zuv::Handle<RgbaBitmap>& leftColour() const { return sights[0].result.colour; }
    const Zuv::Handle<RgbaBitmap>& rightColour() const { return sights[1].result.colour; }

private:
    struct Eye {
        double side;                       // 1 for the left one, -1 for the right one
        Zuv::NonUniformTransform<3> turn;  // of flat documents, in projection space
    };

    void findSpots(const CapturedTile& tile, std::span<SpotsByTile> spots) override;
    void draw(std::span<const Spot> spots, const Seen& tile) const override;

    struct Outline;
    void findPixel(const CapturedTile& tile, int x, int y, std::span<SpotsByTile> spots) const;
    void findFlat(const Eye& eye, const Outline& pixel, RgbaPixel colour, SpotsByTile& spots) const;
    void findCube(const Eye& eye, const Outline& pixel, RgbaPixel colour, SpotsByTile& spots) const;

    const Zuv::Handle<ViewProj> projection;
    const double convergence;  // from the eye, in steps of the depth code
    const double tangent;
    std::array<Eye, 2> eyes;
    // A pixel across and down, on each face of a cube map.
    std::array<std::array<Zuv::Vector<3>, 2>, 6> faceSteps;
};
