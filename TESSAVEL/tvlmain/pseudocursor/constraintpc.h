#pragma once

#include "tvlmain/brush/constraint.h"
#include "tvlmain/pseudocursor/pseudocursor.h"
#include "zuvcore/handle.h"

// The line from a pixel to where a constraint holds the mouse.
namespace ConstraintPC {

// The constraint must outlive it.
Zuv::Handle<PseudoCursor> create(Constraint& constraint, PixelPoint start);

}  // namespace ConstraintPC
