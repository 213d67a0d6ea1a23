/*
 * Keeps a plane of pixels as tiles in reference-counted handles, so that planes can share tiles
 * until one of them writes. An empty slot holds the one common tile of zeros; writing goes through
 * a step that first gives the slot a tile of its own. Readers and writers get a pointer together
 * with a handle that keeps the tile alive. Whatever replaces a handle in tiles_ also has to keep
 * nonEmptyCount_ equal to the number of slots that don't hold the empty tile.
 */
#include "zuvvumo/tilebitmap.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <stdexcept>
#include <utility>

#include "zuvvumo/documentframe.h"
#include "zuvvumo/tilememory.h"

namespace {

// The largest tile of the largest pixels.
constexpr int EmptyTileSide = 256, EmptyTilePixel = 8;

// What memory reports and the undo limit count for a plane, whatever its objects really take.
constexpr std::size_t PlaneBytes = 44, SlotBytes = 24;

}  // namespace

int BytesPerPixel(PixelKind kind) {
    switch (kind) {
        case PixelKind::Flag:
        case PixelKind::ByteAlpha:
            return 1;
        case PixelKind::Material:
            return 2;
        case PixelKind::Rgb:
            return 3;
        case PixelKind::Rgba:
        case PixelKind::Depth:
        case PixelKind::Alpha:
        case PixelKind::Variance:
        case PixelKind::Distance:
            return 4;
        // The largest pixel: copyPixel's buffer and the empty tile have room for EmptyTilePixel
        // bytes, so a larger kind needs that constant raised.
        case PixelKind::Wet:
            return 8;
        case PixelKind::Pointer:
            return sizeof(void*);
    }
    throw std::invalid_argument("no such kind of pixel");
}

TileBitmapTile::TileBitmapTile(int width, int height, int bytesPerPixel, bool zeroed)
    : size_(std::size_t(width * height * bytesPerPixel)), data_(AllocTileMemory(size_, zeroed)) {
    // No destructor runs for an object whose constructor throws, so FreeTileMemory isn't called
    // for this tile.
    if (!data_) throw std::bad_alloc();
}

TileBitmapTile::TileBitmapTile(const TileBitmapTile& other)
    : Handlable(other), size_(other.size_), data_(AllocTileMemory(size_, false)) {
    if (!data_) throw std::bad_alloc();
    std::memcpy(data_, other.data_, size_);
}

TileBitmapTile::~TileBitmapTile() { FreeTileMemory(data_, size_); }

TileBitmap::TileBitmap(const DocumentFrame& document, PixelKind kind)
    : TileBitmap(document.tileGeometry(), kind) {}

TileBitmap::TileBitmap(const TileGeometry& geometry, PixelKind kind)
    : geometry_(geometry),
      tiles_(std::size_t(geometry.tileCount()), emptyTile()),
      kind_(kind),
      bytesPerPixel_(BytesPerPixel(kind)) {}

// Copies handles, not pixels: both planes share their tiles until one is written. The scratch tile
// and the changed mark aren't taken over.
TileBitmap::TileBitmap(const TileBitmap& other)
    : Handlable(other),
      geometry_(other.geometry_),
      tiles_(other.tiles_),
      nonEmptyCount_(other.nonEmptyCount_),
      kind_(other.kind_),
      bytesPerPixel_(other.bytesPerPixel_) {}

TileBitmap::~TileBitmap() = default;

// Made on first use, for other static objects hold planes too, and never destroyed.
const TileHandle& TileBitmap::emptyTile() {
    // Its 256 * 256 * 8 = 524288 bytes serve slots of any pixel kind, so reading an empty slot
    // needs no special case as long as no tile is larger. This handle and the slot's make at least
    // two references, which is why the tile is never taken for a slot's own.
    static const TileHandle& tile =
        *new TileHandle(new TileBitmapTile(EmptyTileSide, EmptyTileSide, EmptyTilePixel));
    return tile;
}

// The slot changes only once the new tile is complete: without memory for it, what was painted stays.
TileBitmapTile& TileBitmap::ownTile(int slot) {
    TileHandle& tile = tiles_[slot];
    if (tile == emptyTile()) {
        const TileArea area = geometry_.area(slot);
        tile = Zuv::MakeHandle<TileBitmapTile>(area.width, area.height, bytesPerPixel_);
        // Counted after the allocation, so the count is still right if that throws.
        ++nonEmptyCount_;
    } else {
        tile = Zuv::MakeHandle<TileBitmapTile>(*tile);
    }
    changed_ = true;
    return *tile;
}

// The result counts pixels, not bytes, and means nothing when slot is negative. In full tiles 256
// pixels wide, the pixel (300, 2) has the offset 44 + 2 * 256 = 556.
int TileBitmap::pixelOffset(int x, int y, int& slot) const {
    slot = geometry_.tileAt(x, y);
    if (slot < 0) return 0;
    return (x & geometry_.maskX) + (y & geometry_.maskY) * geometry_.rowLengthAt(x);
}

const void* TileBitmap::tileForRead(int slot, TileHandle& tile) const {
    if (slot < 0 || slot >= slotCount()) return nullptr;
    // As long as the caller keeps this handle, the tile is shared, so a write to the slot goes to
    // a copy and the pixels read here stay as they are.
    tile = tiles_[slot];
    return tile->data();
}

void* TileBitmap::tileForWrite(int slot, TileHandle& tile) {
    if (slot < 0 || slot >= slotCount()) return nullptr;
    tile = nullptr;  // it may be this very tile, which would then be copied for nothing
    tile = &writableTile(slot);
    return tile->data();
}

void* TileBitmap::tileForOverwrite(int slot, TileHandle& tile) {
    if (slot < 0 || slot >= slotCount()) return nullptr;
    tile = nullptr;
    // The empty tile is replaced here too, as it has more than one reference. The new tile isn't
    // zeroed, while a tile held by this slot alone keeps its old pixels, so the caller has to
    // write all of it.
    if (tiles_[slot]->refCount() != 1) {
        const TileArea area = geometry_.area(slot);
        // Asked before the slot changes, for afterwards it is no longer empty.
        const bool wasEmpty = isEmptyTile(slot);
        tiles_[slot] = Zuv::MakeHandle<TileBitmapTile>(area.width, area.height, bytesPerPixel_, false);
        nonEmptyCount_ += wasEmpty;
    }
    tile = tiles_[slot];
    changed_ = true;
    return tile->data();
}

const void* TileBitmap::pixelForRead(int x, int y, TileHandle& tile, int* slot) const {
    int found;
    const int offset = pixelOffset(x, y, found);
    if (slot) *slot = found;
    const void* data = tileForRead(found, tile);
    return data ? static_cast<const std::byte*>(data) + offset * bytesPerPixel_ : nullptr;
}

void* TileBitmap::pixelForWrite(int x, int y, TileHandle& tile, int* slot) {
    int found;
    const int offset = pixelOffset(x, y, found);
    if (slot) *slot = found;
    void* data = tileForWrite(found, tile);
    return data ? static_cast<std::byte*>(data) + offset * bytesPerPixel_ : nullptr;
}

int TileBitmap::runForRead(int x, int y, TileHandle& tile, const void*& pixels) const {
    pixels = pixelForRead(x, y, tile);
    // The pixels left in this row of the tile: at x = 300 in a tile 256 wide, 256 - 44 = 212.
    // Outside the plane it is 0.
    return pixels ? geometry_.rowLengthAt(x) - (x & geometry_.maskX) : 0;
}

void TileBitmap::clearTile(int slot) {
    if (isEmptyTile(slot)) return;
    tiles_[slot] = emptyTile();
    --nonEmptyCount_;
}

void TileBitmap::clearAll() {
    for (int slot = 0; slot < slotCount(); ++slot) clearTile(slot);
}

void TileBitmap::releaseZeroTiles() {
    for (int slot = 0; slot < slotCount(); ++slot) {
        const TileBitmapTile& tile = *tiles_[slot];
        if (!isEmptyTile(slot) && std::memcmp(tile.data(), emptyTile()->data(), tile.size()) == 0)
            clearTile(slot);
    }
}

void TileBitmap::fill(const void* pixel) {
    TileHandle bySize[2][2];
    for (int slot = 0; slot < slotCount(); ++slot) {
        const TileArea area = geometry_.area(slot);
        // Tiles in the last column or row may be smaller. One tile for each of the four
        // combinations is filled and then shared by its slots, so even a large plane takes at most
        // four new tiles.
        TileHandle& tile = bySize[area.width < geometry_.tileWidth][area.height < geometry_.tileHeight];
        if (!tile) {
            tile = Zuv::MakeHandle<TileBitmapTile>(area.width, area.height, bytesPerPixel_);
            for (std::size_t at = 0; at < tile->size(); at += bytesPerPixel_)
                std::memcpy(tile->data() + at, pixel, bytesPerPixel_);
        }
        if (isEmptyTile(slot)) ++nonEmptyCount_;
        tiles_[slot] = tile;
    }
    changed_ = true;
}

void TileBitmap::shareTile(const TileBitmap& other, int slot) {
    requireSameTiles(other);
    if (tiles_[slot] == other.tiles_[slot]) return;
    // Painted over empty gives 1 - 0, empty over painted 0 - 1, and two of a kind 0. It has to
    // come before the slot changes.
    nonEmptyCount_ += int(isEmptyTile(slot)) - int(other.isEmptyTile(slot));
    tiles_[slot] = other.tiles_[slot];
    changed_ = true;
}

void TileBitmap::copyPart(const TileBitmap& other, int slot, const TileArea& part) {
    requireSameTiles(other);
    if (!(tiles_[slot] == other.tiles_[slot])) setPart(slot, part, *other.tiles_[slot]);
}

void TileBitmap::clearPart(int slot, const TileArea& part) {
    if (!isEmptyTile(slot)) setPart(slot, part, *emptyTile());
}

// The part is in coordinates of the plane and has to lie within the slot. Both tiles are read with
// this slot's row length, which also suits the empty tile, zero throughout.
void TileBitmap::setPart(int slot, const TileArea& part, const TileBitmapTile& source) {
    const std::size_t rowBytes = std::size_t(geometry_.rowLength(slot)) * bytesPerPixel_;
    int found;
    const std::size_t first = std::size_t(pixelOffset(part.x, part.y, found)) * bytesPerPixel_;
    const std::byte* from = source.data() + first;
    std::byte* to = writableTile(slot).data() + first;
    for (int row = 0; row < part.height; ++row, from += rowBytes, to += rowBytes)
        std::memcpy(to, from, std::size_t(part.width) * bytesPerPixel_);
}

void TileBitmap::shareAllTiles(const TileBitmap& other, bool overwrite) {
    requireSameTiles(other);
    for (int slot = 0; slot < slotCount(); ++slot)
        if (overwrite || isEmptyTile(slot)) shareTile(other, slot);
}

void TileBitmap::requireSameTiles(const TileBitmap& other) const {
    // The kinds aren't compared, only the size of their pixels: Rgba and Depth, both of 4 bytes,
    // can share tiles.
    if (!(geometry_ == other.geometry_) || bytesPerPixel_ != other.bytesPerPixel_)
        throw std::logic_error("planes of different sizes can't share tiles");
}

// Moves the plane to another grid, where placement is the area the old pixels take up, its maximum
// included. New tiles that reach beyond it are first filled with 0xFF if margins are wanted; then
// the old pixels are copied in, in runs that end with the old tile's row or the overlap.
void TileBitmap::regrid(const TileGeometry& grid, const Zuv::IntExtent& placement, bool fillMargins) {
    TileBitmap fresh(grid, kind_);
    for (int slot = 0; slot < fresh.slotCount(); ++slot) {
        const TileArea area = grid.area(slot);
        const Zuv::IntExtent tile = grid.extent(slot);
        const bool filled = fillMargins && !tile.isInside(placement);
        if (filled) {
            TileBitmapTile& margin = fresh.writableTile(slot);
            std::memset(margin.data(), 0xFF, margin.size());
        }

        const Zuv::IntExtent old = tile & placement;
        for (int y = old.min.y; y <= old.max.y; ++y) {
            for (int x = old.min.x, run; x <= old.max.x; x += run) {
                const int oldX = x - placement.min.x, oldY = y - placement.min.y;
                int oldSlot;
                const int offset = pixelOffset(oldX, oldY, oldSlot);
                if (oldSlot < 0) break;
                run = std::min(geometry_.rowLengthAt(oldX) - (oldX & geometry_.maskX), old.max.x - x + 1);
                // A new tile is zero already, so an empty old one needs no copy and the slot can
                // stay empty. Over a filled margin the zeros do have to be written. The run is set
                // before this, since the loop steps by it.
                if (isEmptyTile(oldSlot) && !filled) continue;
                const int to = (y - area.y) * area.width + x - area.x;
                std::memcpy(fresh.writableTile(slot).data() + to * bytesPerPixel_,
                            tiles_[oldSlot]->data() + offset * bytesPerPixel_, run * bytesPerPixel_);
            }
        }
    }
    // The old grid is replaced last, because pixelOffset reads it throughout the copying. Should
    // an allocation throw, the plane is as it was.
    geometry_ = grid;
    tiles_.swap(fresh.tiles_);
    nonEmptyCount_ = fresh.nonEmptyCount_;
    changed_ = true;
}

void TileBitmap::copyPixel(PixelPoint to, PixelPoint from) {
    int toSlot, fromSlot;
    const int toOffset = pixelOffset(to.x, to.y, toSlot) * bytesPerPixel_;
    const int fromOffset = pixelOffset(from.x, from.y, fromSlot) * bytesPerPixel_;
    if (toSlot < 0 || fromSlot < 0 || (isEmptyTile(toSlot) && isEmptyTile(fromSlot))) return;

    std::byte pixel[EmptyTilePixel];
    // Copied out first, since writableTile may replace the tile when both pixels are in one slot.
    std::memcpy(pixel, tiles_[fromSlot]->data() + fromOffset, bytesPerPixel_);
    // Equal pixels are left alone, so that a shared or empty tile isn't copied for nothing.
    if (std::memcmp(tiles_[toSlot]->data() + toOffset, pixel, bytesPerPixel_) == 0) return;
    std::memcpy(writableTile(toSlot).data() + toOffset, pixel, bytesPerPixel_);
}

// Makes pixels that lie on two faces equal. The first loop takes the top rows of the four side
// faces from the fifth face and their bottom rows from the sixth, turned or mirrored as those
// faces meet: with faces of 100, (200, 0) comes from (499, 0). It writes only to the side faces
// and reads only from the other two, so its order doesn't matter.
void TileBitmap::copyCubeFaceEdges(int faceSize) {
    const int f = faceSize, last = f - 1;
    for (int i = 0; i < f; ++i) {
        copyPixel({i, 0}, {4 * f + i, last});
        copyPixel({f + i, 0}, {5 * f - 1, last - i});
        copyPixel({2 * f + i, 0}, {5 * f - 1 - i, 0});
        copyPixel({3 * f + i, 0}, {4 * f, i});
        copyPixel({i, last}, {5 * f + i, 0});
        copyPixel({f + i, last}, {6 * f - 1, i});
        copyPixel({2 * f + i, last}, {6 * f - 1 - i, last});
        copyPixel({3 * f + i, last}, {5 * f, last - i});
    }
    // Each side face takes its first column from the last column of the face before it, the first
    // face from the fourth. The corners are left out, as the loop above has set them.
    for (int row = 1; row < last; ++row) {
        copyPixel({0, row}, {4 * f - 1, row});
        for (int face = 1; face < 4; ++face) copyPixel({face * f, row}, {face * f - 1, row});
    }
}

std::size_t TileBitmap::fullTileBytes() const {
    if (tiles_.empty()) return 0;
    const TileArea area = geometry_.area(0);
    return std::size_t(area.width * area.height * bytesPerPixel_);
}

std::size_t TileBitmap::overheadBytes() const {
    return PlaneBytes + SlotBytes * tiles_.size() + (rgbScratch_ ? rgbScratch_->size() : 0);
}

// Counts each tile at full size, shared or not. The sum over several planes can therefore exceed
// what tallyMemory finds, which counts a shared tile once.
std::size_t TileBitmap::memoryUse() const { return overheadBytes() + nonEmptyCount_ * fullTileBytes(); }

std::size_t TileBitmap::tallyMemory(MemoryTally& tally) const {
    if (!tally.planes_.insert(this).second) return 0;
    std::size_t added = 0;
    for (const TileHandle& tile : tiles_)
        if (!(tile == emptyTile())) added += tally.tiles_.insert(tile.get()).second;
    return overheadBytes() + added * fullTileBytes();
}

const RgbPixel* TileBitmap::rgbBlock(int x, int y, int, int, TileHandle& tile) const {
    // Only the pixel size decides. Where it fits, the caller reads straight from the tile, without
    // a conversion.
    return bytesPerPixel_ == sizeof(RgbPixel) ? static_cast<const RgbPixel*>(pixelForRead(x, y, tile))
                                              : nullptr;
}

const RgbaPixel* TileBitmap::rgbaBlock(int x, int y, int, int, TileHandle& tile) const {
    return bytesPerPixel_ == sizeof(RgbaPixel) ? static_cast<const RgbaPixel*>(pixelForRead(x, y, tile))
                                               : nullptr;
}

std::byte* TileBitmap::scratchFor(TileHandle& scratch, int bytesPerPixel, TileHandle& tile) const {
    tile = nullptr;  // what this caller has from its last block is no longer read
    const TileArea area = geometry_.area(0);
    const std::size_t size = std::size_t(area.width * area.height * bytesPerPixel);
    // Letting go of the caller's handle above may leave the scratch tile with one reference, and
    // then it is used again. If another reader still holds it, a new one is made so that their
    // pixels stay.
    if (!scratch || scratch->size() != size || scratch->refCount() != 1)
        scratch = Zuv::MakeHandle<TileBitmapTile>(area.width, area.height, bytesPerPixel);
    tile = scratch;
    return scratch->data();
}
