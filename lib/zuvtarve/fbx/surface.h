#pragma once

#include "zuvtarve/fbx/mesh.h"

namespace Zuv::Fbx {

// A curved surface, a NURBS one or a patch, as a mesh of quadrangles with normals. What makes no sense gives
// a mesh without points.
Mesh ReadNurbsSurface(const Element& element, const Checkpoint& checkpoint);
Mesh ReadPatch(const Element& element, const Checkpoint& checkpoint);

}  // namespace Zuv::Fbx
