/*
 * Keeps a rendered copy of a flat document in a backing store, draws the window from it, and
 * renders afresh for the printer. A change enters through invalidate, which renders what is in
 * sight and marks other tiles as waiting; drawContent catches up on those in sight before it makes
 * an image. While render runs, drawFlat hands the pixels back through drawBlock. The store must
 * match the document's size, so hasStore has to be asked before it is used.
 */
#include <algorithm>
#include <cmath>

#include "platform/devicescale.h"
#include "tessavel/documentwindow/macnormalview.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/printedpicture.h"
#include "tessavel/panels.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/multifill/runflags.h"
#include "tvlmain/preferences/preferences.h"

// From the document's pixels to the screen and to paper.

using namespace Platform;

// ---- The document's pixels

Zuv::IntExtent MacNormalView::wholePicture() const {
    const int width = document().width(), height = document().height();
    return width > 0 && height > 0 ? Zuv::IntExtent({0, 0}, {width - 1, height - 1}) : Zuv::IntExtent();
}

// A store of another size belongs to what the document was before.
bool MacNormalView::hasStore() {
    if (store && (store->width() != document().width() || store->height() != document().height()))
        store = nullptr;
    return bool(store);
}

void MacNormalView::drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                              const TileHandle& tile) {
    // Set before needsCopy is asked, so that a block that needs no copy still tells render that
    // there was something to show.
    isBlank = false;
    if (!store->needsCopy(document().tileGeometry(), x, y, width, height, tile)) return;
    if (tile)
        blocks.push_back({pixels, x, y, width, height, rowLength, tile});
    else
        store->copyPixels(pixels, x, y, width, height, rowLength);
}

void MacNormalView::render(const Zuv::IntExtent& region) {
    // What counts is the step from something to nothing. drawContent sets isBlank before its first
    // render, so a channel that is missing from the start doesn't replace the new store and ask
    // for yet another redraw.
    const bool wasBlank = std::exchange(isBlank, true);
    document().drawFlat(*this, displayMode(), region, region);
    store->copyBlocks(std::exchange(blocks, {}));
    // The document hasn't got the channel, or no longer: then nothing else is to be seen in its place.
    if (isBlank && !wasBlank) {
        store = BackingStore::create(document().width(), document().height());
        redrawContent();
    }
}

// Of large pictures, most may be out of sight: that waits until it is scrolled there.
void MacNormalView::renderWaiting() {
    const TileGeometry& grid = document().tileGeometry();
    Zuv::IntExtent inSight;
    if (waiting.size() == std::size_t(grid.tileCount()))
        ForEachBlock(grid, visibleRect(), [&](const TileArea& part, int) {
            const int tile = grid.tileAt(part.x, part.y);
            // The waiting tiles are joined into one extent, so those between them are rendered
            // along with them.
            if (waiting[std::size_t(tile)]) inSight |= grid.extent(tile);
            waiting[std::size_t(tile)] = false;
            return true;
        });
    if (!inSight.isEmpty()) render(inSight);
}

void MacNormalView::invalidate(const FaceRects& region, bool deferred) {
    if (MultiFillSuspendDrawing || region.isEmpty() || stroke.gathersChange(region)) return;
    // Under a progress bar, each look for the cancel key lets some drawing through.
    const bool isBusy = IsProgressActive();
    if (hasStore()) {  // else the next drawing renders everything
        // A change wholly in sight is rendered at once. Otherwise its tiles are marked and
        // renderWaiting takes the visible ones; under a progress bar even these wait for
        // drawContent.
        if (!isBusy && region[0].isInside(visibleRect())) {
            render(region[0]);
        } else {
            const TileGeometry& grid = document().tileGeometry();
            waiting.resize(std::size_t(grid.tileCount()));
            ForEachBlock(grid, region[0], [&](const TileArea& part, int) {
                return waiting[std::size_t(grid.tileAt(part.x, part.y))] = true;
            });
            if (!isBusy) renderWaiting();
        }
    }
    if (deferred || isBusy)
        contentView().invalidate(viewRect(region[0]));
    else
        contentView().draw(viewRect(region[0]));
    InvalidateNavigator();
}

void MacNormalView::discardBackingStore() {
    store = nullptr;
    redrawContent();
}

// ---- On the screen

Rect MacNormalView::viewRect(const Zuv::IntExtent& pixels) const {
    constexpr double margin = 1;  // smoothing mixes neighbours, at 1:1 those between the screen's pixels
    // The maximum pixel is included, so its far edge lies one pixel further on. At a scale of 0.5,
    // columns 3 to 4 cover 1.5 to 2.5 points; rounded outwards and with the margin that makes 0 to
    // 4, before the origin is added.
    const double left = std::floor(pixels.min.x * scale()) - margin,
                 top = std::floor(pixels.min.y * scale()) - margin,
                 right = std::ceil((pixels.max.x + 1.0) * scale()) + margin,
                 bottom = std::ceil((pixels.max.y + 1.0) * scale()) + margin;
    return Rect{origin.x + left, origin.y + top, right - left, bottom - top}.intersected(
        contentView().bounds());
}

// Pixels that are large enough to be seen one by one stay crisp.
Interpolation MacNormalView::interpolation(double enlarged) const {
    bool smooth = true, roughWhilePainting = false;
    GetPrefAntiAlias(smooth);
    GetPrefAntiAliasOptimise(roughWhilePainting);
    if (roughWhilePainting && GetActiveView() == this && !CutoutHost::current().isBusy()) smooth = false;
    return smooth && enlarged < 2 ? Interpolation::High : Interpolation::None;
}

void MacNormalView::drawContent(Context& context, const Area& part) {
    if (!hasStore()) {
        store = BackingStore::create(document().width(), document().height());
        isBlank = true;
        waiting.clear();
        render(wholePicture());
    }
    renderWaiting();
    const Rect area = part.bounds(),
               picture{double(origin.x), double(origin.y), double(shownLength(document().width())),
                       double(shownLength(document().height()))};
    if (!picture.contains(area)) {
        RgbPixel around;
        if (screenMode() != FullScreen) GetPrefBackgroundColour(around);
        context.setFillColour(Colour::fromRGB(around.red / 255.0, around.green / 255.0, around.blue / 255.0));
        context.fillRect(area);
    }
    context.save();
    context.clip(picture);
    // Counted in the screen's own pixels: 1:1 on a screen with two pixels to the point gives 2,
    // which interpolation already leaves crisp.
    const double enlarged = scale() * deviceScale(context);
    const Interpolation how = interpolation(enlarged);
    int halvings = 0;
    // Halves as long as a pixel of the smaller image covers no more than one of the screen's. At
    // 0.25 the products are 0.5, 1 and 2, so two halvings result; the 1e-9 lets the exact 1 pass
    // despite rounding.
    if (how == Interpolation::High)
        while (enlarged * (2 << halvings) < 1 + 1e-9) ++halvings;
    const Image image = store->createImage(halvings);
    const double pixel = scale() * (1 << halvings);  // of the image, in view points
    // Measured from the image and not from the picture, so that its pixels keep their exact size
    // when a side doesn't halve evenly. The clip cuts off what reaches beyond.
    const Rect whole{picture.x, picture.y, image.width() * pixel, image.height() * pixel};
    context.fillRect(whole, checkerboard);
    context.setInterpolation(how);
    context.drawImage(whole, image);
    context.restore();
}

// ---- On paper

namespace {

class NormalPrinter : public ScaledDrawable {
public:
    NormalPrinter(int width, int height) : picture(width, height) {}

    void drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                   const TileHandle&) override {
        for (int row = 0; row < height; ++row)
            picture.put(x, y + row, width, pixels + std::ptrdiff_t(row) * rowLength);
    }

    PrintedPicture picture;
};

}  // namespace

void MacNormalView::printPage(Context& context, const Rect& page) {
    const Zuv::IntExtent all = wholePicture();
    if (all.isEmpty()) return;
    const double width = document().width(), height = document().height();
    // The smaller ratio lets both sides fit. For 1200 by 800 pixels on a page of 600 by 800 it is
    // 0.5: the picture becomes 600 by 400 and starts 200 down.
    const double enlarged = std::min(page.width / width, page.height / height);
    NormalPrinter printer(document().width(), document().height());
    document().drawFlat(printer, displayMode(), all, all);
    printer.picture.draw(context, {(page.width - width * enlarged) / 2, (page.height - height * enlarged) / 2,
                                   width * enlarged, height * enlarged});
}
