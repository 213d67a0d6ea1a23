/*
 * Keeps the undo history as a row of document snapshots, where current points at the one that
 * matches the document now. Recording first drops whatever could be redone, then appends a
 * snapshot, adds its estimated cost to heldBytes and trims from the oldest end once the limit is
 * exceeded. That running count drifts, so trimming and dropping redo recount it from scratch. The
 * comparisons that decide whether anything is new go from cheap tests to pixels, and the
 * document's layers are read there under its shared interlock.
 */
#include "tvlmain/document/undobuffer.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/document/undorecord.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"
#include "zuvcore/memory.h"

namespace {

// Commands of the layer manager.
enum LayerOnlyLabel {
    LayerProperties = 33580,  // its name and notes
    DeleteLayer = 33582,
    NewLayer = 33583,
    MoveLayerUp = 33584,
    MoveLayerDown = 33585,
    LayerVisibility = 33588,
    LayerOpacity = 33589,
    LayerBlendType = 33590,
};

// In kilobytes. Former versions stored it without being asked, so it doesn't count as the user's choice.
constexpr std::int32_t FormerLimit = 65536;
constexpr int FewestRecords = 2;         // so that one step can always be undone
// With a limit of 1000 MB, trimming starts above 1000 and goes on until 800 or less is held, which
// leaves about 200 MB for the next records.
constexpr double TrimTo = 0.8;           // of the limit, or every record would trim
constexpr std::size_t LayerRecord = 44;  // bytes that a layer takes without its planes

std::uint64_t machineMemory() {
    static const std::uint64_t total = Zuv::ReadSystemMemory().total;  // every step asks for it
    return total;
}

}  // namespace

Zuv::Handle<UndoBuffer> NewUndoBuffer(VumoDocument& document) {
    return Zuv::MakeHandle<UndoBufferImp>(document);
}

std::uint64_t GetUndoBufferLimit() {
    int kilobytes;
    const bool isChosen = GetPrefUndoBufferKB(kilobytes) && kilobytes != FormerLimit;
    // A negative stored value counts as 0, since the cast to unsigned would turn it into a huge
    // limit.
    const std::uint64_t bytes = static_cast<std::uint64_t>(std::max(kilobytes, 0)) * 1024;
    // A chosen value holds even when it is small. Otherwise the stored one is only a lower bound:
    // 65536 KB are 64 MB, so a machine with 16 GB gets 2 GB.
    return isChosen ? bytes : std::max(bytes, machineMemory() / 8);
}

void SetUndoBufferLimit(std::uint64_t bytes) {
    std::uint64_t kilobytes = std::min(bytes, machineMemory() / 2) / 1024;
    // Exactly 65536 would be read back as not chosen, so 65535 is stored: one kilobyte less, but
    // it stays the user's.
    if (kilobytes == FormerLimit) --kilobytes;
    SetPrefUndoBufferKB(static_cast<std::int32_t>(std::min<std::uint64_t>(kilobytes, INT32_MAX)));
}

// Counts from 1, so a savedRecord of 0 matches no record. The counter is shared by all documents.
std::uint64_t UndoRecord::newNumber() {
    static std::uint64_t last = 0;
    return ++last;
}

UndoLayer::UndoLayer(const DocumentLayer& layer)
    : id(layer.id),
      opacity(layer.opacity),
      blendType(layer.blendType),
      visible(layer.visible),
      name(layer.name),
      secondText(layer.secondText) {
    // A plane that the layer lacks leaves its slot null, which showSame later compares as an
    // unpainted one.
    forEachPlaneSlot(layer, [&](int slot, const auto& plane) {
        if (plane) planes[slot] = Zuv::MakeHandle<UndoBitmap>(*plane);
    });
}

// isLayerOnly reads label, so label must stay declared before run. A layer command belongs to a
// run only while this document's painting state is the active one; then holdsPartOf can tell that
// the record contains part of an unfinished stroke.
UndoRecord::UndoRecord(int ofLabel, VumoDocument& document)
    : number(newNumber()),
      label(ofLabel),
      run(isLayerOnly() && GetActivePaintingState() != &document.paintingState
              ? -1
              : document.paintingState.run()),
      cutoutLayerPosition(document.cutoutLayerPosition),
      currentLayer(CurrentLayerId(document)) {
    for (const DocumentLayer& layer : document.layers) layers.emplace_back(layer);
    for (const std::uint16_t id : document.newMaterialIds)
        if (document.hasMaterial(id)) materials.push_back({id, document.materials.at(id)});
    recordedStrokes = StyleRecorder::current().takeNewStrokes();

    // Last, since nothing may fail once the pending cutouts are taken over.
    CFloatingCutout* cutouts = document.floatingCutouts.get();
    // Only makes the empty sets that the swaps below will fill. Allocation can fail, so both exist
    // before anything is taken from the cutouts.
    const auto pending = [](const CutoutSet& set) {
        return set.empty() ? Zuv::Handle<CCutoutSet>() : Zuv::MakeHandle<CCutoutSet>();
    };
    if (cutouts) {
        addedCutouts = pending(cutouts->addedCutouts());
        removedCutouts = pending(cutouts->removedCutouts());
    }
    // Either set exists only if cutouts does, so the pointer needs no test here.
    if (addedCutouts || removedCutouts) cutouts->refreshIfChanged();
    // The swap hands the cutouts an empty set in return, so the next record starts with nothing
    // pending.
    if (addedCutouts) addedCutouts->swap(cutouts->addedCutouts());
    if (removedCutouts) removedCutouts->swap(cutouts->removedCutouts());
}

bool UndoRecord::isLayerOnly() const {
    switch (label) {
        case LayerProperties:
        case DeleteLayer:
        case NewLayer:
        case MoveLayerUp:
        case MoveLayerDown:
        case LayerVisibility:
        case LayerOpacity:
        case LayerBlendType:
            return true;
        // Includes the 0 of the first record: a label that isn't listed counts as an operation on
        // pixels.
        default:
            return false;
    }
}

std::size_t UndoRecord::cutoutMemory() const {
    return (addedCutouts ? CutoutSetMemory(*addedCutouts) : 0) +
           (removedCutouts ? CutoutSetMemory(*removedCutouts) : 0);
}

UndoBufferImp::UndoBufferImp(VumoDocument& ofDocument) : document(ofDocument) {
    // Other methods index records[current] without asking, so the first record must exist from
    // here on. markSavedState reads its number and has to follow.
    record(0);
    markSavedState();
}

// Opacity steps of the same layers in a row are one: the slider sends many.
bool UndoBufferImp::continuesLastOpacity() const {
    // Needs a record before the last one to compare with. A saved state keeps its own record, or
    // undo could no longer come back to it.
    if (current == 0 || canRedo() || records[current].label != LayerOpacity || isAtSavedState()) return false;
    const auto changed = [](const auto& before, const auto& after) {
        std::set<int> ids;
        for (std::size_t i = 0; i < std::min(before.size(), after.size()); ++i)
            if (before[i].opacity != after[i].opacity) ids.insert(after[i].id);
        return ids;
    };
    const Zuv::SharedInterlock reading(document.layerInterlock);
    const std::set<int> last = changed(records[current - 1].layers, records[current].layers);
    // An empty set means that the last record changed no opacity, so replacing it loses nothing.
    return last.empty() || last == changed(records[current].layers, document.layers);
}

void UndoBufferImp::record(int label) {
    // Stepping back makes the last record redoable, so discardRedo erases it. For 0.5, 0.6, 0.7
    // the record with 0.6 goes, and undo leads from 0.7 straight to 0.5.
    if (label == LayerOpacity && continuesLastOpacity()) --current;
    // Must be asked before discardRedo, which erases the records that it counts.
    const bool dropsOperations = canRedo() && undoneOperations() > 0;
    discardRedo();
    {
        // Held only while the snapshot is made; uniqueMemory below takes the interlock itself.
        const Zuv::SharedInterlock reading(document.layerInterlock);
        records.emplace_back(label, document);
    }
    current = count() - 1;
    replaceRecordedStrokes(records[current]);
    // The new record still shares its tiles with the document, so the cost falls on the one before
    // it: it alone now keeps the tiles that the operation replaced.
    if (current > 0) heldBytes += uniqueMemory(records[current - 1], &records[current]);
    heldBytes += records[current].cutoutMemory();
    if (heldBytes > GetUndoBufferLimit()) trim();
    document.clearPendingChanges();
    // The last stroke is gone or no longer the last operation, so it can't be done again. When this is the
    // record of a stroke, its run says afterwards that it can.
    PaintingState& state = document.paintingState;
    if ((dropsOperations && !state.hasLeftNothing()) || !records[current].isLayerOnly())
        state.setPending(false);
    if (document.floatingCutouts) document.floatingCutouts->renewShadows();
}

int CurrentLayerId(VumoDocument& document) {
    const DocumentLayer* const layer = document.currentLayerRecord();
    return layer ? layer->id : -1;
}

void UndoBufferImp::noteCurrentLayer() {
    UndoRecord& record = records[current];
    const int id = CurrentLayerId(document);
    // An operation under way may have made one that has no record yet.
    if (std::ranges::count(record.layers, id, &UndoLayer::id) > 0) record.currentLayer = id;
}

namespace {

// The empty tile is larger than any other. Colours that cover nothing are all the same.
bool showSame(const TileBitmapTile& a, const TileBitmapTile& b, PixelKind kind) {
    const std::size_t size = std::min(a.size(), b.size());
    // Shared tiles have the same address, which spares comparing their bytes.
    if (&a == &b || std::memcmp(a.data(), b.data(), size) == 0) return true;
    // Only this kind has an alpha that can hide a difference; others must match byte for byte.
    if (kind != PixelKind::Rgba) return false;
    const auto pixels = [size](const TileBitmapTile& tile) {
        return std::span(reinterpret_cast<const RgbaPixel*>(tile.data()), size / sizeof(RgbaPixel));
    };
    return std::ranges::equal(pixels(a), pixels(b), [](const RgbaPixel& p, const RgbaPixel& q) {
        return p == q || (p.alpha == 0 && q.alpha == 0);
    });
}

// A plane that isn't there is one where nobody has painted.
bool showSame(const TileBitmap* a, const TileBitmap* b) {
    if (!a && !b) return true;
    if (!a || !b) {
        const TileBitmap& there = a ? *a : *b;
        // The blank is made from the plane that exists, so both have the same slots and kind for
        // the loop below.
        TileBitmap blank(there);
        blank.clearAll();
        return showSame(&there, &blank);
    }
    for (int tile = 0; tile < a->slotCount(); ++tile)
        if (!showSame(*a->tileAt(tile), *b->tileAt(tile), a->kind())) return false;
    return true;
}

}  // namespace

bool UndoLayer::hasSamePixels(const DocumentLayer& layer) const {
    bool same = true;
    forEachPlaneSlot(layer, [&](int slot, const auto& plane) {
        // The visit can't be left early, but once a plane differs the remaining ones are no longer
        // compared.
        same = same && showSame(plane.get(), planes[slot].get());
    });
    return same;
}

bool UndoBufferImp::hasNews() const {
    CFloatingCutout* const cutouts = document.floatingCutouts.get();
    if (cutouts && !(cutouts->addedCutouts().empty() && cutouts->removedCutouts().empty())) return true;
    // Such a record has already taken in part of the stroke under way, so equal pixels don't prove
    // that there is nothing to record.
    if (records[current].isLayerOnly() && records[current].run == document.paintingState.run()) return true;
    const Zuv::SharedInterlock reading(document.layerInterlock);
    // A different number or order of layers also counts as news; a changed name or second text
    // alone doesn't.
    return !std::ranges::equal(
        records[current].layers, document.layers, [](const UndoLayer& before, const DocumentLayer& now) {
            return before.id == now.id && before.hasSameLook(now) && before.hasSamePixels(now);
        });
}

void UndoBufferImp::discardRedo() {
    if (!canRedo()) return;
    records.erase(records.begin() + current + 1, records.end());
    // These are the originals that redo would have put back, so they go with the records they
    // stood for.
    inTheirOrder.clear();
    memoryUse();
}

void UndoBufferImp::eraseOldest() {
    records.erase(records.begin());
    // All indexes move down by one. The caller must make sure that current is above 0, as spare
    // does.
    --current;
}

void UndoBufferImp::trim() {
    const double target = static_cast<double>(GetUndoBufferLimit()) * TrimTo;
    const auto spare = [&] { return count() > FewestRecords && current > 0; };
    if (!spare()) return;
    // Recounts first, since the sum that record keeps up is only an estimate and might drop steps
    // needlessly.
    memoryUse();
    while (spare() && static_cast<double>(heldBytes) > target) {
        const UndoRecord& oldest = records.front();
        std::size_t freed = oldest.cutoutMemory();
        for (const UndoLayer& layer : oldest.layers) {
            freed += LayerRecord;
            for (const auto& plane : layer.planes)
                if (plane) freed += plane->ownedMemory();
        }
        // freed is measured differently from heldBytes and includes LayerRecord for each layer, so
        // it can be the larger one. Without the minimum the unsigned count would wrap around.
        heldBytes -= std::min(heldBytes, freed);
        eraseOldest();
    }
}

// What the record holds that neither the one beside it nor the document has.
std::size_t UndoBufferImp::uniqueMemory(const UndoRecord& record, const UndoRecord* beside) const {
    const Zuv::SharedInterlock reading(document.layerInterlock);
    std::size_t bytes = 0;
    for (std::size_t i = 0; i < record.layers.size(); ++i) {
        // Layers are matched by position, not by id. One beyond the end of the other record or of
        // the document has nothing to share with and is compared with null.
        const UndoLayer* other = beside && i < beside->layers.size() ? &beside->layers[i] : nullptr;
        std::array<const TileBitmap*, LayerPlaneCount> live{};
        if (i < document.layers.size())
            forEachPlaneSlot(document.layers[i],
                             [&](int slot, const auto& plane) { live[slot] = plane.get(); });
        for (int slot = 0; slot < LayerPlaneCount; ++slot)
            if (const auto& plane = record.layers[i].planes[slot])
                bytes += plane->uniqueMemory(other ? other->planes[slot].get() : nullptr, live[slot]);
    }
    return bytes;
}

std::size_t UndoBufferImp::memoryUse() {
    heldBytes = 0;
    const UndoRecord* previous = nullptr;
    // Each record is compared with the one visited before it, so a tile that neighbours share
    // counts once, for the earlier one.
    forEachRecord([&](const UndoRecord& record) {
        heldBytes += uniqueMemory(record, previous) + record.cutoutMemory();
        previous = &record;
    });
    return heldBytes;
}

std::size_t UndoBufferImp::tallyMemory(MemoryTally& tally) {
    // Replaces the running count too, so the next record measures its limit from this result.
    heldBytes = 0;
    forEachRecord([&](const UndoRecord& record) {
        for (const UndoLayer& layer : record.layers)
            for (const auto& plane : layer.planes)
                if (plane) heldBytes += plane->tallyMemory(tally);
        if (record.addedCutouts) heldBytes += CutoutSetTally(*record.addedCutouts, tally);
        if (record.removedCutouts) heldBytes += CutoutSetTally(*record.removedCutouts, tally);
    });
    return heldBytes;
}
