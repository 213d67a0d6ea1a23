#pragma once

#include "platform/image.h"
#include "tvlmain/brush/brushsettings.h"

// The mark of a brush as a small picture over white. It fills the picture, whatever its size. Of several
// images it shows the first.
struct BrushPicture {
    Platform::Image image;
    double scale = 0;  // of a mark that is an image: its pixels for one of the picture
};
BrushPicture MakeBrushPicture(const BrushSettings& brush, int width, int height);

// Whether both have the same picture.
bool LookAlike(const BrushSettings& a, const BrushSettings& b);
