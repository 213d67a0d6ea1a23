#pragma once

#include "tvlmain/cutout/floatingcutout.h"
#include "zuvcore/extent.h"

// Placed cutouts as pictures of their own, for programs that know no depth. Laid over the document's layers
// they show what the document does: what stands before a cutout is left out of it.

// The visible cutouts that meet the region, into three empty planes of the document.
void RenderCutoutLayers(VumoDocument& document, RgbaBitmap& colour, ByteAlphaBitmap& coverage,
                        AlphaBitmap& shadow, const Zuv::IntExtent& region);
// What shows of one cutout that is to lie over those others, too. Its own opacity doesn't count.
Zuv::Handle<ByteAlphaBitmap> RenderCutoutCoverage(VumoDocument& document, const CFloatingCutoutItem& cutout,
                                                  const CutoutSet& under, const Zuv::IntExtent& region);
