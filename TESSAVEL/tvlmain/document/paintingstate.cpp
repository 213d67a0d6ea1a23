/*
 * Keeps the planes that a run reads: the composite's colour, depth and material, and the current
 * layer's colour. EnsureDocumentBuffers shares the tiles that are up to date and leaves the others
 * in waiting_, to be composed by takeTile when first needed. Pixel queries take one tile, bitmap
 * queries take all that wait. SettlePaint later brings painted parts of these planes up to date.
 */
#include "tvlmain/document/paintingstate.h"

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/document/document.h"
#include "zuvvumo/drawable.h"
#include "zuvvumo/facerects.h"

bool PaintingState::canUndo() const { return !runUnderWay_ && undoBuffer_ && undoBuffer_->canUndo(); }
bool PaintingState::canRedo() const { return !runUnderWay_ && undoBuffer_ && undoBuffer_->canRedo(); }
bool PaintingState::canReapply() const {
    // After a run that left nothing, the undo buffer isn't asked, since its last stroke belongs to
    // another run.
    return !runUnderWay_ && pending_ && undoBuffer_ && (leftNothing_ || undoBuffer_->canReapply());
}

void PaintingState::takeTile(int tile) {
    // A tile that was already taken keeps what it had then. This also turns away tile numbers
    // outside the picture.
    if (tile < 0 || tile >= int(waiting_.size()) || !waiting_[tile]) return;
    waiting_[tile] = false;
    FlattenDocumentLayers(document_, tile);
    colour_->shareTile(*document_.compositeColour, tile);
    depth_->shareTile(*document_.compositeDepth, tile);
    material_->shareTile(*document_.compositeMaterial, tile);
}

void PaintingState::takeWaitingTiles() {
    // One plane can stand for all, because the four are made together and dropped together.
    if (!colour_) EnsureDocumentBuffers(*this);
    if (waiting_.empty()) return;
    document_.flattenAll();  // on all cores
    for (int tile = 0; tile < int(waiting_.size()); ++tile) takeTile(tile);
    waiting_.clear();  // the next call has nothing to look through: locks ask for each row of a mark
}

Zuv::Handle<RgbaBitmap> PaintingState::colourBitmap() {
    takeWaitingTiles();
    return colour_;
}
Zuv::Handle<RgbaBitmap> PaintingState::layerColourBitmap() {
    if (!layerColour_) EnsureDocumentBuffers(*this);
    return layerColour_;
}
Zuv::Handle<ZBitmap> PaintingState::depthBitmap() {
    takeWaitingTiles();
    return depth_;
}
Zuv::Handle<MatBitmap> PaintingState::materialBitmap() {
    takeWaitingTiles();
    return material_;
}

const RgbaPixel* PaintingState::colourPixel(int x, int y, TileHandle& holder) {
    if (!colour_) EnsureDocumentBuffers(*this);
    takeTile(document_.tiles.tileAt(x, y));
    return colour_->pixelForRead(x, y, holder);
}
const RgbaPixel* PaintingState::layerColourPixel(int x, int y, TileHandle& holder) {
    return layerColourBitmap()->pixelForRead(x, y, holder);
}
const std::uint32_t* PaintingState::depthPixel(int x, int y, TileHandle& holder) {
    if (!depth_) EnsureDocumentBuffers(*this);
    takeTile(document_.tiles.tileAt(x, y));
    return depth_->pixelForRead(x, y, holder);
}
const std::uint16_t* PaintingState::materialPixel(int x, int y, TileHandle& holder) {
    if (!material_) EnsureDocumentBuffers(*this);
    takeTile(document_.tiles.tileAt(x, y));
    return material_->pixelForRead(x, y, holder);
}

void PaintingState::dropDocumentBuffers() {
    colour_ = nullptr;
    layerColour_ = nullptr;
    depth_ = nullptr;
    material_ = nullptr;
    waiting_.clear();
}

bool PaintingState::isForCurrentLayer() const {
    const DocumentLayer* layer = document_.currentLayerRecord();
    // Having no current layer counts as a match.
    return !layer || layer->id == layerId_;
}

void EnsureDocumentBuffers(PaintingState& state) {
    VumoDocument& document = state.document();
    if (!state.colour_) state.colour_ = Zuv::MakeHandle<RgbaBitmap>(document);
    if (!state.layerColour_) state.layerColour_ = Zuv::MakeHandle<RgbaBitmap>(document);
    if (!state.depth_) state.depth_ = Zuv::MakeHandle<ZBitmap>(document);
    if (!state.material_) state.material_ = Zuv::MakeHandle<MatBitmap>(document);

    if (document.compositeColour) {
        std::vector<std::uint8_t> outdated;
        {
            // Only the copying of the flags needs the interlock; it is released before takeTile
            // starts composing.
            const Zuv::SharedInterlock reading(document.tileFlagInterlock);
            outdated = document.tileFlags;
        }
        // With flags 0, 1, 0, the first and third tiles are shared at once and the second waits.
        state.waiting_.assign(outdated.size(), true);
        for (int tile = 0; tile < int(outdated.size()); ++tile)
            if (!outdated[tile]) state.takeTile(tile);
    }

    const Zuv::SharedInterlock reading(document.layerInterlock);
    const DocumentLayer* layer = document.currentLayerRecord();
    if (layer) state.layerId_ = layer->id;
    // Without a layer or its colour, the plane is cleared so that nothing of an earlier layer
    // stays in it.
    if (layer && layer->colour)
        state.layerColour_->shareAllTiles(*layer->colour, true);
    else
        state.layerColour_->clearAll();
}

// Only the painted pixels are copied: marks are much smaller than tiles.
void SettlePaint(PaintingState& state, const FaceRects& painted) {
    VumoDocument& document = state.document();
    const Zuv::SharedInterlock reading(document.layerInterlock);
    const DocumentLayer* layer = document.currentLayerRecord();
    for (int face = 0; face < painted.count(); ++face)
        ForEachBlock(document.tiles, painted[face], [&](const TileArea& part, int) {
            const int tile = document.tiles.tileAt(part.x, part.y);
            FlattenDocumentLayers(document, tile);
            // Does nothing for a tile taken earlier, of which just the part is renewed below. A
            // waiting one is shared whole first.
            state.takeTile(tile);
            // With the coverage gone here, the next marks start from nothing on top of the settled
            // paint.
            state.coverage_->clearPart(tile, part);
            state.colour_->copyPart(*document.compositeColour, tile, part);
            state.depth_->copyPart(*document.compositeDepth, tile, part);
            state.material_->copyPart(*document.compositeMaterial, tile, part);
            if (layer && layer->colour) state.layerColour_->copyPart(*layer->colour, tile, part);
            return true;
        });
}
