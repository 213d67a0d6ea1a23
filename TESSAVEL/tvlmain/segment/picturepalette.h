#pragma once

#include "tvlmain/colour/colourpalette.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixelkinds.h"

class VumoDocument;

// Which colours are to stand for a picture.
struct PaletteWanted {
    int size = 0;          // so many; 0: as many as the error asks for
    float error = 0;       // the mean distance in L*a*b* by which colours may be off
    bool restore = false;  // of the picture as it was loaded instead of as it is

    friend bool operator==(const PaletteWanted&, const PaletteWanted&) = default;
};

// The colours that stand best for the picture, from samples of it. When the user cancels they are fewer, or
// fit less well.
ColourPalette PaletteOfPicture(const Zuv::Handle<RgbaBitmap>& picture, const PaletteWanted& wanted);

// The last palette that was made for a document, for all strokes that want the same. None when the user
// cancels.
void PrecomputeSegmentationPalette(VumoDocument& document, const PaletteWanted& wanted);
bool HasSegmentationPalette(const VumoDocument& document, const PaletteWanted& wanted);
void ForgetSegmentationPalette(const VumoDocument& document);
