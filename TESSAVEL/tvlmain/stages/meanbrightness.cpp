/*
 * Shifts a colour to a wanted mean brightness in rounds. Each round moves the channels that still
 * have room by one equal step, until the target is reached or no room is left.
 */
#include "tvlmain/stages/meanbrightness.h"

#include <algorithm>
#include <array>

void SetMeanBrightness(RgbPixel& colour, float target) {
    const float now = MeanBrightness(colour);
    const bool darken = target < now;
    float needed = darken ? now - target : target - now;

    // The room that each channel has left in the wanted direction; a channel without any takes no part.
    const auto roomOf = [&](std::uint8_t v) { return darken ? int(v) : 255 - int(v); };
    std::array<int, 3> room = {roomOf(colour.red), roomOf(colour.green), roomOf(colour.blue)};
    // Taking {10, 100, 100} to a sum of 60 needs 150 less. Round one takes 10 from each, 30 in
    // all; round two could give 180 but needs 120, so its step is 90 * 120 / 180 = 60: {0, 30,
    // 30}.
    while (needed > 0) {
        int smallest = 256, open = 0;
        for (const int r : room)
            if (r > 0) smallest = std::min(smallest, r), ++open;
        if (open == 0) break;
        const float gain = static_cast<float>(smallest * open) / 765;
        const bool enough = gain > needed;
        const int step =
            enough ? static_cast<int>(static_cast<float>(smallest) * needed / gain + 0.5f) : smallest;
        for (int& r : room)
            if (r > 0) r -= step;
        if (enough) break;
        needed -= gain;
    }
    const auto valueOf = [&](int r) { return static_cast<std::uint8_t>(darken ? r : 255 - r); };
    colour = {valueOf(room[0]), valueOf(room[1]), valueOf(room[2])};
}
