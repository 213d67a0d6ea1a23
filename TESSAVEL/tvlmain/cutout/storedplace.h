#pragma once

#include "tvlmain/styles/settingsstore.h"
#include "zuvvumo/strokepoint.h"
#include "zuvvumo/surfaceframe.h"

class CFloatingCutoutItemImp;
class VumoDocument;
struct CutoutSettings;

// Where a cutout stands, as its style in files tells.

// The frame as files keep it, with 15 digits. A cutout that is placed there looks the very same after its
// document was opened again, however small it is.
SurfaceFrame CutoutFrameAsKept(const SurfaceFrame& frame);

void WriteCutoutPlace(const SettingsStore& store, const CFloatingCutoutItemImp& item);
SurfaceFrame ReadCutoutFrame(const SettingsStore& store, const CutoutSettings& settings);
// The pixel that shows the point where the stroke began, in this document. worldUnit: of the place, in units
// of this document.
StrokePoint ReadCutoutStart(const SettingsStore& store, const VumoDocument& document, double worldUnit,
                            Zuv::Point<3>& world);
