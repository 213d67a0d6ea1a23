/*
 * Lays waiting marks on the current layer, sorted by tile so that the tiles can be shared among
 * cores. Marks are collected by add() until the caller has layAll() lay them: it makes the masks
 * still missing, finds each mark's place and region, hands the pieces to the tiles and lets each
 * tile lay its own. The running total of work, in mask cells, tells both when enough marks wait
 * and how far sharing them is worthwhile.
 */
#include "tvlmain/painter/waitingmarks.h"

#include <algorithm>
#include <array>

#include "tvlmain/document/document.h"
#include "tvlmain/stages/coverage.h"
#include "zuvcore/parallel.h"
#include "zuvvumo/drawable.h"

namespace {

// The row buffers in layRow() have this fixed size, so no tile may be wider.
constexpr int WidestTile = 256;
// Either limit is enough for areMany(): 16384 marks, or 33554432 cells of work in fewer but larger
// ones.
constexpr std::size_t MostMarks = 1 << 14;
constexpr double MostWork = 1 << 25;

}  // namespace

// ---- WholeMark

WholeMark::WholeMark(std::vector<PenMask2d::Part> dabs, DabOverlap overlap, VumoDocument& document)
    : dabs_(std::move(dabs)), overlap_(overlap), document_(document) {
    // A single dab at the origin already is the whole mark, so its mask serves as it is. Otherwise
    // mask_ stays null until makeMask(), and work() adds up the dabs instead.
    if (dabs_.size() != 1 || dabs_[0].at != PixelPoint{}) return;
    mask_ = dabs_[0].mask;
    mask_->attachDocument({}, document);
}

double WholeMark::work() const {
    if (mask_) return double(mask_->cellCount());
    double cells = 0;
    for (const PenMask2d::Part& dab : dabs_) cells += double(dab.mask->cellCount());
    return cells;
}

void WholeMark::makeMask() {
    if (mask_) return;
    mask_ = PenMask2d::createUnited(dabs_, overlap_);
    mask_->attachDocument({}, document_);
}

// ---- WaitingMarks

void WaitingMarks::add(PixelPoint at, const MarkPaint& paint, const std::shared_ptr<WholeMark>& mark) {
    // Counted for each mark, even when several share one WholeMark, since each has to be laid.
    work_ += mark->work();
    marks_.push_back({at, paint, mark, {}, {}});
}

bool WaitingMarks::areMany() const { return marks_.size() >= MostMarks || work_ >= MostWork; }

// A tile and the marks that it gets.
class WaitingMarks::Tile {
public:
    // Needs a current layer, which layAll() checks beforehand. Tiles are constructed one after
    // another on the calling thread, before any are shared out, because this may add a colour
    // plane to the layer.
    Tile(VumoDocument& ofDocument, int tile) : document(ofDocument), area(document.tiles.area(tile)) {
        TileHandle own;
        DocumentLayer& layer = *document.currentLayerRecord();
        if (!layer.colour) document.layerColourPixel(area.x, area.y, own);  // makes the plane
        own = nullptr;
        paint = static_cast<RgbaPixel*>(layer.colour->tileForWrite(tile, own));
        base = document.baseColourPixel(area.x, area.y, holders[0]);
        composite = document.workingColourPixel(area.x, area.y, holders[1]);
        depth = document.workingDepthPixel(area.x, area.y, holders[2]);
    }

    // Keeps a pointer into marks_, which must therefore not change until the tiles are gone.
    void add(const Waiting& mark, const Zuv::IntExtent& pixels) { parts.push_back({&mark, pixels}); }
    void layAll(const Lay& lay) {
        for (const Part& part : parts)
            for (int y = part.pixels.min.y; y <= part.pixels.max.y; ++y) layRow(part, y, lay);
    }
    const Zuv::IntExtent& changedPixels() const { return changed; }

private:
    struct Part {
        const Waiting* mark;
        Zuv::IntExtent pixels;
    };

    // Lays one row of a mark's piece. The coverage starts full and the mask takes its part away;
    // lay then gets only the runs where something is left. Coverage of 0, 0.5, 1, 0, 0.2 gives the
    // runs [1, 3) and [4, 5).
    void layRow(const Part& part, int y, const Lay& lay) {
        const int x = part.pixels.min.x, count = part.pixels.max.x - x + 1;
        std::array<float, WidestTile> coverage;
        FillCoverageSpan(coverage.data(), 0, count, 1);
        const Waiting& mark = *part.mark;
        mark.mark->mask()->coverageRow(mark.place, x, y, coverage.data(), 0, count);

        std::array<RgbPixel, WidestTile> colour;
        std::array<RgbaPixel, WidestTile> under;
        std::array<std::uint32_t, WidestTile> depthRow;
        // In a tile 256 wide that starts at x = 256, the pixel at x = 260 in its third row has the
        // offset 2 · 256 + 4 = 516.
        const std::ptrdiff_t offset = std::ptrdiff_t(y - area.y) * area.width + (x - area.x);
        StageRow row;
        row.document = &document;
        // The count reaches to the tile's right edge, beyond the piece that is laid.
        row.x = x, row.y = y, row.count = area.x + area.width - x;
        row.base = base + offset, row.composite = composite + offset, row.depth = depth + offset;
        row.layer = under.data(), row.target = paint + offset;
        row.colour = colour.data(), row.coverage = coverage.data(), row.depthRow = depthRow.data();
        for (int from = 0, to;; from = to) {
            from = CoverageRunEnd(from, count, [&](int i) { return coverage[std::size_t(i)] == 0; });
            to = CoverageRunEnd(from, count, [&](int i) { return coverage[std::size_t(i)] != 0; });
            if (from == to) return;
            // row.layer shows the layer as it was before this run, apart from the target.
            std::copy(row.target + from, row.target + to, under.data() + from);
            lay(row, from, to, mark.paint);
            changed |= Zuv::IntExtent({x + from, y}, {x + to - 1, y});
        }
    }

    VumoDocument& document;
    TileArea area;
    std::vector<Part> parts;
    RgbaPixel* paint;  // the layer's, from the first one on
    const RgbaPixel *base, *composite;
    const std::uint32_t* depth;
    std::array<TileHandle, 3> holders;
    Zuv::IntExtent changed;
};

void WaitingMarks::place(const VumoDocument& document) {
    std::vector<WholeMark*> unmade;
    for (const Waiting& waiting : marks_)
        if (!waiting.mark->mask() && (unmade.empty() || unmade.back() != waiting.mark.get()))
            unmade.push_back(waiting.mark.get());
    // All masks must be there before the next pass, which asks them for places and regions.
    SharePixelsAmongCores(std::int64_t(work_), int(unmade.size()), [&](int i) { unmade[i]->makeMask(); });

    constexpr int Together = 64;
    const int count = int(marks_.size());
    // Marks go out in groups of 64, rounded up: 130 marks make (130 + 63) / 64 = 3 groups, the
    // last with 2. Each group writes only to its own marks, so no lock is needed.
    SharePixelsAmongCores(std::int64_t(work_), (count + Together - 1) / Together, [&](int part) {
        for (int i = part * Together; i < std::min((part + 1) * Together, count); ++i) {
            Waiting& waiting = marks_[std::size_t(i)];
            waiting.place = waiting.mark->mask()->placeOf(waiting.at);
            waiting.region = waiting.mark->mask()->regionOf(waiting.at, document);
        }
    });
}

std::vector<WaitingMarks::Tile> WaitingMarks::tiles(VumoDocument& document) const {
    std::vector<Tile> tiles;
    // For each tile of the document its index in the result, or -1 while no mark has touched it.
    // An index stays right when the vector grows and moves its elements; a pointer would not.
    std::vector<int> places(std::size_t(document.tiles.tileCount()), -1);
    // Going through the marks in order gives each tile its pieces in that order, so later marks
    // lie on top of earlier ones.
    for (const Waiting& mark : marks_)
        for (int face = 0; face < mark.region.count(); ++face)
            ForEachBlock(document.tiles, mark.region[face], [&](const TileArea& part, int) {
                const int tile = document.tiles.tileAt(part.x, part.y);
                int& place = places[std::size_t(tile)];
                if (place < 0) {
                    place = int(tiles.size());
                    tiles.emplace_back(document, tile);
                }
                tiles[std::size_t(place)].add(
                    mark, {{part.x, part.y}, {part.x + part.width - 1, part.y + part.height - 1}});
                return true;
            });
    return tiles;
}

// Without a layer nothing is laid, but the marks are dropped all the same.
FaceRects WaitingMarks::layAll(VumoDocument& document, const Lay& lay) {
    FaceRects changed(document);
    if (!marks_.empty() && document.currentLayerRecord()) {
        place(document);
        std::vector<Tile> all = tiles(document);
        const auto layTile = [&](int i) { all[std::size_t(i)].layAll(lay); };
        // One mask that can't serve several threads is enough to have all tiles laid one after
        // another.
        const bool canShare = std::ranges::all_of(
            marks_, [](const Waiting& waiting) { return waiting.mark->mask()->servesManyThreads(); });
        if (canShare)
            SharePixelsAmongCores(std::int64_t(work_), int(all.size()), layTile);
        else
            for (int i = 0; i < int(all.size()); ++i) layTile(i);
        // Each tile noted its changes by itself; they are joined here, after the laying.
        for (const Tile& tile : all)
            if (!tile.changedPixels().isEmpty()) changed.addRect(tile.changedPixels());
    }
    marks_.clear();
    work_ = 0;
    return changed;
}
