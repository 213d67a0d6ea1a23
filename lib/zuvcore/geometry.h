#pragma once

// The value types all geometry is done in. Points and vectors are rows, and matrices act on them from the
// right.
#include "zuvcore/angle.h"   // IWYU pragma: export
#include "zuvcore/matrix.h"  // IWYU pragma: export
#include "zuvcore/plane.h"   // IWYU pragma: export
#include "zuvcore/point.h"   // IWYU pragma: export
