#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "tvlmain/document/undobuffer.h"
#include "tvlmain/light/lightparameters.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixelkinds.h"
#include "zuvvumo/strokepoint.h"

class FaceRects;
class VumoDocument;

// What a document keeps for painting: the points of the present or last run, the planes that applicators work
// with, and the undo buffer.
class PaintingState {
public:
    explicit PaintingState(VumoDocument& document) : document_(document) {}

    VumoDocument& document() const { return document_; }

    // The points of the run, first one first.
    void recordStrokePoint(const StrokePoint& point) { points_.push_back(point); }
    StrokePoint firstStrokePoint() const { return points_.empty() ? StrokePoint{} : points_.front(); }
    const std::vector<StrokePoint>& strokePoints() const { return points_; }
    void setStrokePoints(std::vector<StrokePoint> points) {
        points_ = std::move(points);
        ++run_;
        erases_ = false;
        movedLight_.reset();
    }
    int run() const { return run_; }  // its number, from 1
    // Whether it was made with the pen turned round.
    bool erases() const { return erases_; }
    void setErases(bool erases) { erases_ = erases; }
    // The light that it has set, when that hangs where the user has moved it: the points don't tell.
    const std::optional<LightParameters>& movedLight() const { return movedLight_; }
    void setMovedLight(const LightParameters& light) { movedLight_ = light; }

    // Whether a run has ended that could be done again with other settings.
    void setPending(bool pending) { pending_ = pending, leftNothing_ = false; }
    bool isPending() const { return pending_; }
    // One that has left nothing, as when the locks refused it. There is nothing to take back before it is
    // done again: the history's last stroke is another one.
    void setPendingAfterNothing() { pending_ = leftNothing_ = true; }
    bool hasLeftNothing() const { return leftNothing_; }
    // Whether it has placed a cutout, in whose place another one can stand.
    bool lastRunWasCutout() const { return lastRunWasCutout_; }
    void setLastRunWasCutout(bool cutout) { lastRunWasCutout_ = cutout; }

    // While a run is under way in any document, nothing is undone or done again.
    static void setRunUnderWay(bool run) { runUnderWay_ = run; }
    bool canUndo() const;
    bool canRedo() const;
    bool canReapply() const;
    Zuv::Handle<UndoBuffer> undoBuffer() const { return undoBuffer_; }
    void setUndoBuffer(const Zuv::Handle<UndoBuffer>& buffer) { undoBuffer_ = buffer; }

    // Cleared when a run begins: its coverage so far, and what applicators remember for each pixel.
    Zuv::Handle<AlphaBitmap> coverageBitmap() const { return coverage_; }
    Zuv::Handle<AlphaBitmap> cacheAlphaBitmap() const { return cacheAlpha_; }
    Zuv::Handle<RgbCacheBitmap> rgbCacheBitmap() const { return rgbCache_; }
    Zuv::Handle<ByteAlphaBitmap> colourAlphaBitmap() const { return colourAlpha_; }  // of the colours there
    void setCoverageBitmap(const Zuv::Handle<AlphaBitmap>& bitmap) { coverage_ = bitmap; }
    void setCacheAlphaBitmap(const Zuv::Handle<AlphaBitmap>& bitmap) { cacheAlpha_ = bitmap; }
    void setRgbCacheBitmap(const Zuv::Handle<RgbCacheBitmap>& bitmap) { rgbCache_ = bitmap; }
    void setColourAlphaBitmap(const Zuv::Handle<ByteAlphaBitmap>& bitmap) { colourAlpha_ = bitmap; }

    // The composite, and the current layer's colour, as they were when the run began. Made when first asked
    // for.
    Zuv::Handle<RgbaBitmap> colourBitmap();
    Zuv::Handle<RgbaBitmap> layerColourBitmap();
    Zuv::Handle<ZBitmap> depthBitmap();
    Zuv::Handle<MatBitmap> materialBitmap();
    const RgbaPixel* colourPixel(int x, int y, TileHandle& holder);
    const RgbaPixel* layerColourPixel(int x, int y, TileHandle& holder);
    const std::uint32_t* depthPixel(int x, int y, TileHandle& holder);
    const std::uint16_t* materialPixel(int x, int y, TileHandle& holder);
    void dropDocumentBuffers();      // when the document's size or content is another
    bool isForCurrentLayer() const;  // false when another layer has become current since they were filled

private:
    static inline bool runUnderWay_ = false;
    friend void EnsureDocumentBuffers(PaintingState& state);
    friend void SettlePaint(PaintingState& state, const FaceRects& painted);

    void takeTile(int tile);
    void takeWaitingTiles();

    VumoDocument& document_;
    std::vector<StrokePoint> points_;
    int run_ = 0;
    bool erases_ = false, lastRunWasCutout_ = false;
    std::optional<LightParameters> movedLight_;
    bool pending_ = false, leftNothing_ = false;
    Zuv::Handle<UndoBuffer> undoBuffer_;
    Zuv::Handle<AlphaBitmap> coverage_, cacheAlpha_;
    Zuv::Handle<RgbCacheBitmap> rgbCache_;
    Zuv::Handle<ByteAlphaBitmap> colourAlpha_;
    Zuv::Handle<RgbaBitmap> colour_, layerColour_;
    int layerId_ = 0;  // whose colour that is
    Zuv::Handle<ZBitmap> depth_;
    Zuv::Handle<MatBitmap> material_;
    // Tiles that nobody has looked at since the composite was outdated there: composed when first asked for.
    std::vector<bool> waiting_;
};

// Fills the four planes above from the document as it is now. Shares tiles, so it costs no pixels.
void EnsureDocumentBuffers(PaintingState& state);

// Makes what a run has painted there part of the picture that its next marks lie on: they cover it instead of
// being united with it.
void SettlePaint(PaintingState& state, const FaceRects& painted);
