#pragma once

#include "tvlmain/penmask/penmask.h"
#include "tvlmain/penmask/surfaceplacement.h"

// Of a mask that is stamped on the picture.
class PenMaskTransform2d final : public PenMaskTransform {
public:
    // origin: the document's pixel under the mask's first one.
    PenMaskTransform2d(PixelPoint origin, int width, int height)
        : origin_(origin), width_(width), height_(height) {}

    PixelPoint toMask(PixelPoint p) const override { return {p.x - origin_.x, p.y - origin_.y}; }
    PixelPoint toDocument(PixelPoint p) const override { return {p.x + origin_.x, p.y + origin_.y}; }
    void size(int& width, int& height) const override { width = width_, height = height_; }

private:
    PixelPoint origin_;
    int width_, height_;
};

// Of a mask that lies in the scene. The mask's pixels are its texels; toMask never leaves them.
class PenMaskTransform3d final : public PenMaskTransform {
public:
    PenMaskTransform3d(const SurfacePlacement& placement, int width, int height)
        : placement_(placement), width_(width), height_(height) {}

    PixelPoint toMask(PixelPoint document) const override;
    PixelPoint toDocument(PixelPoint mask) const override {
        return placement_.pixelAt({double(mask.x), double(mask.y)});
    }
    void size(int& width, int& height) const override { width = width_, height = height_; }

private:
    SurfacePlacement placement_;
    int width_, height_;
};
