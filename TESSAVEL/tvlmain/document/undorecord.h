#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "tvlmain/cutout/cutoutset.h"
#include "tvlmain/document/documentlayer.h"
#include "tvlmain/document/undobuffer.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/tsvstyle.h"
#include "zuvvumo/material.h"

// A layer's planes in a fixed order, so that what is done to one is done to all.
inline constexpr int LayerPlaneCount = 5;
template <class Layer, class Function>
void forEachPlaneSlot(Layer& layer, Function function) {
    function(0, layer.colour);
    function(1, layer.depth);
    function(2, layer.depthMask);
    function(3, layer.material);
    function(4, layer.materialMask);
}

// A layer as it was. Its planes share their tiles with the document's.
struct UndoLayer {
    explicit UndoLayer(const DocumentLayer& layer);

    bool hasSamePlanes(const DocumentLayer& layer) const;
    bool hasSamePixels(const DocumentLayer& layer) const;
    bool hasSameLook(const DocumentLayer& layer) const {
        return opacity == layer.opacity && blendType == layer.blendType && visible == layer.visible;
    }
    void giveProperties(DocumentLayer& layer) const;  // all but planes and id

    int id;
    std::array<Zuv::Handle<UndoBitmap>, LayerPlaneCount> planes;  // null where the layer had none
    float opacity;
    int blendType;
    bool visible;
    std::wstring name, secondText;
};

int CurrentLayerId(VumoDocument& document);  // -1 when there is none

struct UndoMaterial {
    std::uint16_t id;
    MaterialEntry entry;
};

// All layers after one operation, and what that operation did to cutouts, materials and the style recorder.
// Takes over what the floating cutouts have pending.
struct UndoRecord {
    UndoRecord(int label, VumoDocument& document);

    // An operation on whole layers: order, membership or properties, but no pixel of a layer that stays,
    // except for a part of the run under way.
    bool isLayerOnly() const;
    bool holdsPartOf(const UndoRecord& stroke) const { return isLayerOnly() && run == stroke.run; }
    std::size_t cutoutMemory() const;

    // Of its own, unless it left all as it was; it gets another one when its pixels are rewritten.
    std::uint64_t number;
    int label;
    int run;  // that has painted what is new; -1: none
    std::vector<UndoLayer> layers;
    int cutoutLayerPosition;
    int currentLayer;                                      // the id of the one that is painted in
    Zuv::Handle<CCutoutSet> addedCutouts, removedCutouts;  // null, never empty
    std::vector<UndoMaterial> materials;                   // that the operation made the document's own
    std::vector<RecordedStroke> recordedStrokes, replacedStrokes;

    static std::uint64_t newNumber();
};

class UndoBufferImp final : public UndoBuffer {
public:
    explicit UndoBufferImp(VumoDocument& document);

    void record(int label) override;
    bool hasNews() const override;
    int undo() override;
    int redo() override;
    bool canUndo() const override { return current > 0; }
    bool canRedo() const override { return current + 1 < count(); }
    int undoLabel() const override { return canUndo() ? records[current].label : 0; }
    int redoLabel() const override { return canRedo() ? records[current + 1].label : 0; }

    int undoForReapply() override;
    bool canReapply() const override;
    Zuv::Handle<CFloatingCutoutItem> redoAddedCutout() const override;
    std::wstring redoCutoutPath() const override;
    Zuv::Handle<CFloatingCutoutItem> redoReplacedCutout() const override;

    bool isAtSavedState() const override { return records[current].number == savedRecord; }
    void markSavedState() override { savedRecord = records[current].number; }
    void markSameState() override {
        if (current > 0) records[current].number = records[current - 1].number;
    }
    void noteCurrentLayer() override;

    void replaceCutout(const Zuv::Handle<CFloatingCutoutItem>& now,
                       const CFloatingCutoutItem* before) override;
    void replaceMaterials(const std::set<std::uint16_t>& ids, int target) override;
    void keepExistingMaterials() override;

    std::size_t memoryUse() override;
    std::size_t tallyMemory(MemoryTally& tally) override;

private:
    int count() const { return static_cast<int>(records.size()); }
    int undoneOperations() const;  // on pixels, after the current record
    int lastOperation() const;     // the record of the last one on pixels, up to the current; -1: none
    int nextOperation() const;     // the record of the first one that redo leads to; -1: none
    int beginOf(int operation) const;
    bool continuesLastOpacity() const;
    void discardRedo();
    void eraseOldest();
    void trim();
    std::size_t uniqueMemory(const UndoRecord& record, const UndoRecord* beside) const;
    void restoreLayers(const UndoRecord& record);
    void refreshMaterials(UndoRecord& record);
    void bringBack(const std::vector<UndoMaterial>& materials);
    void replaceRecordedStrokes(UndoRecord& record);
    void markRecordedStrokes(const UndoRecord& record, bool undone);
    void putLastOfAll(int operation, int begin, int newest);
    template <class Function>
    void forEachRecord(Function function) {
        for (UndoRecord& record : records) function(record);
        for (UndoRecord& record : inTheirOrder) function(record);
    }

    VumoDocument& document;           // which owns the buffer
    std::vector<UndoRecord> records;  // oldest first, never empty
    // Those that putLastOfAll has rewritten, as they were, and the place of the last. Redo puts them back
    // there.
    std::vector<UndoRecord> inTheirOrder;
    int lastInTheirOrder = 0;
    int current = 0;                // the one that describes the document as it is
    std::uint64_t savedRecord = 0;  // its number; none has 0
    std::size_t heldBytes = 0;      // kept alive by the records alone, about
};
