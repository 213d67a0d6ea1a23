#pragma once

#include <optional>

#include "tvlmain/tweak/tweakdrag.h"

// What the kinds of handles have in common.
namespace TweakSteps {

// Where the mouse is on a plane of the drag, in the world. Where the plane doesn't show, the mouse counts as
// farther back towards its start.
Zuv::Point<3> pointOnPlane(const TweakDrag& drag, const WorldPlane& plane, PixelPoint pixel);

// What shows under the mouse besides the cutouts that are dragged. None beside the picture and where it has
// no depth.
struct Surface {
    Zuv::Point<3> point;
    WorldPlane plane;
};
std::optional<Surface> surfaceUnder(const TweakDrag& drag, PixelPoint pixel);

// Both change what they are given.
void scaleOrCrop(TweakDrag& drag, PixelPoint pixel, CutoutChange& change, bool& crops);
void turn(const TweakDrag& drag, PixelPoint pixel, CutoutChange& change);

}  // namespace TweakSteps
