/*
 * Makes a full frame from a unit normal alone, by DXF's arbitrary axis rule, so equal normals get
 * equal axes.
 */
#include "dwg/entityaxes.h"

#include <cmath>

namespace Zuv {

NonUniformTransform<3> EntityAxes(const Vector<3>& normal) {
    const bool nearlyUpright = std::abs(normal.x) < 1.0 / 64 && std::abs(normal.y) < 1.0 / 64;
    const Vector<3> x = (nearlyUpright ? Vector<3>{0, 1, 0} : Vector<3>{0, 0, 1}).cross(normal).unit();
    return NonUniformTransform<3>::makeFromRows(x, normal.cross(x), normal);
}

}  // namespace Zuv
