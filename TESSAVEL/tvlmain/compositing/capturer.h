#pragma once

#include <cstdint>

#include "zuvvumo/pixelkinds.h"

class CFloatingCutoutItem;
class VumoDocument;

// Receives a document's picture layer by layer, each pixel with its depth, so that it can be seen from
// elsewhere.
class Capturer {
public:
    virtual ~Capturer() = default;

    virtual void setCutoutBlend(int blendType, float opacity) = 0;  // first, once
    // A visible cutout. The capturer draws it, and may write its depth codes plus 1 into the plane.
    virtual void addCutout(CFloatingCutoutItem& cutout, ZBitmap& cutoutDepth) = 0;

    virtual void beginLayer() = 0;
    // The tile's pixels, alpha 0 where there is nothing to see, and the depths of the picture so far.
    virtual void addTile(int tile, const RgbaPixel* pixels, const ZBitmap& depth) = 0;
    virtual void endLayer(int blendType, float opacity, bool isShadow) = 0;
};

// Hands over the cutouts, the layers below them, the cutouts' shadows as a layer of their own, and the layers
// above. Reports progress; errors of the capturer pass through.
void CompositeForCapture(VumoDocument& document, Capturer& capturer);
