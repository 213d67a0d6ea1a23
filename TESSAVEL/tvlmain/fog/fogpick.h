#pragma once

#include <cstdint>

#include "tvlmain/fog/fogsettings.h"

// What the user can show in the picture. The ends of a line are none and full, too; line moves both of them.
enum class FogPart { None, Full, Centre, Range, Line };

// What is at a pixel. Lengths in millimetres.
struct FogPlace {
    PixelPoint pixel;
    std::uint32_t depth = 0;
    Zuv::Point<3> surface;
    Zuv::Vector<3> normal;  // away from the eye
};

// Puts a part of the fog there. With an end, the user has dragged from one place to another: the opposite
// end, or the range, goes there. A line moves by the same way, from a place on the line itself.
void PlaceFog(FogSettings& settings, FogPart part, VumoDocument& document, const FogPlace& place,
              const FogPlace* end = nullptr);

// The pixel half way between the ends of the picture's line.
PixelPoint MiddleOfFogLine(const FogSettings& settings, const VumoDocument& document);
