#pragma once

class CTarvekDoc;

// The palette's section for eye, target, lens and picture size of the active document.

void ReloadViewParamPanel();   // the view has changed elsewhere. Ends a pick.
void RefreshViewParamPanel();  // only what the section shows
void PanelViewWholeModel(CTarvekDoc& document);

// What the next click or drag in the model's window sets.
enum class PickMode { None, Eye, Target };
PickMode ViewParamPickMode();
