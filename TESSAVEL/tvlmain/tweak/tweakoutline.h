#pragma once

#include <functional>
#include <vector>

#include "tvlmain/cutoutscene/imagecutoutcursor.h"
#include "tvlmain/pseudocursor/pseudocursor.h"
#include "tvlmain/tweak/tweakdrag.h"

// A cutout that the user drags by a handle, or its outline, as it would stand when he let it go, with marks
// for the others that go with it. It has a copy of all that it draws, and a hold on the cutout.
class TweakCutoutPC final : public PseudoCursor {
public:
    // `owner` keeps cutout and drag for as long as the outline shows.
    TweakCutoutPC(const Zuv::Handle<Zuv::Handlable>& owner, TweakDrag& drag,
                  const std::vector<Zuv::Point<3>>& others);

    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;
    bool isDrag() const override { return true; }

private:
    using Placement = Zuv::NonUniformTransform<3>;
    void drawOutline(Platform::Context& context, VumoViewBase& view, const Placement& placement) const;
    void drawBox(Platform::Context& context, VumoViewBase& view, const Placement& placement) const;
    void drawCrop(Platform::Context& context, VumoViewBase& view, const Placement& placement,
                  const Zuv::Extent<3>& shown) const;
    void drawAxes(Platform::Context& context, VumoViewBase& view, const Placement& placement) const;

    const Zuv::Handle<Zuv::Handlable> owner_;
    TweakDrag& drag_;
    ImageCutoutCursor picture_;
    std::vector<std::vector<Zuv::Point<3>>> outline_;  // these in the cutout's own coordinates
    std::vector<Zuv::Point<3>> others_;
};
