#pragma once

#include <cstdint>

// What Qt leaves to the program under X11, also where it draws through XWayland. Elsewhere nothing happens.
namespace Platform::Internal {

bool isOnX11();

// What the key writes under the user's present layout; 0 when nothing.
char32_t characterOnKeyboard(std::uint32_t keyCode, bool shift);

}  // namespace Platform::Internal
