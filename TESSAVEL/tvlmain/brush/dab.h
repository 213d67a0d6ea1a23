#pragma once

#include "tvlmain/penmask/penmask.h"
#include "zuvcore/handle.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/strokepoint.h"

// A mask put on the picture, ready to be laid.
struct Dab {
    StrokePoint at;
    Zuv::Handle<PenMask> mask;
    float opacity = 1;
    int times = 1;          // as often as it is laid: a power of two
    FaceRects region;       // what it covers
    bool isVaried = false;  // by chance: what it has in common with the mark before ends here
};
