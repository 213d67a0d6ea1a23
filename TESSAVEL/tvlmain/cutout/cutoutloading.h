#pragma once

#include <cstdint>

#include "zuvvumo/surfaceframe.h"

class TsvStyle;

// Where the current floating cutout is placed. Empty until one has been current.
const SurfaceFrame& GetCurrentCutoutFrame();
void SetCurrentCutoutFrame(const SurfaceFrame& frame);

// Around taking over the style of each cutout that a cutouts file holds, which may load its image.
class CutoutStyleLoading {
public:
    // An import leaves out what misses its image; the document's own file keeps it for later.
    explicit CutoutStyleLoading(bool isImport = false);
    ~CutoutStyleLoading();
    CutoutStyleLoading(const CutoutStyleLoading&) = delete;
    CutoutStyleLoading& operator=(const CutoutStyleLoading&) = delete;

private:
    const bool outer_, outerImport_;
};
bool IsLoadingCutoutStyle();
// The tools with which a cutout was placed, to draw it again: see ToolsKept. Those of some fields stay.
void LoadToolsOfCutout(TsvStyle& style, std::uint32_t fieldsThatStay = 0);
bool IsImportingCutouts();

// The user doesn't want any more cutouts after one whose image couldn't be loaded. Holds until the next
// file's first cutout.
void StopCutoutLoading();
bool IsCutoutLoadingStopped();
