#pragma once

#include <array>

#include "zuvcore/extent.h"
#include "zuvcore/transform.h"

// The sides of a box, by the numbers of their corners in their order.
constexpr int BoxSides[6][4] = {{0, 1, 3, 2}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 3, 7, 5}};

struct CutoutSettings;
struct SurfaceFrame;
class ViewProj;

// Where the pixels of a flat cutout's image lie in the world. The rectangle goes from (0, 0) to the image's
// width and height. An image without a size ends up all in one point.
Zuv::NonUniformTransform<3> CutoutImageTransform(const SurfaceFrame& frame, const Zuv::IntExtent& imageRect,
                                                 const CutoutSettings& settings,
                                                 double millimetresPerWorldUnit);

// The way back, for points in the image's plane: `across` and `down` tell how far they lie from its corner,
// in pixels. The placement may have slanted the image.
struct ImagePixelAxes {
    explicit ImagePixelAxes(const Zuv::NonUniformTransform<3>& placement);
    Zuv::Vector<3> across, down;
};

// Where the points of a model lie in the world: its z axis stands upright in the frame.
Zuv::NonUniformTransform<3> CutoutModelTransform(const SurfaceFrame& frame, const Zuv::Extent<3>& modelBox,
                                                 const CutoutSettings& settings,
                                                 double millimetresPerWorldUnit);

// A pixel's step along the blur of a cutout whose middle lies there in the world, on each face of a panorama
// (CubeStepOnFace): the way is straight and goes on over the faces' edges. A flat picture has the first one.
std::array<Zuv::Vector<3>, 6> BlurStepsOfCutout(const CutoutSettings& settings, const ViewProj& projection,
                                                const Zuv::Point<3>& middle);
constexpr int LongestCubeStep = 2;  // pixels, of a step of one on another face; rounded up

// The frame of a cutout that is moved, turned or scaled as a whole: its placement is the old one followed by
// the transform. The axes and the normal get other lengths if that scales.
SurfaceFrame TransformCutoutPlacement(const SurfaceFrame& frame, const Zuv::AffineTransform<3>& transform);

// What the settings turn, which comes between their scales and the frame. And the frame whose axes have taken
// in such a turn, so that the settings needn't.
Zuv::UniformTransform<3> TurnOfCutout(const CutoutSettings& settings, bool isModel);
SurfaceFrame TurnCutoutFrame(const SurfaceFrame& frame, const Zuv::UniformTransform<3>& turn, bool isModel);
