#include "tessavel/panels.h"

#include "tessavel/layers/layermanager.h"
#include "tessavel/tessavelapp.h"

void Panels::refreshLayers() {
    if (LayerManager* layers = TheApp().ifMade<LayerManager>()) layers->refresh();
}
