#pragma once

#include <functional>

#include "platform/geometry.h"
#include "platform/status.h"
#include "platform/window.h"

namespace Platform {

// Like runModalLoop (runloop.h), for a window that drops down from a control: a press elsewhere doesn't beep,
// it calls the function, which ends the loop. The press then goes on to what it was meant for, unless the
// function answers true.
using PressOutside = std::function<bool(Point inWorkspace)>;
Status runDropDown(Window window, PressOutside pressedOutside);

}  // namespace Platform
