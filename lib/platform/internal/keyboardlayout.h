#pragma once

#include <cstdint>

namespace Platform::Internal {

// What the key writes under the user's present layout; 0 when nothing.
char32_t characterOnKeyboard(std::uint32_t keyCode, bool shift);

}  // namespace Platform::Internal
