#pragma once

#include "tvlmain/cutout/cutoutset.h"
#include "zuvvumo/facerects.h"

class CFloatingCutoutItemImp;
class VumoDocument;

// For as long as it lives, a document's picture is without some of its cutouts, for who asks what lies behind
// them. No window is told.
class WithoutCutouts {
public:
    WithoutCutouts(VumoDocument& document, const CutoutSet& which);
    // For who looks no farther than VumoDocument::surfacePlaneAt does from that pixel: only there the picture
    // is composed anew, which costs next to nothing.
    WithoutCutouts(VumoDocument& document, const CutoutSet& which, PixelPoint pixel);
    ~WithoutCutouts();
    WithoutCutouts(const WithoutCutouts&) = delete;
    WithoutCutouts& operator=(const WithoutCutouts&) = delete;

private:
    void show(bool visible);

    VumoDocument& document;
    const CutoutSet hidden;
    FaceRects where;  // without a face: all over the picture
};

// Those that weren't there when the stroke of a placed cutout began: itself, all later ones, and others of
// the same stroke, which may have moved to that pixel already. What the stroke went by is behind them.
CutoutSet CutoutsSinceStrokeOf(const CFloatingCutoutItemImp& cutout, PixelPoint start);
