#pragma once

#include <string>

#include "tvlmain/painter/painter.h"

class SettingsStore;

// The settings of the painter in preferences and styles, under the name of the tool. A style holds images
// only if the painter lays them.
void LoadPainterSettings(const SettingsStore& store, const std::wstring& tool, PainterSettings& painter);
void SavePainterSettings(const SettingsStore& store, const std::wstring& tool,
                         const PainterSettings& painter);

// Takes the image as the mark, with its middle on the stroke. One that can't be read leaves the mark as it
// is; a quiet load doesn't tell the user.
bool LoadMarkImage(MultiMarkSettings& mark, const std::wstring& path, bool quiet);
