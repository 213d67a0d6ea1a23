#pragma once

#include "tvlmain/brush/applicator.h"
#include "tvlmain/brush/brushsettings.h"
#include "zuvcore/handle.h"

// The applicator of brush and stamp: lays marks along the way of the mouse.
namespace BrushApplicator {

// Null for a type that is none.
Zuv::Handle<Applicator> create(const BrushSettings& settings);

// Has a brush that may be painting right now take on the size and the angle of these settings. Leaves other
// applicators alone.
void updateFromSettings(const BrushSettings& settings, const Zuv::Handle<Applicator>& applicator);

}  // namespace BrushApplicator
