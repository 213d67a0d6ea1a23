#pragma once

class FaceRects;
class VumoDocument;

// What has been painted in the current layer must be composed again. Call it for many rows at once: it locks
// the document's tiles.
void OutdatePaint(VumoDocument& document, const FaceRects& painted);
