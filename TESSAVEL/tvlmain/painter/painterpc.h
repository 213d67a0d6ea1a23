#pragma once

#include "tvlmain/painter/markgeometry.h"
#include "tvlmain/pseudocursor/pseudocursor.h"

// What the painter's next mark would be like under the mouse.

// The middle line of one that a pen draws.
class PainterPC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(const PainterSettings& settings);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    PainterSettings settings_;
    MarkFrame frame_;
};

// The outline of an image.
class RasterPainterPC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(const PainterSettings& settings, const MultiMarkSettings& mark);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    MultiMarkSettings mark_;
    double multiScale_, depthScale_;
    MarkFrame frame_;
    std::vector<std::vector<Zuv::Point<2>>> outline_;  // around the hook, in pixels of the image
};
