#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <string>

#include "zuvcore/handle.h"

class CFloatingCutoutItem;
class MemoryTally;
class VumoDocument;

// A document's history: a record for each operation, taken after it, of all layers with their pixels, and of
// the cutouts and materials that came or went. The base picture, camera and texts aren't part of it. Labels
// are the numbers of the messages that name an operation in the menu.
//
// Records share their tiles with the document: each costs what was painted since. The oldest go when all
// documents' limit is reached.
class UndoBuffer : public Zuv::Handlable {
public:
    virtual void record(int label) = 0;  // after the operation; drops what could be redone
    virtual bool hasNews() const = 0;    // whether there is anything to record: a stroke may have missed

    virtual int undo() = 0;  // 0, or -20 when there is nothing to undo
    virtual int redo() = 0;
    virtual bool canUndo() const = 0;
    virtual bool canRedo() const = 0;
    virtual int undoLabel() const = 0;  // 0 when there is nothing
    virtual int redoLabel() const = 0;

    // For doing the last stroke again with other settings: takes its pixels back and leaves what was done to
    // whole layers since. -12 when several strokes have been undone, or the picture from before it is gone.
    virtual int undoForReapply() = 0;
    virtual bool canReapply() const = 0;
    // Of the stroke that was taken back: the cutout that it placed, its group, and the one that it took out,
    // if it was one: what was placed stood in its place.
    virtual Zuv::Handle<CFloatingCutoutItem> redoAddedCutout() const = 0;
    virtual std::wstring redoCutoutPath() const = 0;
    virtual Zuv::Handle<CFloatingCutoutItem> redoReplacedCutout() const = 0;

    // Whether the document is as its file was when markSavedState was last called.
    virtual bool isAtSavedState() const = 0;
    virtual void markSavedState() = 0;
    virtual void markSameState() = 0;  // the last record: the document is as it was before

    // When the user chooses another layer to paint in: that makes no record, but undo comes back to it.
    virtual void noteCurrentLayer() = 0;

    // Other changes that the records must follow.
    virtual void replaceCutout(const Zuv::Handle<CFloatingCutoutItem>& now,
                               const CFloatingCutoutItem* before) = 0;
    virtual void replaceMaterials(const std::set<std::uint16_t>& ids, int target) = 0;
    virtual void keepExistingMaterials() = 0;  // undo won't remove materials that the document has now

    // Bytes held beside the document itself. The first also corrects the buffer's own count.
    virtual std::size_t memoryUse() = 0;
    virtual std::size_t tallyMemory(MemoryTally& tally) = 0;
};

// With a first record of the document as it is.
Zuv::Handle<UndoBuffer> NewUndoBuffer(VumoDocument& document);

// In bytes, for each document: an eighth of the machine's memory, until the user sets it. He may have half.
std::uint64_t GetUndoBufferLimit();
void SetUndoBufferLimit(std::uint64_t bytes);
