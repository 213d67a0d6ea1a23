#pragma once

#include "zuvcore/plane.h"

class VumoDocument;

// As VumoDocument::fittedPlaneAt has it, but of the picture in which the present stroke began: so the
// composite need not be made anew for each row that is painted.
Zuv::Plane FittedPlaneWhenStrokeBegan(VumoDocument& document, int x, int y);
