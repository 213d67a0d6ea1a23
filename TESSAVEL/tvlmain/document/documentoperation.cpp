/*
 * Runs the operations on a document through one table, indexed by the operation's code. An entry
 * pairs a function with flags that say what the operation means for open strokes, for tools that
 * hold on to the document and for the modified mark. DoDocumentOperation acts on the flags before
 * and after the call, so the functions themselves mostly do just the work. The undo history and
 * changedBeyondUndo together decide whether undo, redo or reapply can bring the document back to
 * its saved state.
 */
#include "tvlmain/document/documentoperation.h"

#include <cstdint>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/document/operationbodies.h"
#include "tvlmain/light/lastlight.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvvumo/documentstatus.h"

namespace {

constexpr int CutoutsMergedLabel = 10059, AutoLevelsLabel = 10287;

// What an operation means for whether the document differs from its file.
enum Effect : std::uint8_t {
    None = 0,
    Saves = 1,            // when it succeeds, the document is as its file
    Changes = 2,          // and undo takes that back
    ChangesForGood = 4,   // undo leaves the document changed
    ForgetsPictures = 8,  // tools that keep something of the document let go of it first
    AllOrNothing = 16,    // when it fails, the document is as before
    EndsStroke = 32,      // the last one can't be done again: this was done to the whole image
};

// A plain function pointer, so the lambdas in the table capture nothing and get what they need
// from the two parameters. The flags are combined in one byte.
struct OperationEntry {
    int (*run)(PaintingState&, const DocumentArgument&);
    std::uint8_t effect;
};

// The argument must hold the very type that the operation expects; with another one std::get
// throws std::bad_variant_access.
template <class Value>
const Value& of(const DocumentArgument& argument) {
    return std::get<Value>(argument);
}

int changeAndRecord(PaintingState& state, int label, int (*change)(VumoDocument&, const DocumentArgument&),
                    const DocumentArgument& argument) {
    const WaitCursorShown waiting;
    const int status = change(state.document(), argument);
    // Recorded whatever the status, so what a failed change has done up to then is a step in the
    // history too. The undo buffer exists here, since DoDocumentOperation has tested for it.
    state.undoBuffer()->record(label);
    return status;
}

int step(PaintingState& state, bool forward) {
    UndoBuffer& history = *state.undoBuffer();
    // Nothing to undo or redo counts as success.
    if (forward ? !history.canRedo() : !history.canUndo()) return 0;
    const int status = forward ? history.redo() : history.undo();
    if (state.hasLeftNothing()) state.setPending(false);  // the user means the stroke that went or came
    VumoDocument& document = state.document();
    const int count = static_cast<int>(document.layers.size());
    // The step may have taken layers away. With current layer 3 and three layers left, the index
    // becomes 2; the cutout position may be 3, above the last layer.
    document.currentLayer = std::min(document.currentLayer, count - 1);
    document.cutoutLayerPosition = std::min(document.cutoutLayerPosition, count);
    return status;
}

// Takes back the last run and does it again with the same points and the current applicator.
// Without an applicator or points it stops while the document is still untouched.
int reapply(PaintingState& state, const DocumentArgument& argument) {
    const auto applicator = GetCurrentApplicator();
    if (!applicator || state.strokePoints().empty()) return NoDocument;  // before anything is undone
    // A run that left nothing has no step of its own, and an undo would take back the step before
    // it.
    const bool replaces = !state.hasLeftNothing();
    if (replaces) {
        const ShadowsWait forTheStroke;
        if (const int status = state.undoBuffer()->undoForReapply()) return status;
    }
    const int status = ReportReapply(state, state.strokePoints(), *of<VumoViewBase*>(argument));
    if (!state.hasLeftNothing())
        state.setLastRunWasCutout(applicator->placesCutouts());
    else if (replaces)
        state.setPending(true);  // redo has the stroke that was to be replaced
    RefreshStyleRecorder();
    return status;
}

int extendCanvas(PaintingState& state, const DocumentArgument& argument) {
    const WaitCursorShown waiting;
    const CanvasMargins& m = of<CanvasMargins>(argument);
    const int status = state.document().extendCanvas(m.left, m.right, m.top, m.bottom, true);
    // Announced even when the status tells of a failure. The painting buffers are dropped because
    // they were made for the old size.
    DocumentChanged(state.document(), Changed::Size);
    state.dropDocumentBuffers();
    return status;
}

int mergeMaterials(PaintingState& state, const DocumentArgument& argument) {
    const WaitCursorShown waiting;
    // Records no step here; the table marks it as a change for good, so undoing back to the saved
    // state doesn't clear the modified mark.
    return state.document().mergeMaterials(of<std::vector<std::uint16_t>>(argument));
}

// In the order of DocumentOperation.
constexpr OperationEntry operations[] = {
    {[](PaintingState&, const DocumentArgument&) { return 0; }, None},
    {[](PaintingState& s, const DocumentArgument& a) {
         return s.document().createNew(of<NewDocumentParams>(a));
     },
     None},
    {[](PaintingState& s, const DocumentArgument& a) {
         TessavelVumoFile format;
         return s.document().readFile(of<std::filesystem::path>(a), format);
     },
     None},
    {[](PaintingState& s, const DocumentArgument& a) {
         TessavelVumoFile format;
         return s.document().save(of<std::filesystem::path>(a), &format);
     },
     Saves},
    {[](PaintingState& s, const DocumentArgument& a) {
         TessavelVumoFile format;
         return s.document().saveAs(of<std::filesystem::path>(a), &format);
     },
     Saves},
    {[](PaintingState& s, const DocumentArgument&) {
         // Has neither Changes nor Saves among its flags, so DoDocumentOperation leaves the
         // modified mark alone after it and names Revert itself where strokes are closed.
         const int status = RevertDocument(s);
         DocumentChanged(s.document(),
                         Changed::Everything);  // windows may have drawn what a failure has left
         return status;
     },
     ForgetsPictures | EndsStroke},
    {[](PaintingState& s, const DocumentArgument&) { return s.document().bakeComposite(), 0; },
     ChangesForGood | EndsStroke},
    {[](PaintingState& s, const DocumentArgument& a) { return AddImageAsLayer(s, *of<RasterImport*>(a)); },
     Changes | ForgetsPictures | AllOrNothing | EndsStroke},
    {[](PaintingState& s, const DocumentArgument& a) {
         return AddLayersOfDocument(s, *of<VumoDocument*>(a));
     },
     Changes | ForgetsPictures | AllOrNothing | EndsStroke},
    {[](PaintingState& s, const DocumentArgument& a) { return ExportDocument(s, *of<ExportRequest*>(a)); },
     None},
    {[](PaintingState& s, const DocumentArgument&) { return step(s, false); }, Changes | ForgetsPictures},
    {[](PaintingState& s, const DocumentArgument&) { return step(s, true); }, Changes},
    {reapply, Changes},
    {extendCanvas, ChangesForGood | EndsStroke},
    {mergeMaterials, ChangesForGood | EndsStroke},
    {[](PaintingState& s, const DocumentArgument& a) {
         // The fold setting travels in the argument, since the inner lambda can't capture it.
         return changeAndRecord(
             s, CutoutsMergedLabel,
             [](VumoDocument& d, const DocumentArgument& fold) { return BakeCutouts(d, of<bool>(fold)); }, a);
     },
     Changes | ForgetsPictures | EndsStroke},
    {[](PaintingState& s, const DocumentArgument& a) {
         return changeAndRecord(
             s, AutoLevelsLabel, [](VumoDocument& d, const DocumentArgument&) { return d.autoLevels(); }, a);
     },
     Changes | EndsStroke},
};

}  // namespace

int DoDocumentOperation(PaintingState& state, DocumentOperation operation, const DocumentArgument& argument) {
    // A negative code becomes a huge number in this cast, so the one comparison below refuses
    // codes on both sides of the table.
    const auto code = static_cast<std::size_t>(operation);
    if (code >= std::size(operations)) return NoSuchOperation;
    const OperationEntry& entry = operations[code];
    VumoDocument& document = state.document();
    // Relies on the order of the codes: Nothing, Create and Read come before Save and work without
    // a picture.
    const bool needsPicture = operation >= DocumentOperation::Save;
    if (needsPicture && !state.undoBuffer()) return NoDocument;

    const ChangesGathered once(document);  // shadows are cast before it shows
    EndPointPick(0);
    // A stroke that is under way is a step of its own: undo takes back that one, not the step before it.
    if (operation == DocumentOperation::Revert || entry.effect & (Changes | ChangesForGood))
        CloseApplicatorRun(state);
    if (entry.effect & ForgetsPictures) {
        ReleaseTextureDocument(&document);
        if (GetLastLightDocument() == &document) ForgetLastLight();
        if (operation == DocumentOperation::Revert) DropFilterPreview(document);
    }
    const int status = entry.run(state, argument);
    // Done after a failure as well, ahead of the early return below.
    if (entry.effect & EndsStroke) {
        state.setPending(false);
        if (GetLastLightDocument() == &document) ForgetLastLight();
    }

    // The document is as before, so its modified mark stays. Other changing operations go on even
    // when they fail, since they may have done part of their work.
    if (status != 0 && (entry.effect & AllOrNothing)) return status;
    if (entry.effect & (Changes | ChangesForGood)) {
        using enum DocumentOperation;
        const bool isStep = operation == Undo || operation == Redo || operation == Reapply;
        // Only undo, redo and reapply can clear the mark. Save, paint, undo: the history is at the
        // saved state and the document counts as unmodified. With a canvas extension in between,
        // changedBeyondUndo is set and it stays modified.
        document.setModified(!isStep || !state.undoBuffer()->isAtSavedState() || document.changedBeyondUndo);
        if (entry.effect & ChangesForGood) document.changedBeyondUndo = true;
        DocumentChanged(document, Changed::Pixels | Changed::Layers);
    } else if (status == 0 && (entry.effect & Saves)) {
        document.setModified(false);
        state.undoBuffer()->markSavedState();
        // A stroke that is under way is in the file half done: no undo leads back to that.
        document.changedBeyondUndo = GetActivePaintingState() == &state;
    }
    return status;
}

// Does for changes made outside the table what ChangesForGood does inside it. The flag holds until
// a save succeeds with no stroke under way, or the document is reset or created anew.
void NoteLastingChange(VumoDocument& document) {
    document.changedBeyondUndo = true;
    document.setModified(true);
}
