#pragma once

#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "tvlmain/penmask/markshape.h"
#include "tvlmain/penmask/maskgrid.h"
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
    // An ellipse, also of a size between whole pixels. With ramp the profile runs across it, from one side to
    // the other.
    static Zuv::Handle<PenMask2d> createRound(double radius, double aspect, Zuv::Angle angle,
                                              const MaskProfile& profile, bool ramp, double documentPart = 1);
    // An ellipse of at most so many dots, which the profile makes more or less likely. The scale moves the
    // dots of that radius closer together or apart.
    static Zuv::Handle<PenMask2d> createBristle(int radius, double aspect, Zuv::Angle angle,
                                                const MaskProfile& profile, int bristles, bool ramp,
                                                double documentPart = 1, double scale = 1);
    // The profile falls off to the left and right and, with twoWay, also up and down.
    static Zuv::Handle<PenMask2d> createRectangular(int size, double aspect, Zuv::Angle angle,
                                                    const MaskProfile& profile, bool twoWay, bool ramp,
                                                    double documentPart = 1);
    // pixelScale: pixels for one of the image. hook: the image's point that lies on the dab's pixel.
    static Zuv::Handle<PenMask2d> createFromImage(const Zuv::Handle<RasterTexture>& image, double pixelScale,
                                                  double rasterAspect, Zuv::Angle angle,
                                                  const Zuv::Point<2>& hook, double documentPart = 1);

    // Several flat masks as one. They lie around its dab's pixel as they would on a flat picture.
    struct Part {
        Zuv::Handle<PenMask2d> mask;
        PixelPoint at;  // counted from that pixel
        PixelPoint corner() const { return {at.x - mask->hook_.x, at.y - mask->hook_.y}; }
        friend bool operator==(const Part&, const Part&) = default;
    };
    static Zuv::Handle<PenMask2d> createUnited(std::vector<Part> parts, DabOverlap overlap);

    static Zuv::QuickRandom bristleRandom;  // the same seed gives the same dots

    void attachDocument(const Zuv::Vector<3>& normal, VumoDocument& document) override;
    void detach() override;
    double stepLength(PixelPoint from, PixelPoint to, VumoDocument& document) const override;
    FaceRects dabRegion(PixelPoint at, VumoDocument& document) override;
    void placeAt(PixelPoint at, VumoDocument& document) override;
    void coverageRow(int x, int y, float* row, int first, int end) const override;
    void colourRow(int x, int y, RgbPixel* row, int first, int end) const override;
    bool isColoured() const override { return grid_.isColoured(); }
    std::unique_ptr<PenMaskTransform> makeTransform() const override;
    Zuv::IntExtent outlineExtent(VumoDocument& document, PixelPoint at) const override;
    void renderGrey(std::uint8_t* pixels, int width, int height) const override;
    void renderColour(RgbPixel* pixels, int width, int height) const override;

    // Dabs that several threads lay at once, while the mask stays attached to the document.
    struct Place {
        PixelPoint corner;        // of the grid
        SurfacePlacement facing;  // on a cube map
    };
    Place placeOf(PixelPoint at) const;
    FaceRects regionOf(PixelPoint at, const VumoDocument& document) const;
    void coverageRow(const Place& place, int x, int y, float* row, int first, int end) const;
    // Large masks draw what a dab needs of them each time, and serve one thread only.
    bool servesManyThreads() const { return grid_.isKept(); }
    std::int64_t cellCount() const { return std::int64_t(grid_.columns()) * grid_.rows(); }

private:
    PenMask2d() = default;

    void makeSinglePixel(const MaskProfile& profile);
    void setSize(double width, double height, Zuv::Angle angle);
    void makeGrid(MaskGrid::Draw draw);  // around the hook
    void makeGenerated(const MaskProfile& profile, MarkStyle style, double width, double height,
                       Zuv::Angle angle);
    std::array<Zuv::Point<3>, 4> cornersFacingEye(PixelPoint at) const;

    struct GridPart {
        int row = 0, first = 0, end = 0;  // columns
        int shift = 0;                    // from an index in the row of pixels to its column
    };
    GridPart gridPart(PixelPoint corner, int x, int y, int first, int end) const;
    template <class Pixel, class Paint>
    void render(Pixel* pixels, int width, int height, const Paint& paint) const;

    MaskGrid grid_;
    PixelPoint hook_;     // the cell that lies on the dab's pixel
    bool round_ = false;  // steps are measured straight, not along the longer axis
    Zuv::Angle angle_;
    double width_ = 1, height_ = 1;  // in pixels, along the mask's own axes
    Place place_;                    // of the dab last placed

    // On a cube map the dab is a texture, made when first needed.
    Zuv::Handle<ViewProj> cubeMap_;
    Zuv::Handle<Brush3DTexture> texture_;
    std::function<Zuv::Handle<Brush3DTexture>()> makeTexture_;
    Zuv::Point<2> textureHook_;
    double texelWidth_ = 1, texelHeight_ = 1;  // in pixels
};
