#pragma once

#include <string>

#include "tvlmain/texture/rastertexture.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

inline constexpr int LargestMark = 1000;                                  // of marks that lie flat, in pixels
inline constexpr double LeastMarkAspect = 0.01, LargestMarkAspect = 100;  // of their images
inline constexpr double FarthestHook = 1e8;                               // in pixels of the image

// One of the images that a brush or the painter lays in turn.
struct MultiMarkSettings {
    std::wstring filename;
    Zuv::Handle<RasterTexture> image;  // a mark without one is left out
    bool isUnread = false;             // the file, until the mark's tool is in use
    Zuv::Angle angle;
    double hookX = 0, hookY = 0;  // the image's pixel that lies on the stroke
    int size = 40;                // the image's diagonal, in pixels
    double modelSize = 1000;      // the same in millimetres, for the surface kind
    double docPercent = 0;        // its size in percent of the document's width; 0: size counts
    double aspect = 1;
    bool forceAlpha = true;  // the image says only where paint goes; else it keeps its own colours
};
