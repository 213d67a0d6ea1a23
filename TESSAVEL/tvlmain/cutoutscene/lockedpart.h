#pragma once

#include "tvlmain/program.h"

class MattingTool;

// Clears what of a cutout the locks won't let show: pixels of a part of a flat view, row by row from the top.
// The locks' stroke has begun.
void ClearLockedPixels(MattingTool& locks, const VumoViewBase& view, const Zuv::IntExtent& part,
                       RgbaPixel* pixels);
