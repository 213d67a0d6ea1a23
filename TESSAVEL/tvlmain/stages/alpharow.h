#pragma once

#include "tvlmain/stages/stagerow.h"

// Says how opaque the colour is that an effect has made of the picture there. Where colours can only be laid
// on it, the mark covers less instead.
inline void SetAlpha(StageRow& row, int i, std::uint8_t alpha) {
    if (row.alpha)
        row.alpha[i] = alpha;
    else if (alpha != 255)
        row.coverage[i] *= float(alpha) / 255;
}
