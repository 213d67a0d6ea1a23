#pragma once

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"

// All floating cutouts of the document, the hidden ones too.
inline CutoutSet CutoutsOf(const VumoDocument& document) {
    CutoutSet all, others;
    if (!document.floatingCutouts) return all;
    document.floatingCutouts->markedCutouts(0, all);
    document.floatingCutouts->markedCutouts(1, others);
    all.merge(others);
    return all;
}
