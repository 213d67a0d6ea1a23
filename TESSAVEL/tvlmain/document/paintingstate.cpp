#include "tvlmain/document/paintingstate.h"

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/document/document.h"
#include "zuvvumo/facerects.h"

bool PaintingState::canUndo() const { return !runUnderWay_ && undoBuffer_ && undoBuffer_->canUndo(); }
bool PaintingState::canRedo() const { return !runUnderWay_ && undoBuffer_ && undoBuffer_->canRedo(); }
bool PaintingState::canReapply() const {
    return !runUnderWay_ && pending_ && undoBuffer_ && undoBuffer_->canReapply();
}

Zuv::Handle<RgbaBitmap> PaintingState::colourBitmap() {
    if (!colour_) EnsureDocumentBuffers(*this);
    return colour_;
}
Zuv::Handle<RgbaBitmap> PaintingState::layerColourBitmap() {
    if (!layerColour_) EnsureDocumentBuffers(*this);
    return layerColour_;
}
Zuv::Handle<ZBitmap> PaintingState::depthBitmap() {
    if (!depth_) EnsureDocumentBuffers(*this);
    return depth_;
}
Zuv::Handle<MatBitmap> PaintingState::materialBitmap() {
    if (!material_) EnsureDocumentBuffers(*this);
    return material_;
}

const RgbaPixel* PaintingState::colourPixel(int x, int y, TileHandle& holder) {
    return colourBitmap()->pixelForRead(x, y, holder);
}
const RgbaPixel* PaintingState::layerColourPixel(int x, int y, TileHandle& holder) {
    return layerColourBitmap()->pixelForRead(x, y, holder);
}
const std::uint32_t* PaintingState::depthPixel(int x, int y, TileHandle& holder) {
    return depthBitmap()->pixelForRead(x, y, holder);
}
const std::uint16_t* PaintingState::materialPixel(int x, int y, TileHandle& holder) {
    return materialBitmap()->pixelForRead(x, y, holder);
}

void PaintingState::dropDocumentBuffers() {
    colour_ = nullptr;
    layerColour_ = nullptr;
    depth_ = nullptr;
    material_ = nullptr;
}

bool PaintingState::isForCurrentLayer() const {
    const DocumentLayer* layer = document_.currentLayerRecord();
    return !layer || layer->id == layerId_;
}

void EnsureDocumentBuffers(PaintingState& state) {
    VumoDocument& document = state.document();
    if (!state.colour_) state.colour_ = Zuv::MakeHandle<RgbaBitmap>(document);
    if (!state.layerColour_) state.layerColour_ = Zuv::MakeHandle<RgbaBitmap>(document);
    if (!state.depth_) state.depth_ = Zuv::MakeHandle<ZBitmap>(document);
    if (!state.material_) state.material_ = Zuv::MakeHandle<MatBitmap>(document);

    if (document.compositeColour) {
        document.flattenAll();
        state.colour_->shareAllTiles(*document.compositeColour, true);
        state.depth_->shareAllTiles(*document.compositeDepth, true);
        state.material_->shareAllTiles(*document.compositeMaterial, true);
    }

    const Zuv::SharedInterlock reading(document.layerInterlock);
    const DocumentLayer* layer = document.currentLayerRecord();
    if (layer) state.layerId_ = layer->id;
    if (layer && layer->colour)
        state.layerColour_->shareAllTiles(*layer->colour, true);
    else
        state.layerColour_->clearAll();
}

void SettlePaint(PaintingState& state, const FaceRects& painted) {
    VumoDocument& document = state.document();
    const TileGeometry& tiles = document.tiles;
    for (int face = 0; face < painted.count(); ++face) {
        if (painted[face].isEmpty()) continue;
        const int first = tiles.tileAt(painted[face].min.x, painted[face].min.y);
        const int last = tiles.tileAt(painted[face].max.x, painted[face].max.y);
        for (int row = first; row <= last; row += tiles.tilesAcross) {
            const int end = row + (last - first) % tiles.tilesAcross;
            for (int tile = row; tile <= end; ++tile) {
                FlattenDocumentLayers(document, tile);
                state.coverage_->clearTile(tile);
                state.colour_->shareTile(*document.compositeColour, tile);
                state.depth_->shareTile(*document.compositeDepth, tile);
                state.material_->shareTile(*document.compositeMaterial, tile);

                const Zuv::SharedInterlock reading(document.layerInterlock);
                const DocumentLayer* layer = document.currentLayerRecord();
                if (layer && layer->colour) state.layerColour_->shareTile(*layer->colour, tile);
            }
        }
    }
}
