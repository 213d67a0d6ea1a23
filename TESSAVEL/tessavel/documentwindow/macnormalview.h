#pragma once

#include "tessavel/documentwindow/backingstore.h"
#include "tessavel/documentwindow/vumoview.h"
#include "zuvvumo/drawable.h"

// The view of a flat document: the whole picture at some zoom, scrolled by the bars, and in the middle when
// there is room. It keeps all of the picture in document pixels; scrolling and zooming only draw that anew.
class MacNormalView final : public VumoView, private ScaledDrawable {
public:
    MacNormalView(MacVumoDocument& document, Platform::Window window);

    // ---- Where the picture lies (macnormalview.cpp). A whole pixel position is the pixel's middle.

    Zuv::Point<2> viewToPixel(const Zuv::Point<2>& point) const override;
    Zuv::Point<2> pixelToView(const Zuv::Point<2>& pixel) const override;
    Zuv::IntExtent visibleRect() const override;
    FaceRects visibleFaceRects() const override;
    void setZoom(ZoomRatio zoom, const Zuv::Point<2>* centre, bool resizeWindow, bool record) override;
    void zoomToRect(const Zuv::Point<2>& a, const Zuv::Point<2>& b) override;
    void zoomToFit(bool resizeWindow) override;
    void layoutControls() override;

    // ---- The picture (flatpicture.cpp)

    void invalidate(const FaceRects& region, bool deferred) override;
    void discardBackingStore() override;
    void printPage(Platform::Context& context, const Platform::Rect& page) override;

    // ---- Outlines over it (flatoverlay.cpp)

    void drawLine(Platform::Context&, PixelPoint, PixelPoint) override;
    void drawLine3d(Platform::Context&, const Zuv::Point<3>&, const Zuv::Point<3>&) override;
    void drawBezier3d(Platform::Context&, const std::array<Zuv::Point<3>, 4>&) override;
    void drawPolylines(Platform::Context&, PixelPoint offset,
                       const std::vector<std::vector<PixelPoint>>&) override;
    void drawBezierChain(Platform::Context&, PixelPoint offset, std::span<const PixelPoint>) override;
    void drawRect(Platform::Context&, PixelPoint, PixelPoint) override;
    Camera cameraTransform() const override;

private:
    void placeWindow() override;
    // A new picture shows whole until the user decides otherwise, also when the workspace gets smaller: some
    // desktops do that right after the start.
    void keepWhole();
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void autoScroll(Platform::Point mouse) override;
    Platform::Point zoomAbout(Platform::Point where, ZoomRatio zoom) override;
    void dragScroll(Platform::Point from, Platform::Point to) override;

    double scale() const { return double(currentZoom.num) / currentZoom.den; }
    // In view points. The last one is left out when only a part of it would show.
    int shownLength(int pixels) const;
    double scrollRange(double room, int pixels) const;  // in pixels; negative when there is room left
    Zuv::Point<2> centrePixel() const;
    void scrollTo(const Zuv::Point<2>& centre);
    void scrollByPart(Platform::Control bar, int part);

    void drawContent(Platform::Context& context, const Platform::Area& part) override;
    void drawLockDisplay(Platform::Context& context) override;
    void drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                   const TileHandle& tile) override;
    void render(const Zuv::IntExtent& region);
    void renderWaiting();
    bool hasStore();
    Zuv::IntExtent wholePicture() const;
    Platform::Rect viewRect(const Zuv::IntExtent& pixels) const;  // all points that they have a part in
    // For pixels that take so many of the screen's along each side.
    Platform::Interpolation interpolation(double enlarged) const;

    using Curve = std::array<Zuv::Point<2>, 4>;
    void addClippedLine(Platform::Context&, const Zuv::Point<2>& from, const Zuv::Point<2>& to) const;
    void addBezier(Platform::Context&, const Curve& curve, int depth) const;
    void addBezier3d(Platform::Context&, const std::array<Zuv::Point<3>, 4>& curve, int depth) const;

    std::optional<ZoomRatio> firstZoom;  // as long as the user hasn't changed the window
    PixelPoint origin;  // the picture's upper left corner in the view; negative when scrolled
    Zuv::Handle<BackingStore> store;
    bool isBlank = true;                      // nothing was rendered into the store yet
    std::vector<BackingStore::Block> blocks;  // on their way there
    std::vector<bool> waiting;                // by tile: has changed out of sight, and isn't rendered yet
};
