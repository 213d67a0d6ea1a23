/*
 * Finds the directions of an image on a surface by turning two perpendicular vectors within it.
 */
#include "tvlmain/texture/textureplacement.h"

#include "zuvvumo/surfaceframe.h"

TextureAxes TextureAxes::on(const Zuv::Vector<3>& normal, const TexturePlacement& placement,
                            Zuv::Angle angle) {
    const Zuv::Vector<3> right = AcrossSurface(normal, placement.primaryUp, placement.secondaryUp);
    const Zuv::Vector<3> below = normal.cross(right).unit();
    // At 90 degrees across becomes below, and down becomes the opposite of right.
    return {right * angle.cos() + below * angle.sin(), below * angle.cos() - right * angle.sin()};
}
