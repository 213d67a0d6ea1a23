#pragma once

class VumoDocument;

// Brings a tile of the document's composite up to date when its flag says that it isn't. Does nothing for a
// tile that doesn't exist: pass what TileGeometry::tileAt gives.
void FlattenDocumentLayers(VumoDocument& document, int tile);

// Turns the marked floating cutouts into layers of their own or, with fold, into part of the current layer. 0
// or a negative status.
int BakeCutouts(VumoDocument& document, bool fold);
