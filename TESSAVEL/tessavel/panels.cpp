/*
 * Spreads a change in a document to what shows it: its own views first, then the navigator and the
 * cutout, layer, materials and lock windows. The bits of the change choose which of them are told,
 * and a palette reached through ifMade is left alone until it exists.
 */
#include "tessavel/panels.h"

#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/materials/materialswindow.h"
#include "tessavel/navigator/navigator.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/matte/lockpalette.h"

void InvalidateNavigator() {
    if (Navigator* navigator = TheApp().ifMade<Navigator>()) navigator->invalidate();
}

void UpdateNavigatorControls() {
    if (Navigator* navigator = TheApp().ifMade<Navigator>()) navigator->updateControls();
}

void Panels::documentChanged(VumoDocument& document, int what) {
    const int channels = what & AllChannels;
    // A new size counts as painted too, so it takes the full update even without the pixel bit.
    const bool resized = what & Changed::Size, painted = resized || what & Changed::Pixels;
    // A document of another kind gets no view update here, but the palettes below are still told.
    if (auto* const open = dynamic_cast<MacVumoDocument*>(&document)) {
        if (painted)
            open->updateViews(nullptr, resized, resized, channels);
        else if (channels)
            open->invalidateViews(channels);
    }
    if (painted || channels) InvalidateNavigator();  // it may show another channel than they do
    if (what & Changed::Cutouts) RefreshCutoutManager();
    if (painted || what & (Changed::Layers | Changed::Cutouts)) RefreshLayerManager();
    if (what & Changed::Materials) {
        UpdateMaterialsWindow(document);
        if (LockPalette* locks = TheApp().ifMade<LockPalette>()) locks->materialsChanged(document);
    }
}
