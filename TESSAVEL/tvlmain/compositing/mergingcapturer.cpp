/*
 * Collects captured tiles in batches, has the subclass draw them into each sight's layer picture,
 * and blends that picture by distance into the sight's result. The calls for a layer are
 * beginLayer, addTile for its tiles, then endLayer. Cutouts are drawn through the same layer
 * picture but then set aside, and their pixels reach the result when a later layer hides them,
 * when a shadow is about to fall, or in flushCutouts. So a cutout must be added before the layers
 * that may hide it, and never between beginLayer and endLayer, as it clears the layer picture.
 */
#include "tvlmain/compositing/mergingcapturer.h"

#include <algorithm>
#include <ranges>
#include <thread>

#include "toolkit/progress.h"
#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/compositing/layertile.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"

namespace {

// Enough that none of the cores waits long for the others, and the user not for all of them.
std::size_t TilesAtOnce() { return 2 * std::max(1u, std::thread::hardware_concurrency()); }

// A new tile holds anything.
template <class Plane>
auto TileForDrawing(Plane& plane, int tile, TileHandle& holder) {
    return static_cast<typename Plane::Pixel*>(plane.isEmptyTile(tile) ? plane.tileForOverwrite(tile, holder)
                                                                       : plane.tileForWrite(tile, holder));
}

}  // namespace

template <class Distances>
MergingCapturer<Distances>::Picture::Picture(const VumoDocument& document)
    : colour(Zuv::MakeHandle<RgbaBitmap>(document)), distance(Zuv::MakeHandle<Distances>(document)) {}

// The number of sights is fixed from here on: each waiting entry gets one list of spots per sight
// when it is made.
template <class Distances>
MergingCapturer<Distances>::MergingCapturer(VumoDocument& itsDocument, int sightCount)
    : document(itsDocument), tolerance(itsDocument) {
    for (int i = 0; i < sightCount; ++i) sights.emplace_back(document);
}

template <class Distances>
bool MergingCapturer<Distances>::pollCancel() {
    // Once set, this stays set, and the user isn't asked again.
    cancelled = cancelled || UserCancelled();
    return cancelled;
}

// ---- Layers

template <class Distances>
void MergingCapturer<Distances>::beginLayer() {
    // Results and waiting cutouts are left alone. Tiles still waiting to be drawn aren't dropped
    // either, which is why endLayer and addCutout draw them all before they finish.
    for (Sight& sight : sights) {
        sight.layer.colour->clearAll();
        sight.layer.distance->clearAll();
    }
}

// Wholly transparent tiles are dropped here, before they cost any work. The rest is copied,
// because drawing may happen only after later calls.
template <class Distances>
void MergingCapturer<Distances>::addTile(int tile, const RgbaPixel* pixels, const ZBitmap& depth) {
    const TileArea area = document.tiles.area(tile);
    const int count = area.width * area.height;
    if (pollCancel() || std::all_of(pixels, pixels + count, [](RgbaPixel p) { return p.alpha == 0; })) return;
    CapturedTile& added = addWaiting(tile, false);
    added.pixels.assign(pixels, pixels + count);
    TileHandle holder;
    const std::uint32_t* codes = depth.tileForRead(tile, holder);
    added.depth.assign(codes, codes + count);
    // As it is now: the next tiles may change it.
    added.depthAround = [now = Zuv::MakeHandle<ZBitmap>(depth)](int x, int y) {
        // A holder for each call, as several cores may ask at once.
        TileHandle around;
        return *now->pixelForRead(x, y, around);
    };
}

// The entry returned may be a used one that still holds the pixels and depth of an earlier tile,
// so the caller has to replace them and set depthAround. The reference is good only until the next
// call, which may enlarge the vector.
template <class Distances>
CapturedTile& MergingCapturer<Distances>::addWaiting(int tile, bool isCutout) {
    // With 8 cores, 16 tiles may wait: the 17th call draws those first and then starts again at
    // entry 0.
    if (waitingCount == TilesAtOnce()) drawWaiting();
    if (waitingCount == waiting.size()) waiting.emplace_back().spots.resize(sights.size());
    CapturedTile& added = waiting[waitingCount++].tile;
    added.area = document.tiles.area(tile);
    added.isCutout = isCutout;
    return added;
}

template <class Distances>
void MergingCapturer<Distances>::drawWaiting() {
    const std::span tiles(waiting.data(), waitingCount);
    waitingCount = 0;
    std::int64_t pixels = 0;
    for (const WaitingTile& waits : tiles) pixels += std::int64_t(waits.tile.pixels.size());
    // Each core touches only its own entry here, so the spots need no lock.
    SharePixelsAmongCores(pixels, int(tiles.size()), [&](int i) {
        WaitingTile& waits = tiles[std::size_t(i)];
        for (SpotsByTile& spots : waits.spots) spots.clear(document.tiles);
        findSpots(waits.tile, waits.spots);
        // Lets go of the depth that the function holds, while the entry itself is kept for reuse.
        waits.tile.depthAround = nullptr;
    });

    // One tile of one sight's layer picture with all the spots that fall in it. The spans point
    // into the waiting entries, which must stay unchanged until the drawing is done.
    struct Drawing {
        Seen tile;
        bool isNew;
        TileHandle holders[2];
        std::vector<std::span<const Spot>> spots;
    };
    std::vector<Drawing> drawings;
    for (std::size_t i = 0; i < sights.size(); ++i) {
        const Picture& layer = sights[i].layer;
        // For each tile, the index of its drawing in this sight; max_size() means that there is
        // none yet.
        std::vector<std::size_t> drawingOf(std::size_t(document.tiles.tileCount()), drawings.max_size());
        // Going through the entries in order gives each drawing its spots in the order in which
        // the tiles were added.
        for (const WaitingTile& waits : tiles)
            waits.spots[i].forEachTile([&](int tile, std::span<const Spot> spots) {
                std::size_t& drawing = drawingOf[std::size_t(tile)];
                if (drawing == drawings.max_size()) {
                    drawing = drawings.size();
                    Drawing& added = drawings.emplace_back();
                    // Has to be asked before TileForDrawing opens the tile.
                    added.isNew = layer.colour->isEmptyTile(tile);
                    added.tile = {document.tiles.area(tile),
                                  TileForDrawing(*layer.colour, tile, added.holders[0]),
                                  TileForDrawing(*layer.distance, tile, added.holders[1])};
                }
                drawings[drawing].spots.push_back(spots);
            });
    }
    // No two drawings share a tile of the same sight, so the cores never write to the same pixels.
    SharePixelsAmongCores(pixels, int(drawings.size()), [&](int i) {
        const Drawing& drawing = drawings[std::size_t(i)];
        const Seen& tile = drawing.tile;
        // The distances can stay undefined, since they count only where the colour isn't
        // transparent.
        if (drawing.isNew) std::fill_n(tile.colour, tile.area.width * tile.area.height, RgbaPixel());
        for (const std::span<const Spot> spots : drawing.spots) draw(spots, tile);
    });
}

template <class Distances>
void MergingCapturer<Distances>::endLayer(int blendType, float opacity, bool isShadow) {
    // The layer picture must be complete before it is compared with anything.
    drawWaiting();
    ProgressRange progress(isShadow ? 0.5 : 0);
    if (isShadow) flushCutouts();  // it falls on the cutouts, too
    progress.step(1);

    // Cutouts in tiles that the layer leaves empty aren't looked at and go on waiting.
    std::vector<std::pair<Sight*, int>> tiles;
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile)
        for (Sight& sight : sights)
            if (!sight.layer.colour->isEmptyTile(tile)) tiles.emplace_back(&sight, tile);
    ProgressRange tileProgress;
    std::vector<BlendedTile> blended;
    for (std::size_t first = 0; first < tiles.size() && !pollCancel(); first += blended.size()) {
        tileProgress.step(double(first + 1) / double(tiles.size()));
        blended.clear();
        std::int64_t pixels = 0;
        for (std::size_t i = first; i < std::min(tiles.size(), first + TilesAtOnce()); ++i) {
            const auto [sight, tile] = tiles[i];
            // What the layer hides of the cutouts has to be in the result before the layer is
            // blended over it.
            blendFragments(*sight, tile, takeFragments(*sight, tile, false));
            BlendedTile& added = blended.emplace_back();
            added.area = document.tiles.area(tile);
            added.layer = sight->layer.colour->tileForRead(tile, added.holders[0]);
            added.layerDistance = sight->layer.distance->tileForRead(tile, added.holders[1]);
            added.result = sight->result.colour->tileForWrite(tile, added.holders[2]);
            added.resultDistance = sight->result.distance->tileForWrite(tile, added.holders[3]);
            pixels += added.area.width * added.area.height;
        }
        SharePixelsAmongCores(pixels, int(blended.size()),
                              [&](int i) { blended[std::size_t(i)].blend(blendType, opacity, tolerance); });
    }
}

// Leaves out the layer's pixels that lie behind the result by more than the tolerance. With
// PixelTolerance, 10 against 8.5 is still blended, and the result keeps the nearer 8.5; 11 against
// 8.5 is left out.
template <class Distances>
void MergingCapturer<Distances>::BlendedTile::blend(int blendType, float opacity,
                                                    const Tolerance& tolerance) {
    std::vector<RgbaPixel> row(std::size_t(area.width));
    for (int y = 0; y < area.height; ++y) {
        // The range of pixels to blend. If only 1 and 3 are seen, it is 1 to 4, and pixel 2 lies
        // in it as a transparent one.
        int first = area.width, end = 0;
        for (int x = 0; x < area.width; ++x) {
            const bool isFirst = result[x].alpha == 0;
            const bool hidden = !isFirst && LiesBehind(layerDistance[x], resultDistance[x], tolerance);
            row[std::size_t(x)] = hidden ? RgbaPixel() : layer[x];
            if (row[std::size_t(x)].alpha == 0) continue;
            // Over a transparent pixel the old distance means nothing, so it mustn't enter the
            // minimum.
            resultDistance[x] = isFirst ? layerDistance[x] : std::min(layerDistance[x], resultDistance[x]);
            first = std::min(first, x);
            end = x + 1;
        }
        if (first < end) BlendRgbaRow(result, row.data(), blendType, opacity, first, end, area.x, area.y + y);
        layer += area.width;
        layerDistance += area.width;
        result += area.width;
        resultDistance += area.width;
    }
}

// ---- Floating cutouts

template <class Distances>
void MergingCapturer<Distances>::setCutoutBlend(int blendType, float opacity) {
    // Read only when cutout pixels reach the result, so the latest values hold for all that still
    // wait.
    cutoutBlend = blendType;
    cutoutOpacity = opacity;
}

template <class Distances>
void MergingCapturer<Distances>::addCutout(CFloatingCutoutItem& cutout, ZBitmap& cutoutDepth) {
    const FloatingCutoutData& data = cutout.data();
    const auto colours = data.colour();
    const auto coverage = data.coverage();
    // Without colour or coverage nothing changes, not even the layer picture.
    if (!colours || !coverage) return;
    beginLayer();
    ProgressRange progress;
    const int count = document.tiles.tileCount();
    for (int tile = 0; tile < count && !cancelled; ++tile) {
        progress.step(double(tile + 1) / count);
        if (colours->isEmptyTile(tile) || pollCancel()) continue;
        CapturedTile& added = addWaiting(tile, true);
        const TileArea area = added.area;
        added.pixels.clear();
        added.depth.clear();
        TileHandle holders[3];
        const RgbPixel* colour = colours->tileForRead(tile, holders[0]);
        const Alpha* alpha = coverage->tileForRead(tile, holders[1]);
        // Shared by all cutouts given the same plane, so it ends up with the nearest. A stored 101
        // means depth 100, and a code of 90 turns it into 91. The coverage is tested there without
        // the fade.
        std::uint32_t* nearest = cutoutDepth.tileForWrite(tile, holders[2]);
        for (int y = area.y; y < area.y + area.height; ++y)
            for (int x = area.x; x < area.x + area.width; ++x, ++colour, ++alpha, ++nearest) {
                const std::uint32_t code = data.depthAt(x, y);
                // A coverage of 0.8 at a fade of 0.5 gives 0.4, which is an alpha of 102.
                const float covers = std::max(*alpha, 0.0f) * cutout.fade();
                added.pixels.push_back(
                    {colour->red, colour->green, colour->blue, Zuv::RoundToByte(covers * 255)});
                added.depth.push_back(code);
                // The plane holds 1 more than the depth, and 0 for none, which so counts as farthest.
                if (*alpha > 0.5f && code != NoDepth && code < *nearest - 1) *nearest = code + 1;
            }
        added.depthAround = [&](int x, int y) { return data.depthAt(x, y); };
    }
    // Nothing may wait beyond this call, because depthAround refers to the cutout's own data and
    // keepCutout needs the finished picture.
    drawWaiting();
    for (Sight& sight : sights) keepCutout(sight);
}

// Shares the tiles that were drawn, so that the layer picture is free for the next layer. A cutout
// that isn't seen in this sight isn't kept.
template <class Distances>
void MergingCapturer<Distances>::keepCutout(Sight& sight) {
    WaitingCutout kept{Picture(document), {}};
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile) {
        if (sight.layer.colour->isEmptyTile(tile)) continue;
        kept.picture.colour->shareTile(*sight.layer.colour, tile);
        kept.picture.distance->shareTile(*sight.layer.distance, tile);
        kept.tiles.insert(tile);
    }
    if (!kept.tiles.empty()) sight.cutouts.push_back(std::move(kept));
}

// What the present layer hides, or all that there is.
template <class Distances>
auto MergingCapturer<Distances>::takeFragments(Sight& sight, int tile, bool all) -> std::vector<Fragment> {
    // Each pixel is made transparent as it is taken, so it can't reach the result twice. The list
    // runs cutout by cutout, with rising pixels within each.
    std::vector<Fragment> taken;
    const TileArea area = document.tiles.area(tile);
    TileHandle layerHolders[2];
    const RgbaPixel* layer = sight.layer.colour->tileForRead(tile, layerHolders[0]);
    const Distance* layerDistance = sight.layer.distance->tileForRead(tile, layerHolders[1]);
    const auto isHidden = [&](int p, Distance distance) {
        return layer[p].alpha != 0 && LiesBehind(distance, layerDistance[p], tolerance);
    };
    for (WaitingCutout& cutout : sight.cutouts) {
        if (!cutout.tiles.contains(tile)) continue;
        bool remains = false;
        {
            // The holders end with this block, before the tile may be cleared below.
            TileHandle holders[2];
            RgbaPixel* colour = cutout.picture.colour->tileForWrite(tile, holders[0]);
            const Distance* distance = cutout.picture.distance->tileForRead(tile, holders[1]);
            for (int p = 0; p < area.width * area.height; ++p) {
                if (colour[p].alpha == 0) continue;
                if (all || isHidden(p, distance[p])) {
                    taken.push_back({p, distance[p], colour[p]});
                    colour[p] = {};
                } else {
                    remains = true;
                }
            }
        }
        // Once nothing is left in the tile, it is struck off, and later calls pass over it.
        if (remains) continue;
        cutout.tiles.erase(tile);
        cutout.picture.colour->clearTile(tile);
        cutout.picture.distance->clearTile(tile);
    }
    return taken;
}

template <class Distances>
void MergingCapturer<Distances>::blendFragments(Sight& sight, int tile, std::vector<Fragment> fragments) {
    if (fragments.empty()) return;
    // Brings the fragments of one pixel together. The sort is stable so that AddByDepth gets them
    // in the order in which the cutouts were added.
    std::ranges::stable_sort(fragments, {}, &Fragment::pixel);
    const TileArea area = document.tiles.area(tile);
    TileHandle holders[2];
    RgbaPixel* colour = sight.result.colour->tileForWrite(tile, holders[0]);
    Distance* distance = sight.result.distance->tileForWrite(tile, holders[1]);
    std::vector<Fragment> here;  // at one pixel, the nearest first
    for (auto next = fragments.begin(); next != fragments.end();) {
        // In a tile 64 wide, pixel 70 is column 6 of row 1.
        const int pixel = next->pixel, x = area.x + pixel % area.width, y = area.y + pixel / area.width;
        here.clear();
        for (; next != fragments.end() && next->pixel == pixel; ++next) AddByDepth(here, *next, tolerance);
        // From the farthest to the nearest, so that each is blended over what lies behind it. The
        // distance is set before the blending, which changes the alpha tested here.
        for (const Fragment& fragment : here | std::views::reverse) {
            if (colour[pixel].alpha == 0)
                distance[pixel] = fragment.depth;
            else if (fragment.colour.alpha >= FullMask)  // else what lies behind it still shows
                distance[pixel] = std::min(fragment.depth, distance[pixel]);
            BlendRgbaRow(colour + pixel, &fragment.colour, cutoutBlend, cutoutOpacity, 0, 1, x, y);
        }
    }
}

// Empties all cutouts in all sights, so a second call finds nothing more to blend. If the user
// cancels, the remaining tiles keep theirs.
template <class Distances>
void MergingCapturer<Distances>::flushCutouts() {
    ProgressRange progress;
    const int count = document.tiles.tileCount();
    for (int tile = 0; tile < count && !pollCancel(); ++tile) {
        progress.step(double(tile + 1) / count);
        for (Sight& sight : sights) blendFragments(sight, tile, takeFragments(sight, tile, true));
    }
}

// The bodies of the template are in this file only, so a subclass with another plane of distances
// needs a line of its own here.
template class MergingCapturer<ZBitmap>;
template class MergingCapturer<DistanceBitmap>;
