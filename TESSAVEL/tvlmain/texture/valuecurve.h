#pragma once

#include <array>

// What grains and noises make of their values: 0 and 1 stay, 0.5 becomes the bias, and all may be inverted.
class ValueCurve {
public:
    ValueCurve(float bias, bool invert);
    float operator()(float value) const;

private:
    std::array<float, 101> entries;  // at 0.00, 0.01 … 1.00
};
