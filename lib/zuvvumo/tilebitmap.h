#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_set>
#include <vector>

#include "zuvcore/extent.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/tilegeometry.h"

class CubicDrawable;
class DocumentFrame;
class FaceRects;
class MemoryTally;
class ScaledDrawable;

// The pixels of one tile, row by row. Several planes may hold the same tile.
class TileBitmapTile : public Zuv::Handlable {
public:
    TileBitmapTile(int width, int height, int bytesPerPixel, bool zeroed = true);
    TileBitmapTile(const TileBitmapTile& other);
    TileBitmapTile& operator=(const TileBitmapTile&) = delete;
    ~TileBitmapTile() override;

    std::size_t size() const { return size_; }  // in bytes
    std::byte* data() { return data_; }
    const std::byte* data() const { return data_; }

private:
    std::size_t size_;
    std::byte* data_;
};

using TileHandle = Zuv::Handle<TileBitmapTile>;

// What a plane's pixels are, and so how many bytes each takes.
enum class PixelKind : int {
    Flag = 0,       // 1 byte
    ByteAlpha = 1,  // 1 byte
    Material = 2,   // 2 bytes
    Rgb = 3,        // 3 bytes
    Rgba = 4,       // 4 bytes
    Depth = 5,      // 4 bytes
    Alpha = 6,      // a float
    Wet = 7,        // 8 bytes
    Variance = 8,   // 4 bytes
    Distance = 9,   // a float
    Pointer = 10,   // a pointer
};
int BytesPerPixel(PixelKind kind);

// A plane of pixels, stored in tiles that planes share until one of them writes: a copy of a whole plane
// costs one reference a tile, and one painted pixel copies one tile. Where nobody has painted, all planes
// hold the same empty tile, which reads as zero.
//
// Whoever gets a pointer into a tile also gets a handle that keeps the tile alive. A tile that such a handle
// still holds is copied when it is next asked for to write, so let go of it first; passing the same handle
// again does.
//
// pixelkinds.h has the planes of documents, with their pixels' types and quick ways over whole rows;
// TileBitmapAccess (tilebitmapaccess.h) is the way to single pixels.
class TileBitmap : public Zuv::Handlable {
public:
    TileBitmap(const DocumentFrame& document, PixelKind kind);
    TileBitmap(const TileBitmap& other);  // shares all tiles
    TileBitmap& operator=(const TileBitmap&) = delete;
    ~TileBitmap() override;

    PixelKind kind() const { return kind_; }
    int bytesPerPixel() const { return bytesPerPixel_; }
    const TileGeometry& geometry() const { return geometry_; }
    int width() const { return geometry_.width; }
    int height() const { return geometry_.height; }

    // Pixels. Outside the image: null, and slot -1. The slot is the tile's number in the grid.
    const void* pixelForRead(int x, int y, TileHandle& tile, int* slot = nullptr) const;
    void* pixelForWrite(int x, int y, TileHandle& tile, int* slot = nullptr);
    // Also tells how many pixels follow in memory, from x to the end of the tile's row; 0 outside the image.
    int runForRead(int x, int y, TileHandle& tile, const void*& pixels) const;
    // The pixel's place in its tile, counted in pixels.
    int pixelOffset(int x, int y, int& slot) const;

    // Tiles. Null when there is no such slot.
    const void* tileForRead(int slot, TileHandle& tile) const;
    void* tileForWrite(int slot, TileHandle& tile);
    void* tileForOverwrite(int slot, TileHandle& tile);  // holds anything until all of it is written
    const TileHandle& tileAt(int slot) const { return tiles_[slot]; }
    int slotCount() const { return int(tiles_.size()); }
    int nonEmptyCount() const { return nonEmptyCount_; }
    bool isEmptyTile(int slot) const { return tiles_[slot].get() == emptyTile().get(); }

    void clearAll();
    void clearTile(int slot);
    void releaseZeroTiles();       // gives up tiles that hold nothing but zeros
    void fill(const void* pixel);  // all of it; tiles of one size are the same one until somebody paints

    // Takes the other plane's tiles; both planes need the same grid and pixel size. Without overwrite, only
    // where this plane is empty.
    void shareAllTiles(const TileBitmap& other, bool overwrite);
    void shareTile(const TileBitmap& other, int slot);
    // The same for a part of the tile, pixel by pixel.
    void copyPart(const TileBitmap& other, int slot, const TileArea& part);
    void clearPart(int slot, const TileArea& part);

    // Moves the plane to another grid, its old image at placement, which is as large as the old image. The
    // rest becomes zero or, with fillMargins, bytes of 0xFF: opaque white, no depth.
    void regrid(const TileGeometry& grid, const Zuv::IntExtent& placement, bool fillMargins);

    // Sets the edges of a cube map's side faces from the neighbouring faces, so that no seams show.
    void copyCubeFaceEdges(int faceSize);

    // Set by every tile given out for writing or taken from another plane; the views clear it after drawing.
    bool changed() const { return changed_; }
    void clearChanged() { changed_ = false; }

    std::size_t memoryUse() const;                      // as if no tile were shared
    std::size_t tallyMemory(MemoryTally& tally) const;  // what the tally hasn't counted yet
    std::size_t fullTileBytes() const;
    virtual std::size_t overheadBytes() const;

    // A block of pixels as the screen shows them. It must lie within one tile; its rows are
    // geometry().rowLength(slot) pixels apart. Null where the plane has no such view or the image ends.
    virtual const RgbPixel* rgbBlock(int x, int y, int width, int height, TileHandle& tile) const;
    virtual const RgbaPixel* rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const;

    // Hands the shown pixels to a view or an export.
    void drawFlat(ScaledDrawable& target, const Zuv::IntExtent& region) const;
    void drawCubic(CubicDrawable& target, const FaceRects& region, const Zuv::IntExtent& output) const;

protected:
    // The empty tile has a reference of its own, so one with a single reference is this plane's alone.
    TileBitmapTile& writableTile(int slot) {
        TileBitmapTile& tile = *tiles_[slot];
        if (tile.refCount() != 1) return ownTile(slot);
        changed_ = true;
        return tile;
    }

    // Room to convert a tile into, which no earlier caller is still reading. T is RgbPixel or RgbaPixel.
    template <class T>
    T* scratch(TileHandle& tile) const {
        TileHandle& room = sizeof(T) == sizeof(RgbPixel) ? rgbScratch_ : rgbaScratch_;
        return reinterpret_cast<T*>(scratchFor(room, sizeof(T), tile));
    }

private:
    TileBitmap(const TileGeometry& geometry, PixelKind kind);

    static const TileHandle& emptyTile();
    TileBitmapTile& ownTile(int slot);
    void requireSameTiles(const TileBitmap& other) const;
    void setPart(int slot, const TileArea& part, const TileBitmapTile& source);
    void copyPixel(PixelPoint to, PixelPoint from);
    std::byte* scratchFor(TileHandle& scratch, int bytesPerPixel, TileHandle& tile) const;

    TileGeometry geometry_;
    std::vector<TileHandle> tiles_;
    int nonEmptyCount_ = 0;
    PixelKind kind_;
    int bytesPerPixel_;
    bool changed_ = false;
    mutable TileHandle rgbScratch_, rgbaScratch_;
};

// Counts memory that planes share once. Keeps the planes it has seen, so that none is taken for another.
class MemoryTally {
    friend class TileBitmap;
    std::unordered_set<Zuv::Handle<const TileBitmap>> planes_;
    std::unordered_set<const TileBitmapTile*> tiles_;
};
