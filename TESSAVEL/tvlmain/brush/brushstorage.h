#pragma once

#include <string>

#include "tvlmain/brush/brushsettings.h"

class SettingsStore;

// The settings of the brush in preferences and styles, under the name of the tool. A style holds only what
// its kind of mark has a use for. Settings of brushes with several images, which old styles hold, change
// nothing: they are the stamp's (stampstorage.h).
void LoadBrushSettings(const SettingsStore& store, const std::wstring& tool, BrushSettings& brush);
void SaveBrushSettings(const SettingsStore& store, const std::wstring& tool, const BrushSettings& brush);
