/*
 * Carries out the commands on a document's layer stack and announces each change through
 * DocumentChanged. Layer records are changed under the layer lock, which is released before the
 * announcement. A blend or visibility that is already set ends the command without one.
 */
#include "tvlmain/compositing/currentlayer.h"

#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/undobuffer.h"

namespace {

void select(VumoDocument& document, int layer) {
    ChooseLayer(document, layer);
    DocumentChanged(document, Changed::Layers);
}

}  // namespace

// The index is set before the undo buffer is told, since noteCurrentLayer is given none.
void ChooseLayer(VumoDocument& document, int layer) {
    document.currentLayer = layer;
    if (const auto undo = document.paintingState.undoBuffer()) undo->noteCurrentLayer();
}

void SetCurrentLayerBlend(VumoDocument& document, int blendType, float opacity) {
    int changes = Changed::Layers;
    {
        const Zuv::SharedInterlock reading(document.layerInterlock);
        DocumentLayer* const layer = document.currentLayerRecord();
        if (!layer || (layer->blendType == blendType && layer->opacity == opacity)) return;
        layer->blendType = blendType;
        layer->opacity = opacity;
        // A hidden layer's blending doesn't show, so the composite stays valid and only the layer
        // list has changed.
        if (layer->visible) {
            document.invalidateLayer(*layer, true);
            changes |= CompositeColour;
        }
    }
    DocumentChanged(document, changes);
}

void SetCurrentLayerVisible(VumoDocument& document, bool visible) {
    {
        const Zuv::SharedInterlock reading(document.layerInterlock);
        DocumentLayer* const layer = document.currentLayerRecord();
        if (!layer || layer->visible == visible) return;
        layer->visible = visible;
        document.invalidateLayer(*layer);
    }
    DocumentChanged(document, Changed::Layers | Changed::Picture);
}

void SelectLayerBelow(VumoDocument& document) {
    if (document.currentLayer > 0) select(document, document.currentLayer - 1);
}

void SelectLayerAbove(VumoDocument& document) {
    // With 3 layers and the current one at 2, 3 < 3 fails and the top layer stays current.
    if (document.currentLayer + 1 < static_cast<int>(document.layers.size()))
        select(document, document.currentLayer + 1);
}

void SelectEndLayer(VumoDocument& document, bool top) {
    select(document, top ? static_cast<int>(document.layers.size()) - 1 : 0);
}

void AppendNewLayer(VumoDocument& document) {
    DocumentLayer layer;
    layer.name = document.nextLayerName();
    {
        // Appending may move all records in memory, so nobody may be reading them meanwhile. The
        // block ends the lock before select() tells the others.
        const Zuv::ExclusiveInterlock changing(document.layerInterlock);
        document.layers.push_back(layer);
    }
    select(document, static_cast<int>(document.layers.size()) - 1);
}
