/*
 * Answers for any modelled solid with an empty list, without looking at it.
 */
#include "dwg/exploding/explode.h"

namespace Zuv {

std::vector<std::unique_ptr<DbEntity>> Explode(const DbModelerGeometry&) { return {}; }

}  // namespace Zuv
