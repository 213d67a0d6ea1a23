#pragma once

#include "tvlmain/cutout/floatingcutout.h"
#include "zuvcore/extent.h"

// Placed cutouts as pictures of their own, for programs that know no depth. Laid over the document's layers
// they show what the document does: what stands before a cutout hides it, or shines over its colours.

// Their common opacity. Where they blend in the normal way, each has it by itself, since they can be seen
// through one another.
struct CutoutsOpacity {
    float each = 1, all = 1;
};
CutoutsOpacity OpacityOfCutouts(const VumoDocument& document);

// The visible cutouts that meet the region, into three empty planes of the document. The opacity of all isn't
// in them.
void RenderCutoutLayers(VumoDocument& document, RgbaBitmap& colour, ByteAlphaBitmap& coverage,
                        AlphaBitmap& shadow, const Zuv::IntExtent& region);
// One that is to lie over those others, too. Its own opacity isn't in it.
Zuv::Handle<RgbaBitmap> RenderCutout(VumoDocument& document, const Zuv::Handle<CFloatingCutoutItem>& cutout,
                                     const CutoutSet& under, const Zuv::IntExtent& region);
