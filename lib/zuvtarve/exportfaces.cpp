/*
 * Refuses to write a model: each call throws NotImplemented, whatever materials and path it gets.
 */
#include "zuvcore/errors.h"
#include "zuvtarve/smoothmodelimp.h"

namespace Zuv {

bool SmoothModelImp::exportFaces(std::span<const Material* const>, const std::filesystem::path&) const {
    throw NotImplemented(L"Models can't be written yet.");
}

}  // namespace Zuv
