#pragma once

#include <cstdint>
#include <optional>

#include "tvlmain/light/lightparameters.h"
#include "zuvvumo/pixel.h"

class VumoDocument;
class VumoViewBase;

// What the picture shows at a pixel. Lengths in millimetres.
struct LitPlace {
    Zuv::Point<3> surface;
    Zuv::Vector<3> normal;  // away from the eye

    Zuv::Point<3> before(double offset) const { return surface - normal * offset; }
};

// On the surface that the view shows there, be it a floating cutout's. None outside the picture.
std::optional<LitPlace> PickSurfacePoint(const VumoViewBase& view, PixelPoint pixel);
// What the mouse points at.
LitPlace PickedLitPlace(const VumoDocument& document);

// The light as a stroke from one pixel to another sets it, a click if they are the same. A stroke that begins
// outside the picture leaves it where it was.
LightParameters PlaceLight(const LightParameters& light, const VumoViewBase& view, PixelPoint first,
                           PixelPoint last);

// What the user can show by itself.
enum class LightPart { FullPoint, NonePoint, Direction, Centre, Range };
// With an end, he has dragged from one place to another: that sets the other point of the line, too, or as
// far as the light reaches from its centre.
void PickLightPart(LightParameters& light, LightPart part, const LitPlace& place,
                   const LitPlace* end = nullptr);

// How far a place is from the lamp; from the line through both ends, if it is one.
double DistanceFromLight(const LightParameters& light, const Zuv::Point<3>& place);
