#include "tessavel/panels.h"

#include "tessavel/documentwindow/documentviews.h"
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

void Panels::updateMaterials(const VumoDocument* document, bool force) {
    CWndMatInfo* materials = TheApp().ifMade<CWndMatInfo>();
    if (materials && document) materials->materialsChanged(*document, force);
}

void Panels::materialsChanged(const VumoDocument& document) {
    updateMaterials(&document, false);
    if (LockPalette* locks = TheApp().ifMade<LockPalette>()) locks->materialsChanged(document);
}
