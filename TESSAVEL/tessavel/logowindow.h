#pragma once

#include <vector>

#include "platform/window.h"

// The splash and the about window look alike: a picture and the logo on a panel, with texts in its colours.
// These are the numbers of their controls.
struct LogoWindowIds {
    int name, version, logo, picture, panel;
    std::vector<int> otherTexts;
};

// Makes the window of the interface file, hidden. None when it can't be made.
Platform::Window MakeLogoWindow(const char* file, const char* name, const LogoWindowIds& ids);
