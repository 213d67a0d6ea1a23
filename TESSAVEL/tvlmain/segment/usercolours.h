#pragma once

#include "tvlmain/colour/colourpalette.h"
#include "tvlmain/programpart.h"

// The colours that the user keeps. The program has them; without it there are none.
class UserColours : public ProgramPart<UserColours> {
public:
    virtual ColourPalette palette() { return {}; }
};
