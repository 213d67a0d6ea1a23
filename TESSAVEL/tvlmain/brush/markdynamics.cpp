/*
 * Works out a mark's opacity from pressure, chance or distance, and puts unused settings back to
 * their defaults.
 */
#include "tvlmain/brush/markdynamics.h"

#include <algorithm>
#include <cmath>

void MarkDynamics::dropUnused() {
    if (useDynamics) return;
    *this = {};
    // On by default, so pressure would still count.
    opacity = false;
}

float MarkDynamics::opacityAt(double travelled, float pressure, Zuv::QuickRandom& chance) const {
    const float full = opacity ? pressure : 1;
    if (fadeType == FadeAtRandom) return full * float(1 - dynamicOpacity / 100.0 * chance.unit());
    if (fadeType != FadeByLength || fade == 0) return full;
    // After 250 pixels, a fade of 1000 leaves 0.75, one of -1000 gives 0.25.
    const double part = std::min(travelled / std::abs(fade), 1.0);
    return full * float(fade > 0 ? 1 - part : part);
}
