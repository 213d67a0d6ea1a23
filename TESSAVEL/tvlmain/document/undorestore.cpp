// Undo and redo: from the present record to one beside it.
#include <algorithm>
#include <cstdlib>

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/undorecord.h"
#include "tvlmain/styles/stylehosts.h"
#include "zuvvumo/documentstatus.h"

namespace {

// The layer with that id, looked for from a position outwards; -1 when there is none.
int findLayer(const std::vector<DocumentLayer>& layers, int id, int near) {
    // The start may lie past the end when more layers were restored than the list holds, so the
    // distance also runs up to near. With 3 layers and near 5, positions 5, 4 and 3 are passed
    // over, then 2, 1 and 0 are looked at.
    const int count = static_cast<int>(layers.size());
    const auto matches = [&](int i) { return i >= 0 && i < count && layers[i].id == id; };
    for (int distance = 0; distance < std::max(count, near + 1); ++distance) {
        if (matches(near - distance)) return near - distance;
        if (matches(near + distance)) return near + distance;
    }
    return -1;
}

// The position to paint in: that of the same layer as now, except when the one that was current in the
// record has been gone or the present one goes.
int currentAmong(const std::vector<DocumentLayer>& restored, VumoDocument& document, int recordedId) {
    // Needs document.layers as it was before the swap. Say layer 4 is current and the record names
    // 7: if 7 is missing now and comes back, 7 becomes current; if it is there both before and
    // after, 4 stays. When neither is restored, the old position is returned, which may be out of
    // range until restoreLayers clamps it.
    const int same = findLayer(restored, CurrentLayerId(document), 0);
    const int recorded = findLayer(restored, recordedId, 0);
    const bool comesBack = recorded >= 0 && findLayer(document.layers, recordedId, 0) < 0;
    if (same >= 0 && !comesBack) return same;
    return recorded >= 0 ? recorded : document.currentLayer;
}

}  // namespace

bool UndoLayer::hasSamePlanes(const DocumentLayer& layer) const {
    bool same = true;
    // Compares just which planes exist. Their tiles are compared one by one in restoreLayers.
    forEachPlaneSlot(layer, [&](int slot, const auto& plane) { same &= bool(plane) == bool(planes[slot]); });
    return same;
}

void UndoLayer::giveProperties(DocumentLayer& layer) const {
    layer.opacity = opacity;
    layer.blendType = blendType;
    layer.visible = visible;
    layer.name = name;
    layer.secondText = secondText;
}

// Builds the new list aside under the shared lock and swaps it in under the exclusive one, which
// is thus held briefly. After the swap the former layers are in restored, so they are let go when
// the method returns, with no lock held.
void UndoBufferImp::restoreLayers(const UndoRecord& record) {
    std::vector<DocumentLayer> restored;
    int newCurrent;
    bool isArrangedAnew = false;
    const auto invalidate = [&](const DocumentLayer& layer) {
        document.invalidateLayer(layer);
        isArrangedAnew = true;
    };
    {
        const Zuv::SharedInterlock reading(document.layerInterlock);
        std::vector<DocumentLayer>& layers = document.layers;

        std::vector<bool> goes(layers.size());  // visible layers that the record doesn't have
        for (std::size_t i = 0; i < layers.size(); ++i) goes[i] = layers[i].visible;

        for (const UndoLayer& then : record.layers) {
            const int position = static_cast<int>(restored.size());
            const int old = findLayer(layers, then.id, position);
            DocumentLayer layer;
            if (old >= 0) layer = layers[old];
            layer.id = then.id;
            const bool wasVisible = old >= 0 && layer.visible;
            // Has to be worked out here, while the layer still has its present properties and
            // planes; giveProperties and the plane loop overwrite them.
            const bool isAnother = old < 0 || layer.visible != then.visible ||
                                   layer.blendType != then.blendType || layer.opacity != then.opacity ||
                                   !then.hasSamePlanes(layer);
            // A layer can keep its position and still change sides. At position 1, with the
            // cutouts' position going from 1 to 2, 1 < 1 is false and 1 < 2 is true, so it counts
            // as moved.
            const bool crossesCutouts =
                (old < document.cutoutLayerPosition) != (position < record.cutoutLayerPosition);
            const bool hasMoved = old >= 0 && (old != position || crossesCutouts);
            if (old >= 0) goes[old] = false;
            // This is for what the layer shows now, so it comes before its planes are changed.
            // What it shows afterwards is invalidated once they are filled.
            if (wasVisible && (isAnother || hasMoved)) invalidate(layer);
            if (isAnother || hasMoved) layer.changed = true;
            then.giveProperties(layer);

            forEachPlaneSlot(layer, [&]<class Plane>(int slot, Zuv::Handle<Plane>& plane) {
                const auto& thenPlane = then.planes[slot];
                if (!thenPlane) {
                    plane = nullptr;
                    return;
                }
                const bool isNew = !plane;
                if (isNew) plane = Zuv::MakeHandle<Plane>(document);
                // Single tiles matter where the layer stays visible and had this plane before;
                // when visibility or the set of planes differs, the whole layer is invalidated
                // instead. The comparison must precede shareAllTiles, after which both sides have
                // the same tiles.
                if (wasVisible && layer.visible && !isNew)
                    for (int t = 0; t < plane->slotCount(); ++t)
                        if (plane->tileAt(t) != thenPlane->tileAt(t))
                            document.markTileDirty(t), layer.changed = true;
                plane->shareAllTiles(*thenPlane, true);
            });
            if (layer.visible && isAnother) invalidate(layer);
            restored.push_back(std::move(layer));
        }
        for (std::size_t i = 0; i < layers.size(); ++i)
            if (goes[i]) invalidate(layers[i]);
        newCurrent = currentAmong(restored, document, record.currentLayer);
    }
    {
        const Zuv::ExclusiveInterlock changing(document.layerInterlock);
        document.layers.swap(restored);
        const int last = static_cast<int>(document.layers.size()) - 1;
        // std::clamp may not be called with an upper bound below the lower one, so an empty list
        // is handled apart.
        document.currentLayer = last < 0 ? newCurrent : std::clamp(newCurrent, 0, last);
        document.cutoutLayerPosition = record.cutoutLayerPosition;
    }
    // Layers that only show, hide or move mark no plane as changed.
    DocumentChanged(document, Changed::Layers | (isArrangedAnew ? Changed::Picture : 0));
}

// So that a redo brings a material back as it is now, with the links that it got since.
void UndoBufferImp::refreshMaterials(UndoRecord& record) {
    // A material that the document no longer has keeps the entry it was recorded with.
    for (UndoMaterial& material : record.materials)
        if (document.hasMaterial(material.id)) material.entry = document.materials.at(material.id);
}

void UndoBufferImp::bringBack(const std::vector<UndoMaterial>& materials) {
    for (const auto& [id, entry] : materials)
        if (document.addMaterial(id, entry.name, entry.colour, false, entry.displayName))
            document.setMaterialTexts(id, entry.link);
}

// A cutout that was edited has another stroke now. Whatever moves or turns one keeps its order, and has none.
void UndoBufferImp::replaceRecordedStrokes(UndoRecord& record) {
    if (record.recordedStrokes.empty() || !record.removedCutouts) return;
    for (const auto& replaced : *record.removedCutouts) {
        // Goes back from the newest record to the one that placed this cutout alone and with a
        // stroke. If that was stroke A and this record edits the cutout with stroke B, A joins
        // replacedStrokes and is marked undone while B counts. Undoing the edit turns both round.
        const auto placing = std::find_if(records.rbegin(), records.rend(), [&](const UndoRecord& earlier) {
            return &earlier != &record && !earlier.recordedStrokes.empty() && earlier.addedCutouts &&
                   earlier.addedCutouts->size() == 1 &&
                   (*earlier.addedCutouts->begin())->order() == replaced->order();
        });
        if (placing != records.rend())
            record.replacedStrokes.insert(record.replacedStrokes.end(), placing->recordedStrokes.begin(),
                                          placing->recordedStrokes.end());
    }
    if (!record.replacedStrokes.empty()) markRecordedStrokes(record, false);
}

void UndoBufferImp::markRecordedStrokes(const UndoRecord& record, bool undone) {
    for (const auto& [style, position] : record.recordedStrokes) style->setStrokeUndone(position, undone);
    for (const auto& [style, position] : record.replacedStrokes) style->setStrokeUndone(position, !undone);
    if (!record.recordedStrokes.empty()) RefreshStyleRecorder();
}

int UndoBufferImp::undo() {
    if (!canUndo()) return NothingToUndo;
    UndoRecord& undone = records[current];
    restoreLayers(records[current - 1]);
    --current;

    // What comes in is passed first, what goes out second; redo passes the same two sets the other
    // way round.
    if (document.floatingCutouts)
        document.floatingCutouts->applyChange(undone.removedCutouts.get(), undone.addedCutouts.get());
    if (!undone.materials.empty()) {
        // Must come before the removal, or there would be no present entry left to copy.
        refreshMaterials(undone);
        for (const UndoMaterial& material : undone.materials) document.removeMaterial(material.id);
    }
    // Also those that were recorded after the step, as when its texture was moved.
    for (const RecordedStroke& late : StyleRecorder::current().takeNewStrokes())
        undone.recordedStrokes.push_back(late);
    // The late strokes have joined the record by now, so they are marked as undone with the
    // others, and a redo brings them back too.
    markRecordedStrokes(undone, true);
    if (document.floatingCutouts) document.floatingCutouts->renewShadows();
    return 0;
}

int UndoBufferImp::redo() {
    if (!canRedo()) return NothingToUndo;
    // This is the record being left, not the one being entered.
    refreshMaterials(records[current]);
    const UndoRecord& redone = records[current + 1];
    restoreLayers(redone);
    ++current;

    // Copied before bringBack and written back after it, so that whatever adding materials does to
    // the list doesn't last.
    std::vector<std::uint16_t> notRecorded = document.newMaterialIds;
    bringBack(redone.materials);
    // These have their record, and go only with it.
    for (const UndoMaterial& material : redone.materials) std::erase(notRecorded, material.id);
    document.newMaterialIds = notRecorded;
    if (document.floatingCutouts)
        document.floatingCutouts->applyChange(redone.addedCutouts.get(), redone.removedCutouts.get());
    markRecordedStrokes(redone, false);
    if (!inTheirOrder.empty() && current == lastInTheirOrder) {
        // The records land so that the last of them is at current: three of them with current 7
        // fill 5, 6 and 7. That overwrites the record redone refers to, so its last use has to be
        // above.
        std::ranges::move(inTheirOrder, records.begin() + (current + 1 - std::ssize(inTheirOrder)));
        inTheirOrder.clear();
    }
    if (document.floatingCutouts) document.floatingCutouts->renewShadows();
    return 0;
}
