/*
 * Turns a document into the list of layers that its PSD file gets, as descriptions with a reader
 * of rows instead of finished pixels. LayerList first works out which paint lies behind something
 * below its layer, then collects cutouts and shadows, and after that appends entries in file
 * order: document layers below the cutouts, the cutouts and shadows, the materials, the document
 * layers above. Numbers are given last, as they follow from places in the finished list. The
 * readers hold handles to planes and fetch bytes only when a row is asked for.
 */
#include "tvlmain/rastexpo/psdlayers.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "toolkit/progress.h"
#include "tvlmain/compositing/cutoutlayers.h"
#include "tvlmain/compositing/tilecomposer.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/errors.h"
#include "zuvcore/messages.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/channel.h"
#include "zuvvumo/tilebitmapaccess.h"

namespace {

constexpr std::uint32_t CutoutsName = 10613, ShadowsName = 10614, MaterialsName = 10615;

using RowReader = std::function<void(int channel, int x, int y, std::span<std::uint8_t> row)>;

std::uint8_t byteOf(std::uint8_t v) { return v; }
// Coverage counts from 0 to 1 here: 0.2 becomes 51 and 1 becomes 255. With the overload for bytes,
// readsBoth can take planes of either kind through one lambda.
std::uint8_t byteOf(float coverage) { return Zuv::RoundToByte(coverage * 255); }

// One value of a plane's pixels, as bytes.
template <class Plane, class Value>
void readBytes(const Zuv::Handle<Plane>& plane, int x, int y, std::span<std::uint8_t> row, Value value) {
    // Without a plane the row stays as it came, so a reader that may have none has to zero it
    // beforehand.
    if (!plane) return;
    // The row arrives in runs. `to` moves on with each of them, so that the next run lands right
    // behind the last; this is why the lambda is mutable.
    plane->visitRow(x, y, static_cast<int>(row.size()), [to = row.data(), value](auto run) mutable {
        to = std::transform(run.begin(), run.end(), to, value);
    });
}

// Whatever isn't Red or Green gives blue, Transparency too, so the readers sort that channel out
// before they come here.
template <class Pixel>
std::uint8_t colourByte(const Pixel& c, int channel) {
    return channel == PsdLayer::Red ? c.red : channel == PsdLayer::Green ? c.green : c.blue;
}

RowReader readsColour(const Zuv::Handle<RgbaBitmap>& plane) {
    return [plane](int channel, int x, int y, std::span<std::uint8_t> row) {
        std::fill(row.begin(), row.end(), std::uint8_t(0));
        if (!plane) return;
        readBytes(plane, x, y, row, [channel](const RgbaPixel& c) {
            return channel == PsdLayer::Transparency ? c.alpha : colourByte(c, channel);
        });
    };
}

// Transparency and colour from planes of their own.
template <class Coverage, class Colour>
RowReader readsBoth(const Zuv::Handle<Coverage>& coverage, const Zuv::Handle<Colour>& colour) {
    return [coverage, colour](int channel, int x, int y, std::span<std::uint8_t> row) {
        std::fill(row.begin(), row.end(), std::uint8_t(0));
        if (channel == PsdLayer::Transparency)
            readBytes(coverage, x, y, row, [](auto c) { return byteOf(c); });
        else if (colour)
            readBytes(colour, x, y, row, [channel](const auto& c) { return colourByte(c, channel); });
    };
}

// The colour is the same everywhere and only the transparency varies. That row isn't zeroed first,
// so the reader relies on a plane being there: the callers pass a new one or one in which
// hasContent found something.
RowReader readsShadow(const Zuv::Handle<AlphaBitmap>& shadow, RgbPixel tint) {
    return [shadow, tint](int channel, int x, int y, std::span<std::uint8_t> row) {
        if (channel == PsdLayer::Transparency)
            readBytes(shadow, x, y, row, [](float c) { return byteOf(c); });
        else
            std::fill(row.begin(), row.end(), colourByte(tint, channel));
    };
}

RowReader readsMaterial(const Zuv::Handle<MatBitmap>& materials, std::uint16_t id) {
    return [materials, id](int channel, int x, int y, std::span<std::uint8_t> row) {
        // The colour channels stay 0; where the material lies is told by the transparency alone,
        // 255 or 0.
        std::fill(row.begin(), row.end(), std::uint8_t(0));
        if (channel == PsdLayer::Transparency)
            readBytes(materials, x, y, row,
                      [id](std::uint16_t m) { return std::uint8_t(m == id ? 255 : 0); });
    };
}

// An opacity of 0.2 gives 51 and 1 gives 255. One of 1.2 would give 306, which has no place in a
// byte, and throws instead of being clamped.
int opacityByte(float opacity) {
    const int byte = Zuv::RoundToPixel(255 * opacity);
    if (byte < 0 || byte > 255) Zuv::ThrowIntegerOutOfRange();
    return byte;
}

class LayerList {
public:
    LayerList(VumoDocument& of, const ExportRequest& asked, const Zuv::IntExtent& part)
        : document(of),
          request(asked),
          area(part),
          tolerance(of),
          below(std::clamp(of.cutoutLayerPosition, 0, int(of.layers.size()))) {}

    // The order matters. findPaint comes first because addDocumentLayers reads `paint`, and
    // because a cancelled export can then stop before a layer is made. findCutouts must precede
    // the adding of cutouts, and numberLayers needs the complete list. The list is moved out, so
    // make can be called only once.
    std::optional<std::vector<PsdLayer>> make() {
        if (!findPaint()) return {};
        const int count = static_cast<int>(document.layers.size());
        findCutouts();
        addDocumentLayers(0, below);
        request.mergeCutouts ? addMergedCutouts() : addSeparateCutouts();
        if (request.materialLayers) addMaterials();
        addDocumentLayers(below, count);
        numberLayers();
        return std::move(layers);
    }

private:
    // The tiles in which the plane holds anything; one pixel when there are none.
    Zuv::IntExtent painted(const TileBitmap* plane) const {
        // For a cube map the tiles aren't searched: each of its layers takes the whole area.
        if (document.isCubeMap()) return area;
        Zuv::IntExtent found;
        for (int t = 0; plane && t < plane->slotCount(); ++t) {
            if (plane->isEmptyTile(t)) continue;
            const TileArea tile = document.tiles.area(t);
            // An extent includes its max, hence the - 1: a tile at 64 that is 64 wide ends at 127.
            const Zuv::IntExtent rect({tile.x, tile.y}, {tile.x + tile.width - 1, tile.y + tile.height - 1});
            if (!(rect & area).isEmpty()) found |= rect;
        }
        // Whole tiles are joined and cut to the area only here. With an area from 50 to 200 and
        // paint in the tiles 0 to 63 and 64 to 127, the result is 50 to 127. A layer without paint
        // gets the area's first pixel, so that its extent isn't empty.
        return found.isEmpty() ? Zuv::IntExtent(area.min, area.min) : found & area;
    }
    // Goes by tiles, not by pixels: one tile that isn't empty and touches the area is enough.
    // False without a plane.
    bool hasContent(const TileBitmap* plane) const {
        for (int t = 0; plane && t < plane->slotCount(); ++t) {
            const TileArea tile = document.tiles.area(t);
            const Zuv::IntExtent rect({tile.x, tile.y}, {tile.x + tile.width - 1, tile.y + tile.height - 1});
            if (!plane->isEmptyTile(t) && !(rect & area).isEmpty()) return true;
        }
        return false;
    }

    // Takes rect in the document's coordinates. The reference it returns holds only until the next
    // entry is added, since the vector may then move its elements.
    PsdLayer& add(const Zuv::IntExtent& rect, const std::wstring& name, const RowReader& read) {
        PsdLayer& layer = layers.emplace_back();
        const PixelPoint corner = area.min;
        // With area.min at (100, 50), a rect that starts at (164, 50) is stored as starting at
        // (64, 0). The reader goes the other way: row 0 is fetched from document row 50, beginning
        // at x = 164.
        layer.area = {{rect.min.x - corner.x, rect.min.y - corner.y},
                      {rect.max.x - corner.x, rect.max.y - corner.y}};
        layer.name = name;
        layer.read = [read, rect, corner](int channel, int y, std::span<std::uint8_t> row) {
            read(channel, rect.min.x, y + corner.y, row);
        };
        return layer;
    }
    void openGroup(bool hidden = false) {
        PsdLayer& divider = layers.emplace_back();
        divider.role = PsdLayer::Divider;
        divider.name = L"</Layer group>";
        divider.hidden = hidden;
    }
    // What holds for the group as a whole belongs to the folder, so callers set its blend type,
    // opacity or hiding through the reference, before they add anything else.
    PsdLayer& closeGroup(std::uint32_t name) {
        PsdLayer& folder = layers.emplace_back();
        folder.role = PsdLayer::Folder;
        folder.name = Zuv::MessageText(name);
        return folder;
    }

    // The paint of a layer's tile without what something below the layer hides.
    struct SeenPaint {
        int layer;
        std::vector<RgbaPixel> pixels;
    };

    // Of those layers where anything is hidden.
    std::vector<SeenPaint> findSeenPaint(int t, const CutoutSet& shownCutouts) const {
        // Goes up through the layers and keeps in `depth` what has been laid down so far.
        // AddDepths puts a layer's own depths to it and leaves 0 in `shown` where the layer is
        // hidden; those pixels are then cleared in a copy of its paint.
        std::vector<SeenPaint> found;
        const TileArea tile = document.tiles.area(t);
        const std::size_t count = std::size_t(tile.width) * tile.height;
        std::vector<std::uint32_t> depth(count, NoDepth), under, shown(count);
        for (int i = 0; i < int(document.layers.size()); ++i) {
            // The cutouts stand between the layers below - 1 and below, so their depths must be in
            // before the first layer above them is tested. The result replaces `depth`, as it is
            // composed of the lower layers as well.
            if (i == below && !CutoutsInTile(shownCutouts, t).empty())
                depth = depthsWithCutouts(t, shownCutouts);
            const DocumentLayer& layer = document.layers[std::size_t(i)];
            const LayerTile own(layer, t);
            if (!own.depth) continue;
            // A hidden layer is itself tested against what lies below it, but must not hide
            // anything above. So the depths from before it are kept and put back after the test.
            if (!layer.visible) under = depth;
            AddDepths(tolerance, own, depth, shown);
            if (!layer.visible) depth.swap(under);
            // Where nothing is hidden there is no entry, and findPaint leaves that tile as it is.
            if (!own.colour || std::ranges::find(shown, 0u) == shown.end()) continue;
            std::vector<RgbaPixel>& seen = found.emplace_back(i).pixels;
            seen.assign(own.colour, own.colour + count);
            for (std::size_t p = 0; p < count; ++p)
                if (shown[p] == 0) seen[p] = {};
        }
        return found;
    }
    std::vector<std::uint32_t> depthsWithCutouts(int t, const CutoutSet& shownCutouts) const {
        const TileArea tile = document.tiles.area(t);
        const std::size_t count = std::size_t(tile.width) * tile.height;
        // Only the depths are wanted. Colour and material are there because the composer is given
        // a buffer for each of the three.
        std::vector<RgbaPixel> colour(count);
        std::vector<std::uint32_t> depth(count);
        std::vector<std::uint16_t> material(count);
        TileComposer(document, t, document.tiles.extent(t), {colour.data(), depth.data(), material.data()})
            .compose({std::span(document.layers).first(std::size_t(below)), below, shownCutouts,
                      document.tiles, t});
        return depth;
    }

    // Other programs know no depths: paint that lies behind something below its layer is left out. False when
    // cancelled.
    bool findPaint() {
        // At first these are the document's own planes, not copies.
        for (const DocumentLayer& layer : document.layers) paint.push_back(layer.colour);
        CutoutSet shownCutouts;
        const CFloatingCutoutImp* const placed = PlacedCutouts(document);
        if (placed && document.showsCutouts) placed->visibleCutouts(shownCutouts);
        const int count = document.tiles.tileCount();
        bool goesOn = true;
        RunInOrder(
            count,
            [&](int t) {
                // Settled while the job is being made and copied into it, so that the job needn't
                // read goesOn. After a cancel, or for a tile outside the area, it returns an empty
                // list.
                const bool isWanted = goesOn && !(document.tiles.extent(t) & area).isEmpty();
                return [this, &shownCutouts, t, isWanted] {
                    return isWanted ? findSeenPaint(t, shownCutouts) : std::vector<SeenPaint>();
                };
            },
            [&](int t, const std::vector<SeenPaint>& found) {
                for (const auto& [layer, pixels] : found) {
                    Zuv::Handle<RgbaBitmap>& plane = paint[std::size_t(layer)];
                    // The first tile to change gives the layer a plane of its own. Without this
                    // copy the export would erase paint in the document. Later tiles find the two
                    // handles different and write to the same copy.
                    if (plane == document.layers[std::size_t(layer)].colour)
                        plane = Zuv::MakeHandle<RgbaBitmap>(*plane);
                    TileHandle holder;
                    std::ranges::copy(pixels, static_cast<RgbaPixel*>(plane->tileForOverwrite(t, holder)));
                }
                // Once false it stays false, and SetProgress isn't called again. With 4 tiles, the
                // second one reports 0.5.
                goesOn = goesOn && SetProgress(double(t + 1) / count);
            });
        return goesOn;
    }

    void addDocumentLayers(int first, int end) {
        for (int i = first; i < end; ++i) {
            const DocumentLayer& from = document.layers[i];
            // The extent comes from the original plane, the pixels from the one with hidden paint
            // taken out. So the extent may be larger than what is left to be seen.
            PsdLayer& layer = add(painted(from.colour.get()), from.name, readsColour(paint[std::size_t(i)]));
            layer.blendType = from.blendType;
            layer.opacity = opacityByte(from.opacity);
            layer.hidden = !from.visible;
        }
    }

    void findCutouts() {
        const int composite = CompositeColour | CompositeDepth | CompositeMaterial;
        const CFloatingCutoutImp* const placed = PlacedCutouts(document);
        // Both lists stay empty when no composite channel is exported or no cutouts are placed; no
        // layers or groups are made for them then.
        if (!(request.channel & composite) || !placed) return;
        cutouts = placed->cutoutsInRect(area);
        CutoutSet visible;
        placed->visibleCutouts(visible);
        for (const auto& cutout : visible)  // also of those that stand beside the picture
            if (cutout->castsShadow() && hasContent(cutout->data().shadow().get())) shadows.push_back(cutout);
    }

    void styleCutouts(PsdLayer& layer) const {
        layer.blendType = document.cutoutDefaults.blendType;
        layer.opacity = opacityByte(OpacityOfCutouts(document).all);
    }
    void styleShadows(PsdLayer& layer) const {
        layer.blendType = static_cast<int>(BlendType::Multiply);
        const CutoutDefaults& defaults = document.cutoutDefaults;
        // The strength is applied to the finished byte: an opacity of 1 gives 255, and a strength
        // of 0.4 makes 102 of it.
        layer.opacity = Zuv::RoundToPixel(opacityByte(defaults.blendOpacity) * defaults.shadowStrength);
    }

    // The user may have put out all cutouts at once. What they are stays in the file.
    void hideSince(std::size_t first) {
        // Sets folders and dividers too, and overwrites what they had. It therefore runs before
        // addMaterials, whose entries are to stay hidden either way.
        for (std::size_t i = first; i < layers.size(); ++i) layers[i].hidden = !document.showsCutouts;
    }

    void addMergedCutouts() {
        if (cutouts.empty() && shadows.empty()) return;
        const std::size_t first = layers.size();
        const auto colour = Zuv::MakeHandle<RgbaBitmap>(document);
        const auto coverage = Zuv::MakeHandle<ByteAlphaBitmap>(document);
        const auto shadow = Zuv::MakeHandle<AlphaBitmap>(document);
        // Fills all three planes in one go, so this has to come before painted looks for their
        // tiles.
        RenderCutoutLayers(document, *colour, *coverage, *shadow, area);
        if (!cutouts.empty())
            styleCutouts(
                add(painted(coverage.get()), Zuv::MessageText(CutoutsName), readsBoth(coverage, colour)));
        if (!shadows.empty())
            styleShadows(add(painted(shadow.get()), Zuv::MessageText(ShadowsName),
                             readsShadow(shadow, document.cutoutDefaults.shadowColour)));
        hideSince(first);
    }

    void addSeparateCutouts() {
        const std::size_t first = layers.size();
        if (!cutouts.empty()) {
            openGroup();
            CutoutSet under;
            for (const auto& cutout : cutouts) {
                // The layer has the cutout's own opacity, from its fade; the opacity common to all
                // goes to the folder. `under` holds the cutouts added before this one, so the
                // insert must come after the rendering, or the cutout would count as lying under
                // itself.
                add(painted(cutout->data().coverage().get()), cutout->displayName(),
                    readsColour(RenderCutout(document, cutout, under, area)))
                    .opacity = opacityByte(cutout->fade() * OpacityOfCutouts(document).each);
                under.insert(cutout);
            }
            styleCutouts(closeGroup(CutoutsName));
        }
        if (!shadows.empty()) {
            openGroup();
            for (const auto& cutout : shadows) {
                const auto shadow = cutout->data().shadow();
                // These keep the full opacity of 255, since strength and blend type are set once,
                // on the folder.
                add(painted(shadow.get()), cutout->displayName(),
                    readsShadow(shadow, document.cutoutDefaults.shadowColour));
            }
            styleShadows(closeGroup(ShadowsName));
        }
        hideSince(first);
    }

    void addMaterials() {
        std::map<std::uint16_t, Zuv::IntExtent> found;
        // The material numbers are read from the composite, which has to be up to date for that.
        document.flattenAll();
        TileBitmapAccess<std::uint16_t> ids(document.compositeMaterial);
        // x moves on only in the inner loop, by one for each number of a run. A run may reach
        // beyond the area, hence the break. Number 0 gets no layer.
        for (int y = area.min.y; y <= area.max.y; ++y)
            for (int x = area.min.x; x <= area.max.x;) {
                for (const std::uint16_t id : ids.run(x, y)) {
                    if (x > area.max.x) break;
                    if (id != 0) found[id].include({x, y});
                    ++x;
                }
            }
        if (found.empty()) return;
        openGroup(true);
        // The map sorts by number, so the masks lie in rising order. Each is as large as the
        // pixels found need, not rounded to tiles as in painted.
        for (const auto& [id, rect] : found)
            add(rect, document.materialNameCopy(id), readsMaterial(document.compositeMaterial, id)).hidden =
                true;
        closeGroup(MaterialsName).hidden = true;
    }

    // Layers are numbered by their place, groups right above those that lie below the cutouts.
    void numberLayers() {
        const int ofCutouts = (cutouts.empty() ? 0 : 1) + (shadows.empty() ? 0 : 1);
        const bool separate = ofCutouts > 0 && !request.mergeCutouts;
        const int merged = separate ? 0 : ofCutouts;
        int group = 0;
        const int groupsBefore = separate ? ofCutouts : 0;
        const int documentLayers = static_cast<int>(document.layers.size());
        // The place of the first document layer above the cutouts, which holds because these were
        // added last. With 9 entries, 5 document layers and 2 of them below, it is 9 - 3 = 6.
        const int above = static_cast<int>(layers.size()) - (documentLayers - below);
        for (int i = 0; i < static_cast<int>(layers.size()); ++i) {
            PsdLayer& layer = layers[i];
            if (layer.role != PsdLayer::Pixels) {
                // Materials keep the third pair where cutouts stand in groups.
                const int pair = separate && group >= groupsBefore ? 2 : group;
                // With 2 layers below and separate cutouts, the first group gets 3 for its folder
                // and 4 for its divider, the second 5 and 6, the materials 7 and 8, even if there
                // is only one group before them. With two merged layers the materials get 5 and 6.
                const int first = below + 1 + 2 * pair + merged;
                layer.id = layer.role == PsdLayer::Folder ? first : first + 1;
                // The divider comes first in the list, so a group is counted only at its folder;
                // otherwise the two would fall into different pairs.
                if (layer.role == PsdLayer::Folder) ++group;
            } else if (i < below || i >= above || i < below + merged) {
                layer.id = i + 1;
            } else {
                layer.id = separate ? 7 + i - below : 2 + i - below + merged;
            }
        }
    }

    VumoDocument& document;
    const ExportRequest& request;
    const Zuv::IntExtent area;
    const DepthTolerance tolerance;
    const int below;                             // so many layers lie below the cutouts
    // Has the same indices as document.layers. An entry is the document's own plane until
    // findPaint has to change a tile of it.
    std::vector<Zuv::Handle<RgbaBitmap>> paint;  // of the document's layers, as far as it is to be seen
    std::vector<Zuv::Handle<CFloatingCutoutItem>> cutouts, shadows;
    std::vector<PsdLayer> layers;
};

}  // namespace

std::optional<std::vector<PsdLayer>> MakePsdLayers(VumoDocument& document, const ExportRequest& request,
                                                   const Zuv::IntExtent& area) {
    // The LayerList is gone after this line. The layers can outlive it because their readers
    // captured handles and extents by value, not the list itself.
    return LayerList(document, request, area).make();
}
