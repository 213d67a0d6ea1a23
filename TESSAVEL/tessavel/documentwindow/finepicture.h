#pragma once

#include "platform/geometry.h"
#include "tessavel/documentwindow/backingstore.h"
#include "tvlmain/document/document.h"
#include "zuvvumo/cubicdrawable.h"

namespace Platform {
class Context;
}

// What a panorama's view shows, with a pixel for each of the screen's where those are smaller than the view's
// points. It takes longer than the view's own picture, and so is rendered a few rows at a time.
class FinePicture final : private CubicDrawable {
public:
    // Scale: how many of the screen's pixels lie along a point. Zoom: how many points along a pixel.
    FinePicture(const CubicDrawable& view, Platform::Size room, double scale, double zoom);

    void renderSome(VumoDocument& document, int channel);
    bool isComplete() const { return nextRow == store->height(); }

    void forget(const FaceRects& region) { tiles.forget(region); }                      // it has changed
    void renderAgain(VumoDocument& document, int channel, const Platform::Rect& part);  // in points

    void draw(Platform::Context& context) const;

    const double scale;

private:
    void drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle& tile) override;

    const Zuv::Handle<BackingStore> store;
    int nextRow = 0;
};
