#include "tvlmain/texture/textureplacement.h"

TextureAxes TextureAxes::on(const Zuv::Vector<3>& normal, const TexturePlacement& placement,
                            Zuv::Angle angle) {
    constexpr double levelSurface = 0.01;
    Zuv::Vector<3> right = normal.cross(placement.primaryUp);
    if (right.length() < levelSurface) right = normal.cross(placement.secondaryUp);
    right = right.unit();
    const Zuv::Vector<3> below = normal.cross(right).unit();
    return {right * angle.cos() + below * angle.sin(), below * angle.cos() - right * angle.sin()};
}
