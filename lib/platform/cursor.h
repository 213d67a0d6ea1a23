#pragma once

#include <string>

#include "platform/icon.h"
#include "platform/status.h"

// The mouse cursor over the program's windows. Main thread only.
namespace Platform {

// Gives a drawing a name to show it by; one that had the name before goes. It fills a square of so many
// points and is crisp on every screen. The hot spot counts from the upper left corner, in points.
Status registerCursor(const std::string& name, const Icon& drawing, int side, Point hotSpot);
void unregisterCursor(const std::string& name);  // it goes on showing when it is on the screen

// Each holds until the next. BadParameter for a name that isn't registered.
Status showCursor(const std::string& name);
// The desktop's own by the toolbox's number: 0 arrow, 5 cross-hair, 6 plus, … up to 128. Numbers without a
// picture show the nearest in meaning. With the arrow, text fields and the like show their own again.
Status showThemeCursor(int number);

// Shows the wait cursor in place of the other until it is turned off. Not counted: the first "off" ends it.
void showWaitCursor(bool on);

}  // namespace Platform
