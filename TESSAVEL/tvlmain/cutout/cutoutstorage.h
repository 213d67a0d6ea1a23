#pragma once

#include "tvlmain/cutout/floatingcutoutitem.h"
#include "tvlmain/styles/settingsstore.h"

// The settings of the cutout tool, as preferences and styles hold them: those for texts have keys of their
// own.
void SaveCutoutSettings(const SettingsStore& store, const CutoutSettings& settings, bool isText);
void LoadCutoutSettings(const SettingsStore& store, CutoutSettings& settings, bool isText);

// Whether the store's cutout is a text; else it is a picture or model.
bool HoldsTextCutout(const SettingsStore& store, bool standard = false);

// The picture of the settings' file, from a cutout of the document when one has it already. None when it
// can't be loaded, which the user is told unless it is to be quiet. fileName becomes the file that was really
// used.
CutoutSource LoadCutoutSource(CutoutSettings& settings, const VumoDocument* document, bool quiet);
// If the settings' file was written since the source was loaded. Whether there is another one now.
bool ReadCutoutSourceAgain(CutoutSettings& settings, CutoutSource& source);
CutoutSource MakeTextSource(CutoutSettings& settings);

// After settings were loaded and then their source: leaves nothing that it can't have.
void FitCutoutSettings(CutoutSettings& settings, const CutoutSource& source, bool isText);
