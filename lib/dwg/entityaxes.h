#pragma once

#include "zuvcore/transform.h"

namespace Zuv {

// From the plane that an entity was drawn in, or that a view shows, to the world. Files only tell its normal,
// which is of unit length here.
NonUniformTransform<3> EntityAxes(const Vector<3>& normal);

}  // namespace Zuv
