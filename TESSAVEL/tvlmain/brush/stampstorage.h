#pragma once

#include "tvlmain/brush/brushsettings.h"

class SettingsStore;

// The settings of the stamp in preferences and styles. Old styles hold stamps as kinds of brush: those load,
// too.
void LoadStampSettings(const SettingsStore& store, BrushSettings& stamp);
void SaveStampSettings(const SettingsStore& store, const BrushSettings& stamp);

// Whether the style is one of those old ones: its brush is meant to be the stamp.
bool IsStampAsBrush(const SettingsStore& store);
