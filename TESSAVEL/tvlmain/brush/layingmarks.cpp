// How marks go through the stages, row by row.
#include <algorithm>
#include <array>

#include "tvlmain/brush/applicator.h"
#include "tvlmain/brush/dab.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/stages/coverage.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/paintspan.h"

namespace {

// The rows that stages work on. One mark is laid at a time, and none is wider than the widest tile.
constexpr int WidestTile = 256;
struct ScratchRows {
    std::array<RgbPixel, WidestTile> colour;
    std::array<float, WidestTile> united, mark;
    std::array<std::uint32_t, WidestTile> depth;
    std::array<std::uint8_t, WidestTile> alpha;
} scratch;

}  // namespace

// The tiles that marks are being laid in. Each is looked up once for all of its rows.
class Applicator::OpenTiles {
public:
    OpenTiles(VumoDocument& itsDocument, const Applicator& applicator)
        : document(itsDocument),
          withCaches(applicator.usesCache || applicator.mixesMarks),
          withAlphas(withCaches && applicator.replacesPaint),
          withPicture(applicator.looksAtPicture()) {}
    ~OpenTiles() {
        for (const Open& open : tiles) outdate(open);
    }
    OpenTiles(const OpenTiles&) = delete;
    OpenTiles& operator=(const OpenTiles&) = delete;

    // The pixels from (x, y), which lies in the picture, to the end of their tile's row.
    struct Row {
        PaintSpan* span;
        int count;
    };
    Row from(int x, int y) {
        const TileGeometry& grid = document.tiles;
        const int tile = grid.tileAt(x, y), pixel = (y & grid.maskY) * grid.rowLengthAt(x) + (x & grid.maskX);
        Open& open = placeOf(x);
        if (open.tile == tile) {
            open.span.advance(pixel - open.pixel);
        } else {
            outdate(open);
            open.painted = {};
            document.paintSpanPointers(x, y, open.span, withCaches, withPicture, withAlphas);
        }
        open.tile = tile;
        open.pixel = pixel;
        return {&open.span, grid.rowLengthAt(x) - (x & grid.maskX)};
    }
    // The layer's own pixels there, as soon as it has been painted on: until then the blend makes them.
    RgbaPixel* target(int x, int y) const {
        const DocumentLayer* const layer = document.currentLayerRecord();
        const int tile = document.tiles.tileAt(x, y);
        if (!layer || !layer->colour || layer->colour->tileAt(tile)->refCount() != 1) return nullptr;
        TileHandle holder;
        return static_cast<RgbaPixel*>(layer->colour->pixelForWrite(x, y, holder));
    }
    // Pixels of the tile that was asked for last in this column have been painted. They are composed again:
    // not the whole area of the marks, which may only lie along its edge.
    void painted(const Zuv::IntExtent& pixels) { placeOf(pixels.min.x).painted |= pixels; }

private:
    struct Open {
        int tile = -1, pixel = 0;  // the span's place in it
        PaintSpan span;
        Zuv::IntExtent painted;
    };
    Open& placeOf(int x) { return tiles[std::size_t(x >> document.tiles.tileShiftX) % tiles.size()]; }
    void outdate(const Open& open) const {
        if (!open.painted.isEmpty())
            document.markTilePart(open.tile, {.pixels = open.painted, .onlyColour = true});
    }

    VumoDocument& document;
    const bool withCaches, withAlphas, withPicture;
    std::array<Open, 4> tiles;  // by their column
};

FaceRects Applicator::applyCoverageRow(VumoDocument& document, int x0, int y, int first, int end,
                                       const float* coverage) {
    FaceRects changed(document);
    OpenTiles tiles(document, *this);
    layRow(document, tiles, {x0, y}, first, end, coverage, changed);
    return changed;
}

void Applicator::layRow(VumoDocument& document, OpenTiles& tiles, PixelPoint at, int first, int end,
                        const float* coverage, FaceRects& changed) {
    if (at.y < 0 || at.y >= document.height()) return;
    first = std::max(first, -at.x);
    end = std::min(end, document.width() - at.x);
    if (!TrimCoverageSpan(coverage, first, end)) return;
    const TileGeometry& grid = document.tiles;
    for (int count = 0; first < end; first += count) {
        const PixelPoint start{at.x + first, at.y};
        count = std::min(grid.rowLengthAt(start.x) - (start.x & grid.maskX), end - first);
        if (int low = first, high = first + count; !TrimCoverageSpan(coverage, low, high)) continue;
        const auto [span, length] = tiles.from(start.x, start.y);
        StageRow row = stageRow(document, start.x, start.y, length, *span);
        row.target = tiles.target(start.x, start.y);
        const Zuv::IntExtent painted = layPart(row, *span, count, coverage + first);
        if (painted.isEmpty()) continue;
        tiles.painted(painted);
        changed.addRect(painted);
    }
}

// Writes the row's coverage with the mark that is given, from low to high. False where it changes nothing.
bool Applicator::uniteMark(const StageRow& row, const float* covered, const float* given, float* mark,
                           int& low, int& high) {
    // What the mark can change here: nothing that is fully covered already, unless marks work on it again.
    const auto untouched = [&](int i) { return given[i] == 0 || (!reprocessDabs && covered[i] == 1.0f); };
    while (low < high && untouched(low)) ++low;
    while (low < high && untouched(high - 1)) --high;
    if (low == high) return false;

    CopyCoverageSpan(mark, low, high, given);
    StageRow matteRow = row;
    matteRow.coverage = mark;
    runMatte(matteRow, low, high);
    if (!TrimCoverageSpan(mark, low, high)) return false;
    UnionCoverageSpan(row.coverage, low, high, covered, mark);
    return true;
}

Zuv::IntExtent Applicator::layPart(StageRow row, const PaintSpan& span, int count, const float* given) {
    float* const united = scratch.united.data();
    float* const mark = scratch.mark.data();
    row.colour = scratch.colour.data();
    row.coverage = united;
    StageRow cacheRow = row;
    cacheRow.colour = span.colourCache;
    cacheRow.coverage = span.cacheAlpha;
    if (replacesPaint) {
        row.alpha = scratch.alpha.data();
        cacheRow.alpha = span.colourAlpha;
    }

    float* const covered = span.coverage;
    int low = 0, high = count;
    Zuv::IntExtent painted;
    if (!uniteMark(row, covered, given, mark, low, high)) return painted;

    const int again = reprocessDabs;
    const auto changes = [=](int i) { return int(united[i] > covered[i]) | (again & int(mark[i] != 0)); };
    for (int from = low, to;; from = to) {
        from = CoverageRunEnd(from, high, [=](int i) { return !changes(i); });
        to = CoverageRunEnd(from, high, changes);
        if (from == to) return painted;
        if (usesCache) {
            makeNewColours(cacheRow, covered, from, to);
            CopyCoverageSpan(covered, from, to, united);
            std::copy(span.colourCache + from, span.colourCache + to, row.colour + from);
            if (row.alpha) std::copy(span.colourAlpha + from, span.colourAlpha + to, row.alpha + from);
            MultiplyCoverageSpan(united, from, to, span.cacheAlpha);
        } else {
            CopyCoverageSpan(covered, from, to, united);
            if (row.alpha) std::fill(row.alpha + from, row.alpha + to, std::uint8_t(255));
            runColourStages(row, from, to);
            if (mixesMarks) mixMark(row, span, mark, from, to);
        }
        runEffectFinish(row, from, to);
        runBlend(row, from, to);
        painted |= Zuv::IntExtent({row.x + from, row.y}, {row.x + to - 1, row.y});
    }
}

// Unites the mark's paint with that of the earlier ones.
void Applicator::mixMark(StageRow& row, const PaintSpan& span, const float* mark, int from, int to) {
    const int count = to - from;
    RgbPixel* const mixed = span.colourCache + from;
    if (row.alpha) {
        MixMarkRow(mixed, span.colourAlpha + from, row.colour + from, row.alpha + from, mark + from,
                   span.coverage + from, count);
        std::copy_n(span.colourAlpha + from, count, row.alpha + from);
    } else {
        MixMarkRow(mixed, row.colour + from, mark + from, span.coverage + from, count);
    }
    std::copy_n(mixed, count, row.colour + from);
}

// Of pixels that no mark of this run has covered yet.
void Applicator::makeNewColours(StageRow& cacheRow, const float* covered, int from, int to) {
    while (from < to) {
        from = CoverageRunEnd(from, to, [=](int i) { return covered[i] != 0; });
        const int end = CoverageRunEnd(from, to, [=](int i) { return covered[i] == 0; });
        if (from == end) return;
        FillCoverageSpan(cacheRow.coverage, from, end, 1.0f);
        if (cacheRow.alpha) std::fill(cacheRow.alpha + from, cacheRow.alpha + end, std::uint8_t(255));
        runColourStages(cacheRow, from, end);
        from = end;
    }
}

StageRow Applicator::stageRow(VumoDocument& document, int x, int y, int count, const PaintSpan& span) const {
    StageRow row;
    row.document = &document;
    row.x = x, row.y = y, row.count = count;
    row.base = span.base, row.composite = span.composite, row.layer = span.layer, row.depth = span.depth;
    row.depthRow = scratch.depth.data();
    row.requirements = requirements;
    return row;
}

FaceRects Applicator::applyDabs(VumoDocument& document, std::span<const Dab> dabs, DabOverlap overlap) {
    FaceRects changed(document), region(document);
    for (const Dab& dab : dabs) region.unite(dab.region);

    constexpr int PixelsAtOnce = 8192;  // stay in the processor's cache while all dabs are added
    OpenTiles tiles(document, *this);
    std::vector<float> own;
    for (int face = 0; face < region.count(); ++face) {
        const Zuv::IntExtent& area = region[face];
        if (area.isEmpty()) continue;
        const int left = area.min.x, width = area.max.x - left + 1;
        if (dabs.size() == 1) {
            own.resize(std::size_t(width));
            dabs[0].mask->placeAt({dabs[0].at.x, dabs[0].at.y}, document);
            for (int y = area.min.y; y <= area.max.y; ++y) {
                CoverRow(dabs[0], left, y, width, own.data());
                layRow(document, tiles, {left, y}, 0, width, own.data(), changed);
            }
            continue;
        }
        const int rowsAtOnce = std::max(PixelsAtOnce / width, 1);
        for (int top = area.min.y; top <= area.max.y; top += rowsAtOnce) {
            const int bottom = std::min(top + rowsAtOnce - 1, area.max.y);
            const float* row =
                unitedDabs.cover(document, dabs, overlap, face, {{left, top}, {area.max.x, bottom}});
            for (int y = top; y <= bottom; ++y, row += width)
                layRow(document, tiles, {left, y}, 0, width, row, changed);
        }
    }
    return changed;
}
