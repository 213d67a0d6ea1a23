#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>

#include "zuvvumo/pixel.h"
#include "zuvvumo/tilebitmap.h"

// A plane whose pixels are T: the same access as TileBitmap's, with the pixels' type.
template <class T>
class PixelBitmap : public TileBitmap {
public:
    using Pixel = T;

    const T* pixelForRead(int x, int y, TileHandle& tile, int* slot = nullptr) const {
        return static_cast<const T*>(TileBitmap::pixelForRead(x, y, tile, slot));
    }
    T* pixelForWrite(int x, int y, TileHandle& tile, int* slot = nullptr) {
        return static_cast<T*>(TileBitmap::pixelForWrite(x, y, tile, slot));
    }
    const T* tileForRead(int slot, TileHandle& tile) const {
        return static_cast<const T*>(TileBitmap::tileForRead(slot, tile));
    }
    T* tileForWrite(int slot, TileHandle& tile) {
        return static_cast<T*>(TileBitmap::tileForWrite(slot, tile));
    }
    void fill(const T& pixel) { TileBitmap::fill(&pixel); }

    // The quickest ways over count pixels of a row, up to the image's right edge at most. visit and change
    // are called with a std::span of the pixels in each tile that the row crosses, and must leave the plane
    // alone.
    template <class Visit>
    void visitRow(int x, int y, int count, Visit visit) const {
        geometry().forEachRun(x, y, count, [&](int slot, int first, int run) {
            const T* pixels = reinterpret_cast<const T*>(tileAt(slot)->data()) + first;
            fetchNextRow(pixels, run);
            visit(std::span(pixels, run));
        });
    }
    template <class Change>
    void changeRow(int x, int y, int count, Change change) {
        geometry().forEachRun(x, y, count, [&](int slot, int first, int run) {
            T* pixels = reinterpret_cast<T*>(writableTile(slot).data()) + first;
            fetchNextRow(pixels, run);
            change(std::span(pixels, run));
        });
    }
    void readRow(int x, int y, std::span<T> pixels) const {
        visitRow(x, y, int(pixels.size()), [to = pixels.data()](std::span<const T> run) mutable {
            to = std::copy(run.begin(), run.end(), to);
        });
    }
    void writeRow(int x, int y, std::span<const T> pixels) {
        changeRow(x, y, int(pixels.size()), [from = pixels.data()](std::span<T> run) mutable {
            std::copy_n(from, run.size(), run.data());
            from += run.size();
        });
    }

protected:
    using TileBitmap::TileBitmap;

private:
    // Whoever walks down the rows comes back to this tile only after all the others of its row, which hides
    // from the processor what it will need next. Eight cache lines at a time, because a misguessed end of a
    // loop would hold up the reading that follows. Too much is only too early: more rows come after.
    // Always inline: GCC drops calls of functions that only prefetch.
    [[gnu::always_inline]] static void fetchNextRow(const T* pixels, int run) {
        const int bytes = int(run * sizeof(T));
        if (bytes <= 256) return;  // the rows of narrow tiles are near enough
        const char* next = reinterpret_cast<const char*>(pixels + run);
        for (int i = 0; i < bytes; i += 512)
            for (int line = 0; line < 8; ++line) __builtin_prefetch(next + i + line * 64);
    }
};

using Alpha = float;  // coverage: 0 none, 1 full

class RgbaBitmap : public PixelBitmap<RgbaPixel> {
public:
    explicit RgbaBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::Rgba) {}
    // Over white.
    const RgbPixel* rgbBlock(int x, int y, int width, int height, TileHandle& tile) const override;
};

class RgbBitmap : public PixelBitmap<RgbPixel> {
public:
    explicit RgbBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::Rgb) {}
    const RgbaPixel* rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const override;
};

// The painting state's cache of colours. It is never shown.
class RgbCacheBitmap : public PixelBitmap<RgbPixel> {
public:
    explicit RgbCacheBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::Rgb) {}
};

// Depth codes. A new plane reads 0, the nearest depth, until somebody writes the fill value, which stands for
// no depth. Shows near depths dark and far ones light.
class ZBitmap : public PixelBitmap<std::uint32_t> {
public:
    explicit ZBitmap(const DocumentFrame& document, std::uint32_t fillValue = NoDepth)
        : PixelBitmap(document, PixelKind::Depth), fillValue_(fillValue) {}

    std::uint32_t fillValue() const { return fillValue_; }

    std::size_t overheadBytes() const override { return TileBitmap::overheadBytes() + 8; }
    const RgbPixel* rgbBlock(int x, int y, int width, int height, TileHandle& tile) const override;
    const RgbaPixel* rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const override;

private:
    std::uint32_t fillValue_;
};

// Material ids, 0 for none. Shows them in the colours that the document gives them; it must outlive the
// plane's last showing.
class MatBitmap : public PixelBitmap<std::uint16_t> {
public:
    explicit MatBitmap(const DocumentFrame& document)
        : PixelBitmap(document, PixelKind::Material), document_(document) {}

    std::size_t overheadBytes() const override { return TileBitmap::overheadBytes() + 4; }
    const RgbPixel* rgbBlock(int x, int y, int width, int height, TileHandle& tile) const override;
    const RgbaPixel* rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const override;

private:
    const DocumentFrame& document_;
};

// Coverage. Shows full coverage black and none white.
class AlphaBitmap : public PixelBitmap<Alpha> {
public:
    explicit AlphaBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::Alpha) {}
    const RgbPixel* rgbBlock(int x, int y, int width, int height, TileHandle& tile) const override;
    const RgbaPixel* rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const override;
};

// The same in bytes, 255 for full.
class ByteAlphaBitmap : public PixelBitmap<std::uint8_t> {
public:
    explicit ByteAlphaBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::ByteAlpha) {}
    const RgbPixel* rgbBlock(int x, int y, int width, int height, TileHandle& tile) const override;
    const RgbaPixel* rgbaBlock(int x, int y, int width, int height, TileHandle& tile) const override;
};

// Any plane as it is now, for undo records. It shares the plane's tiles, so that it costs memory only for
// those that the plane writes to later.
class UndoBitmap : public TileBitmap {
public:
    explicit UndoBitmap(const TileBitmap& plane) : TileBitmap(plane) {}

    // What this snapshot holds that those taken before and after it (null for none) don't.
    std::size_t uniqueMemory(const TileBitmap* previous, const TileBitmap* next) const;
    // What would be freed with it.
    std::size_t ownedMemory() const;
};
