#pragma once

#include "platform/context.h"
#include "tvlmain/texture/rastertexture.h"
#include "zuvcore/angle.h"

// A picture in the middle of a preview, turned about its own middle. A cross marks one of its points.
struct PreviewedPicture {
    static Zuv::Point<2> middleOf(const RasterTexture& picture);  // which lies in the preview's middle

    Zuv::Point<2> pixelAt(Platform::Point where) const;
    Platform::Point placeOf(const Zuv::Point<2>& pixel) const;
    void drawCross(Platform::Context& context, const Zuv::Point<2>& pixel) const;

    Platform::Rect bounds;  // of the preview
    Zuv::Point<2> middle;
    double scale;  // pixels for each point of the preview
    Zuv::Angle angle;
};
