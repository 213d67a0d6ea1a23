#pragma once

#include <future>

#include "tvlmain/cutoutscene/cutoutscene.h"

// A cutout that is being placed or changed, drawn as it will look there.
class ImageCutoutCursor {
public:
    // Without a picture where the user wants outlines or there is nothing to draw.
    ImageCutoutCursor() = default;
    explicit ImageCutoutCursor(const CutoutSource& source);

    bool isShown() const;
    // False where it can't: then an outline must do. A stroke would begin at the mouse, unless one is under
    // way.
    bool draw(Platform::Context& context, const Zuv::NonUniformTransform<3>& placement, PixelPoint mouse,
              VumoViewBase& view, const CutoutSettings& settings, const Zuv::Extent<3>& shown = {}) const;

    std::optional<CutoutTools> tools;  // with which it is placed, in place of the toolbox's

private:
    Zuv::Handle<CutoutScene> scene;
};

// Makes OpenGL ready beside everything else. That takes some tenths of a second, which one would feel when
// the first cutout shows. Its end waits for that.
class PreparedCutoutCursors {
public:
    PreparedCutoutCursors();

private:
    std::future<bool> preparing;
};
