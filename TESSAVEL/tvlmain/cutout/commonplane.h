#pragma once

#include "zuvvumo/surfaceframe.h"

class VumoDocument;
struct CutoutSettings;
struct CutoutSource;

// Where a new picture goes that was put on a surface. Surfaces are fitted to the depths around a pixel, and
// near an edge they come out a little tilted: so one that nearly lies in the plane of another below it takes
// over that plane, or a part of it would be hidden.
SurfaceFrame InPlaneOfCutoutBelow(const VumoDocument& document, const CutoutSource& source,
                                  const CutoutSettings& settings, const SurfaceFrame& frame);
