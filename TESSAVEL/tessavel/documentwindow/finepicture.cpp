/*
 * Renders a panorama at the screen's full resolution into a store of its own, a few rows per call.
 * Both renderSome() and renderAgain() go through render(), and the rows come back in drawRun().
 * nextRow counts the finished rows from the top, and draw() scales the pixels back to points.
 */
#include "tessavel/documentwindow/finepicture.h"

#include <algorithm>
#include <cmath>

#include "platform/context.h"
#include "zuvvumo/facerects.h"

using namespace Platform;

// Rounded up, so that a part of a pixel at the edge is covered: 100.3 points at scale 2 need 201
// pixels.
static int pixelsFor(double length, double scale) { return int(std::ceil(length * scale)); }

FinePicture::FinePicture(const CubicDrawable& view, Size room, double itsScale, double zoom)
    : CubicDrawable(view, pixelsFor(room.width, itsScale), pixelsFor(room.height, itsScale), itsScale * zoom),
      scale(itsScale),
      store(BackingStore::create(pixelsFor(room.width, itsScale), pixelsFor(room.height, itsScale))) {
    // Midway between the first and last pixel: 100 points at scale 2 give 99.5, between 0 and 199.
    // The face transforms must be updated after the centre has moved.
    centre = {(room.width * scale - 1) / 2, (room.height * scale - 1) / 2};
    updateFaceTransforms();
}

static void render(CubicDrawable& picture, VumoDocument& document, int channel, const Zuv::IntExtent& part) {
    const Zuv::IntExtent all{{0, 0}, {document.width() - 1, document.height() - 1}};
    document.drawCubic(picture, channel, FaceRects(document).plus(all), part);
}

void FinePicture::renderSome(VumoDocument& document, int channel) {
    constexpr int atOnce = 8;
    // The last batch may be shorter: 20 rows are done as 0 to 7, 8 to 15 and 16 to 19.
    const int end = std::min(nextRow + atOnce, store->height());
    render(*this, document, channel, {{0, nextRow}, {store->width() - 1, end - 1}});
    nextRow = end;
}

void FinePicture::renderAgain(VumoDocument& document, int channel, const Rect& part) {
    const auto pixel = [this](double at, int count) {
        // The clamp keeps the far edge inside: at scale 2, a right edge of 100 points would be
        // pixel 200, but the last of 200 is 199.
        return std::clamp(int(std::floor(at * scale)), 0, count - 1);
    };
    render(*this, document, channel,
           {{pixel(part.x, store->width()), pixel(part.y, store->height())},
            {pixel(part.right(), store->width()), pixel(part.bottom(), store->height())}});
}

void FinePicture::drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle&) {
    store->copyPixels(pixels, x, y, count, 1, count);
}

void FinePicture::draw(Context& context) const {
    context.drawImage({0, 0, store->width() / scale, store->height() / scale}, store->createImage());
}
