#pragma once

#include <algorithm>

#include "tvlmain/stages/stagerow.h"

// What an effect does for later stages when it leaves depths alone: gives them those that are there.
inline void HandOnDepth(StageRow& row, int first, int end) {
    if (first < end && (row.requirements & NeedsDepthRow))
        std::copy(row.depth + first, row.depth + end, row.depthRow + first);
}
