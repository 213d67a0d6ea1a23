#pragma once

#include <span>

#include "platform/window.h"

// The splash and the about window look alike: a picture and the logo on a panel, with texts in its colours.
// Makes the window of the interface file, hidden; none when it can't be made. The controls are numbered there
// as given here: the program's name, its version, logo, picture, panel, and any number of other texts.
Platform::Window MakeLogoWindow(const char* file, const char* name, std::span<const int> controlIds);
