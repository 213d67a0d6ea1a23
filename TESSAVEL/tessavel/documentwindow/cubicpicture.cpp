/*
 * Keeps a panorama's picture in a backing store with one pixel per view point, refines it once
 * things are quiet, and prints it. A change enters through invalidate(), which forgets outdated
 * tiles, finds the affected rectangle with viewRect() and either renders it or sets isStale, so
 * that drawContent() renders everything. All rendering goes through drawCubic(), which delivers
 * rows to drawRun(). The fine picture replaces the store on the screen only when it is complete.
 */
#include <chrono>
#include <cmath>

#include "platform/devicescale.h"
#include "tessavel/documentwindow/maccubicview.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/printedpicture.h"
#include "tessavel/panels.h"
#include "toolkit/progress.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/multifill/runflags.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

// The panorama on the screen and on paper.

using namespace Platform;

namespace {

constexpr double Rest = 0.2;  // seconds without a change before the picture gets finer

// Extents include their last pixel, hence the -1 on both sides.
FaceRects allFaces(const VumoDocument& document) {
    return FaceRects(document).plus({{0, 0}, {document.width() - 1, document.height() - 1}});
}

}  // namespace

// A few rows at a time, so that the view can be turned meanwhile.
void MacCubicView::sharpen() {
    // While a view is active or progress shows, the work is put off by another Rest.
    if (GetActiveView() || IsProgressActive()) return sharpenTimer.fireIn(Rest);
    if (!fine) {
        const Rect room = contentView().bounds();
        fine = std::make_unique<FinePicture>(*this, Size{room.width, room.height}, screenScale,
                                             double(currentZoom.num) / currentZoom.den);
    }
    // The clock is read only between batches of rows, so one slow batch can overrun the 8
    // milliseconds. What is left waits for the timer, which gives other events their turn.
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(8);
    while (!fine->isComplete() && std::chrono::steady_clock::now() < end)
        fine->renderSome(document(), displayMode());
    if (!fine->isComplete()) return sharpenTimer.fireIn(0);
    contentView().invalidate();
}

void MacCubicView::drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle&) {
    store->copyPixels(pixels, x, y, count, 1, count);
}

void MacCubicView::render(const Rect& part) {
    smooth = true;
    GetPrefAntiAlias(smooth);
    // The right and bottom edges become inclusive pixels: a part from 0 with width 100 covers
    // pixels 0 to 99.
    document().drawCubic(*this, displayMode(), allFaces(document()),
                         {{int(part.x), int(part.y)}, {int(part.right()) - 1, int(part.bottom()) - 1}});
}

// Each changed face rectangle is grown, turned into a polygon of directions, clipped to the view
// and projected. The result covers all faces together, and is empty when none of them can be seen.
Rect MacCubicView::viewRect(const FaceRects& region) const {
    const Rect room = contentView().bounds();
    // These work before the division by z. The third one, for instance, is zero where x / z equals
    // the room's width: with a width of 800, x = 1600 and z = 2 lie just on the right edge.
    const Zuv::Plane edges[] = {{{0, 0, 1}, {}},
                                {{1, 0, 0}, {}},
                                {{-1, 0, room.width}, {}},
                                {{0, 1, 0}, {}},
                                {{0, -1, room.height}, {}}};
    // Blending mixes neighbours on a face, and so many of them when the picture is small.
    const double margin = 1.5 * std::max(1.0, double(currentZoom.den) / currentZoom.num);
    Zuv::Extent<2> touched;
    for (int face = 0; face < region.count(); ++face) {
        if (region[face].isEmpty()) continue;
        // Faces lie side by side. With a size of 1000, face 2 covers x from 2000 to 2999, and the
        // clamping keeps the margin from reaching into its neighbour, which may lie elsewhere in
        // the view.
        const double start = face * faceSize, last = faceSize - 1;
        const Zuv::Point<2> a{std::max(region[face].min.x - margin, start),
                              std::max(region[face].min.y - margin, 0.0)},
            b{std::min(region[face].max.x + margin, start + last),
              std::min(region[face].max.y + margin, last)};
        ViewPolygon outline;
        for (const Zuv::Point<2>& corner : {a, {b.x, a.y}, b, {a.x, b.y}})
            outline.push_back(seen(CubePixelToDirection(faceSize, corner)));
        for (const Zuv::Plane& edge : edges) outline = ClipPolygonToPlane(outline, edge, false);
        for (const Seen& p : outline) touched |= Zuv::Point<2>{p.x / p.z, p.y / p.z};
    }
    if (touched.isEmpty()) return {};
    const double x = std::floor(touched.min.x), y = std::floor(touched.min.y);
    constexpr int margins = 2;  // for rounding, and for smoothing between the screen's pixels
    // Rounded outwards first: 10.3 to 20.6 becomes 10 to 21, and with the margins 8 to 23.
    return Rect{x, y, std::ceil(touched.max.x) - x, std::ceil(touched.max.y) - y}
        .inset(-margins, -margins)
        .intersected(room);
}

void MacCubicView::invalidate(const FaceRects& region, bool deferred) {
    if (MultiFillSuspendDrawing || region.isEmpty() || stroke.gathersChange(region)) return;
    // Single tiles can be forgotten only while the faces still have the size this view was set up
    // for; otherwise show() starts again.
    if (faceSize == document().height())
        tiles.forget(region);
    else
        show(currentZoom, false);  // it has become another one
    // Has to come before renderAgain(), which would otherwise use tiles from before the change.
    if (fine) fine->forget(region);
    const Rect changed = viewRect(region);
    if (!changed.empty()) {
        const bool isBusy = IsProgressActive();
        // A half-finished fine picture would mix rows from before and after the change, so it
        // starts over. If the whole view has changed, rendering it again in one go would lose the
        // benefit of small steps.
        if (isBusy || changed == contentView().bounds() || (fine && !fine->isComplete())) fine.reset();
        if (fine) fine->renderAgain(document(), displayMode(), changed);
        // With a fine picture kept up to date, the coarse store is left behind; the flag remembers
        // that until the store is needed again.
        isStale |= isBusy || fine;
        if (!isStale) render(changed);  // else the next drawing renders everything
        deferred || isBusy ? contentView().invalidate(changed) : contentView().draw(changed);
    }
    InvalidateNavigator();
}

void MacCubicView::drawContent(Context& context, const Area& part) {
    const Rect room = contentView().bounds();
    const int width = int(std::ceil(room.width)), height = int(std::ceil(room.height));
    // A new store has no picture yet, so it must be rendered completely. Fractions round up: 640.5
    // points need 641 pixels.
    if (!store || store->width() != width || store->height() != height) {
        store = BackingStore::create(width, height);
        isStale = true;
    }
    screenScale = deviceScale(context);
    if (fine && fine->scale != screenScale) fine.reset();
    context.setInterpolation(Interpolation::High);
    // Returns without touching isStale, as the store has not been brought up to date here.
    if (fine && fine->isComplete()) {
        context.fillRect(part.bounds(), checkerboard);
        return fine->draw(context);
    }
    // At one pixel per point the store is already as fine as the screen, and no timer is started.
    if (!fine && screenScale > 1) sharpenTimer.fireIn(Rest);
    if (std::exchange(isStale, false)) render({0, 0, double(width), double(height)});
    context.fillRect(part.bounds(), checkerboard);
    context.drawImage({0, 0, double(width), double(height)}, store->createImage());
}

// ---- On paper

namespace {

class CubicPrinter : public CubicDrawable {
public:
    // Takes over the view shown, but with a scale of 1 and a size of its own; the rows go into the
    // picture instead of a store.
    CubicPrinter(const CubicDrawable& shown, int width, int height)
        : CubicDrawable(shown, width, height, 1), picture(width, height) {}

    void drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle&) override {
        picture.put(x, y, count, pixels);
    }

    PrintedPicture picture;
};

}  // namespace

// What the window shows, as fine as the document is.
void MacCubicView::printPage(Context& context, const Rect& page) {
    const Zuv::IntExtent all = visibleRect();
    if (all.isEmpty()) return;
    // The maximum is inclusive, so a last column of 1999 means a width of 2000.
    const int width = all.max.x + 1, height = all.max.y + 1;
    // The smaller ratio makes both sides fit, and the rest is split evenly. A picture of 1200 by
    // 800 on a page of 600 by 800 is halved to 600 by 400 and starts 200 from the top.
    const double enlarged = std::min(page.width / width, page.height / height);
    CubicPrinter printer(*this, width, height);
    document().drawCubic(printer, displayMode(), allFaces(document()), all);
    printer.picture.draw(context, {(page.width - width * enlarged) / 2, (page.height - height * enlarged) / 2,
                                   width * enlarged, height * enlarged});
}
