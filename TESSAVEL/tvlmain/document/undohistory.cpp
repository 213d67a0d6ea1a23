// What others change in the history: the last stroke is done again, cutouts and materials are replaced.
#include <algorithm>
#include <map>
#include <unordered_map>

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/undorecord.h"
#include "zuvcore/errors.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/materialremap.h"

namespace {

auto findCutout(const CutoutSet& set, const CFloatingCutoutItem* cutout) {
    return std::find_if(set.begin(), set.end(), [&](const auto& held) { return held.get() == cutout; });
}

// The layer in the document with that id; the given position counts first.
void selectLayer(VumoDocument& document, int position, int id) {
    const Zuv::SharedInterlock reading(document.layerInterlock);
    const auto& layers = document.layers;
    if (position >= 0 && position < static_cast<int>(layers.size()) && layers[position].id == id) {
        document.currentLayer = position;
        return;
    }
    for (std::size_t i = 0; i < layers.size(); ++i)
        if (layers[i].id == id) {
            document.currentLayer = static_cast<int>(i);
            return;
        }
}

}  // namespace

int UndoBufferImp::undoneOperations() const {
    return static_cast<int>(std::count_if(records.begin() + current + 1, records.end(),
                                          [](const UndoRecord& record) { return !record.isLayerOnly(); }));
}

int UndoBufferImp::lastOperation() const {
    int operation = current;
    while (operation >= 0 && records[operation].isLayerOnly()) --operation;
    return operation;
}

int UndoBufferImp::nextOperation() const {
    for (int i = current + 1; i < count(); ++i)
        if (!records[i].isLayerOnly()) return i;
    return -1;
}

// A polygon takes several clicks. Changes of layers between them have recorded parts of it.
int UndoBufferImp::beginOf(int operation) const {
    while (operation > 0 && records[operation - 1].holdsPartOf(records[operation])) --operation;
    return operation;
}

// The picture from before it must still be there: the oldest record has none before it.
bool UndoBufferImp::canReapply() const {
    const int undone = undoneOperations();
    return undone < 2 && beginOf(undone == 0 ? lastOperation() : nextOperation()) > 0;
}

int UndoBufferImp::undoForReapply() {
    if (!canReapply()) return NotPossible;
    if (undoneOperations() == 1 && beginOf(nextOperation()) > current) return 0;
    while (undoneOperations() > 0) redo();  // a part of it is still in the picture
    const int newest = current, operation = lastOperation(), begin = beginOf(operation);

    const int selected = document.currentLayer;
    const int selectedId = CurrentLayerId(document);

    int result = 0;
    for (int i = begin; i <= newest && result == 0; ++i) result = undo();
    const std::vector<UndoMaterial> materials = records[operation].materials;
    if (result == 0 && begin < newest) {
        putLastOfAll(operation, begin, newest);
        while (result == 0 && current < newest - 1) result = redo();
    }
    if (result == 0) bringBack(materials);  // the stroke may have been painted with them, and will be again
    selectLayer(document, selected, selectedId);
    return result;
}

// The other records from its begin to the newest only changed whole layers. Now they come before the
// operation: with the pixels from before it, and without the layers that it had made.
void UndoBufferImp::putLastOfAll(int operation, int begin, int newest) {
    std::map<int, UndoLayer> before;
    for (int i = begin - 1; i < operation; ++i)
        for (const UndoLayer& layer : records[i].layers) before.emplace(layer.id, layer);
    std::set<int> made;
    for (const UndoLayer& layer : records[operation].layers)
        if (!before.contains(layer.id)) made.insert(layer.id);

    const auto place = records.begin() + operation, end = records.begin() + newest + 1;
    inTheirOrder.assign(records.begin() + begin, end);
    lastInTheirOrder = newest;
    std::rotate(place, place + 1, end);
    const UndoRecord& all = inTheirOrder.back();
    UndoRecord& last = records[newest];
    last.number = all.number;
    last.layers = all.layers;
    last.cutoutLayerPosition = all.cutoutLayerPosition;
    last.currentLayer = all.currentLayer;

    for (int i = begin; i < newest; ++i) {
        UndoRecord& record = records[i];
        record.run = -1;
        std::erase_if(record.layers, [&](const UndoLayer& layer) { return made.contains(layer.id); });
        for (UndoLayer& layer : record.layers) {
            const auto then = before.find(layer.id);
            if (then == before.end()) continue;
            for (int slot = 0; slot < LayerPlaneCount; ++slot) {
                const auto& plane = then->second.planes[slot];
                layer.planes[slot] = plane ? Zuv::MakeHandle<UndoBitmap>(*plane) : nullptr;
            }
        }
        record.number = UndoRecord::newNumber();  // no longer what may have been saved
    }
}

Zuv::Handle<CFloatingCutoutItem> UndoBufferImp::redoAddedCutout() const {
    const int undone = nextOperation();
    const auto added = undone < 0 ? nullptr : records[undone].addedCutouts;
    return added ? *added->begin() : nullptr;
}

std::wstring UndoBufferImp::redoCutoutPath() const {
    const auto added = redoAddedCutout();
    return added ? added->path() : std::wstring();
}

Zuv::Handle<CFloatingCutoutItem> UndoBufferImp::redoReplacedCutout() const {
    const int undone = nextOperation();
    const auto removed = undone < 0 ? nullptr : records[undone].removedCutouts;
    return removed && removed->size() == 1 ? *removed->begin() : nullptr;
}

void UndoBufferImp::replaceCutout(const Zuv::Handle<CFloatingCutoutItem>& now,
                                  const CFloatingCutoutItem* before) {
    for (int i = 0; i <= current; ++i)
        for (const auto& set : {records[i].addedCutouts, records[i].removedCutouts}) {
            if (!set) continue;
            const auto found = findCutout(*set, before);
            if (found == set->end()) continue;
            set->erase(found);
            set->insert(now);
        }
}

void UndoBufferImp::replaceMaterials(const std::set<std::uint16_t>& ids, int target) {
    if (target < 0 || target > 0xFFFF) Zuv::ThrowIntegerOutOfRange();
    const auto id = static_cast<std::uint16_t>(target);
    MaterialRemap remap;
    for (const std::uint16_t replaced : ids) remap.set(replaced, id);
    forEachRecord([&](UndoRecord& record) {
        std::erase_if(record.materials,
                      [&](const UndoMaterial& m) { return m.id == id || ids.contains(m.id); });
    });

    // What records share they go on sharing: a copy for each could take more memory than there is.
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile) {
        std::unordered_map<TileHandle, const UndoBitmap*> done;  // by the tile that they had
        forEachRecord([&](UndoRecord& record) {
            for (UndoLayer& layer : record.layers) {
                UndoBitmap* plane = layer.planes[3].get();
                if (!plane || plane->isEmptyTile(tile)) continue;
                const auto [same, isFirst] = done.try_emplace(plane->tileAt(tile), plane);
                if (isFirst)
                    remap.applyToTile(*plane, tile);
                else
                    plane->shareTile(*same->second, tile);
            }
        });
    }
    memoryUse();
}

void UndoBufferImp::keepExistingMaterials() {
    forEachRecord([&](UndoRecord& record) {
        std::erase_if(record.materials,
                      [&](const UndoMaterial& m) { return document.findMaterialByName(m.entry.name) != 0; });
    });
}
