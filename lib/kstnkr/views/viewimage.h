#pragma once

#include <cstddef>
#include <span>

#include "zuvcore/viewdefinition.h"

namespace Zuv {

// A view as records hold it. Section planes and a section cube share their place: only one of them is in use.
inline constexpr std::size_t ViewSize = 540;
ViewRecord LoadView(std::span<const std::byte> image, std::size_t at);
void StoreView(std::span<std::byte> image, std::size_t at, const ViewRecord& view);

}  // namespace Zuv
