#pragma once

#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/viewproj.h"

class Brush3DTexture;

// A brush's texture laid on a plane of the world, seen by a document's camera.
class SurfacePlacement {
public:
    SurfacePlacement() = default;  // nowhere
    // The texture's position hook lies on centre. right and down lead there from one texel to the next; they
    // are square to each other.
    SurfacePlacement(const Zuv::Handle<ViewProj>& projection, const Zuv::Point<3>& centre,
                     const Zuv::Vector<3>& right, const Zuv::Vector<3>& down, const Zuv::Point<2>& hook);

    // False also for a plane that is seen edge-on.
    explicit operator bool() const { return projection_ != nullptr; }

    Zuv::Point<2> texelAt(PixelPoint pixel) const;
    PixelPoint pixelAt(const Zuv::Point<2>& texel) const;

    // As PenMask's.
    void coverageRow(const Brush3DTexture& texture, int x, int y, float* row, int first, int end) const;
    void colourRow(const Brush3DTexture& texture, int x, int y, RgbPixel* row, int first, int end) const;

private:
    template <class Work>
    void forBoxes(int x, int y, int first, int end, const Work& work) const;

    Zuv::Handle<ViewProj> projection_;
    Zuv::Point<3> origin_;  // of texel (0, 0)
    Zuv::Vector<3> right_, down_;
    // A pixel's ray r meets the plane at texel (r · u_ / r · w_, r · v_ / r · w_). Where r · w_ isn't
    // positive, the plane doesn't show; at the dab it is 1.
    Zuv::Vector<3> u_, v_, w_;
};
