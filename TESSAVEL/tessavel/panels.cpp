#include "tessavel/panels.h"

#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/materials/materialswindow.h"
#include "tessavel/navigator/navigator.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/matte/lockpalette.h"

void Panels::refreshLayers() {
    if (LayerManager* layers = TheApp().ifMade<LayerManager>()) layers->refresh();
    Views().layersChanged();
}

void Panels::invalidateNavigator() {
    if (Navigator* navigator = TheApp().ifMade<Navigator>()) navigator->invalidate();
}

void Panels::updateNavigatorControls() {
    if (Navigator* navigator = TheApp().ifMade<Navigator>()) navigator->updateControls();
}

void Panels::updateMaterials(const VumoDocument* document, bool /*force*/) {
    CWndMatInfo* materials = TheApp().ifMade<CWndMatInfo>();
    if (materials && document) materials->materialsChanged(*document);
}

void Panels::materialsChanged(const VumoDocument& document) {
    updateMaterials(&document, false);
    if (LockPalette* locks = TheApp().ifMade<LockPalette>()) locks->materialsChanged(document);
}

void Panels::Display::documentChanged(VumoDocument& document, int what) {
    const int channels = what & AllChannels;
    const bool resized = what & Changed::Size, painted = resized || what & Changed::Pixels;
    // The views first: they find out which layers were painted in.
    if (auto* const open = dynamic_cast<MacVumoDocument*>(&document)) {
        if (painted) open->updateViews(nullptr, resized, resized);
        if (channels) open->invalidateViews(channels);
    }
    if (painted || channels) InvalidateNavigator();  // it may show another channel than they do
    if (what & Changed::Cutouts) RefreshCutoutManager();
    if (painted || what & (Changed::Layers | Changed::Cutouts)) RefreshLayerManager();
    if (what & Changed::Materials) DocumentPanels::current().materialsChanged(document);
}
