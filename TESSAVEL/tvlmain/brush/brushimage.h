#pragma once

#include <string>

#include "tvlmain/brush/brushsettings.h"

// Takes the image as the brush's mark, with its middle on the stroke. One that can't be read leaves the brush
// without an image, but with its name; a quiet load doesn't tell the user. The image that the brush has
// isn't loaded again.
void LoadBrushImage(BrushSettings& brush, const std::wstring& path, bool quiet);
void SetBrushImage(BrushSettings& brush, const std::wstring& path, const Zuv::Handle<RasterTexture>& image);
