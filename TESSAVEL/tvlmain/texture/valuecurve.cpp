/*
 * Tabulates a power curve once, so that each lookup is only a linear blend of two neighbouring
 * entries.
 */
#include "tvlmain/texture/valuecurve.h"

#include <cmath>

ValueCurve::ValueCurve(float bias, bool invert) {
    // A bias of 0.25 gives the power 2, and 0.5 squared is 0.25.
    const double power = bias <= 0 || bias >= 1 ? 0 : std::log(bias) / std::log(0.5);
    for (int i = 0; i <= 100; ++i) {
        const float v = bias <= 0 ? 0.0f : bias >= 1 ? 1.0f : static_cast<float>(std::pow(i / 100.0, power));
        entries[i] = invert ? 1 - v : v;
    }
}

float ValueCurve::operator()(float value) const {
    // Also catches NaN.
    if (!(value > 0)) return entries[0];
    if (value >= 1) return entries[100];
    const float at = value * 100;
    const int i = static_cast<int>(at);
    return entries[i] + (at - static_cast<float>(i)) * (entries[i + 1] - entries[i]);
}
