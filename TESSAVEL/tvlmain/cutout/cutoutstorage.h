#pragma once

#include "tvlmain/cutout/floatingcutoutitem.h"
#include "tvlmain/styles/settingsstore.h"

// The settings of the cutout tool for pictures, as preferences and styles hold them.
void SaveCutoutSettings(const SettingsStore& store, const CutoutSettings& settings);
void LoadCutoutSettings(const SettingsStore& store, CutoutSettings& settings);

// Whether the store's cutout is a picture or model; else it is a text.
bool HoldsPictureCutout(const SettingsStore& store);

// The picture of the settings' file, from a cutout of the document when one has it already. None when it
// can't be loaded, which the user is told unless it is to be quiet. fileName becomes the file that was really
// used.
CutoutSource LoadCutoutSource(CutoutSettings& settings, const VumoDocument* document, bool quiet);
