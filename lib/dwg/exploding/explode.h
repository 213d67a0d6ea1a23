#pragma once

#include <memory>
#include <vector>

#include "dwg/database/entities.h"

namespace Zuv {

// Simpler entities that show the same, with layer and material of the whole; none where that can't be.
std::vector<std::unique_ptr<DbEntity>> Explode(const DbSpline& spline);
std::vector<std::unique_ptr<DbEntity>> Explode(const DbModelerGeometry& solid);

}  // namespace Zuv
