#include "tarvek/palette/settingspalette.h"

#include "tarvek/document/tarvekdoc.h"
#include "tarvek/palette/viewparampanel.h"

namespace {
CTarvekDoc* activeDocument = nullptr;
}

void ShowSettingsPalette() {}
void HideSettingsPalette() {}
bool IsSettingsPaletteVisible() { return false; }
void ResetSettingsPalettePosition() {}
void ClearPaletteFocus() {}
void SetSettingsPaletteCursor(CursorId) {}
void RestorePanelStates() {}
void SavePaletteState() {}

void SetActiveDocument(CTarvekDoc* document) {
    if (document == activeDocument) return;
    activeDocument = document;
    RefreshViewSections();
    ReloadViewParamPanel();
}
CTarvekDoc* ActiveDocument() { return activeDocument; }

void RefreshViewSections() {}
