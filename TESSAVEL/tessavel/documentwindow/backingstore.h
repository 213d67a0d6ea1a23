#pragma once

#include <span>
#include <vector>

#include "platform/image.h"
#include "tessavel/documentwindow/reducedpicture.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/tilebitmap.h"

// What a document's drawing has put out for a view, kept so that the view can be drawn again from it. It
// knows nothing of zoom or scrolling. Images of it hold a reference and show what it holds when they are
// drawn.
class BackingStore : public Zuv::Handlable {
public:
    // All transparent. Throws when there is no memory for it.
    static Zuv::Handle<BackingStore> create(int width, int height);

    int width() const { return width_; }
    int height() const { return height_; }

    // For the screen, in the colours that colour management makes of it. The pixels aren't copied. Halved so
    // many times in size, it can be drawn small without looking at every pixel; where a side is odd, the last
    // one reaches beyond the picture.
    Platform::Image createImage(int halvings = 0);

    // Takes a block whose rows are sourceRowLength pixels apart, as far as it lies inside.
    void copyPixels(const RgbaPixel* source, int x, int y, int width, int height, int sourceRowLength);
    // The same for blocks that don't overlap, on all cores.
    struct Block {
        const RgbaPixel* source;
        int x, y, width, height, sourceRowLength;
        TileHandle tile;  // keeps the source
    };
    void copyBlocks(std::span<const Block> blocks);

    // For stores that hold a document pixel by pixel: false when the block comes from the tile that was last
    // copied there as a whole. Whoever gets true must copy it.
    bool needsCopy(const TileGeometry& document, int x, int y, int width, int height, const TileHandle& tile);

private:
    BackingStore(int width, int height);
    Zuv::IntExtent copyInside(const Block& block);  // returns what it has changed

    int width_, height_;
    std::vector<std::uint32_t> pixels_;  // each an RgbaPixel
    std::vector<TileHandle> copied_;     // by tile of the document; none while unsure
    std::vector<ReducedPicture> reduced_;
};
