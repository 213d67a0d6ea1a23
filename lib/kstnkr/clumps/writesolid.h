#pragma once

#include "kstnkr/clumps/krclump.h"
#include "solids/surface.h"

namespace Zuv {

// Puts the faces, points and properties of a model into the record; its colour, linestyle and number stay.
void WriteKRClump(const Clump& model, KRClump& record);

// The same model again. What isn't sound in the record is left out.
Handle<KSTNSurface> SurfaceOfKRClump(const KRClump& record);

}  // namespace Zuv
