#pragma once

#include "zuvvumo/pixel.h"

inline float MeanBrightness(RgbPixel c) { return static_cast<float>(c.red + c.green + c.blue) / 765; }

// Brings the mean brightness of the colour to the target by changing all three channels by equal amounts, as
// far as each has room.
void SetMeanBrightness(RgbPixel& colour, float target);
