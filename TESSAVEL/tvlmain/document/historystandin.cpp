// Keeps the document's half linking until history, runs and operations are there. Goes away with the first of
// them.
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/document/undobuffer.h"

namespace {

// Answers as a document with nothing to undo, redo or reapply. Whatever is recorded is dropped,
// and isAtSavedState stays true however much has been changed, so it can't tell whether there is
// something to save.
class NoHistory : public UndoBuffer {
    void record(int) override {}
    int undo() override { return -20; }
    int redo() override { return -20; }
    bool canUndo() const override { return false; }
    bool canRedo() const override { return false; }
    int undoLabel() const override { return 0; }
    int redoLabel() const override { return 0; }
    int undoForReapply() override { return 0; }
    bool canReapply() const override { return false; }
    std::wstring redoCutoutPath() const override { return {}; }
    bool isAtSavedState() const override { return true; }
    void markSavedState() override {}
    void replaceCutout(const Zuv::Handle<CFloatingCutoutItem>&, const CFloatingCutoutItem*) override {}
    void forgetCutout(const CFloatingCutoutItem*) override {}
    void replaceMaterials(const std::set<std::uint16_t>&, int) override {}
    void keepExistingMaterials() override {}
    std::size_t memoryUse() override { return 0; }
    std::size_t tallyMemory(MemoryTally&) override { return 0; }
};

}  // namespace

// Each call makes a buffer of its own, though it holds no state and ignores the document.
Zuv::Handle<UndoBuffer> NewUndoBuffer(VumoDocument&) { return Zuv::MakeHandle<NoHistory>(); }

// These have the same signatures as the functions in enginecontext.cpp, so linking both files into
// one program gives duplicate definitions. With no active view ever reported, releasing one has
// nothing to do.
VumoViewBase* GetActiveView() { return nullptr; }
PaintingState* GetActivePaintingState() { return nullptr; }
void ReleaseActiveView() {}
// Both return a fixed negative code and leave the state they are given untouched.
int EndApplicatorRun(PaintingState&, bool) { return -13; }
int DoDocumentOperation(PaintingState&, DocumentOperation, const DocumentArgument&) { return -21; }
