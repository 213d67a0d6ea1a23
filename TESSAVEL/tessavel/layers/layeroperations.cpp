/*
 * Carries out the edits of a document's layer stack. doCommand lets a command through only if
 * isCommandEnabled accepts the selection, and then calls the method for it; dragging, renaming and
 * the opacity and blend controls come in by their own methods. An edit of the stack changes the
 * records under layerInterlock, keeps cutoutLayerPosition in step, selects the resulting rows and
 * ends in finish, which records the undo step and announces the change. cutoutLayerPosition is the
 * number of layers below the cutouts, so item n lies below them exactly when n <=
 * cutoutLayerPosition.
 */
#include <algorithm>
#include <numeric>

#include "platform/runloop.h"
#include "tessavel/documentwindow/cutoutsof.h"
#include "tessavel/layers/layerlist.h"
#include "tessavel/layers/layerproperties.h"
#include "toolkit/alerts.h"
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/undobuffer.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/channel.h"

// What the user does to the stack of layers. Layers move by their records: no pixel is copied.

using namespace Platform;

namespace {

enum UndoLabel {
    PropertiesChanged = 33580,
    LayerDuplicated = 33581,
    LayersDeleted = 33582,
    LayerAdded = 33583,
    MovedUp = 33584,
    MovedDown = 33585,
    VisibilityChanged = 33588,
    OpacityChanged = 33589,
    BlendChanged = 33590,
    LayersMerged = 33591,
    LayersStamped = 33592,
    LayersFlattened = 33593,
    BaseCopied = 33594,
};

constexpr std::uint32_t CopyName = 12037, LeavesHiddenOut = 10630;

// Keeps the same layer the current one while layers come, go and move. When it goes itself, the one that
// takes its place is next.
class CurrentLayerKept {
public:
    explicit CurrentLayerKept(VumoDocument& itsDocument) : document(itsDocument) {
        if (document.currentLayer >= 0 && document.currentLayer < int(document.layers.size()))
            id = document.layers[std::size_t(document.currentLayer)].id;
    }
    // Looks for the remembered id in the changed stack. If that layer is gone, the old index
    // stays, cut to the last layer: with three layers and the top one current at index 2, deleting
    // it gives min(2, 1) = 1. An emptied stack gives -1.
    ~CurrentLayerKept() {
        const auto found = std::ranges::find(document.layers, id, &DocumentLayer::id);
        document.currentLayer = found != document.layers.end()
                                    ? int(found - document.layers.begin())
                                    : std::min(document.currentLayer, int(document.layers.size()) - 1);
    }
    CurrentLayerKept(const CurrentLayerKept&) = delete;
    CurrentLayerKept& operator=(const CurrentLayerKept&) = delete;

private:
    VumoDocument& document;
    int id = 0;
};

}  // namespace

// ---- Commands

bool LayerListControl::isCommandEnabled(Code command) {
    if (!shown) return false;
    const Items selected = selectedItems(true);
    const std::size_t chosen = selected.size(), layers = layerIds.size();
    const bool hasCutouts = chosen > 0 && std::ranges::count(selected, 0) > 0;
    switch (command) {
        case "lCpr"_code:
        case "lDup"_code:
        case "lPro"_code:
            return chosen == 1 && !hasCutouts;
        // Two layers have to exist, but all of them may be selected, so deleteSelected has to cope
        // with an empty stack.
        case "lDel"_code:
            return chosen > 0 && layers >= 2 && !hasCutouts;
        case "lMrg"_code:
        case "lStm"_code:
        case "lFlt"_code:
            return chosen > 1 && !hasCutouts;
        case "lIns"_code:
            return chosen <= 1;
        case "lInw"_code:
            return true;
        case "lMup"_code:
            // The selection runs from the top and stackOrder from the bottom, so this compares the
            // highest selected row with the topmost row. With rows 3, 2, 1 and both 3 and 1
            // selected, moving up is disabled although 1 would have room.
            return chosen > 0 && selected.front() != stackOrder().back();
        case "lMdn"_code:
            return chosen > 0 && selected.back() != stackOrder().front();
        default:
            return false;
    }
}

bool LayerListControl::doCommand(Code command) {
    static constexpr Code commands[] = {"lInw"_code, "lIns"_code, "lDup"_code, "lCpr"_code,
                                        "lDel"_code, "lMup"_code, "lMdn"_code, "lPro"_code,
                                        "lMrg"_code, "lFlt"_code, "lStm"_code};
    // False is kept for unknown commands, so the caller can pass them on. A known but disabled one
    // gives true and is used up without effect.
    if (std::ranges::count(commands, command) == 0) return false;
    if (!isCommandEnabled(command)) return true;
    switch (command) {
        case "lInw"_code:
            insertAtBottom();
            break;
        case "lIns"_code:
            insertAboveSelected();
            break;
        case "lDup"_code:
        case "lCpr"_code:
            duplicate(command == "lCpr"_code);
            break;
        case "lDel"_code:
            deleteSelected();
            break;
        case "lMup"_code:
        case "lMdn"_code:
            moveSelected(command == "lMup"_code);
            break;
        case "lPro"_code:
            editProperties();
            break;
        default:
            merge(command);
    }
    return true;
}

// Comes last in an edit, since the undo step is recorded from here and listeners are told at once.
// pictureChanged adds the picture to what they hear of; without it only the layers count as
// changed.
void LayerListControl::finish(int label, bool pictureChanged) {
    shown->setModified(true);
    if (const auto undo = shown->paintingState.undoBuffer()) undo->record(label);
    DocumentChanged(*shown, Changed::Layers | (pictureChanged ? Changed::Picture : 0));
}

// The items are numbered as in the new stack, so refresh must rebuild the rows before any of them
// is selected. The first item is the one scrolled into view.
void LayerListControl::selectOnlyItems(const Items& items) {
    currentId = currentLayerId();  // the selection is what the caller says
    refresh(true);
    for (const int item : items) selectItem(item, false);
    if (!items.empty()) showRow(rowOfItem(items.front()));
}

// ---- New layers

// It becomes the current one. The cutouts stay above the layers that they were above.
void LayerListControl::insertLayer(DocumentLayer layer, int index) {
    // Readers are kept out while the vector shifts its records. The caller adjusts
    // cutoutLayerPosition, because at an index equal to it the new layer could belong on either
    // side of the cutouts.
    const Zuv::ExclusiveInterlock changing(shown->layerInterlock);
    shown->layers.insert(shown->layers.begin() + index, std::move(layer));
    shown->currentLayer = index;
}

void LayerListControl::insertAtBottom() {
    DocumentLayer layer;
    layer.name = shown->nextLayerName();
    insertLayer(std::move(layer), 0);
    // The new layer is beneath everything, so one more layer now lies below the cutouts.
    shown->cutoutLayerPosition++;
    selectOnlyItems({1});
    finish(LayerAdded, false);
}

void LayerListControl::insertAboveSelected() {
    const Items selected = selectedItems(true);
    if (selected.empty()) return insertAtBottom();
    // Item n is layer n - 1, so n is also the index directly above it. Say the cutouts lie above
    // two layers: with item 2 selected the index is 2 and the position grows to 3, so the new
    // layer stays below the cutouts. With the cutout row selected the index is 2 as well, but the
    // position stays 2 and the layer comes above them.
    const int below = selected[0], index = below ? below : shown->cutoutLayerPosition;
    DocumentLayer layer;
    layer.name = shown->nextLayerName();
    insertLayer(std::move(layer), index);
    if (below && shown->cutoutLayerPosition >= index) shown->cutoutLayerPosition++;
    selectOnlyItems({index + 1});
    finish(LayerAdded, false);
}

void LayerListControl::duplicate(bool fromBase) {
    const int index = selectedItems(false)[0];
    DocumentLayer copy;
    {
        // This lock ends with the block, before insertLayer asks for the same interlock
        // exclusively; holding both would block.
        const Zuv::SharedInterlock reading(shown->layerInterlock);
        if (fromBase)
            copy.fromBasePlanes(*shown, *shown);
        else
            copy.copyInto(shown->layers[std::size_t(index) - 1], *shown);
        copy.name = Zuv::FormatWideString(Zuv::MessageText(CopyName), copy.name);
    }
    // Read before the record is moved away, as finish needs it afterwards.
    const bool isVisible = copy.visible;
    if (isVisible) shown->invalidateLayer(copy);
    insertLayer(std::move(copy), index);
    // The layer below the copy lies under the cutouts exactly when this holds, and the copy then
    // joins it there.
    if (index <= shown->cutoutLayerPosition) shown->cutoutLayerPosition++;
    selectOnlyItems({index + 1});
    finish(fromBase ? BaseCopied : LayerDuplicated, isVisible);
}

void LayerListControl::deleteSelected() {
    bool pictureChanged = false;
    {
        Items selected = selectedItems(false);  // from the top
        const Zuv::ExclusiveInterlock changing(shown->layerInterlock);
        const CurrentLayerKept current(*shown);
        // Going from the top keeps the numbers of the remaining items valid. For items 5 and 3,
        // layer 4 is erased first and layer 2 is still in its place; the other way round, 5 would
        // hit the layer that used to be item 6.
        for (const int item : selected) {
            const auto layer = shown->layers.begin() + (item - 1);
            if (layer->visible) {
                // Has to come before the erase, while the record still tells what it covered.
                shown->invalidateLayer(*layer);
                pictureChanged = true;
            }
            shown->layers.erase(layer);
            if (item <= shown->cutoutLayerPosition) shown->cutoutLayerPosition--;
        }
    }
    // The block above has ended, so CurrentLayerKept has already set currentLayer to the layer
    // that is current now.
    selectOnlyItems(shown->layers.empty() ? Items() : Items{shown->currentLayer + 1});
    finish(LayersDeleted, pictureChanged);
}

// ---- Order

bool LayerListControl::reorder(const Items& stack, const Items& moved) {
    // stack holds the old item numbers in the new order, from the bottom. The stack 1, 0, 3, 2
    // gives the old layers 0, 2, 1, with the cutouts above the first of them. Every layer has to
    // occur in it once: the records are moved into a new vector, and one left out would be lost
    // with the swap.
    bool pictureChanged = false;
    {
        const Zuv::ExclusiveInterlock changing(shown->layerInterlock);
        // Declared after the interlock, so it is destroyed first and sets currentLayer while the
        // stack is still locked, after the swap.
        const CurrentLayerKept current(*shown);
        std::vector<DocumentLayer> layers;
        layers.reserve(shown->layers.size());
        for (const int item : stack) {
            const bool isMoved = std::ranges::count(moved, item) > 0;
            if (item == 0) {
                // The layers put down so far are those that lie below the cutouts.
                shown->cutoutLayerPosition = int(layers.size());
                if (!isMoved || !shown->showsCutouts) continue;
                OutdateCutouts(*shown, CutoutsOf(*shown));
                pictureChanged = true;
                continue;
            }
            DocumentLayer& layer = shown->layers[std::size_t(item) - 1];
            // The rows that didn't move keep their order among themselves, so only the moved
            // visible ones call for repainting.
            if (isMoved && layer.visible) {
                shown->invalidateLayer(layer);
                pictureChanged = true;
            }
            layers.push_back(std::move(layer));
        }
        shown->layers.swap(layers);
    }
    return pictureChanged;
}

void LayerListControl::moveSelected(bool up) {
    const Items selected = selectedItems(true);
    Items stack = stackOrder();
    if (up) std::ranges::reverse(stack);  // then moving is always towards the front
    const auto isSelected = [&](int item) { return std::ranges::count(selected, item) > 0; };
    // A selected row changes places with an unselected one before it, and neighbours that are both
    // selected stay together. Moving 2 and 3 down in 1, 2, 3, 4 gives 2, 1, 3, 4 and then 2, 3, 1,
    // 4. The cutout row takes part like a layer, so a layer can pass it without getting another
    // number.
    for (std::size_t i = 1; i < stack.size(); i++)
        if (isSelected(stack[i]) && !isSelected(stack[i - 1])) std::swap(stack[i], stack[i - 1]);
    if (up) std::ranges::reverse(stack);
    const bool pictureChanged = reorder(stack, selected);
    Items now;
    for (const int item : selected) now.push_back(itemAfter(stack, item));
    selectOnlyItems(now);
    finish(up ? MovedUp : MovedDown, pictureChanged);
}

void LayerListControl::moveItems(const Items& dragged, int target, bool belowAll) {
    if (!shown || dragged.empty()) return;
    const auto isDragged = [&](int item) { return std::ranges::count(dragged, item) > 0; };
    const Items before = stackOrder();
    // They come directly above the highest row at or below the target that stays.
    auto above = belowAll ? before.begin() : std::ranges::find(before, target) + 1;
    while (above != before.begin() && isDragged(*(above - 1))) --above;

    Items stack;
    // The new stack is what stays below the gap, then the dragged rows in their old order, then
    // what stays above. Dragging 1 and 4 onto 2 in 1, 2, 3, 4 gives 2, 1, 4, 3.
    std::copy_if(before.begin(), above, std::back_inserter(stack),
                 [&](int item) { return !isDragged(item); });
    std::copy_if(before.begin(), before.end(), std::back_inserter(stack), isDragged);
    std::copy_if(above, before.end(), std::back_inserter(stack), [&](int item) { return !isDragged(item); });
    // A drop that changes nothing leaves no undo step.
    if (stack == before) return;

    const auto placeIn = [&](const Items& order) { return std::ranges::find(order, dragged.back()); };
    // Dragged rows can move in opposite directions, so the last one in the list decides the label.
    // In the example above that is 1, which goes from place 0 to 1: up.
    const bool up = placeIn(stack) - stack.begin() > placeIn(before) - before.begin();
    const bool pictureChanged = reorder(stack, dragged);
    Items now;
    for (const int item : dragged) now.push_back(itemAfter(stack, item));
    selectOnlyItems(now);
    finish(up ? MovedUp : MovedDown, pictureChanged);
}

// The number that the item has once the stack is in this order.
int LayerListControl::itemAfter(const Items& stack, int item) {
    if (item == 0) return 0;
    const auto place = std::ranges::find(stack, item);
    // The cutout row takes a place in the stack but isn't a layer, so it is subtracted when it
    // comes earlier. In 2, 0, 1 the item 1 is at place 2, which gives 2 - 1 + 1 = 2.
    return int(place - stack.begin() - std::count(stack.begin(), place, 0)) + 1;
}

// ---- Merging

void LayerListControl::merge(Code command) {
    const bool stamps = command == "lStm"_code, flattens = command == "lFlt"_code;
    const Items selected = selectedItems(false);
    // isCommandEnabled has made sure of at least two layers here, so high and low differ.
    const int high = selected.front(), low = selected.back();
    std::set<unsigned> indices;
    bool hasHidden = false;
    std::wstring name;
    {
        // Name and visibility are gathered in a block of their own, so the interlock is free while
        // the alert waits for an answer.
        const Zuv::SharedInterlock reading(shown->layerInterlock);
        for (const int item : selected) {
            indices.insert(unsigned(item) - 1);
            hasHidden |= !shown->layers[std::size_t(item) - 1].visible;
        }
        name = shown->layers[std::size_t(low) - 1].name;
    }
    const VumoDocument* const document = shown;
    if (hasHidden && !AlertMessage(LeavesHiddenOut, AlertKind::CautionWithCancel)) return;
    if (shown != document) return;  // one that was opened meanwhile is in front now

    DocumentLayer result = MergeLayers(*shown, indices, flattens);
    shown->invalidateLayer(result);
    if (stamps) {
        result.name = Zuv::FormatWideString(Zuv::MessageText(CopyName), name);
        // Stamping leaves its sources alone and puts the result directly above the highest of
        // them, on the same side of the cutouts.
        insertLayer(std::move(result), high);
        if (high <= shown->cutoutLayerPosition) shown->cutoutLayerPosition++;
        selectOnlyItems({high + 1});
        finish(LayersStamped, true);
        return;
    }
    result.name = name;
    {
        const Zuv::ExclusiveInterlock changing(shown->layerInterlock);
        // From the top again, so that erasing doesn't shift what is still to come. The lowest
        // layer isn't erased but replaced by the result, so it doesn't count against
        // cutoutLayerPosition. Merging items 5, 3 and 2 erases layers 4 and 2 and replaces layer
        // 1; the unselected item 4 stays above the result and becomes item 3.
        for (const int item : selected) {
            const auto layer = shown->layers.begin() + (item - 1);
            if (layer->visible) shown->invalidateLayer(*layer);
            if (item == low) break;
            shown->layers.erase(layer);
            if (item <= shown->cutoutLayerPosition) shown->cutoutLayerPosition--;
        }
        shown->layers[std::size_t(low) - 1] = std::move(result);
        shown->currentLayer = low - 1;
    }
    selectOnlyItems({low});
    finish(flattens ? LayersFlattened : LayersMerged, true);
}

// ---- Properties

void LayerListControl::editProperties() {
    // The id is kept because the item number may belong to another layer by the time the dialog
    // closes.
    const int item = selectedItems(false)[0], id = layerIds[std::size_t(item) - 1];
    VumoDocument* const document = shown;
    // The texts are copied out under the interlock, which is released before the dialog runs.
    LayerPropertiesDialog dialog([&] {
        const Zuv::SharedInterlock reading(document->layerInterlock);
        const DocumentLayer& layer = document->layers[std::size_t(item) - 1];
        return LayerTexts{layer.name, layer.secondText};
    }());
    if (!dialog.run() || shown != document) return;
    {
        // Anything may have happened meanwhile.
        const Zuv::SharedInterlock reading(document->layerInterlock);
        const auto layer = std::ranges::find(document->layers, id, &DocumentLayer::id);
        const LayerTexts& texts = dialog.texts();
        if (layer == document->layers.end()) return;
        // Confirming without a change leaves no undo step and doesn't mark the document as
        // modified.
        if (layer->name == texts.name && layer->secondText == texts.notes) return;
        layer->name = texts.name;
        layer->secondText = texts.notes;
    }
    finish(PropertiesChanged, false);
}

void LayerListControl::rename(int item, const std::wstring& name) {
    const std::wstring trimmed = Zuv::TrimWhiteSpace(name);
    {
        const Zuv::SharedInterlock reading(shown->layerInterlock);
        DocumentLayer& layer = shown->layers[std::size_t(item) - 1];
        // A name of nothing but white space keeps the old one, and so does one that differs only
        // by the space around it.
        if (trimmed.empty() || layer.name == trimmed) return;
        layer.name = trimmed;
    }
    finish(PropertiesChanged, false);
}

void LayerListControl::toggleVisibility(int item) {
    if (!shown) return;
    // Whether the cutouts show is a property of the document and not of a layer, so this branch
    // goes round finish and its undo record.
    if (item == 0) {
        shown->showsCutouts = !shown->showsCutouts;
        OutdateCutouts(*shown, CutoutsOf(*shown));
        NoteLastingChange(*shown);
        DocumentChanged(*shown, Changed::Layers | Changed::Picture);
        if (shown->floatingCutouts) shown->floatingCutouts->renewShadows();
        return;
    }
    {
        const Zuv::SharedInterlock reading(shown->layerInterlock);
        // The clicked layer sets the state for all, rather than each being flipped. If it is
        // visible, the selected ones are all hidden, and those already hidden are skipped. A click
        // outside the selection affects that row alone.
        const bool visible = !shown->layers[std::size_t(item) - 1].visible;
        for (const int other : isItemSelected(item) ? selectedItems(false) : Items{item}) {
            DocumentLayer& layer = shown->layers[std::size_t(other) - 1];
            if (layer.visible == visible) continue;
            layer.visible = visible;
            shown->invalidateLayer(layer);
        }
    }
    finish(VisibilityChanged, true);
}

// The function changes opacity or blend type, and returns whether it did.
template <class Change>
void LayerListControl::changeSelected(int label, Change change) {
    if (!shown) return;
    bool changed = false, pictureChanged = false;
    {
        const Zuv::SharedInterlock reading(shown->layerInterlock);
        for (const int item : selectedItems(false)) {
            DocumentLayer& layer = shown->layers[std::size_t(item) - 1];
            if (!change(layer)) continue;
            changed = true;
            // A change to a hidden layer still needs its undo step, but the picture stays as it
            // is.
            if (!layer.visible) continue;
            shown->invalidateLayer(layer, true);
            pictureChanged = true;
        }
    }
    if (changed) finish(label, pictureChanged);
}

void LayerListControl::setSelectionOpacity(int percent) {
    changeSelected(OpacityChanged, [percent](DocumentLayer& layer) {
        // Compared in whole percent, as the control shows it: a layer at 0.502 counts as 50, so
        // setting 50 keeps the finer value and makes no undo step.
        if (Zuv::RoundToPixel(layer.opacity * 100.0) == percent) return false;
        layer.opacity = float(percent) / 100;
        return true;
    });
}

void LayerListControl::setSelectionBlendItem(int blendItem) {
    changeSelected(BlendChanged, [blendItem](DocumentLayer& layer) {
        // The list counts from 1 and the blend types from 0, so item 3 stores type 2. exchange
        // returns the type before, which tells whether anything changed.
        return std::exchange(layer.blendType, blendItem - 1) != blendItem - 1;
    });
}
