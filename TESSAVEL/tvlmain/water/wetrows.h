#pragma once

#include <span>

#include "tvlmain/water/wetlayer.h"
#include "zuvvumo/pixel.h"

// What wet paint does to many pixels in a row.

// Shares: 1 is all.
struct WetMix {
    float smear = 0;              // of the way towards what is dragged along
    RgbPixel pigment;             // mixed in last,
    float share = 0;              // so much of it,
    float dryness = 0, mean = 1;  // and more by this factor where it is drier than the mean
};

// One row; pixel i has its colour and its cell, and the one that is dragged to it.
struct WetRow {
    std::span<const RgbaPixel> under;
    const WaterCell* dragged;  // without samples where there is nothing
    const WaterCell* wet;
};
// The result is like the colours in cells. Tells whether all of it comes from what is opaque.
bool MixWetRow(const WetMix& mix, const WetRow& row, RgbaPixel* result);

// Wets cells by how much of them a mark covers. The sum of their wetness, and their number, are counted where
// there is any coverage.
struct WetSum {
    double wetness = 0;
    int count = 0;
};
WetSum WetCells(std::span<WaterCell> cells, const float* coverage);

// Takes a colour for each cell into the mean of those that were painted there.
void PaintCells(std::span<WaterCell> cells, const RgbaPixel* colours);
