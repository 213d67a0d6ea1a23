#pragma once

#include "zuvcore/extent.h"
#include "zuvcore/transform.h"

struct CutoutSettings;
struct SurfaceFrame;

// Where the pixels of a flat cutout's image lie in the world. The rectangle goes from (0, 0) to the image's
// width and height. An image without a size ends up all in one point.
Zuv::NonUniformTransform<3> CutoutImageTransform(const SurfaceFrame& frame, const Zuv::IntExtent& imageRect,
                                                 const CutoutSettings& settings,
                                                 double millimetresPerWorldUnit);
