#pragma once

#include "tvlmain/segment/classifysettings.h"

class VumoDocument;

// Divides the picture into regions and gives each its mean colour. Shows how far it is; null when the user
// cancels.
Zuv::Handle<RgbaBitmap> ComputeClassification(VumoDocument& document, const ClassifySettings& settings);
