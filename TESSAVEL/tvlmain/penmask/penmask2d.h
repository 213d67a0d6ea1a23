#pragma once

#include <memory>
#include <vector>

#include "tvlmain/penmask/penmask.h"
#include "tvlmain/penmask/surfaceplacement.h"
#include "tvlmain/texture/rastertexture.h"
#include "zuvcore/random.h"

class Brush3DTexture;
class MaskProfile;

// The mask of a flat brush: a grid of coverage that is stamped on the picture as it is. On a cube map it
// faces the eye instead, so that it keeps its shape across the faces.
//
// Angles turn from the picture's x axis towards its y axis, which points down. The documentPart of 1 says
// that sizes are pixels; any other one that the size is this part of the document's width, and the outline
// goes along with the document.
class PenMask2d final : public PenMask {
public:
    // An ellipse. With ramp the profile runs across it, from one side to the other.
    static Zuv::Handle<PenMask2d> createRound(int radius, double aspect, Zuv::Angle angle,
                                              const MaskProfile& profile, bool ramp, double documentPart = 1);
    // The same, of at most so many dots, which the profile makes more or less likely.
    static Zuv::Handle<PenMask2d> createBristle(int radius, double aspect, Zuv::Angle angle,
                                                const MaskProfile& profile, int bristles, bool ramp,
                                                double documentPart = 1);
    // The profile falls off to the left and right and, with twoWay, also up and down.
    static Zuv::Handle<PenMask2d> createRectangular(int size, double aspect, Zuv::Angle angle,
                                                    const MaskProfile& profile, bool twoWay, bool ramp,
                                                    double documentPart = 1);
    // pixelScale: pixels for one of the image. hook: the image's point that lies on the dab's pixel.
    static Zuv::Handle<PenMask2d> createFromImage(const Zuv::Handle<RasterTexture>& image, double pixelScale,
                                                  double rasterAspect, Zuv::Angle angle,
                                                  const Zuv::Point<2>& hook, double documentPart = 1);

    static Zuv::QuickRandom bristleRandom;  // tests seed it

    void attachDocument(const Zuv::Vector<3>& normal, VumoDocument& document) override;
    void detach() override;
    double stepLength(PixelPoint from, PixelPoint to, VumoDocument& document) const override;
    FaceRects dabRegion(PixelPoint at, VumoDocument& document) override;
    void placeAt(PixelPoint at, VumoDocument& document) override;
    void coverageRow(int x, int y, float* row, int first, int end) const override;
    void colourRow(int x, int y, RgbPixel* row, int first, int end) const override;
    bool isColoured() const override { return !colours_.empty(); }
    std::unique_ptr<PenMaskTransform> makeTransform() const override;
    Zuv::IntExtent outlineExtent(VumoDocument& document, PixelPoint at) const override;
    void renderGrey(std::uint8_t* pixels, int width, int height) const override;
    void renderColour(RgbPixel* pixels, int width, int height) const override;

private:
    PenMask2d() = default;

    std::vector<RgbPixel> colours_;
};
