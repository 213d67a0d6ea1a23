/*
 * Gives the rest of the program plain functions for the one palette window, and keeps the document
 * it shows. Showing, placing and restoring use the window in any case; hiding, saving and
 * refreshing do nothing while there is none.
 */
#include "tarvek/palette/settingspalette.h"

#include "tarvek/app/tarvekapp.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/palette/rollupwindow.h"
#include "tarvek/palette/viewparampanel.h"

using namespace Platform;

namespace {

CTarvekDoc* activeDocument = nullptr;

RollupWindowImp& palette() { return TheApp().lasting<RollupWindowImp>(); }
RollupWindowImp* paletteIfMade() { return TheApp().ifMade<RollupWindowImp>(); }

}  // namespace

void ShowSettingsPalette() {
    palette().window.show();
    palette().window.select();
}

void HideSettingsPalette() {
    if (RollupWindowImp* made = paletteIfMade()) made->window.hide();
}

bool IsSettingsPaletteVisible() {
    const RollupWindowImp* made = paletteIfMade();
    return made && made->window.isVisible();
}

void ResetSettingsPalettePosition() { palette().placeAtScreenEdge(); }

void ClearPaletteFocus() {
    if (RollupWindowImp* made = paletteIfMade()) made->window.clearFocus();
}

void RestorePanelStates() { palette().restoreState(); }

void SavePaletteState() {
    if (RollupWindowImp* made = paletteIfMade()) made->saveState();
}

void SetActiveDocument(CTarvekDoc* document) {
    // Without a change nothing is refreshed, so whoever alters the same document calls the refresh
    // functions.
    if (document == activeDocument) return;
    // What the thumbnails were still drawing for it goes to nobody.
    if (activeDocument) activeDocument->thumbnails.forgetPending();
    // Has to be set before the refreshes, because sections ask ActiveDocument() for what they
    // show; null means none.
    activeDocument = document;
    RefreshInfoSection();
    ReloadViewParamPanel();
    RefreshViewSections();
}

CTarvekDoc* ActiveDocument() { return activeDocument; }

void RefreshInfoSection() {
    if (RollupWindowImp* made = paletteIfMade()) made->refresh(PaletteSection::Info);
}

void RefreshViewSections() {
    RollupWindowImp* made = paletteIfMade();
    if (!made) return;
    // ViewParams is not in this list; SetActiveDocument renews it through ReloadViewParamPanel.
    for (const auto section :
         {PaletteSection::Thumbnails, PaletteSection::Stereogram, PaletteSection::Lights})
        made->refresh(section);
}

bool IsStereogramSectionExpanded() {
    const RollupWindowImp* made = paletteIfMade();
    return made && made->isExpanded(PaletteSection::Stereogram);
}
