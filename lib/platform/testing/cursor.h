#pragma once

#include <string>

namespace Platform::Testing {

// What the mouse shows over all widgets: "none" (each shows its own), "wait", "cross", "other", or for a
// picture its size and hot spot: "32x32 at 7,22".
std::string shownCursor();

}  // namespace Platform::Testing
