#pragma once

class VumoDocument;

// Paints in that one from now on. The windows are not told.
void ChooseLayer(VumoDocument& document, int layer);

// Commands on a document's stack of layers and the one that is painted in. The layer manager follows them.
void SetCurrentLayerBlend(VumoDocument& document, int blendType, float opacity);
void SetCurrentLayerVisible(VumoDocument& document, bool visible);
void SelectLayerBelow(VumoDocument& document);
void SelectLayerAbove(VumoDocument& document);
void SelectEndLayer(VumoDocument& document, bool top);
void AppendNewLayer(VumoDocument& document);  // and makes it the current one
