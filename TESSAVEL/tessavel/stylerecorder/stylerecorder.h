#pragma once

#include "tessavel/stylebrowser/stylelistowner.h"

// The recorder of strokes, for the rest of the program. IsStyleRecording is the engine's to ask, too
// (tvlmain/styles/stylehosts.h).

void SetStyleRecording(bool on);

// Paints the strokes of these styles again, in the front document and at its size. The tools stay as they
// are.
bool CanReapplyStrokes(const StyleItems& styles);
void ReapplyRecordedStyles(const StyleItems& styles);
