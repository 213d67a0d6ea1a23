/*
 * Keeps for each tile the number of the look that last found its surface changed, so that a
 * shadow's owner can tell where it still holds. look() brings the composite up to date and
 * compares it with the planes kept from the look before; tiles under cutouts that came or went
 * count as changed too. A first look, or one after the tile geometry has changed, marks every
 * tile.
 */
#include "tvlmain/cutout/surfacechanges.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <iterator>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/document/document.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/drawable.h"
#include "zuvvumo/facerects.h"

namespace {

bool isSameTile(const TileBitmap& a, const TileBitmap& b, int tile) {
    const TileHandle &one = a.tileAt(tile), &other = b.tileAt(tile);
    // Tiles that are still shared have the same handle, so bytes are compared only where the
    // handles differ.
    return one == other ||
           (one->size() == other->size() && std::memcmp(one->data(), other->data(), one->size()) == 0);
}

}  // namespace

void SurfaceChanges::look() {
    FlattenOutdatedSurfaces(document);
    CutoutSet visible;
    document.floatingCutouts->visibleCutouts(visible);
    std::vector<Zuv::Handle<FloatingCutoutData>> nowVisible;
    for (const auto& cutout : visible) nowVisible.emplace_back(&cutout->data());
    const auto address = [](const auto& cutout) { return cutout.get(); };
    // The set difference below needs both lists in this order; cutouts has it from the look
    // before.
    std::ranges::sort(nowVisible, std::less<>(), address);

    // Goes up before any tile is marked. A shadow cast at number 4 then finds 5 in the tiles that
    // changed since, and 4 or less in the others.
    ++looks;
    if (!depths || !(depths->geometry() == document.tiles)) {
        depths = Zuv::MakeHandle<ZBitmap>(document);
        materials = Zuv::MakeHandle<MatBitmap>(document);
        changed.assign(std::size_t(document.tiles.tileCount()), looks);
    } else {
        // What comes or goes may face another way than what shows at the same depth.
        std::vector<Zuv::Handle<FloatingCutoutData>> others;
        // What is in just one of the lists: A and B before, B and C now, give A and C.
        std::ranges::set_symmetric_difference(cutouts, nowVisible, std::back_inserter(others), std::less<>(),
                                              address, address);
        const auto isCovered = [&](int tile) {
            return std::ranges::any_of(
                others, [=](const auto& cutout) { return !cutout->coverage()->isEmptyTile(tile); });
        };
        for (int tile = 0; tile < document.tiles.tileCount(); ++tile)
            if (!isSameTile(*depths, *document.compositeDepth, tile) ||
                !isSameTile(*materials, *document.compositeMaterial, tile) || isCovered(tile))
                noteAround(tile);
    }
    // Only after the comparison, which needs the old tiles. Sharing them also gives isSameTile its
    // equal handles at the next look.
    depths->shareAllTiles(*document.compositeDepth, true);
    materials->shareAllTiles(*document.compositeMaterial, true);
    cutouts.swap(nowVisible);
}

std::uint64_t SurfaceChanges::now() {
    // Only a first call looks by itself; later ones return the last number without comparing.
    if (!depths) look();
    return looks;
}

std::size_t SurfaceChanges::tallyMemory(MemoryTally& tally) const {
    return depths ? depths->tallyMemory(tally) + materials->tallyMemory(tally) : 0;
}

// Which way a surface faces is told by the pixels next to it, too.
void SurfaceChanges::noteAround(int tile) {
    const Zuv::IntExtent area = document.tiles.extent(tile);
    FaceRects around(document);
    // One pixel more on each side reaches into the neighbouring tiles.
    around.addRect({{area.min.x - 1, area.min.y - 1}, {area.max.x + 1, area.max.y + 1}});
    // 0 for a plain picture, which skips the loop over the cube's faces.
    const int side = document.isCubeMap() ? document.height() : 0;
    for (int face = 0; side && face < around.count(); ++face) {
        // The faces stand side by side: with a side of 100, face 2 has x from 200 to 299.
        const Zuv::IntExtent part =
            area & Zuv::IntExtent({face * side, 0}, {face * side + side - 1, side - 1});
        if (part.isEmpty()) continue;
        // What lies beyond an edge of the cube lies between what is beyond the ends of that edge's part.
        constexpr int beyond = 2;  // the edge itself is on both faces
        for (const int x : {part.min.x, part.max.x})
            for (const int y : {part.min.y, part.max.y})
                for (int other = 0; other < around.count(); ++other)
                    around.addRect(CubeFaceRect(side, x, y, beyond, other));
    }
    for (int i = 0; i < around.count(); ++i)
        ForEachBlock(document.tiles, around[i], [&](const TileArea& part, int) {
            // A tile that several rectangles touch just gets the same number again.
            changed[std::size_t(document.tiles.tileAt(part.x, part.y))] = looks;
            return true;
        });
}
