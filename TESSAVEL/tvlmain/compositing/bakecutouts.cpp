#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <span>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/compositing/seencutouts.h"
#include "tvlmain/compositing/tilecomposer.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/program.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/messages.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"

namespace {

constexpr std::uint32_t CutoutsLayerName = 10727, ShadowLayerName = 10728;

// One tile of a layer that cutouts are laid into.
struct CutoutPixels {
    explicit CutoutPixels(std::size_t count)
        : colour(count), depth(count, NoDepth), material(count), mask(count) {}

    void lay(const SeenCutout& cutout, std::size_t p, int x, int y) {
        if (colour[p].alpha == 0 || cutout.pixel.alpha == 255)
            colour[p] = cutout.pixel;  // as blended, and most pixels are so
        else
            BlendRgbaRow(&colour[p], &cutout.pixel, int(BlendType::Normal), 1, 0, 1, x, y);
        const std::uint8_t alpha = cutout.isBehind ? 0 : cutout.pixel.alpha;
        if (alpha < FullMask && alpha <= mask[p]) return;
        depth[p] = cutout.depth;
        material[p] = cutout.of->cutout->data().materialAt(x, y);
        mask[p] = alpha;
    }

    std::vector<RgbaPixel> colour;
    std::vector<std::uint32_t> depth;
    std::vector<std::uint16_t> material;
    std::vector<std::uint8_t> mask;  // of both
};

// One tile of the layers on one side of the cutouts that stay.
struct BakedTile {
    std::vector<CutoutPixels> cutouts;  // from the lowest layer to the highest
    std::vector<RgbaPixel> shadow;      // over them
};

// New layers, made as tiles come that need them.
class BakedLayers {
public:
    explicit BakedLayers(VumoDocument& of) : document(of) {}

    void add(int tile, const BakedTile& baked) {
        for (std::size_t i = 0; i < baked.cutouts.size(); ++i) {
            if (i == cutouts.size()) cutouts.push_back(newCutoutsLayer());
            const CutoutPixels& pixels = baked.cutouts[i];
            write(*cutouts[i].colour, tile, pixels.colour);
            write(*cutouts[i].depth, tile, pixels.depth);
            write(*cutouts[i].material, tile, pixels.material);
            write(*cutouts[i].depthMask, tile, pixels.mask);
            cutouts[i].materialMask->shareTile(*cutouts[i].depthMask, tile);
        }
        if (baked.shadow.empty()) return;
        const CutoutDefaults& defaults = document.cutoutDefaults;
        if (!shadow)
            shadow = newLayer(ShadowLayerName, int(BlendType::Multiply),
                              defaults.shadowStrength * defaults.blendOpacity);
        write(*shadow->colour, tile, baked.shadow);
    }

    // From the lowest to the highest.
    std::vector<DocumentLayer> layers() const {
        std::vector<DocumentLayer> all = cutouts;
        if (shadow) all.push_back(*shadow);
        return all;
    }

private:
    template <class Plane>
    static void write(Plane& plane, int tile, const std::vector<typename Plane::Pixel>& pixels) {
        TileHandle holder;
        std::ranges::copy(pixels, static_cast<typename Plane::Pixel*>(plane.tileForOverwrite(tile, holder)));
    }
    DocumentLayer newLayer(std::uint32_t name, int blendType, float opacity) const {
        DocumentLayer layer;
        layer.name = Zuv::MessageText(name);
        layer.blendType = blendType;
        layer.opacity = opacity;
        layer.visible = document.showsCutouts;
        layer.colour = Zuv::MakeHandle<RgbaBitmap>(document);
        return layer;
    }
    DocumentLayer newCutoutsLayer() const {
        const CutoutDefaults& defaults = document.cutoutDefaults;
        DocumentLayer layer = newLayer(CutoutsLayerName, defaults.blendType, defaults.blendOpacity);
        layer.depth = Zuv::MakeHandle<ZBitmap>(document);
        layer.depthMask = Zuv::MakeHandle<ByteAlphaBitmap>(document);
        layer.material = Zuv::MakeHandle<MatBitmap>(document);
        layer.materialMask = Zuv::MakeHandle<ByteAlphaBitmap>(document);
        return layer;
    }

    VumoDocument& document;
    std::vector<DocumentLayer> cutouts;
    std::optional<DocumentLayer> shadow;
};

// Lays the cutouts of one tile that are merged into layers, so that the same things lie in front at each
// pixel as before: most of them under the cutouts that stay, and what those would hide over them.
class TileBaker {
public:
    // `into` is the layer that all of it shall become part of, if any.
    TileBaker(const VumoDocument& of, int tile, const CutoutSet& merged, const CutoutSet& staying,
              const DocumentLayer* into)
        : defaults(of.cutoutDefaults),
          tolerance(of),
          area(of.tiles.area(tile)),
          own(merged, of.tiles, tile),
          others(staying, of.tiles, tile) {
        if (own.entries.empty() && own.shadow.empty()) return;
        CutoutSet all = merged;
        all.insert(staying.begin(), staying.end());
        SeenCutouts cutouts(of, tile, CutoutsInTile(all, tile));
        for (const CutoutTileEntry& entry : cutouts.entries) stays.push_back(staying.contains(entry.cutout));
        firstEntry = cutouts.entries.data();
        std::optional<LayerTile> paint;
        if (into) paint.emplace(*into, tile);

        std::size_t p = 0;
        for (int y = area.y; y < area.y + area.height; ++y)
            for (int x = area.x; x < area.x + area.width; ++x, ++p) {
                const bool isPainted = paint && paint->colour && paint->colour[p].alpha != 0;
                bakePixel(cutouts.at(p, x, y), isPainted, p, x, y);
            }
    }

    BakedTile below, above;

private:
    void bakePixel(const SeenCutouts::AtPixel& here, bool isPainted, std::size_t p, int x, int y) {
        const std::vector<SeenCutout>& seen = here.seen;
        const float otherShadow = others.shadow.empty() ? 0 : others.shadow[p];
        const std::size_t over = countOver(seen);
        std::size_t laid = 0;
        for (std::size_t i = seen.size(); i-- > over;)
            if (!isStaying(seen[i])) lay(below, laid++, seen[i], p, x, y);
        // A layer has one depth for each pixel: what is hidden must not hide others with itself.
        if (laid == 0 && !isPainted)
            for (std::size_t i = here.hidden.size(); i-- > 0;)
                if (!isStaying(here.hidden[i])) lay(below, laid++, here.hidden[i], p, x, y);
        laid = 0;
        for (std::size_t i = over; i-- > 0;)
            if (!isStaying(seen[i])) lay(above, laid++, asSeen(seen, i, otherShadow, x, y), p, x, y);
        if (own.shadow.empty() || own.shadow[p] == 0) return;
        std::vector<RgbaPixel>& shadow = (over > 0 ? above : below).shadow;
        if (shadow.empty()) shadow.resize(own.shadow.size());
        shadow[p] = shadowBeside(otherShadow, own.shadow[p]);
    }

    // They blend with each other as with the picture: those that can be seen through need a layer each.
    void lay(BakedTile& to, std::size_t number, const SeenCutout& cutout, std::size_t p, int x, int y) {
        const std::size_t layer = AreCutoutsOpaque(defaults) ? 0 : number;
        if (layer == to.cutouts.size())
            to.cutouts.emplace_back(std::size_t(area.width) * std::size_t(area.height));
        to.cutouts[layer].lay(cutout, p, x, y);
    }

    bool isStaying(const SeenCutout& cutout) const { return stays[std::size_t(cutout.of - firstEntry)]; }

    // How many of them, from the nearest on, come before the last one that stays and is seen. What is merged
    // hides others from a layer below only where they lie clearly behind it.
    std::size_t countOver(const std::vector<SeenCutout>& seen) const {
        std::size_t count = 0;
        const SeenCutout* cover = nullptr;  // the nearest that hides all behind it
        for (std::size_t i = 0; i < seen.size(); ++i) {
            if (cover && (isStaying(*cover) || LiesBehind(seen[i].depth, cover->depth, tolerance))) continue;
            if (isStaying(seen[i])) count = i + 1;
            if (!cover && AreCutoutsOpaque(defaults) && seen[i].pixel.alpha == 255) cover = &seen[i];
        }
        return count;
    }

    // How it looks through those before it that stay, and in their shadow.
    SeenCutout asSeen(const std::vector<SeenCutout>& seen, std::size_t which, float shadow, int x,
                      int y) const {
        SeenCutout result = seen[which];
        if (defaults.blendType != int(BlendType::Normal)) return result;
        RgbaPixel colour = result.pixel;
        colour.alpha = 255;
        for (std::size_t i = which; i-- > 0;) {
            if (!isStaying(seen[i])) continue;
            BlendRgbaRow(&colour, &seen[i].pixel, defaults.blendType, defaults.blendOpacity, 0, 1, x, y);
            result.isBehind = result.isBehind || (seen[i].pixel.alpha >= FullMask &&
                                                  LiesBehind(result.depth, seen[i].depth, tolerance));
        }
        if (shadow != 0) colour = InShadow(colour, shadow, defaults);
        result.pixel = {colour.red, colour.green, colour.blue, result.pixel.alpha};
        return result;
    }

    // Where it crosses shadows that stay, the two unite instead of darkening each other.
    RgbaPixel shadowBeside(float other, float coverage) const {
        const auto rest = [&](std::uint8_t c) {
            const float darkness = 1 - c / 255.0f, strength = defaults.shadowStrength * defaults.blendOpacity;
            return Zuv::RoundToByte(255 * (1 - darkness * (1 - other) / (1 - strength * darkness * other)));
        };
        const RgbPixel& c = defaults.shadowColour;
        if (other == 0) return {c.red, c.green, c.blue, ShadowAlpha(coverage)};
        return {rest(c.red), rest(c.green), rest(c.blue), ShadowAlpha(coverage)};
    }

    const CutoutDefaults& defaults;
    const DepthTolerance tolerance;
    const TileArea area;
    const CutoutTile own, others;
    std::vector<bool> stays;  // by the entries of the tile
    const CutoutTileEntry* firstEntry = nullptr;
};

struct BakedCutouts {
    std::vector<DocumentLayer> below, above;  // those that stay
};

// Those in which the cutouts show or cast a shadow.
std::vector<int> tilesOf(const VumoDocument& document, const CutoutSet& cutouts) {
    std::vector<int> found;
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile)
        if (std::ranges::any_of(cutouts, [tile](const auto& cutout) {
                return cutout->isVisible() &&
                       (LayerTile::hasContent(cutout->data().coverage(), tile) ||
                        (cutout->castsShadow() && LayerTile::hasContent(cutout->data().shadow(), tile)));
            }))
            found.push_back(tile);
    return found;
}

BakedCutouts bake(VumoDocument& document, std::span<const int> tiles, const CutoutSet& merged,
                  const CutoutSet& staying, const DocumentLayer* into) {
    BakedLayers below(document), above(document);
    RunInOrder(
        int(tiles.size()),
        [&](int i) {
            return [&, tile = tiles[std::size_t(i)]] {
                TileBaker baker(document, tile, merged, staying, into);
                return std::pair(std::move(baker.below), std::move(baker.above));
            };
        },
        [&](int i, const std::pair<BakedTile, BakedTile>& baked) {
            below.add(tiles[std::size_t(i)], baked.first);
            above.add(tiles[std::size_t(i)], baked.second);
        });
    return {below.layers(), above.layers()};
}

void insert(VumoDocument& document, int at, const std::vector<DocumentLayer>& layers) {
    {
        const Zuv::ExclusiveInterlock changing(document.layerInterlock);
        document.layers.insert(document.layers.begin() + at, layers.begin(), layers.end());
        if (document.currentLayer >= at) document.currentLayer += int(layers.size());
    }
    for (const DocumentLayer& layer : layers)
        for (int t = 0; t < layer.colour->slotCount(); ++t)
            if (!layer.colour->isEmptyTile(t)) document.markTileDirty(t);
}

// ---- Into the current layer

// Layers with cutouts between them.
struct LayerStack {
    std::vector<DocumentLayer> layers;
    int cutoutPosition;
    const CutoutSet& cutouts;
};

std::vector<RgbaPixel> compose(const VumoDocument& document, int tile, const LayerStack& stack) {
    const TileArea area = document.tiles.area(tile);
    const std::size_t count = std::size_t(area.width) * std::size_t(area.height);
    std::vector<RgbaPixel> colour(count);
    std::vector<std::uint32_t> depth(count);
    std::vector<std::uint16_t> material(count);
    TileComposer(document, tile, document.tiles.extent(tile), {colour.data(), depth.data(), material.data()})
        .compose({stack.layers, stack.cutoutPosition, stack.cutouts, document.tiles, tile});
    return colour;
}

// Whether both give the same picture in the tile, but for roundings. The first is the document's lower part.
bool looksSame(const VumoDocument& document, int tile, const LayerStack& before, const LayerStack& after) {
    const auto isSame = [](RgbaPixel one, RgbaPixel other) {
        constexpr int rounding = 3;
        const RgbPixel p = OverWhite(one), q = OverWhite(other);
        return std::abs(p.red - q.red) <= rounding && std::abs(p.green - q.green) <= rounding &&
               std::abs(p.blue - q.blue) <= rounding && std::abs(one.alpha - other.alpha) <= rounding;
    };
    const std::vector<RgbaPixel> now = compose(document, tile, after);
    // Cutouts take long to compose, and have mostly been composed already.
    const auto isSeen = [tile](const DocumentLayer& layer) {
        return layer.visible && !LayerTile(layer, tile).isEmpty();
    };
    if (document.tileFlags[std::size_t(tile)] == TileUpToDate &&
        std::ranges::none_of(std::span(document.layers).subspan(before.layers.size()), isSeen)) {
        TileHandle holder;
        return std::equal(now.begin(), now.end(), document.compositeColour->tileForRead(tile, holder),
                          isSame);
    }
    return std::ranges::equal(now, compose(document, tile, before), isSame);
}

// False where the picture would become another one. The layers above don't count: they may hide what differs.
bool foldIntoCurrentLayer(VumoDocument& document, const CutoutSet& merged, const CutoutSet& staying, int at) {
    DocumentLayer* const target = document.currentLayerRecord();
    if (!target || !target->visible || !document.showsCutouts) return false;
    const int current = document.currentLayer;
    const auto first = document.layers.begin();
    CutoutSet all = merged;
    all.insert(staying.begin(), staying.end());
    const LayerStack before{{first, first + std::max(at, current + 1)}, at, all};
    LayerStack after{before.layers, at, staying};
    DocumentLayer& changed = after.layers[std::size_t(current)];

    // A few tiles at a time: the first ones mostly tell when it can't be.
    constexpr std::size_t AtATime = 16;
    const std::vector<int> tiles = tilesOf(document, merged);
    for (std::size_t done = 0; done < tiles.size(); done += AtATime) {
        const std::span<const int> some =
            std::span(tiles).subspan(done, std::min(AtATime, tiles.size() - done));
        auto [parts, above] = bake(document, some, merged, staying, target);
        std::ranges::copy(above, std::back_inserter(parts));
        DocumentLayer paint = changed;  // all of it, however the layer shows
        paint.visible = true;
        paint.opacity = 1;
        if (current < at) paint.blendType = int(BlendType::Normal);  // nothing lies below it
        parts.insert(current < at ? parts.begin() : parts.end(), paint);
        const DocumentLayer whole = MergeLayerStack(document, parts, false);
        changed.colour = whole.colour;
        changed.depth = whole.depth;
        changed.depthMask = whole.depthMask;
        changed.material = whole.material;
        changed.materialMask = whole.materialMask;
        std::atomic<bool> same = true;
        ShareAmongCores(int(some.size()), [&](int i) {
            if (same && !looksSame(document, some[std::size_t(i)], before, after)) same = false;
        });
        if (!same) return false;
    }
    {
        const Zuv::ExclusiveInterlock changing(document.layerInterlock);
        *target = changed;
        target->changed = true;
    }
    for (const int tile : tiles) document.markTileDirty(tile);
    return true;
}

}  // namespace

int BakeCutouts(VumoDocument& document, bool fold, bool onTop) {
    if (!document.floatingCutouts) return 0;
    CutoutSet merged, staying;
    document.floatingCutouts->markedCutouts(0, merged);
    document.floatingCutouts->visibleCutouts(staying);
    for (const auto& cutout : merged) staying.erase(cutout);

    const int count = int(document.layers.size());
    const int at = onTop ? count : std::clamp(document.cutoutLayerPosition, 0, count);
    if (!fold || !foldIntoCurrentLayer(document, merged, staying, at)) {
        const auto [below, above] = bake(document, tilesOf(document, merged), merged, staying, nullptr);
        insert(document, at, below);
        insert(document, at + int(below.size()), above);
        if (!onTop) document.cutoutLayerPosition = at + int(below.size());
    }
    if (!document.currentLayerRecord()) document.currentLayer = int(document.layers.size()) - 1;

    document.floatingCutouts->deleteMarked(true);
    DocumentChanged(document, Changed::Picture | Changed::Layers | Changed::Cutouts);
    return 0;
}
