#pragma once

#include <string>

#include "platform/context.h"
#include "platform/status.h"

// The mouse cursor over the program's windows. Main thread only.
namespace Platform {

// Gives a picture a name to show it by; a picture that had the name before goes. The hot spot counts from the
// upper left corner, in points like the picture's size: an image for a finer screen has `scale` pixels to a
// point.
Status registerCursor(const std::string& name, const Image& image, Point hotSpot, double scale = 1);
void unregisterCursor(const std::string& name);  // goes on showing it when it is on the screen

// Each holds until the next. BadParameter for a name that isn't registered.
Status showCursor(const std::string& name);
// The desktop's own by the toolbox's number: 0 arrow, 5 cross-hair, 6 plus, … up to 128. Numbers without a
// picture show the nearest in meaning. With the arrow, text fields and the like show their own again.
Status showThemeCursor(int number);

// Shows the wait cursor in place of the other until it is turned off. Not counted: the first "off" ends it.
void showWaitCursor(bool on);

}  // namespace Platform
