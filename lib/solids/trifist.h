#pragma once

#include "solids/clump.h"

// Cuts flat faces into triangles by new edges. What is cut off becomes new faces of the same clump.
namespace Zuv::TriFist {

void triangulate(SolidModeller::Face& face);

// Cuts only until no piece has a hole.
void removeHoles(SolidModeller::Face& face);

}  // namespace Zuv::TriFist
