#pragma once

#include <functional>

#include "tvlmain/cutout/modelstages.h"
#include "zuvtarve/buffer.h"
#include "zuvtarve/cameras.h"

// What a model is drawn into on its way to the planes of a cutout. Each finished row is painted.

// The row, counted from the area's top, and what part of it there is to paint.
using PaintModelRow =
    std::function<void(int row, const ModelRow& drawn, int first, int end, const float* coverage)>;

struct ModelShadow {
    std::function<bool(const Zuv::Point<3>& model)> fallsOn;  // none: there are no shadows
    float strength = 0;
    RgbPixel colour;
};

// So many pixels around the part that is painted show in it.
int ReachOfStyle(const CutoutSettings& settings);

// In the style of the settings: as it is, as a silhouette with a line along its edges, or blurred, which
// alone asks for shadows. The area's corner is its place in the document, the blur's step that of its face.
Zuv::Handle<Zuv::Buffer> MakeModelBuffer(const CutoutSettings& settings, const Zuv::Vector<3>& blurStep,
                                         const Zuv::IntExtent& area, const Zuv::Camera& camera,
                                         PaintModelRow paint, ModelShadow shadow);
