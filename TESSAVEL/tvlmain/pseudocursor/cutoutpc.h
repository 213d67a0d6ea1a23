#pragma once

#include <vector>

#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/pseudocursor/pseudocursor.h"
#include "zuvcore/extent.h"
#include "zuvcore/transform.h"
#include "zuvvumo/surfaceframe.h"
#include "zuvvumo/worldplane.h"

// The outlines of flat cutouts, in perspective. They are made from that of the cutout's image, in its pixels:
// open lines, each of which ends where it began if it is to be closed. The image's rectangle goes from (0, 0)
// to its width and height. Of a model, whose box isn't empty, that box shows.
using CutoutOutline = std::vector<std::vector<PixelPoint>>;

// A cutout that stays where it is in the world.
class PolyOutline3dPC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(const CutoutOutline& outline, const VumoViewBase& view,
                                            const Zuv::Transform<3>& placement,
                                            const Zuv::Extent<3>& modelBox = {});
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    std::vector<std::vector<Zuv::Point<3>>> polylines_;
};

// What the three cutouts that follow the mouse have in common.
class PlacedCutoutPC : public PseudoCursor {
protected:
    PlacedCutoutPC(CutoutOutline outline, CutoutSettings settings, const Zuv::IntExtent& imageRect,
                   const Zuv::Extent<3>& modelBox)
        : outline_(std::move(outline)),
          settings_(std::move(settings)),
          imageRect_(imageRect),
          modelBox_(modelBox) {}
    bool isEmpty() const { return outline_.empty() && modelBox_.isEmpty(); }
    void drawAt(const SurfaceFrame& frame, Platform::Context& context, VumoViewBase& view) const;

    const CutoutOutline outline_;
    const CutoutSettings settings_;
    const Zuv::IntExtent imageRect_;
    const Zuv::Extent<3> modelBox_;
};

// One that lies on whatever surface is under the mouse.
class Poly3dPC final : public PlacedCutoutPC {
public:
    static Zuv::Handle<PseudoCursor> create(CutoutOutline outline, CutoutSettings settings, bool isText,
                                            const Zuv::IntExtent& imageRect,
                                            const Zuv::Extent<3>& modelBox = {});
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    using PlacedCutoutPC::PlacedCutoutPC;
    bool isText_ = false;
};

// One that slides over the plane on which it was put down, with a line from there to the mouse.
class PolyPlaneHook3dPC final : public PlacedCutoutPC {
public:
    static Zuv::Handle<PseudoCursor> create(CutoutOutline outline, const Zuv::IntExtent& imageRect,
                                            CutoutSettings settings, const SurfaceFrame& frame,
                                            PixelPoint hookPixel, const WorldPlane& hookPlane,
                                            const Zuv::Extent<3>& modelBox = {});
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    using PlacedCutoutPC::PlacedCutoutPC;
    SurfaceFrame frame_;
    PixelPoint hookPixel_;
    WorldPlane hookPlane_;
};

// One that moves from surface to surface but keeps the axes that it has.
class PolyOriented3dPC final : public PlacedCutoutPC {
public:
    static Zuv::Handle<PseudoCursor> create(CutoutOutline outline, CutoutSettings settings,
                                            const SurfaceFrame& frame, const Zuv::IntExtent& imageRect,
                                            const Zuv::Extent<3>& modelBox = {});
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    using PlacedCutoutPC::PlacedCutoutPC;
    SurfaceFrame frame_;
};
