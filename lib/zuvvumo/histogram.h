#pragma once

#include <array>

// How many pixels have each lightness, from 0 to 255.
struct Histogram {
    std::array<int, 256> bins{};
    int total = 0;
    int largestBin = 0;
};
