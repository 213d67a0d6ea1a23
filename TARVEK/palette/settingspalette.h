#pragma once

class CTarvekDoc;

// The palette of settings: sections that fold, each showing something of the active document.

void ShowSettingsPalette();  // and makes it the front one
void HideSettingsPalette();
bool IsSettingsPaletteVisible();
void ResetSettingsPalettePosition();
void ClearPaletteFocus();

void RestorePanelStates();  // unfolds the sections that were unfolded last time
void SavePaletteState();    // visibility, place and sections, into the preferences

// The document whose settings the palette shows, or none.
void SetActiveDocument(CTarvekDoc* document);
CTarvekDoc* ActiveDocument();

void RefreshInfoSection();  // the model has another unit, or is another one
bool IsStereogramSectionExpanded();

// The active document's view has changed: lights, sky chart and thumbnails show it.
void RefreshViewSections();
