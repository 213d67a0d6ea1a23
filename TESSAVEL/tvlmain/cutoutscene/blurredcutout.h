#pragma once

#include <span>
#include <vector>

#include "tvlmain/cutout/blurstep.h"
#include "zuvcore/point.h"
#include "zuvvumo/pixel.h"

// A part of a window in which nothing but a cutout was drawn, row by row from the top. Use it again for the
// next drawing: that saves fresh memory, which costs more than the blur.
class DrawnCutout {
public:
    void setSize(int width, int height);
    std::vector<RgbaPixel> colours;  // with alpha multiplied in
    std::vector<float> depths;       // of a depth buffer

    // Makes each pixel the average of those along a line through it, so far to both sides: of their colours
    // and, unless it is flat, of their distances. With perspective these follow from how much is missing to
    // the depth of what is endlessly far away; otherwise that is 0.
    void blur(const Zuv::Vector<2>& toEachSide, bool isFlat, double endless);
    // The same where the lines go to one point.
    void blur(std::span<const BlurStep> steps, bool isFlat, double endless);
    // Over what was drawn farther away, as far as no surface hides it.
    void layOver(RgbaPixel* farther, const std::vector<float>& surface) const;

private:
    void keepSharp(bool isFlat, double endless);
    float depthAt(int x, int y) const;

    int width = 0, height = 0;
    std::vector<RgbaPixel> sharpColours;
    std::vector<float> sharpDepths;
    // Of each column, or row: how far the middle of the pixels that were averaged lies from their line's own
    // pixel there, across the line.
    std::vector<float> asides;
    bool isLevel = false;
};
