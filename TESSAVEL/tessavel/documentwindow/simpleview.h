/*
 * Declares a view of a flat picture that adds two pieces of state to its base class: the picture's
 * origin in view coordinates and a buffer of rendered pixels. The scale isn't stored but worked
 * out from the zoom ratio at each call, so the two can't drift apart. Printing and automatic
 * scrolling have empty bodies here, so a call to either has no effect.
 */
#pragma once

#include <vector>

#include "tessavel/documentwindow/vumoview.h"
#include "tvlmain/document/drawable.h"

// Shows a flat document in the simplest way: all of it rendered, and copied to the window.
class SimpleView final : public VumoView, private ScaledDrawable {
public:
    SimpleView(MacVumoDocument& document, Platform::Window window) : VumoView(document, window) {}

    Zuv::Point<2> viewToPixel(const Zuv::Point<2>& point) const override;
    Zuv::Point<2> pixelToView(const Zuv::Point<2>& pixel) const override;
    Zuv::IntExtent visibleRect() const override;
    FaceRects visibleFaceRects() const override;
    void setZoom(ZoomRatio zoom, const Zuv::Point<2>* centre, bool resizeWindow, bool record) override;
    void zoomToRect(const Zuv::Point<2>& a, const Zuv::Point<2>& b) override;
    void zoomToFit(bool resizeWindow) override;
    void invalidate(const FaceRects& region, bool deferred) override;
    void discardBackingStore() override;
    void drawLine(Platform::Context&, PixelPoint, PixelPoint) override;
    void drawRect(Platform::Context&, PixelPoint, PixelPoint) override;
    void drawPolylines(Platform::Context&, PixelPoint offset,
                       const std::vector<std::vector<PixelPoint>>&) override;
    void printPage(Platform::Context&, const Platform::Rect&) override {}

private:
    void placeWindow() override;
    void drawContent(Platform::Context& context, const Platform::Area& part) override;
    void autoScroll(Platform::Point) override {}
    void dragScroll(Platform::Point from, Platform::Point to) override;
    void drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                   const TileHandle& tile) override;
    // The cast comes before the division, so a zoom of 1:2 gives 0.5 where a division of integers
    // would give 0.
    double scale() const { return double(zoom().num) / zoom().den; }
    void moveTo(const Zuv::Point<2>& centre);

    Zuv::Point<2> origin;  // of the picture, in the view
    std::vector<RgbaPixel> rendered;
};
