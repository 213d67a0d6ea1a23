#pragma once

#include <vector>

#include "tvlmain/program.h"
#include "zuvvumo/cubicdrawable.h"
#include "zuvvumo/viewproj.h"

// Tells which pixels of a panorama show in the rows of a view.
class PanoramaInWindow final : public CubicDrawable {
public:
    PanoramaInWindow(const ViewProj& projection, const VumoViewBase::Camera& camera,
                     const Zuv::IntExtent& content);
    void drawRun(int, int, int, const RgbaPixel*, const TileHandle&) override {}
};

// A part of a panorama's face as a window of its own, which looks straight at it. So it is flat: what goes on
// beyond the face's edges does so in the face's plane.
class FaceWindow final : public VumoViewBase {
public:
    // For each face that the view shows: its part there, in the view's zoom, with so many pixels around it.
    static std::vector<FaceWindow> allIn(const VumoViewBase& view, int around);

    VumoDocument& document() const override { return shown; }
    Zuv::Point<2> viewToPixel(const Zuv::Point<2>& point) const override {
        return {point.x / scale + corner.x, point.y / scale + corner.y};
    }
    Zuv::Point<2> pixelToView(const Zuv::Point<2>& pixel) const override {
        return {(pixel.x - corner.x) * scale, (pixel.y - corner.y) * scale};
    }
    ZoomRatio zoom() const override { return itsZoom; }
    Zuv::IntExtent contentBounds() const override { return {{0, 0}, size}; }
    Camera cameraTransform() const override;

    const int face;
    const Zuv::IntExtent part;  // of the face, without what is around

private:
    FaceWindow(const VumoViewBase& view, int whichFace, const Zuv::IntExtent& itsPart, int around);

    VumoDocument& shown;
    const ZoomRatio itsZoom;
    const double scale;
    const Zuv::Point<2> corner;
    const PixelPoint size;
};
