#pragma once

#include "zuvcore/handle.h"
#include "zuvvumo/pixelkinds.h"

// How the picture is divided into regions of one surface and colour.
struct ClassifySettings {
    bool mergeIsolated = true;  // single pixels join a neighbouring region
    int colourLevels = 2;       // in each channel, 1 to 30
    float delta = 30;           // degrees by which one surface may turn, 0 to 180
    bool useMaterial = true;    // materials are kept apart

    // What these values last gave, with each region in its mean colour. Whoever changes one lets go of it.
    Zuv::Handle<RgbaBitmap> classification;
};
