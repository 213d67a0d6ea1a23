#pragma once

#include <memory>

#include "tessavel/documentwindow/backingstore.h"
#include "tessavel/documentwindow/finepicture.h"
#include "tessavel/documentwindow/vumoview.h"
#include "zuvvumo/cubicdrawable.h"

// The view of a panorama: what somebody sees who stands in the middle of the cube and looks around. It keeps
// what shows at present, and renders that anew when he turns or zooms.
class MacCubicView final : public VumoView, public CubicDrawable {
public:
    MacCubicView(MacVumoDocument& document, Platform::Window window);

    // ---- Where it looks (maccubicview.cpp)

    Zuv::Point<2> viewToPixel(const Zuv::Point<2>& point) const override;
    // Far outside the view for what lies behind.
    Zuv::Point<2> pixelToView(const Zuv::Point<2>& pixel) const override;
    Zuv::IntExtent visibleRect() const override;  // as many pixels as show, but no particular ones
    FaceRects visibleFaceRects() const override;
    // Ahead in the cube map's camera frame, and how far from there it is to the view's left edge.
    Zuv::Vector<3> viewDirection(Zuv::Angle& toEdge) const override;

    ZoomRatio minZoom() const override;
    void setZoom(ZoomRatio zoom, const Zuv::Point<2>* pixel, bool resizeWindow, bool record) override;
    void zoomToRect(const Zuv::Point<2>& a, const Zuv::Point<2>& b) override;
    void layoutControls() override;

    // ---- The picture (cubicpicture.cpp)

    void invalidate(const FaceRects& region, bool deferred) override;
    void printPage(Platform::Context& context, const Platform::Rect& page) override;

    // ---- Outlines over it, in perspective (cubicoverlay.cpp)

    void drawLine(Platform::Context&, PixelPoint, PixelPoint) override;
    void drawLine3d(Platform::Context&, const Zuv::Point<3>&, const Zuv::Point<3>&) override;
    void drawBezier3d(Platform::Context&, const std::array<Zuv::Point<3>, 4>&) override;
    // These two lie on a plane across the way to the offset, as large there as on a face's middle.
    void drawPolylines(Platform::Context&, PixelPoint offset,
                       const std::vector<std::vector<PixelPoint>>&) override;
    void drawBezierChain(Platform::Context&, PixelPoint offset, std::span<const PixelPoint>) override;
    void drawRect(Platform::Context&, PixelPoint, PixelPoint) override;  // its sides are level and upright
    Camera cameraTransform() const override;

private:
    void placeWindow() override;
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void autoScroll(Platform::Point mouse) override;
    Platform::Point zoomAbout(Platform::Point where, ZoomRatio zoom) override;
    void dragScroll(Platform::Point from, Platform::Point to) override;

    // Turning. Nothing shows it until `show`.
    void turnTo(const Zuv::Vector<3>& direction);
    void turnTo(double heading, double elevation);  // radians; to the left and up
    // The direction then shows at that point of the view, as near as a level horizon allows.
    void turnTo(const Zuv::Vector<3>& direction, Platform::Point where, ZoomRatio zoom);
    void turnBy(double fieldsToTheRight, double fieldsUp);  // in widths and heights of the view
    bool turnByKey(char32_t character, bool sideways);      // false when the key doesn't turn it
    double heading() const;
    double elevation() const;
    Zuv::Vector<3> target() const;  // of the document's camera; straight ahead when it has none
    void lookAtTarget();
    ZoomRatio permitted(ZoomRatio zoom) const;
    void show(ZoomRatio zoom, bool record);
    double focalLengthAt(ZoomRatio zoom) const;
    void updateGeometry();  // after the zoom, the direction or the size

    void drawContent(Platform::Context& context, const Platform::Area& part) override;
    void drawLockDisplay(Platform::Context& context) override;
    void drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle& tile) override;
    void render(const Platform::Rect& part);
    Platform::Rect viewRect(const FaceRects& region) const;  // all points that it has a part in

    // A point of the view as (x·z, y·z, z): a line before the eye stays one. Behind the eye z is negative.
    using Seen = Zuv::Point<3>;
    Seen seen(const Zuv::Vector<3>& way) const;  // in the cube map's camera frame
    Seen seen(const Zuv::Point<3>& world) const;
    Zuv::Vector<3> rayAt(const Zuv::Point<2>& point) const;
    Zuv::Vector<3> pixelRay(PixelPoint pixel) const;                   // of unit length
    std::array<Zuv::Vector<3>, 3> pixelPlane(PixelPoint pixel) const;  // its middle, a pixel across and down
    void addLine(Platform::Context&, const Seen& from, const Seen& to) const;
    void addBezier(Platform::Context&, const std::array<Seen, 4>& curve, int depth) const;

    Zuv::Handle<BackingStore> store;  // as large as the view
    bool isStale = true;              // another picture must be rendered before it is shown

    // On screens with more pixels than points: the same as fine as they are. It takes longer, and so is made
    // once the view rests.
    std::unique_ptr<FinePicture> fine;
    double screenScale = 1;
    Platform::Timer sharpenTimer{[this] { sharpen(); }};
    void sharpen();

    bool isPlaced = false;
};
