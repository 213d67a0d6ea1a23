#pragma once

#include <array>
#include <optional>
#include <vector>

#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/cutoutscene/imagecutoutcursor.h"
#include "tvlmain/pseudocursor/pseudocursor.h"
#include "zuvcore/extent.h"
#include "zuvcore/transform.h"
#include "zuvvumo/surfaceframe.h"
#include "zuvvumo/worldplane.h"

// The outline of a flat cutout's image, in its pixels: open lines, each of which ends where it began if it is
// to be closed.
using CutoutOutline = std::vector<std::vector<PixelPoint>>;

// What shows of a cutout that isn't placed yet: itself, where that can be drawn, or else its outline in
// perspective. Of a model that is its box.
struct CutoutShape {
    CutoutOutline outline;
    Zuv::IntExtent imageRect;  // from (0, 0) to the image's width and height
    Zuv::Extent<3> modelBox;
    ImageCutoutCursor picture;

    bool isEmpty() const { return outline.empty() && modelBox.isEmpty(); }
};

// A cutout that stays where it is in the world.
class PolyOutline3dPC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(const CutoutOutline& outline, const VumoViewBase& view,
                                            const Zuv::Transform<3>& placement,
                                            const Zuv::Extent<3>& modelBox = {});
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    std::vector<std::vector<Zuv::Point<3>>> polylines_;
    std::optional<std::array<Zuv::Point<3>, 8>> box_;
};

void DrawCutoutAt(const SurfaceFrame& frame, const CutoutShape& shape, const CutoutSettings& settings,
                  Platform::Context& context, PixelPoint mouse, VumoViewBase& view);

// What the three cutouts that follow the mouse have in common.
class PlacedCutoutPC : public PseudoCursor {
protected:
    PlacedCutoutPC(CutoutShape shape, CutoutSettings settings)
        : shape_(std::move(shape)), settings_(std::move(settings)) {}
    void drawAt(const SurfaceFrame& frame, Platform::Context& context, PixelPoint mouse,
                VumoViewBase& view) const {
        DrawCutoutAt(frame, shape_, settings_, context, mouse, view);
    }

    const CutoutShape shape_;
    const CutoutSettings settings_;
};

// One that lies on whatever surface is under the mouse.
class Poly3dPC final : public PlacedCutoutPC {
public:
    static Zuv::Handle<PseudoCursor> create(CutoutShape shape, CutoutSettings settings, bool isText);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    using PlacedCutoutPC::PlacedCutoutPC;
    bool isText_ = false;
};

// One that slides over the plane on which it was put down, with a line from there to the mouse.
class PolyPlaneHook3dPC final : public PlacedCutoutPC {
public:
    static Zuv::Handle<PseudoCursor> create(CutoutShape shape, CutoutSettings settings,
                                            const SurfaceFrame& frame, PixelPoint hookPixel,
                                            const WorldPlane& hookPlane);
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
    static Zuv::Handle<PseudoCursor> create(CutoutShape shape, CutoutSettings settings,
                                            const SurfaceFrame& frame);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    using PlacedCutoutPC::PlacedCutoutPC;
    SurfaceFrame frame_;
};
