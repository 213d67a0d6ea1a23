#pragma once

#include <string>

#include "tvlmain/brush/brushsettings.h"

class SettingsStore;

// The settings of brush and stamp in preferences and styles, under the name of the tool. A style holds only
// what its kind of mark has a use for. Images aren't among them.
void LoadBrushSettings(const SettingsStore& store, const std::wstring& tool, BrushSettings& brush);
void SaveBrushSettings(const SettingsStore& store, const std::wstring& tool, const BrushSettings& brush);
