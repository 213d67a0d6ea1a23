#pragma once

#include <vector>

#include "tvlmain/cutout/floatingcutoutitem.h"

// Lays the text of a cutout out again: as a picture or, with a thickness, as a model. The hook keeps its
// place in it. None comes of one that is blank, and of one too long to be read.
void RebuildText(CutoutSettings& settings, CutoutSource& source);

// Texts once were as high or wide as their lines, and then grew until their letters were: with them their
// thickness, which is taken for what it became.
void TakeThicknessByLines(CutoutSettings& settings);

// Whether a text is drawn as it was while files didn't tell yet to which letters the rests of a cutout
// belong.
bool LooksAsOnce(const CutoutSettings& settings);

// A text's picture from how much it covers of each pixel, without what is empty around it.
Zuv::Handle<RasterTexture> MakeTextPicture(int width, int height, const std::vector<std::uint8_t>& coverage,
                                           double pixelsPerPoint = 2);
