#pragma once

#include "tvlmain/document/pixel.h"
#include "tvlmain/document/viewproj.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

class Brush3DTexture;

// A brush's texture that lies on a plane in the world, seen by a document's camera.
class SurfacePlacement {
public:
    SurfacePlacement() = default;  // nowhere: covers nothing
    // The texture's point hook lies on centre. right and down: how far it is there from texel to texel; they
    // are square to each other.
    SurfacePlacement(const Zuv::Handle<ViewProj>& projection, const Zuv::Point<3>& centre,
                     const Zuv::Vector<3>& right, const Zuv::Vector<3>& down, const Zuv::Point<2>& hook);

    // False also where the plane is seen edge-on, or from a point on it.
    explicit operator bool() const { return projection_ != nullptr; }

    // False where the plane doesn't show at the pixel.
    bool texelAt(PixelPoint pixel, Zuv::Point<2>& texel) const;
    PixelPoint pixelAt(const Zuv::Point<2>& texel) const;

    // What PenMask::coverageRow and colourRow do.
    void coverageRow(const Brush3DTexture& texture, int x, int y, float* row, int first, int end) const;
    void colourRow(const Brush3DTexture& texture, int x, int y, RgbPixel* row, int first, int end) const;

private:
    Zuv::Handle<ViewProj> projection_;
    Zuv::Point<3> centre_;
    Zuv::Vector<3> right_, down_;
    Zuv::Point<2> hook_;
    // With a pixel's ray r: the texel is (r · u_, r · v_) / (r · w_), where r · w_ is positive.
    Zuv::Vector<3> u_, v_, w_;
};
