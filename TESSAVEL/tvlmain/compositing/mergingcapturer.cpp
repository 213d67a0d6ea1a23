#include "tvlmain/compositing/mergingcapturer.h"

#include <algorithm>

#include "toolkit/progress.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/rounding.h"

template <class Distances>
MergingCapturer<Distances>::Picture::Picture(const VumoDocument& document)
    : colour(Zuv::MakeHandle<RgbaBitmap>(document)), distance(Zuv::MakeHandle<Distances>(document)) {}

template <class Distances>
MergingCapturer<Distances>::MergingCapturer(VumoDocument& itsDocument, int sightCount, Equal equal)
    : document(itsDocument), equalCutouts(equal) {
    for (int i = 0; i < sightCount; ++i) sights.emplace_back(document);
}

template <class Distances>
bool MergingCapturer<Distances>::pollCancel() {
    cancelled = cancelled || UserCancelled();
    return cancelled;
}

// ---- Layers

template <class Distances>
void MergingCapturer<Distances>::beginLayer() {
    letGoOfLayers();
    for (Sight& sight : sights) {
        sight.layer.colour->clearAll();
        sight.layer.distance->clearAll();
        sight.colour.attach(sight.layer.colour);
        sight.distance.attach(sight.layer.distance);
    }
}

// So that others can write to their tiles.
template <class Distances>
void MergingCapturer<Distances>::letGoOfLayers() {
    for (Sight& sight : sights) {
        sight.colour.attach({});
        sight.distance.attach({});
    }
}

template <class Distances>
void MergingCapturer<Distances>::addTile(int tile, const RgbaPixel* pixels, const ZBitmap& depth) {
    if (pollCancel()) return;
    TileHandle holder, aroundHolder;
    capture({.area = document.tiles.area(tile),
             .pixels = pixels,
             .depth = depth.tileForRead(tile, holder),
             .isCutout = false,
             .depthAround = [&](int x, int y) { return *depth.pixelForRead(x, y, aroundHolder); }});
}

template <class Distances>
void MergingCapturer<Distances>::endLayer(int blendType, float opacity, bool isShadow) {
    letGoOfLayers();
    ProgressRange progress(isShadow ? 0.5 : 0);
    if (isShadow) flushCutouts();  // it falls on the cutouts, too
    progress.step(1);
    ProgressRange tileProgress;
    const int count = document.tiles.tileCount();
    for (int tile = 0; tile < count && !cancelled; ++tile) {
        tileProgress.step(double(tile + 1) / count);
        for (Sight& sight : sights) {
            if (sight.layer.colour->isEmptyTile(tile) || pollCancel()) continue;
            blendFragments(sight, tile, takeFragments(sight, tile, false));
            blendLayer(sight, tile, blendType, opacity);
        }
    }
}

template <class Distances>
void MergingCapturer<Distances>::blendLayer(Sight& sight, int tile, int blendType, float opacity) {
    const TileArea area = document.tiles.area(tile);
    TileHandle holders[4];
    const RgbaPixel* layer = sight.layer.colour->tileForRead(tile, holders[0]);
    const Distance* layerDistance = sight.layer.distance->tileForRead(tile, holders[1]);
    RgbaPixel* result = sight.result.colour->tileForWrite(tile, holders[2]);
    Distance* resultDistance = sight.result.distance->tileForWrite(tile, holders[3]);
    std::vector<RgbaPixel> row(std::size_t(area.width));
    for (int y = 0; y < area.height; ++y) {
        int first = area.width, end = 0;
        for (int x = 0; x < area.width; ++x) {
            const bool hidden = result[x].alpha != 0 && resultDistance[x] < layerDistance[x];
            row[std::size_t(x)] = hidden ? RgbaPixel() : layer[x];
            if (row[std::size_t(x)].alpha == 0) continue;
            resultDistance[x] = layerDistance[x];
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
    cutoutBlend = blendType;
    cutoutOpacity = opacity;
}

template <class Distances>
void MergingCapturer<Distances>::addCutout(CFloatingCutoutItem& cutout, ZBitmap& cutoutDepth) {
    const FloatingCutoutData& data = cutout.data();
    const auto colours = data.colour();
    const auto coverage = data.coverage();
    if (!colours || !coverage) return;
    beginLayer();
    ProgressRange progress;
    const int count = document.tiles.tileCount();
    std::vector<RgbaPixel> pixels;
    std::vector<std::uint32_t> codes;
    for (int tile = 0; tile < count && !cancelled; ++tile) {
        progress.step(double(tile + 1) / count);
        if (colours->isEmptyTile(tile) || pollCancel()) continue;
        const TileArea area = document.tiles.area(tile);
        pixels.clear();
        codes.clear();
        TileHandle holders[3];
        const RgbPixel* colour = colours->tileForRead(tile, holders[0]);
        const Alpha* alpha = coverage->tileForRead(tile, holders[1]);
        std::uint32_t* nearest = cutoutDepth.tileForWrite(tile, holders[2]);
        for (int y = area.y; y < area.y + area.height; ++y)
            for (int x = area.x; x < area.x + area.width; ++x, ++colour, ++alpha, ++nearest) {
                const std::uint32_t code = data.depthAt(x, y);
                const float covers = std::max(*alpha, 0.0f) * cutout.fade();
                pixels.push_back({colour->red, colour->green, colour->blue, Zuv::RoundToByte(covers * 255)});
                codes.push_back(code);
                // The plane holds 1 more than the depth, and 0 for none, which so counts as farthest.
                if (*alpha > 0.5f && code != NoDepth && code < *nearest - 1) *nearest = code + 1;
            }
        capture({.area = area,
                 .pixels = pixels.data(),
                 .depth = codes.data(),
                 .isCutout = true,
                 .depthAround = [&](int x, int y) { return data.depthAt(x, y); }});
    }
    letGoOfLayers();
    for (Sight& sight : sights) keepCutout(sight);
}

template <class Distances>
void MergingCapturer<Distances>::keepCutout(Sight& sight) {
    WaitingCutout waiting{Picture(document), {}};
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile) {
        if (sight.layer.colour->isEmptyTile(tile)) continue;
        waiting.picture.colour->shareTile(*sight.layer.colour, tile);
        waiting.picture.distance->shareTile(*sight.layer.distance, tile);
        waiting.tiles.insert(tile);
    }
    if (!waiting.tiles.empty()) sight.cutouts.push_back(std::move(waiting));
}

// What the present layer hides, or all that there is.
template <class Distances>
auto MergingCapturer<Distances>::takeFragments(Sight& sight, int tile, bool all) -> std::vector<Fragment> {
    std::vector<Fragment> taken;
    const TileArea area = document.tiles.area(tile);
    TileHandle layerHolders[2];
    const RgbaPixel* layer = sight.layer.colour->tileForRead(tile, layerHolders[0]);
    const Distance* layerDistance = sight.layer.distance->tileForRead(tile, layerHolders[1]);
    const auto isHidden = [&](int p, Distance distance) {
        return layer[p].alpha != 0 && (layerDistance[p] < distance ||
                                       (equalCutouts == Equal::Behind && layerDistance[p] == distance));
    };
    for (WaitingCutout& cutout : sight.cutouts) {
        if (!cutout.tiles.contains(tile)) continue;
        bool remains = false;
        {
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
    if (equalCutouts == Equal::Behind) std::ranges::reverse(fragments);
    std::ranges::stable_sort(fragments, std::ranges::greater{}, &Fragment::distance);  // the farthest first
    const TileArea area = document.tiles.area(tile);
    TileHandle holders[2];
    RgbaPixel* colour = sight.result.colour->tileForWrite(tile, holders[0]);
    Distance* distance = sight.result.distance->tileForWrite(tile, holders[1]);
    for (const Fragment& fragment : fragments) {
        const int x = fragment.pixel % area.width, y = fragment.pixel / area.width;
        BlendRgbaRow(colour + fragment.pixel, &fragment.colour, cutoutBlend, cutoutOpacity, 0, 1, area.x + x,
                     area.y + y);
        distance[fragment.pixel] = fragment.distance;
    }
}

template <class Distances>
void MergingCapturer<Distances>::flushCutouts() {
    ProgressRange progress;
    const int count = document.tiles.tileCount();
    for (int tile = 0; tile < count && !pollCancel(); ++tile) {
        progress.step(double(tile + 1) / count);
        for (Sight& sight : sights) blendFragments(sight, tile, takeFragments(sight, tile, true));
    }
}

template class MergingCapturer<ZBitmap>;
template class MergingCapturer<DistanceBitmap>;
