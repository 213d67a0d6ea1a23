#pragma once

#include "tvlmain/brush/markdynamics.h"

// What the dynamics window sets for a tool that lays marks.
struct StrokeDynamics {
    MarkDynamics* marks;  // of the tool's own record

    // What its marks have a use for now.
    bool canSpread = true, canShrink = true, canVarySize = true;
};

// All but whether they are used, as in a new record.
template <class Record>
void ResetDynamics(Record& record) {
    MarkDynamics fresh = Record();
    fresh.useDynamics = record.useDynamics;
    static_cast<MarkDynamics&>(record) = fresh;
}
