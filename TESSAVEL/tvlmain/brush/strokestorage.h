#pragma once

#include <string>

#include "tvlmain/brush/brushsettings.h"

class SettingsStore;

// What preferences and styles keep alike of brush and stamp: what straight strokes keep to, and what makes
// marks differ. Styles of brushes have the latter from their fourth version on; before, marks were all the
// same.
void LoadStrokeSettings(const SettingsStore& store, const std::wstring& tool, bool hasDynamics,
                        BrushSettings& brush);
void SaveStrokeSettings(const SettingsStore& store, const std::wstring& tool, const BrushSettings& brush);
