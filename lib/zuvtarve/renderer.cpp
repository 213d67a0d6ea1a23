/*
 * Answers each request to draw a model by throwing NotImplemented.
 */
#include "zuvcore/errors.h"
#include "zuvtarve/smoothmodelimp.h"

namespace Zuv {

void SmoothModelImp::render(const Camera&, const Lighting&, Buffer&, Reporter&, const RenderOptions&) {
    throw NotImplemented(L"Models can't be drawn yet.");
}

}  // namespace Zuv
