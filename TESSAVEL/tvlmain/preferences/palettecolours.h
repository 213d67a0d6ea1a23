#pragma once

#include <vector>

#include "tvlmain/colour/colourpalette.h"

// The palette that the preferences keep. Loading appends to the entries, and answers false when there is
// none. Colours are kept in L*a*b* when any of them has that form, else as red, green and blue.
bool LoadPaletteColours(std::vector<PaletteEntry>& entries, bool& isLab);
void SavePaletteColours(const std::vector<PaletteEntry>& entries);
