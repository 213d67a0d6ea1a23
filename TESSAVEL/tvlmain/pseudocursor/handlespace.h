#pragma once

#include <optional>

#include "tvlmain/pseudocursor/pseudocursor.h"
#include "zuvcore/plane.h"
#include "zuvvumo/viewproj.h"

class VumoDocument;

// Whether the mouse is at a handle: within five points of the screen, or on its very pixel.
bool IsAtHandle(const VumoViewBase& view, PixelPoint mouse, PixelPoint handle);

// The point from a to b that is nearest to the line.
Zuv::Point<3> NearestBetween(const Zuv::Point<3>& a, const Zuv::Point<3>& b, const Zuv::Line<3>& line);

// Where an outline lies that is moved by its handles: in the world of a document, or on its picture. There
// points are pixels, with a z of 0. In panoramas they are those of a sphere around the eye instead.
class HandleSpace {
public:
    enum Kind { World, Picture };
    HandleSpace(const VumoDocument& document, Kind kind);

    bool isWorld() const { return kind_ == World; }
    bool isSphere() const { return kind_ == Picture && projection_ && projection_->isCubeMap(); }

    Zuv::Point<3> pointAt(PixelPoint pixel) const;                        // on the picture
    std::optional<PixelPoint> pixelOf(const Zuv::Point<3>& point) const;  // none behind the eye
    Zuv::Line<3> sight(PixelPoint pixel) const;                           // all that shows in the pixel
    Zuv::Vector<3> sightTo(const Zuv::Point<3>& point) const;             // a unit vector
    // What shows of a plane in the pixel. None where that lies behind the eye.
    std::optional<Zuv::Point<3>> pointOn(const Zuv::Plane& plane, PixelPoint pixel) const;

private:
    Kind kind_;
    Zuv::Handle<ViewProj> projection_;
    Zuv::Point<3> eye_;
};
