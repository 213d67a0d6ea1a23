/*
 * Turns a value into its way along the slider and back: for each scale wayTo and valueAt undo each
 * other, and an Integer scale counts as linear in both. For the curved scales stepped goes through
 * the two.
 */
#include "toolkit/sliderrange.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/format.h"

double SliderRange::wayTo(double value) const {
    if (minimum == maximum) return 0;
    const double linear = (value - minimum) / (maximum - minimum);
    switch (scale) {
        case SliderScale::Logarithmic:
            return value > 0 ? std::log(value / minimum) / std::log(maximum / minimum) : 0;
        case SliderScale::SquareRoot:
            return std::sqrt(std::max(0.0, linear));
        default:
            return linear;
    }
}

double SliderRange::valueAt(double way) const {
    if (minimum == maximum) return minimum;
    switch (scale) {
        case SliderScale::Logarithmic:
            return minimum * std::exp(way * std::log(maximum / minimum));
        case SliderScale::SquareRoot:
            return minimum + way * way * (maximum - minimum);
        default:
            return minimum + way * (maximum - minimum);
    }
}

double SliderRange::stepped(double value, bool up, bool large, int decimals) const {
    const double sign = up ? 1 : -1, size = large ? 10 : 1;
    if (scale == SliderScale::Integer) return value + sign * size;
    double next;
    if (scale == SliderScale::Linear) {
        // A hundredth of the range, but at least 0.05. From 0 to 30 that is 0.3; with no decimals
        // 10 and 10.3 both show as 10, so the next line steps by 1 instead.
        next = value + sign * size * std::max((maximum - minimum) / 100, 0.05);
        const auto shown = [&](double number) { return Zuv::FormatWideString(L"%.*f", decimals, number); };
        if (shown(next) == shown(value)) next = value + sign * std::pow(10, -decimals);
    } else {
        next = valueAt(std::max(0.0, wayTo(value) + sign * size / 100));
        // Near the lower end steps along the slider are too small to be of use.
        if (std::abs(next - value) < minimum) next += sign * minimum;
    }
    // Holds the lower end only: the result may lie above maximum.
    return std::max(next, minimum);
}
