#pragma once

#include <vector>

#include "tvlmain/penmask/penmask.h"
#include "tvlmain/texture/rastertexture.h"

class MaskProfile;

// The mask of a brush that lies on the surfaces in the picture, with a size in millimetres: seen in
// perspective, small in the distance, foreshortened on a wall that runs away. With vertical it stands upright
// on what it touches.
class PenMask3d final : public PenMask {
public:
    static Zuv::Handle<PenMask3d> createRound(double radius, double aspect, Zuv::Angle angle, bool vertical,
                                              const MaskProfile& profile, bool ramp);
    static Zuv::Handle<PenMask3d> createRectangular(double size, double aspect, Zuv::Angle angle,
                                                    bool vertical, const MaskProfile& profile, bool twoWay,
                                                    bool ramp);
    // scale: millimetres for a pixel of the image. hook: the image's point that lies on the dab's pixel.
    static Zuv::Handle<PenMask3d> createFromImage(const Zuv::Handle<RasterTexture>& image, double scale,
                                                  double rasterAspect, Zuv::Angle angle, bool vertical,
                                                  const Zuv::Point<2>& hook);

    // With vertical the normal has to be a level one: UprightNormal gives it.
    void attachDocument(const Zuv::Vector<3>& normal, VumoDocument& document) override;
    void setPlane(const WorldPlane& plane) override;
    void detach() override;
    double stepLength(PixelPoint from, PixelPoint to, VumoDocument& document) const override;
    FaceRects dabRegion(PixelPoint at, VumoDocument& document) override;
    void placeAt(PixelPoint at, VumoDocument& document) override;
    void coverageRow(int x, int y, float* row, int first, int end) const override;
    void colourRow(int x, int y, RgbPixel* row, int first, int end) const override;
    bool isColoured() const override;
    std::unique_ptr<PenMaskTransform> makeTransform() const override;
    Zuv::IntExtent outlineExtent(VumoDocument& document, PixelPoint at) const override;
    void renderGrey(std::uint8_t* pixels, int width, int height) const override;
    void renderColour(RgbPixel* pixels, int width, int height) const override;

private:
    PenMask3d() = default;
};

// The normal of an upright plane on a surface: its level part, or (0, 1, 0) on a floor.
Zuv::Vector<3> UprightNormal(const Zuv::Vector<3>& surface);
