#pragma once

class PaintingState;
class RasterImport;
class VumoDocument;
struct ExportRequest;

// The longer document operations (documentoperation.h). Each returns 0 or a negative status.

// Back to the file or, when there is none, to how the document was created. When that fails, all stays as it
// is.
int RevertDocument(PaintingState& state);

// Once a document has been read and stands in a window: its cutouts are drawn, and its history begins there.
void FinishReading(VumoDocument& document);

int AddImageAsLayer(PaintingState& state, const RasterImport& import);
// Above the current layer. Both documents must be flat, or cube maps of the same size.
int AddLayersOfDocument(PaintingState& state, VumoDocument& other);

// Shows a failure itself, except a cancel.
int ExportDocument(PaintingState& state, const ExportRequest& request);
