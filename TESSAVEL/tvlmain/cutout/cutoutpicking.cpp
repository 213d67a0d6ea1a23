// Which cutouts lie at a place, and the outlines of some.
#include <algorithm>
#include <limits>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/cutout/cutoutimp.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/cutoutpc.h"

// Leaves `item` as it was when nothing is found, when the pixel lies outside the tiles or when the
// document hides its cutouts. The caller must set it beforehand.
void CFloatingCutoutImp::cutoutAt(Zuv::Handle<CFloatingCutoutItem>& item, PixelPoint pixel, unsigned cycle,
                                  bool opaqueOnly) const {
    const int tile = document_.tiles.tileAt(pixel.x, pixel.y);
    if (tile < 0 || !document_.showsCutouts) return;
    CutoutSet visible;
    visibleCutouts(visible);
    CutoutsOverTile here(document_, visible, tile);
    if (CFloatingCutoutItem* const found = here.at(pixel, cycle, opaqueOnly)) item = found;
}

CutoutsOverTile::CutoutsOverTile(const VumoDocument& itsDocument, const CutoutSet& cutouts, int tile)
    : document(itsDocument), tolerance(document), entries(CutoutsInTile(cutouts, tile)) {}

CFloatingCutoutItem* CutoutsOverTile::at(PixelPoint pixel, unsigned cycle, bool opaqueOnly) {
    const TileGeometry& grid = document.tiles;
    // The pixel's index within its tile. With masks of 127 and rows of 128, the pixel (130, 3) has
    // the column 2 and the index 3 * 128 + 2 = 386.
    const std::size_t p = std::size_t(pixel.y & grid.maskY) * std::size_t(grid.rowLengthAt(pixel.x)) +
                          std::size_t(pixel.x & grid.maskX);
    // For an opaque hit, more than half of the pixel must be covered; otherwise a trace is enough,
    // though not the very faintest.
    const float threshold = opaqueOnly ? 0.5f : 0.005f;
    hits.clear();
    for (const CutoutTileEntry& entry : entries)
        if (entry.coverage[p] > threshold)
            AddByDepth(hits, {entry.cutout.get(), entry.cutout->data().depthAt(pixel.x, pixel.y)}, tolerance);
    if (hits.empty()) return nullptr;
    // Repeated clicks with a rising `cycle` go round through all that lies here: of three hits,
    // cycle 4 takes the one at index 1.
    return hits[cycle % hits.size()].cutout;
}

// Finds the visible cutouts that cover any pixel of the rectangle, however faintly. Each is sorted
// in by its smallest depth inside the rectangle, not by that of the whole cutout. The result has
// the reverse of the order that AddByDepth keeps.
std::vector<Zuv::Handle<CFloatingCutoutItem>> CFloatingCutoutImp::cutoutsInRect(
    const Zuv::IntExtent& rect) const {
    std::vector<CutoutAtDepth> found;
    const DepthTolerance tolerance(document_);
    CutoutSet visible;
    visibleCutouts(visible);
    for (const auto& cutout : visible) {
        const auto coverage = cutout->data().coverage();
        if (!coverage) continue;
        bool covers = false;
        std::uint32_t nearest = std::numeric_limits<std::uint32_t>::max();
        for (int slot = 0; slot < coverage->slotCount(); ++slot) {
            if (coverage->isEmptyTile(slot)) continue;
            const TileArea area = document_.tiles.area(slot);
            // The corners of an extent belong to it, hence the - 1.
            const Zuv::IntExtent part =
                rect & Zuv::IntExtent({area.x, area.y}, {area.x + area.width - 1, area.y + area.height - 1});
            for (int y = part.min.y; y <= part.max.y; ++y) {
                TileHandle tile;
                // The pointer stands for the pixel at part.min.x, so the index below counts from
                // there. It holds for this row only as far as the tile goes, which `part` doesn't
                // leave.
                const float* row = part.isEmpty() ? nullptr : coverage->pixelForRead(part.min.x, y, tile);
                for (int x = part.min.x; row && x <= part.max.x; ++x) {
                    if (row[x - part.min.x] == 0) continue;
                    covers = true;
                    nearest = std::min(nearest, cutout->data().depthAt(x, y));
                }
            }
        }
        if (covers) AddByDepth(found, {cutout.get(), nearest}, tolerance);
    }
    std::vector<Zuv::Handle<CFloatingCutoutItem>> result;
    for (auto entry = found.rbegin(); entry != found.rend(); ++entry) result.push_back(entry->cutout);
    return result;
}

// Returns the number of a message that tells the user why nothing of the cutouts can be seen, or 0
// if enough shows or there is nothing to tell. It first counts the covered pixels and those not
// hidden by the picture, and looks for a reason only if fewer than `speck` are seen.
std::uint32_t WhyCutoutsAreUnseen(VumoDocument& document, const CutoutSet& cutouts, PixelPoint placedBy,
                                  bool hasLocks) {
    enum : std::uint32_t {
        StandsBehind = 90216,
        // The values without a number count on from the one before: StandBehind is 90217,
        // AreTooSmall 90220 and LocksHideThem 90221. The order of the names therefore matters.
        StandBehind,
        IsTooSmall = 90219,
        AreTooSmall,
        LocksHideThem,
    };
    if (cutouts.empty()) return 0;
    constexpr int speck = 16;  // pixels: who doesn't know of it finds no less
    const bool isOne = cutouts.size() == 1;
    const DepthTolerance tolerance(document);
    int reached = 0, seen = 0;
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile) {
        const std::vector<CutoutTileEntry> entries = CutoutsInTile(cutouts, tile);
        if (entries.empty()) continue;
        // The tile must be composed before its depths are read below.
        FlattenDocumentSurfaces(document, tile);
        TileHandle holder;
        const std::uint32_t* const shown = document.compositeDepth->tileForRead(tile, holder);
        const TileArea area = document.tiles.area(tile);
        for (const CutoutTileEntry& entry : entries)
            for (int p = 0; p < area.width * area.height; ++p) {
                if (entry.coverage[p] == 0) continue;
                // From the index back to the place: in a tile 128 wide, p = 300 is column 44 of
                // row 2.
                const std::uint32_t depth =
                    entry.cutout->data().depthAt(area.x + p % area.width, area.y + p / area.width);
                ++reached;
                // The pixels of all the cutouts count together, and the search ends as soon as 16
                // of them show. A pixel that lies behind adds to `reached` only.
                if (!LiesBehind(depth, shown[p], tolerance) && ++seen >= speck) return 0;
            }
    }
    // Far behind a wall they are too small to reach into the picture.
    const auto isCovered = [&] {
        const double depth =
            document.projection()->worldToPixel(PlacedItem(cutouts.begin()->get())->data().frame.origin).z;
        // The depth is limited to NoDepth before the conversion, as a larger double doesn't fit
        // the integer. One that isn't positive never counts as covered.
        return depth > 0 && LiesBehind(std::uint32_t(std::min(depth, double(NoDepth))),
                                       document.compositeDepthAt(placedBy.x, placedBy.y), tolerance);
    };
    // Hardly anything was drawn. Locks are the first explanation; then a place outside the picture
    // needs none, and must be ruled out before isCovered reads the depth there. With 5 pixels
    // reached by two cutouts at an uncovered place, the answer is AreTooSmall. A covered place
    // goes on to the answer below.
    if (reached < speck) {
        if (hasLocks) return LocksHideThem;
        if (!document.tiles.contains(placedBy.x, placedBy.y)) return 0;  // the user has pushed them out
        if (!isCovered()) return isOne ? IsTooSmall : AreTooSmall;
    }
    return isOne ? StandsBehind : StandBehind;
}

// The last one: it has what the file held last.
const CFloatingCutoutItemImp* CFloatingCutoutImp::findSharedSource(const std::wstring& fileName,
                                                                   float alphaThreshold) const {
    const CFloatingCutoutItemImp* found = nullptr;
    root_->forEachCutout([&](CFloatingCutoutItem& cutout) {
        const auto* item = PlacedItem(&cutout);
        // The threshold must match exactly, because the image depends on it as well as on the
        // file. Of several matches the one with the highest order wins.
        if (item && item->source && !item->isText && item->settings.fileName == fileName &&
            item->settings.alphaThreshold == alphaThreshold && (!found || item->order() > found->order()))
            found = item;
    });
    return found;
}

// ---- Outlines

CutoutOutline CutoutOutlineOf(const RasterTexture* image) {
    if (!image) return {};
    std::int32_t traced = PictureCursor;
    GetPrefCutoutCursor(traced);
    if (traced != FrameCursor) return image->outline(false);
    const int w = image->width(), h = image->height();
    // The first corner comes again at the end to close the outline.
    return {{{0, 0}, {w, 0}, {w, h}, {0, h}, {0, 0}}};
}

CutoutShape ShapeOfCutout(const CutoutSource& source) {
    return {CutoutOutlineOf(source.image.get()), source.imageRect(), source.modelBox(),
            ImageCutoutCursor(source)};
}

void CFloatingCutoutImp::showOutlines(const CutoutSet& set) {
    clearOutlines();
    VumoViewBase* const view = FrontDocumentView();
    if (!view) return;
    for (const auto& cutout : set) {
        const auto* item = PlacedItem(cutout.get());
        if (!item) continue;
        // The image that was set aside when the cutout was placed goes before the one in its
        // source.
        const auto& image = item->data().imageSource ? item->data().imageSource : item->source.image;
        const CutoutSource source{image, item->source.model};
        if (source)
            outlines_.push_back(PolyOutline3dPC::create(
                CutoutOutlineOf(image.get()), *view,
                source.placement(document_, item->data().frame, item->settings), source.modelBox()));
    }
    DocumentWindows::current().requestCutoutOverlay(*view);
}

void CFloatingCutoutImp::clearOutlines() {
    // Without a front view the outlines stay as they are. showOutlines stops in that case, too, so
    // none are added to them.
    if (outlines_.empty() || !FrontDocumentView()) return;
    DocumentWindows::current().flushCutoutOverlay();
    outlines_.clear();
}

void CFloatingCutoutImp::drawOutlines(Platform::Context& context, VumoViewBase& view) const {
    for (const auto& outline : outlines_) outline->draw(context, {}, view);
}
