// Documents that become another size, and the commands with which users change the whole of one.
#include <algorithm>
#include <limits>
#include <new>
#include <optional>

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/program.h"
#include "zuvvumo/documentstatus.h"

namespace {

constexpr std::uint32_t HasCutoutsMessage = 10417, ConfirmExtentMessage = 10414;

// A copy of the plane on the document's grid, with its old image at the placement.
template <class Plane>
Zuv::Handle<Plane> moved(const Zuv::Handle<Plane>& plane, const TileGeometry& grid,
                         const Zuv::IntExtent& placement, bool fillMargins) {
    // A plane that the document or layer doesn't have stays absent.
    if (!plane) return {};
    auto copy = Zuv::MakeHandle<Plane>(*plane);
    copy->regrid(grid, placement, fillMargins);
    return copy;
}

// What all pixels of the plane are, if they are alike.
template <class Pixel>
std::optional<Pixel> onlyValueOf(const PixelBitmap<Pixel>* plane) {
    // No plane gives no value, the same answer as for pixels that differ. Callers can thus take
    // any value as proof that the plane exists.
    if (!plane) return {};
    TileHandle tile;
    const Pixel first = *plane->pixelForRead(0, 0, tile);
    bool alike = true;
    for (int y = 0; alike && y < plane->height(); ++y)
        plane->visitRow(0, y, plane->width(), [&](auto pixels) {
            // The outer loop stops after the first row with another value, so only uniform planes
            // are read to their end.
            alike &= std::ranges::count(pixels, first) == std::ssize(pixels);
        });
    return alike ? std::optional(first) : std::nullopt;
}

// After the views have drawn the whole document.
void forgetChanges(VumoDocument& document) {
    for (TileBitmap* plane : std::initializer_list<TileBitmap*>{
             document.baseColour.get(), document.baseDepth.get(), document.baseMaterial.get()})
        if (plane) plane->clearChanged();
    const Zuv::SharedInterlock reading(document.layerInterlock);
    for (DocumentLayer& layer : document.layers) {
        layer.forEachPlane([](TileBitmap& plane) { plane.clearChanged(); });
        layer.changed = true;
    }
}

}  // namespace

// Adds margins on the four sides, or cuts off where they are negative: 100 columns with left -10
// and right 20 become 110. New planes are built beside the old ones and only then put in their
// place.
int VumoDocument::extendCanvas(int left, int right, int top, int bottom, bool pageGrows) try {
    // Summed in 64 bits, so that sizes beyond int reach the check below instead of wrapping:
    // 2000000000 + 200000000 is more than 2147483647 and is refused.
    const std::int64_t newWidth = std::int64_t(width()) + left + right;
    const std::int64_t newHeight = std::int64_t(height()) + top + bottom;
    constexpr int largest = std::numeric_limits<int>::max();
    if (floatingCutouts && !floatingCutouts->isEmpty()) return NotStorable;
    if (newWidth < 1 || newHeight < 1 || newWidth > largest || newHeight > largest) return NotStorable;
    if (isCubeMap() && !FitsCubeMap(int(newWidth), int(newHeight))) return NotStorable;

    // All that can fail for lack of memory comes before the first change.
    const TileGeometry grid{int(newWidth), int(newHeight)};
    // Both ends belong to the extent: an image 100 wide with a left margin of 10 covers columns 10
    // to 109.
    const Zuv::IntExtent placement({left, top}, {left + width() - 1, top + height() - 1});
    auto colour = moved(baseColour, grid, placement, true);
    auto depth = moved(baseDepth, grid, placement, true);
    auto material = moved(baseMaterial, grid, placement, false);
    std::vector<DocumentLayer> newLayers;
    {
        const Zuv::SharedInterlock reading(layerInterlock);
        newLayers = layers;
    }
    // A base depth that is the same everywhere stays so, margins included. A value here means
    // there is a baseDepth, so depth isn't null.
    if (const auto only = pageGrows ? onlyValueOf(baseDepth.get()) : std::nullopt) depth->fill(*only);
    for (DocumentLayer& layer : newLayers) {
        // Asked before the planes are moved, as unfilled margins could make a uniform plane look
        // mixed. A layer counts as a page only if its mask is 255 throughout; with a single depth,
        // too, it grows along with the canvas.
        const bool isPage = pageGrows && onlyValueOf(layer.depthMask.get()) == 255;
        const auto onlyDepth = isPage ? onlyValueOf(layer.depth.get()) : std::nullopt;
        layer.colour = moved(layer.colour, grid, placement, false);
        layer.depth = moved(layer.depth, grid, placement, false);
        layer.depthMask = moved(layer.depthMask, grid, placement, false);
        layer.material = moved(layer.material, grid, placement, false);
        layer.materialMask = moved(layer.materialMask, grid, placement, false);
        if (onlyDepth) {
            layer.depth->fill(*onlyDepth);
            layer.depthMask->fill(255);
        }
        layer.changed = true;
    }

    detachTools();
    // Kept for the camera below, whose pixel size comes from the old extent.
    const int oldWidth = width(), oldHeight = height();
    resizeTileFlags(int(newWidth), int(newHeight));
    baseColour = colour;
    baseDepth = depth;
    baseMaterial = material;
    {
        // Readers are shut out just for the swap. The old layers end up in newLayers and are let
        // go when the function returns, outside the interlock.
        const Zuv::ExclusiveInterlock writing(layerInterlock);
        layers.swap(newLayers);
    }
    // These still have the old size.
    compositeColour = nullptr;
    compositeDepth = nullptr;
    compositeMaterial = nullptr;

    // The camera sees as much more as the margins hold.
    ProjectionParams params = camera;
    // The size of a pixel in the camera's window stays as it was. A window from -1 to 1 over 100
    // columns has 0.02 for each, so 50 more on the left move its minimum to -2. The top margin
    // moves windowMinimum.y and the bottom one windowMaximum.y; the sign of pixelHeight makes both
    // go outwards.
    const double pixelWidth = (params.windowMaximum.x - params.windowMinimum.x) / oldWidth;
    const double pixelHeight = (params.windowMinimum.y - params.windowMaximum.y) / oldHeight;
    params.windowMinimum.x -= left * pixelWidth;
    params.windowMaximum.x += right * pixelWidth;
    params.windowMinimum.y += top * pixelHeight;
    params.windowMaximum.y -= bottom * pixelHeight;
    setProjectionParams(params);
    // With this set, recordRun keeps the document modified even when undo is back at the saved
    // state.
    changedBeyondUndo = true;
    return prepareForEditing();
} catch (const std::bad_alloc&) {
    return NoMemory;
}

int VumoDocument::runOperation5() {
    const int status = DoDocumentOperation(paintingState, DocumentOperation::Revert);
    // Done whether or not the operation succeeded, as is hiding the progress window.
    forgetChanges(*this);
    if (status == 0 && filePath.empty() && creation.source == NewDocumentParams::Picture)
        NoteLastingChange(*this);
    HideProgressWindow();
    return status;
}

void VumoDocument::changeImageExtent() {
    EndPointPick(0);
    UserDialogue& user = UserDialogue::current();
    // extendCanvas refuses floating cutouts too, but only with a status. Here the user learns of
    // it before filling in the margins.
    if (floatingCutouts && !floatingCutouts->isEmpty()) {
        user.alertMessage(HasCutoutsMessage, AlertKind::Caution);
        return;
    }
    CanvasMargins margins;
    if (!user.askImageExtent(*this, margins)) return;
    if (!user.alertMessage(ConfirmExtentMessage, AlertKind::CautionWithCancel)) return;
    DoDocumentOperation(paintingState, DocumentOperation::ExtendCanvas, margins);
    forgetChanges(*this);
}
