#pragma once

#include "tvlmain/cutoutscene/cutoutscene.h"

// A cutout that is being placed or changed, drawn as it will look there.
class ImageCutoutCursor {
public:
    // Without a picture where the user wants outlines, there is nothing to draw, or no OpenGL.
    ImageCutoutCursor() = default;
    explicit ImageCutoutCursor(const CutoutSource& source);

    bool isShown() const { return bool(scene); }
    // False where it can't: then an outline must do.
    bool draw(Platform::Context& context, const Zuv::NonUniformTransform<3>& placement, VumoViewBase& view,
              const CutoutSettings& settings, const Zuv::Extent<3>& shown = {}) const;

    std::optional<CutoutTools> tools;  // with which it is placed, in place of the toolbox's

private:
    Zuv::Handle<CutoutScene> scene;
};
