/*
 * Smooth models have no shadows: building them throws NotImplemented, and the test for a shadowed
 * point says no.
 */
#include "zuvcore/errors.h"
#include "zuvtarve/smoothmodelimp.h"

namespace Zuv {

void SmoothModelImp::buildShadows(const Lighting&, Reporter&, const Extent<3>&) {
    throw NotImplemented(L"Models can't throw shadows yet.");
}

bool SmoothModelImp::shadowed(const Point<3>&, int) const { return false; }

}  // namespace Zuv
