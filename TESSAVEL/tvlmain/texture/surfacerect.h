#pragma once

#include <optional>

#include "zuvcore/geometry.h"
#include "zuvvumo/worldplane.h"

class VumoDocument;

// A rectangle on a surface of the world, with its upper side level.
struct SurfaceRect {
    Zuv::Point<3> corner;        // the upper left one
    Zuv::Vector<3> right, down;  // of unit length
    double width = 0, height = 0;

    Zuv::Point<3> at(double across, double along) const { return corner + right * across + down * along; }
};

// The rectangles that begin at the surface under a pixel.
class RectOnSurface {
public:
    RectOnSurface(VumoDocument& document, PixelPoint start);

    // To where the surface shows at the other pixel, in any direction. None where it doesn't show.
    std::optional<SurfaceRect> to(PixelPoint end) const;

private:
    std::optional<Zuv::Point<3>> pointAt(PixelPoint pixel) const;

    Zuv::Handle<ViewProj> projection;
    WorldPlane surface;
    std::optional<Zuv::Point<3>> start;
};
