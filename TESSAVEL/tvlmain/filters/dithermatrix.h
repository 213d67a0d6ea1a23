#pragma once

#include "tvlmain/filters/halftonefilter.h"

// Compares each tone with the threshold that a small square table, laid side by side, has for its place.
class DitherMatrix final : public HalftoneScreen {
public:
    struct Table {
        int size;
        std::vector<int> ranks;  // row by row, each from 0 to size² - 1 once
    };
    static Table ordered(int size);    // spreads the paper evenly; the size becomes a power of two
    static Table clustered(int size);  // lets dots grow; the size becomes even

    DitherMatrix(const ToneCurve& itsTone, Table itsTable) : tone(itsTone), table(std::move(itsTable)) {}

    void screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t* depths,
                std::int16_t* levels) override;

private:
    const ToneCurve tone;
    const Table table;
};
