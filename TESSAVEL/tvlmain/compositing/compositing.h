#pragma once

#include <atomic>
#include <set>
#include <vector>

#include "tvlmain/document/documentlayer.h"
#include "zuvcore/extent.h"
#include "zuvvumo/pixelkinds.h"

class VumoDocument;

// How a document's layers and floating cutouts become one picture. A pixel lies behind another when its depth
// is greater by more than the tolerance there (DepthTolerance).

// Brings a tile of the document's composite up to date when its flag says that it isn't. Does nothing for a
// tile that doesn't exist: pass what TileGeometry::tileAt gives.
void FlattenDocumentLayers(VumoDocument& document, int tile);
// Enough for who reads only depths and materials: the shadows of cutouts may still be missing.
void FlattenDocumentSurfaces(VumoDocument& document, int tile);
void FlattenDocumentSurfaces(VumoDocument& document);  // of all tiles, on all cores
// The same for who reads the composite's planes themselves: composes no tile of which only colours are
// missing.
void FlattenOutdatedSurfaces(VumoDocument& document);
// The whole of all tiles that the region meets, on all cores. False when cancelled.
bool FlattenDocumentLayers(VumoDocument& document, const Zuv::IntExtent& region,
                           const std::atomic<bool>* cancel = nullptr);

// How near a tile's pixels are in the visible layers below that one, without cutouts. Behind that nothing of
// it is seen.
std::vector<std::uint32_t> DepthsBelowLayer(const VumoDocument& document, int layer, int tile);

// After painting in a plane of a cube map's layer or cutout: makes it the same on both sides of the faces'
// edges.
void MatchLayerSeams(VumoDocument& document, TileBitmap& plane, bool isShadow = false);

// The chosen layers (counted from the bottom, 0) as one new layer, which the caller names and puts in their
// place. The document stays as it is. Layers of one blend type make one that has it, too. With flatten the
// result stands on opaque white.
DocumentLayer MergeLayers(VumoDocument& document, const std::set<unsigned>& chosen, bool flatten);
DocumentLayer MergeLayerStack(VumoDocument& document, const std::vector<DocumentLayer>& layers, bool flatten);

// Turns the marked floating cutouts and their shadows into layers, and leaves the picture as it is. They take
// the cutouts' place among the layers: what the cutouts that stay would hide goes above them, all the rest
// below. With onTop all of it lies over the other layers. With fold they become part of the current layer,
// where the picture allows it. 0 or a negative status.
int BakeCutouts(VumoDocument& document, bool fold, bool onTop = false);
