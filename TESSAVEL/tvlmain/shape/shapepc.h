#pragma once

#include "tvlmain/pseudocursor/pseudocursor.h"
#include "tvlmain/shape/shapefigure.h"

// The outline of a shape from the pixel at which its drag began to the mouse; of a frame, both its edges.
class ShapePC final : public PseudoCursor {
public:
    ShapePC(const VumoDocument& document, const ShapePlace& itsPlace, const ShapeSettings& itsSettings);

    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;
    bool isDrag() const override { return true; }

private:
    const int document_;  // its serial number: the mouse may pass over others
    const ShapePlace place_;
    const ShapeSettings settings_;
};
