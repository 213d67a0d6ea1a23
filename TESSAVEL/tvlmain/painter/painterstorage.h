#pragma once

#include <string>

#include "tvlmain/painter/painter.h"

class SettingsStore;

// The settings of the painter in preferences and styles, under the name of the tool. A style holds images
// only if the painter lays them.
void LoadPainterSettings(const SettingsStore& store, const std::wstring& tool, PainterSettings& painter);
void SavePainterSettings(const SettingsStore& store, const std::wstring& tool,
                         const PainterSettings& painter);
