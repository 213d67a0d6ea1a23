#pragma once

#include "dwg/dwgtarget.h"

namespace Zuv {

double UniversalTime(const DWGTarget::Sun& sun);  // as a Julian date

// Towards the sun, for a place on the earth: x is east, y north, z up.
Vector<3> SunDirection(double julianDate, Angle latitude, Angle longitude);

}  // namespace Zuv
