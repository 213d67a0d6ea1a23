#pragma once

#include <string>

#include "tvlmain/stages/pipelinetool.h"
#include "zuvvumo/pixelkinds.h"

// Where locks have let a placed cutout show. Its document's file keeps that: what lies there may be painted
// over later, and the locks would judge otherwise when the cutout is drawn again.

// Counts of pixels, row by row through the picture: hidden ones, shown ones, hidden ones, and so on.
std::wstring ShownAreaText(const AlphaBitmap& coverage);

// Stands for the locks. Null when the text isn't of a picture of that size.
Zuv::Handle<MattingTool> MatteOfShownArea(const std::wstring& text, int width, int height);
