/*
 * Runs the filters of a stroke over its source picture. beginStroke must come before the rows,
 * since it attaches that source and sizes the table of blocks that they index. A row is cut into
 * stretches, each of which copies its pixels from one finished block; a block is made by the
 * derived class's filter when a stretch asks for it. Filters that need no neighbours go without
 * blocks and work on the row itself.
 */
#include "tvlmain/filters/blockfilter.h"

#include <algorithm>
#include <set>

#include "tvlmain/document/document.h"
#include "tvlmain/stages/alpharow.h"
#include "tvlmain/stages/depthrow.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

Zuv::Handle<RgbaBitmap> FilterSource(VumoDocument& document, bool restore) {
    return restore ? document.baseColour : document.paintingState.colourBitmap();
}

ShownInFull::ShownInFull(VumoDocument& document, bool restore) {
    const DocumentLayer* const layer = document.currentLayerRecord();
    // An opacity above 0 is required because make divides by it. In the other cases, such as a
    // hidden layer or none, 1 leaves each alpha as it is. At an opacity of 0.5, an alpha of 64
    // becomes 128.
    const bool shows = !restore && layer && layer->visible && layer->opacity > 0;
    make(shows ? layer->opacity : 1);
}

void ShownInFull::make(float opacity) {
    for (int alpha = 0; alpha < 256; ++alpha) alphas[alpha] = Zuv::RoundToByte(float(alpha) / opacity);
}

void BlockFilter::beginStroke(int, int, VumoDocument& document) {
    source.attach(FilterSource(document, fromBase), document);
    inFull = {document, fromBase};
    // Rounds up, so that a partial block at the edge counts: a width of 100 with blocks of 64
    // gives (100 + 63) / 64 = 2.
    blocksAcross = (source.width() + traits.blockSize - 1) / traits.blockSize;
    // Emptied first, as resize alone would keep blocks of an earlier stroke.
    blocks.clear();
    blocks.resize(std::size_t(blocksAcross) * ((source.height() + traits.blockSize - 1) / traits.blockSize));
}

void BlockFilter::endStroke() {
    source.detach();
    blocks.clear();
}

BlockFilter::Block BlockFilter::makeBlock(std::size_t index) const {
    const int size = traits.blockSize, reach = traits.reach;
    Block block = std::make_unique_for_overwrite<RgbaPixel[]>(std::size_t(size) * size);
    // Each call reads through a copy of its own, as several threads may make blocks at once.
    Surroundings<RgbaPixel> picture = source;
    std::vector<RgbaPixel> around;
    const PixelPoint first{int(index) % blocksAcross * size, int(index) / blocksAcross * size};
    const PixelPoint last{std::min(first.x + size, picture.width()) - 1,
                          std::min(first.y + size, picture.height()) - 1};
    for (int left = first.x; left <= last.x;) {  // a block may hold parts of several faces
        // Ends the piece at the face's last column, so that each face is read with its own
        // surroundings.
        const int right = std::min(last.x, picture.faceAt(left).max.x);
        const int width = right - left + 1, height = last.y - first.y + 1;
        around.resize(std::size_t(width + 2 * reach) * (height + 2 * reach));
        picture.read({{left - reach, first.y - reach}, {right + reach, last.y + reach}}, around);
        if (inFull.changes()) std::ranges::transform(around, around.begin(), inFull);
        filter({{left, first.y}, width, height, around.data(), width + 2 * reach, picture, inFull},
               block.get() + (left - first.x));
        left = right + 1;
    }
    return block;
}

// Calls work(from, to, place) for each stretch of the row that begins with a covered pixel and lies in one
// block, where its colours are at the place and to the right of it.
template <class Work>
void BlockFilter::forEachStretch(const StageRow& row, int first, int end, Work work) const {
    const int y = row.y, size = traits.blockSize, s = source.faceSize();
    for (int i = first; i < end;) {
        const int x = row.x + i;
        if (row.coverage[i] == 0) {
            ++i;
        } else if (s != 0 && (y == 0 || y == s - 1 || x % s == 0 || x % s == s - 1)) {
            // The copies of a pixel on a cube's edges get the same colour, so that no seam shows.
            work(i, i + 1, CanonicalCubePixel(s, {x, y}));
            ++i;
        } else {
            // With blocks of 64, a stretch from x = 70 has at most 64 - 6 = 58 pixels and ends at
            // 127.
            int stop = std::min(end, i + size - x % size);
            // Leaves the face's last column to the branch above. At least one pixel remains, as
            // that branch has already taken x % s == s - 1.
            if (s != 0) stop = std::min(stop, i + s - 1 - x % s);
            work(i, stop, PixelPoint{x, y});
            i = stop;
        }
    }
}

void BlockFilter::processRow(StageRow& row, int first, int end) {
    const int size = traits.blockSize;
    forEachStretch(row, first, end, [&](int from, int to, PixelPoint at) {
        Block& block = blocks[blockAt(at)];
        if (!block) block = makeBlock(blockAt(at));
        const RgbaPixel* pixels = &block[std::size_t(at.y % size) * size + at.x % size];
        for (int i = from; i < to; ++i, ++pixels) {
            row.colour[i] = {pixels->red, pixels->green, pixels->blue};
            if (pixels->alpha == 255) continue;
            // Clear white takes the pixel out of the row; a clear pixel of another colour goes
            // through SetAlpha instead.
            if (*pixels == Untouched)
                row.coverage[i] = 0;
            else
                SetAlpha(row, i, pixels->alpha);
        }
    });
    HandOnDepth(row, first, end);
}

void BlockFilter::processRows(const StageRows& rows, const StageRows::Work& toProcessRow) {
    // A set, because many stretches ask for the same block, and two threads must not make it at
    // once. The table keeps its size meanwhile, so each thread writes an entry of its own.
    std::set<std::size_t> wanted;
    rows.inOrder([&](StageRow& row, int first, int end) {
        forEachStretch(row, first, end, [&](int, int, PixelPoint at) {
            if (!blocks[blockAt(at)]) wanted.insert(blockAt(at));
        });
    });
    const std::vector<std::size_t> missing(wanted.begin(), wanted.end());
    ShareAmongCores(int(missing.size()),
                    [&](int i) { blocks[missing[std::size_t(i)]] = makeBlock(missing[std::size_t(i)]); });
    rows.onAllCores(toProcessRow);
}

void PointFilter::beginStroke(int, int, VumoDocument& document) { inFull = {document, fromBase}; }

void PointFilter::processRow(StageRow& row, int first, int end) {
    const RgbaPixel* const from = fromBase ? row.base : row.composite;
    filter(from + first, row.colour + first, end - first);
    // The filter yields colours without alpha, and sees the pixels before this correction for the
    // layer's opacity.
    for (int i = first; i < end; ++i)
        if (from[i].alpha != 255) SetAlpha(row, i, inFull(from[i].alpha));
    HandOnDepth(row, first, end);
}
