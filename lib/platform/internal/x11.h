#pragma once

#include <cstdint>
#include <string>

// What Qt leaves to the program under X11, also where it draws through XWayland. Elsewhere nothing happens.
namespace Platform::Internal {

bool isOnX11();

// From now on a key that is held comes as many presses and, when it is let go, one end. Otherwise an end
// comes with each press, and Qt takes most of them for real.
void askForOneEndOfKeys();

// What the key writes under the user's present layout; 0 when nothing.
char32_t characterOnKeyboard(std::uint32_t keyCode, bool shift);

// The start with this id has led to the window, which may come to the front for it.
void setStartOf(std::uintptr_t window, const std::string& id);
// The pointer need no longer show that something starts.
void tellStartIsOver(const std::string& id);

}  // namespace Platform::Internal
