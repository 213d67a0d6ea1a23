#pragma once

#include "zuvcore/handle.h"
#include "zuvvumo/pixelkinds.h"

// How the picture is divided into regions of one surface and colour.
struct ClassifySettings {
    bool mergeIsolated = true;  // single pixels join a neighbouring region
    int colourLevels = 2;       // in each channel, 1 to 30
    float delta = 30;           // degrees by which one surface may turn, 0 to 180
    bool useMaterial = true;    // materials are kept apart
    bool restore = false;       // in the picture as it was loaded instead of as it is

    friend bool operator==(const ClassifySettings&, const ClassifySettings&) = default;
};

// A picture in which each region has its mean colour, kept for the next strokes.
struct Classification {
    Zuv::Handle<RgbaBitmap> regions;  // null: none
    int document = 0;                 // the serial number of the one that was divided, which may be closed
    ClassifySettings settings;

    bool isOf(int serialNumber, const ClassifySettings& wanted) const {
        return regions && document == serialNumber && settings == wanted;
    }
};
