#include "tvlmain/filters/blockfilter.h"

#include <algorithm>

#include "tvlmain/document/document.h"
#include "tvlmain/stages/depthrow.h"
#include "zuvvumo/cubemap.h"

Zuv::Handle<RgbaBitmap> FilterSource(VumoDocument& document, bool restore) {
    return restore ? document.baseColour : document.paintingState.colourBitmap();
}

void BlockFilter::beginStroke(int, int, VumoDocument& document) {
    source.attach(FilterSource(document, fromBase), document);
    blocksAcross = (source.width() + traits.blockSize - 1) / traits.blockSize;
    blocks.clear();
    blocks.resize(std::size_t(blocksAcross) * ((source.height() + traits.blockSize - 1) / traits.blockSize));
}

void BlockFilter::endStroke() {
    source.detach();
    blocks.clear();
    surroundings = {};
}

const RgbaPixel* BlockFilter::filtered(int x, int y) {
    const int size = traits.blockSize, reach = traits.reach;
    auto& block = blocks[std::size_t(y / size) * blocksAcross + x / size];
    if (!block) {
        block = std::make_unique_for_overwrite<RgbaPixel[]>(std::size_t(size) * size);
        const PixelPoint first{x / size * size, y / size * size};
        const PixelPoint last{std::min(first.x + size, source.width()) - 1,
                              std::min(first.y + size, source.height()) - 1};
        for (int left = first.x; left <= last.x;) {  // a block may hold parts of several faces
            const int right = std::min(last.x, source.faceAt(left).max.x);
            const Zuv::IntExtent around({left - reach, first.y - reach}, {right + reach, last.y + reach});
            const int width = right - left + 1, height = last.y - first.y + 1;
            surroundings.resize(std::size_t(width + 2 * reach) * (height + 2 * reach));
            source.read(around, surroundings, traits.repeatsBorder);
            filter({{left, first.y}, width, height, surroundings.data(), width + 2 * reach},
                   block.get() + (left - first.x));
            left = right + 1;
        }
    }
    return &block[std::size_t(y % size) * size + x % size];
}

void BlockFilter::processRow(StageRow& row, int first, int end) {
    const int y = row.y, size = traits.blockSize, s = source.faceSize();
    const auto lay = [&](int i, RgbaPixel p) {
        row.colour[i] = {p.red, p.green, p.blue};
        if (p.alpha != 255) row.coverage[i] *= float(p.alpha) / 255;
    };
    for (int i = first; i < end;) {
        const int x = row.x + i;
        if (row.coverage[i] == 0) {
            ++i;
        } else if (s != 0 && (y == 0 || y == s - 1 || x % s == 0 || x % s == s - 1)) {
            // The copies of a pixel on a cube's edges get the same colour, so that no seam shows.
            const PixelPoint p = CanonicalCubePixel(s, {x, y});
            lay(i++, *filtered(p.x, p.y));
        } else {
            const RgbaPixel* pixels = filtered(x, y);
            int stop = std::min(end, i + size - x % size);
            if (s != 0) stop = std::min(stop, i + s - 1 - x % s);
            for (; i < stop; ++i) lay(i, *pixels++);
        }
    }
    HandOnDepth(row, first, end);
}

void PointFilter::processRow(StageRow& row, int first, int end) {
    const RgbaPixel* const from = fromBase ? row.base : row.composite;
    filter(from + first, row.colour + first, end - first);
    for (int i = first; i < end; ++i) row.coverage[i] *= float(from[i].alpha) / 255;
    HandOnDepth(row, first, end);
}
