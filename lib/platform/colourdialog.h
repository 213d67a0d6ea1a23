#pragma once

#include <cstdint>
#include <functional>

#include "platform/window.h"

namespace Platform {

struct ChosenColour {
    std::uint8_t red = 0, green = 0, blue = 0;

    friend bool operator==(const ChosenColour&, const ChosenColour&) = default;
};

// Has the user choose a colour, in a sheet of the window that starts with the given one. The function is
// called only when the user agrees.
Status showColourDialog(Window parent, ChosenColour initial, std::function<void(ChosenColour)> chosen);

}  // namespace Platform
