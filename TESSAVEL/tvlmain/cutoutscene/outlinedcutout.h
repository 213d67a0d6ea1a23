#pragma once

#include <span>

#include "zuvvumo/pixel.h"

// The line along the edge of a cutout in the outline style, inside it and so many pixels wide. The pixels are
// a part of a window, row by row, in which the cutout was drawn in one colour, with alpha multiplied in;
// `whole` is the same with nothing before it, so that no line runs where something hides it.
void DrawCutoutLine(std::span<RgbaPixel> pixels, std::span<const RgbaPixel> whole, int width,
                    double lineWidth, RgbPixel line);
