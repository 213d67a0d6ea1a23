#pragma once

#include <optional>

#include "tvlmain/penmask/markoutline.h"
#include "tvlmain/penmask/markshape.h"
#include "tvlmain/penmask/penmask.h"
#include "tvlmain/penmask/penmask3dpc.h"
#include "tvlmain/penmask/surfaceplacement.h"
#include "tvlmain/texture/rastertexture.h"
#include "zuvvumo/worldplane.h"

class Brush3DTexture;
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
    PenMask3d(const MaskProfile& profile, MarkStyle style, double size, Zuv::Angle angle, bool vertical);
    PenMask3d(const Zuv::Handle<RasterTexture>& image, const ImageLayout& layout, bool vertical);

    void orient(const Zuv::Vector<3>& normal);
    std::optional<Zuv::Point<3>> surfaceAt(PixelPoint at, VumoDocument& document) const;
    void place(const Zuv::Point<3>& centre);
    ViewPolygon outlineAround(const Zuv::Point<3>& centre) const;
    template <class Paint>
    void render(int width, int height, const Paint& paint) const;

    // In millimetres along the brush's own axes, if not said otherwise.
    double width_ = 1, height_ = 1;
    Zuv::Angle angle_;
    bool vertical_ = false;
    bool round_ = false;          // steps are measured straight, not along the longer axis
    PenMask3dPC::Outline reach_;  // around all that a dab may touch
    Zuv::Handle<PenMask3dPC> cursor_;

    Zuv::Handle<Brush3DTexture> texture_;
    Zuv::Point<2> textureHook_;
    double texelWidth_ = 1, texelHeight_ = 1;

    // Of the stroke.
    Zuv::Handle<ViewProj> projection_;
    double millimetre_ = 1;        // in world units
    Zuv::Vector<3> right_, down_;  // unit axes of the brush plane, not turned by the angle
    std::optional<WorldPlane> fixedPlane_;

    SurfacePlacement placement_;  // of the dab
};
