#pragma once

#include <cstdint>
#include <filesystem>
#include <variant>
#include <vector>

#include "tvlmain/document/documentcontent.h"

class PaintingState;
class RasterImport;
class VumoDocument;
class VumoViewBase;
struct ExportRequest;

// Every change of a document that isn't a stroke. The codes are what commands and recorded styles name.
enum class DocumentOperation : int {
    Nothing = 0,
    Create = 1,       // NewDocumentParams
    Read = 2,         // the file
    Save = 3,         // the file
    SaveAs = 4,       // the file
    Revert = 5,       // to the file, or to how it was created
    Bake = 6,         // the composite becomes the base picture
    AddImage = 7,     // RasterImport, as a new layer
    AddDocument = 8,  // the layers of another VumoDocument
    Export = 9,       // ExportRequest
    Undo = 10,
    Redo = 11,
    Reapply = 12,         // the view: does the last run again
    ExtendCanvas = 13,    // CanvasMargins
    MergeMaterials = 14,  // their ids: all become the first
    MergeCutouts = 15,    // bool: into the current layer
    AutoLevels = 16,
};

// Pixels to add on each side. Negative ones cut off.
struct CanvasMargins {
    int left = 0, right = 0, top = 0, bottom = 0;
};

using DocumentArgument =
    std::variant<std::monostate, NewDocumentParams, std::filesystem::path, RasterImport*, VumoDocument*,
                 ExportRequest*, VumoViewBase*, CanvasMargins, std::vector<std::uint16_t>, bool>;

// Runs the operation, and keeps track of whether the document differs from its file. Returns 0 or a negative
// status.
int DoDocumentOperation(PaintingState& state, DocumentOperation operation,
                        const DocumentArgument& argument = {});

// After a change that undo doesn't take back: whatever it does, the document differs from its file now.
void NoteLastingChange(VumoDocument& document);
