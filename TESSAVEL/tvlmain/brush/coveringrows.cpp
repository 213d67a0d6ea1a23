// How many rows go through the stages together.
#include <algorithm>
#include <array>

#include "tvlmain/brush/applicator.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/coverage.h"
#include "zuvcore/parallel.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/paintspan.h"

namespace {

// Lays full coverage on an area, a block of rows at a time. coverRows chooses the block and hands
// it to a RowsInWork that keeps its scratch buffers from block to block. The calls depend on each
// other: open finds the tiles, cover notes the runs of pixels that gain coverage, the colour
// stages fill those runs, finish and blend lay them, and close lets go of the tiles. Small blocks,
// and brushes that need caches or work on covered pixels again, take a single row through
// applyCoverageRow instead.
constexpr int MostRows = 64;  // soon done: the user may cancel in between
constexpr int WidestTile = 256;
// Fewer pixels go through the stages before others have woken up.
constexpr int WorthSharing = 1 << 13;

}  // namespace

// What the stages make of each pixel, until all of them are done and the rows are laid.
class Applicator::RowsInWork final : public StageRows {
public:
    void open(VumoDocument& document, const Zuv::IntExtent& rows, const Applicator& applicator) {
        area_ = rows;
        width = std::size_t(rows.max.x - rows.min.x + 1);
        const std::size_t pixels = width * std::size_t(rows.max.y - rows.min.y + 1);
        // The buffers only grow. A smaller block uses their beginning, with its own width as the
        // distance between rows.
        if (pixels > room) {
            colour = std::make_unique_for_overwrite<RgbPixel[]>(pixels);
            coverage = std::make_unique_for_overwrite<float[]>(pixels);
            depth = std::make_unique_for_overwrite<std::uint32_t[]>(pixels);
            alpha =
                applicator.replacesPaint ? std::make_unique_for_overwrite<std::uint8_t[]>(pixels) : nullptr;
            room = pixels;
        }
        // The buffer still holds what the last block left in it, so each block starts opaque
        // again.
        if (alpha) std::fill_n(alpha.get(), pixels, std::uint8_t(255));
        parts.clear();
        // One part for each tile that the rows cross. With tiles 256 wide, x from 200 to 600 gives
        // parts of 56, 256 and 89 pixels.
        for (int x = rows.min.x, count; x <= rows.max.x; x += count) {
            Part& part = parts.emplace_back();
            const int length =
                document.paintSpanPointers(x, rows.min.y, part.span, false, applicator.looksAtPicture());
            count = std::min(length, rows.max.x - x + 1);
            part.count = count;
            part.row = applicator.stageRow(document, x, rows.min.y, length, part.span);
            part.rowLength = document.tiles.rowLengthAt(x);
        }
        runs.resize(std::size_t(rows.max.y - rows.min.y + 1));
        // Emptied one by one, so that the rows' vectors keep their memory for the next block.
        for (auto& ofRow : runs) ofRow.clear();
    }
    // The buffers stay. The runs name parts by index, so they mean nothing until open and cover
    // have run again.
    void close() { parts.clear(); }

    const Zuv::IntExtent& area() const override { return area_; }
    void inOrder(const Work& work) const override {
        for (int y = area_.min.y; y <= area_.max.y; ++y) inRow(y, work);
    }
    // Different rows are worked on at the same time, so the work may only write what belongs to
    // its own row.
    void onAllCores(const Work& work) const override {
        forEachRow([&](int y) { inRow(y, work); });
    }

    // Finds out where the mark covers more than there was, and covers it.
    void cover(Applicator& applicator) {
        constexpr auto everything = [] {
            std::array<float, WidestTile> all{};
            all.fill(1);
            return all;
        }();
        forEachRow([&](int y) {
            std::array<float, WidestTile> mark;
            for (std::size_t i = 0; i < parts.size(); ++i) {
                const StageRow row = rowOf(parts[i], y);
                // What the tile itself holds, whereas row.coverage is the scratch buffer that
                // receives the united coverage.
                float* const covered = parts[i].span.coverage + parts[i].offset(y - area_.min.y);
                int low = 0, high = parts[i].count;
                if (!applicator.uniteMark(row, covered, everything.data(), mark.data(), low, high)) continue;
                const auto changes = [&](int k) { return int(row.coverage[k] > covered[k]); };
                // The first search skips pixels that gain nothing, the second finds where the gain
                // ends. If pixels 1, 2 and 4 gain, the runs are 1 to 3 and 4 to 5, without their
                // ends.
                for (int from = low, to;; from = to) {
                    from = CoverageRunEnd(from, high, [&](int k) { return !changes(k); });
                    to = CoverageRunEnd(from, high, changes);
                    if (from == to) break;
                    runs[std::size_t(y - area_.min.y)].push_back({i, from, to});
                }
                // Only now, because the search above compares with the old coverage: copied
                // earlier, there would be no runs and nothing would be painted.
                CopyCoverageSpan(covered, low, high, row.coverage);
            }
        });
    }

private:
    struct Part {  // in one tile
        PaintSpan span;
        StageRow row;  // the first one
        int count = 0, rowLength = 0;

        std::ptrdiff_t offset(int rows) const { return std::ptrdiff_t(rows) * rowLength; }
    };
    // Counted from the part's first pixel, and end is the pixel after the last.
    struct Run {
        std::size_t part;
        int first, end;
    };

    StageRow rowOf(const Part& part, int y) const {
        const std::ptrdiff_t offset = part.offset(y - area_.min.y);
        StageRow row = part.row;
        row.y = y;
        // Pointers into the tile move by the tile's row length, those into the buffers below by
        // the block's width.
        row.base += offset, row.composite += offset, row.layer += offset, row.depth += offset;
        // In a block 401 wide from x 200, the part at x 256 has its third row at 2 * 401 + 56 =
        // 858.
        const std::size_t at = std::size_t(y - area_.min.y) * width + std::size_t(row.x - area_.min.x);
        row.colour = &colour[at], row.coverage = &coverage[at], row.depthRow = &depth[at];
        if (alpha) row.alpha = &alpha[at];
        return row;
    }
    void inRow(int y, const Work& work) const {
        for (const Run& run : runs[std::size_t(y - area_.min.y)]) {
            StageRow row = rowOf(parts[run.part], y);
            work(row, run.first, run.end);
        }
    }
    void forEachRow(const std::function<void(int)>& work) const {
        ShareAmongCores(int(runs.size()), [&](int i) { work(area_.min.y + i); });
    }

    Zuv::IntExtent area_;
    std::size_t width = 0, room = 0;
    std::unique_ptr<RgbPixel[]> colour;
    std::unique_ptr<float[]> coverage;
    std::unique_ptr<std::uint32_t[]> depth;
    std::unique_ptr<std::uint8_t[]> alpha;  // only where the effect replaces paint
    std::vector<Part> parts;
    std::vector<std::vector<Run>> runs;  // of each row
};

int Applicator::coverRows(VumoDocument& document, const Zuv::IntExtent& area, FaceRects& changed) {
    const auto [left, top] = area.min;
    const int width = area.max.x - left + 1;
    // A part holds the pointers of one tile, so the block must end with the row of tiles. With a
    // maskY of 255, top 300 could go down to 511, but MostRows ends it at 363.
    const int bottom = std::min({area.max.y, top | document.tiles.maskY, top + MostRows - 1});
    // RowsInWork opens its spans without caches and only looks for rising coverage, which rules
    // out the first three cases. As for size, 200 by 64 pixels are enough to share, 100 by 64 are
    // not.
    if (usesCache || reprocessDabs || mixesMarks || width * (bottom - top + 1) < WorthSharing) {
        const std::vector<float> all(std::size_t(width), 1.0f);
        changed.unite(applyCoverageRow(document, left, top, 0, width, all.data()));
        return 1;
    }
    if (looksAtPicture()) document.paintingState.depthBitmap();  // composed before several threads ask for it
    if (!rowsInWork) rowsInWork = std::make_shared<RowsInWork>();
    rowsInWork->open(document, {area.min, {area.max.x, bottom}}, *this);
    rowsInWork->cover(*this);
    runColourStages(*rowsInWork);
    // On this thread only, as all rows add to the same changed area.
    rowsInWork->inOrder([&](StageRow& row, int first, int end) {
        runEffectFinish(row, first, end);
        runBlend(row, first, end);
        const Zuv::IntExtent pixels({row.x + first, row.y}, {row.x + end - 1, row.y});
        document.markTilePart(document.tiles.tileAt(row.x, row.y), {.pixels = pixels, .onlyColour = true});
        changed.addRect(pixels);
    });
    rowsInWork->close();
    return bottom - top + 1;
}

// As with a single row. What several threads may do is done together.
void Applicator::runColourStages(const StageRows& rows) {
    using Step = void (Applicator::*)(StageRow&, int, int);
    std::vector<Step> shared;
    const auto doShared = [&] {
        if (shared.empty()) return;
        // One pass for all the steps collected: each run goes through them in their order before
        // the next run of its row.
        rows.onAllCores([&](StageRow& row, int first, int end) {
            for (const Step step : shared) (this->*step)(row, first, end);
        });
        shared.clear();
    };
    // A stage that can't share rows needs the results of those before it, so the collected steps
    // run first. If only texture is such a stage, effect, fog and recolour run together, then
    // texture alone, then the second fog pass and grain.
    const auto go = [&](PipelineTool* stage, Step step) {
        if (!stage) return;
        if (stage->sharesRows()) return shared.push_back(step);
        doShared();
        stage->processRows(rows, [&](StageRow& row, int first, int end) { (this->*step)(row, first, end); });
    };
    go(effect.get(), &Applicator::runEffect);
    go(fog.get(), &Applicator::runFog);
    go(recolour.get(), &Applicator::runRecolour);
    go(texture.get(), &Applicator::runTexture);
    go(fog.get(), &Applicator::runFogSecondPass);
    go(grain.get(), &Applicator::runGrain);
    // Steps collected since the last stage that ran alone are still waiting here.
    doShared();
}
