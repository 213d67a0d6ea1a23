#pragma once

#include <vector>

#include "zuvcore/extent.h"
#include "zuvcore/plane.h"

namespace Zuv {

// The planes that cut a model open. What lies behind one, on its negative side, is gone. The section says in
// fractions of the extent which part stays; an empty one cuts nothing, and neither does a side that leaves
// all.
std::vector<Plane> SectionPlanes(const Extent<3>& extent, const Extent<3>& section);

}  // namespace Zuv
