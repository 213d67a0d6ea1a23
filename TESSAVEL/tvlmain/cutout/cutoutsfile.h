#pragma once

#include "tvlmain/styles/stylelib.h"

class VumoDocument;

// Cutouts in files: not their pixels, but all it takes to place them again. Each is a style with the tools as
// they were, and the place.

// Places the cutouts of a library into the document, which the front view shows. The library stays as it is.
// They are marked afterwards. Returns the styles that weren't placed: their files are missing, the user
// cancelled, or this program can't place their kind.
//
// The first ones in a document bring their light, shadows and blending with them.
//
// worldUnit: the millimetres in which their places are told; 0 for what the library says, or else as in the
// document.
std::vector<Zuv::Handle<TsvStyle>> ReadCutoutsFile(VumoDocument& document, StyleLib& library,
                                                   double worldUnit = 0);

// What the document's file holds, as a library. Null when it holds none.
Zuv::Handle<StyleLib> StoredCutoutsOf(const VumoDocument& document);

// After a document was opened: places what its file holds. What can't be placed stays in storedCutouts, and
// is stored again with the others. True when the document would be stored otherwise now: pictures were found
// elsewhere, or the user didn't wait for all cutouts.
bool RestoreStoredCutouts(VumoDocument& document);
// Afterwards: whether some of them, or of their shadows, aren't there.
bool LacksStoredCutouts(const VumoDocument& document);
