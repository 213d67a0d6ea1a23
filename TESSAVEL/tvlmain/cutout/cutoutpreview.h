#pragma once

#include <vector>

#include "tvlmain/cutout/floatingcutoutitem.h"

// Small pictures of what a cutout is made from, as it will stand: turned, stretched and mirrored about its
// middle.

// How much of the stretched image a pixel of the picture covers, so that it fits in however it is turned.
double CutoutPreviewStep(const RasterTexture& image, const CutoutSettings& settings, int width, int height);

// The top row first. Empty when it can't be drawn.
std::vector<RgbPixel> DrawCutoutPreview(const CutoutSource& source, const CutoutSettings& settings, int width,
                                        int height, RgbPixel background);
