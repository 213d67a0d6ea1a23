#pragma once

// How positions of a slider become values.
enum class SliderScale : int { Integer = 0, Linear = 1, Logarithmic = 2, SquareRoot = 3 };

// The values between a slider's ends. The way along the slider goes from 0 to 1.
struct SliderRange {
    SliderScale scale = SliderScale::Integer;
    double minimum = 0, maximum = 0;  // of a logarithmic one above 0

    double wayTo(double value) const;  // 0 when both ends are the same
    double valueAt(double way) const;

    // The next value up or down, as an arrow key asks for it. With so many decimals it must look different.
    double stepped(double value, bool up, bool large, int decimals) const;
};
