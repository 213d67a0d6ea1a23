#pragma once

#include <functional>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "platform/context.h"
#include "platform/control.h"
#include "platform/runloop.h"
#include "platform/window.h"
#include "tessavel/documentwindow/touchedarea.h"
#include "tessavel/documentwindow/viewstroke.h"
#include "tessavel/documentwindow/zoomhistory.h"
#include "tessavel/lockdisplay.h"
#include "toolkit/eventhandler.h"
#include "tvlmain/program.h"
#include "tvlmain/tools.h"
#include "zuvcore/handle.h"
#include "zuvvumo/strokepoint.h"

class CFloatingCutoutItem;
class MacVumoDocument;

// The window of a document: the picture with its scroll bars, the status bar below it, and above the picture
// an overlay in which tools draw their outlines. MacNormalView and MacCubicView say how the picture lies in
// it. Positions in the view count from the corner of the content view, where the picture shows.
class VumoView : public VumoViewBase, public EventHandler, public Zuv::Handlable {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 6, 8, 9};  // of its interface file

    ~VumoView() override;

    Platform::Window window() const { return ownWindow; }
    Platform::View contentView() const { return content; }
    MacVumoDocument& macDocument() const { return *shownDocument; }
    VumoDocument& document() const final;

    // ---- Zoom and channel

    PixelPoint pixelAt(Platform::Point where) const;  // the one under a point of the view
    bool isInPicture(PixelPoint pixel) const;

    ZoomRatio zoom() const final { return currentZoom; }
    ZoomRatio maxZoom() const { return {16, 1}; }
    virtual ZoomRatio minZoom() const { return {1, 16}; }
    // Brings the ratio into the limits. The centre is a pixel of the picture; null keeps the present one.
    virtual void setZoom(ZoomRatio zoom, const Zuv::Point<2>* centre, bool resizeWindow, bool record) = 0;
    virtual void zoomToRect(const Zuv::Point<2>& a, const Zuv::Point<2>& b) = 0;  // pixels
    virtual void zoomToFit(bool /*resizeWindow*/) {}
    void zoomIn(bool twice, const Zuv::Point<2>* centre = nullptr);
    void zoomOut(bool halve, const Zuv::Point<2>* centre = nullptr);
    void zoomBack();  // through the history, and forward again
    void zoomForward();
    const ZoomHistory& zoomHistory() const { return history; }

    int displayMode() const final { return channel; }
    void setDisplayMode(int mode);  // doesn't redraw: see invalidateAll

    // ---- Redrawing

    void invalidateAll();                    // has the whole document rendered anew
    void invalidateForChange(int channels);  // the same if it shows one of them, or when none is named
    void redrawContent() final;              // from what is rendered
    void redrawOverlay() final;              // call it too when the picture has moved: outlines follow it
    virtual void discardBackingStore() {}    // the next drawing renders everything

    // ---- The window

    enum ScreenMode { Normal = 0, Maximised = 1, FullScreen = 2 };
    ScreenMode screenMode() const { return mode; }
    void setScreenMode(ScreenMode mode, bool force = false);  // SetViewScreenMode also sees to the menu bar
    void cycleScreenMode();
    // Puts scroll bars, status bar and content view in their places. Views that keep something by the size of
    // the content view extend it.
    virtual void layoutControls();
    Zuv::IntExtent contentBounds() const final;
    void refreshStatus(const PixelPoint* mouse);  // null: the mouse isn't over the picture
    void refreshZoomStatus();
    void showPosition(const std::wstring& text);  // or any message in its place
    void pageSetup();  // these two ask in a sheet on the window, and return at once
    void print();
    // Draws the picture as large as the page allows, in the middle. y grows downwards from the page's corner.
    virtual void printPage(Platform::Context& context, const Platform::Rect& page) = 0;

    // ---- What the user is doing in it

    ViewStroke stroke{*this};
    bool cancelInteraction();  // a pick, a stroke or any other drag; false when there was none
    void cancelOrLeaveFullScreen();
    void modifiersChanged(std::uint32_t modifiers);  // also when the space bar goes down or up
    void mouseLeft();
    bool isUnderMouse() const;  // beside scroll bars, title and status bar
    void repeatPoint(int milliseconds) final { stroke.repeatPoint(milliseconds); }
    bool canReapply() const;
    void reapplyLastOperation();
    // The floating cutout there, or null.
    Zuv::Handle<CFloatingCutoutItem> cutoutAt(Platform::Point where) const;

    // ---- Drawing in the overlay (see VumoViewBase)

    void drawBox3d(Platform::Context&, const std::array<Zuv::Point<3>, 8>& corners) final;
    void drawSquareMarker(Platform::Context&, PixelPoint) final;
    void drawDiamondMarker(Platform::Context&, PixelPoint) final;
    void drawColouredLine(Platform::Context&, RgbPixel, PixelPoint, PixelPoint) final;
    void drawInColour(Platform::Context&, RgbPixel, const std::function<void()>& draw) final;
    void drawDashedLine(Platform::Context&, PixelPoint, PixelPoint) final;
    void drawDashedLine3d(Platform::Context&, const Zuv::Point<3>&, const Zuv::Point<3>&) final;
    void drawDashedBezier3d(Platform::Context&, const std::array<Zuv::Point<3>, 4>&) final;
    void drawPicture(Platform::Context&, const Zuv::IntExtent& part,
                     const std::function<Platform::Image()>& picture) final;
    // Over the whole content view; the pixels say which part of it isn't transparent.
    void drawOverlayImage(Platform::Context&, const Zuv::IntExtent& pixels, const Platform::Image& image);
    void strokeOverlayPath(Platform::Context&);

    // Gives a new window its place and the picture its first zoom.
    virtual void placeWindow() = 0;

protected:
    // The window is one made from the interface file, without handlers yet.
    VumoView(MacVumoDocument& document, Platform::Window window);

    // The usual place of a new window: beside the palettes, a little off the last one. A size of 0 takes all
    // the room there is. Ends with zoomToFit.
    void placeNewWindow(int width, int height);

    // Draws the part of the content view. The background behind transparent pixels is the checkerboard.
    virtual void drawContent(Platform::Context& context, const Platform::Area& part) = 0;
    virtual void drawLockDisplay(Platform::Context&) = 0;
    // A step towards the mouse when that has left the content view.
    virtual void autoScroll(Platform::Point mouse) = 0;
    // What shows there stays there. Returns where it is now: at a picture's edge it can't stay.
    virtual Platform::Point zoomAbout(Platform::Point where, ZoomRatio zoom) = 0;
    // The hand has pulled the picture from one point of the view to the other.
    virtual void dragScroll(Platform::Point from, Platform::Point to) = 0;

    // Extended by views with keys and commands of their own, which pass on all else.
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    // To be called when the picture lies elsewhere in the view: outlines follow it, and what is under the
    // mouse has changed.
    void pictureMoved();

    void recordZoom(const ZoomHistory::Entry& entry);
    void recordCurrentZoom();  // with the pixel in the middle of the content view

    ZoomRatio currentZoom;  // written by setZoom alone
    Platform::Control horizontalBar, verticalBar;
    const Platform::Image checkerboard;  // 16 by 16

    TouchedArea overlayTouches;  // where the overlay shows something: whoever draws there adds to it
    Zuv::IntExtent overlayClip;  // the part that is being drawn, with a margin: lines may be cut to it
    PixelPoint overlayPixel;     // under the mouse, when the overlay was last marked for redrawing
    LockDisplay locks;           // what they let through there
    // Where a stroke has ended: until the mouse moves on, what it painted shows without the locks over it.
    std::optional<PixelPoint> paintedPixel;

private:
    friend Zuv::Handle<VumoView> CreateDocumentView(MacVumoDocument& document);
    friend class MacVumoDocument;

    void start();  // once it is complete
    void showTitle();

    // ---- Mouse and keys (viewmouse.cpp)

    struct Mouse {
        Platform::Point where;
        std::uint32_t modifiers = 0;
        int button = 1;
        float pressure = 1;
        bool opensMenu() const;  // the right button, or what stands for it
    };
    // What held keys make of the present tool.
    enum class Held { Nothing, Sample, Pan, ZoomIn, ZoomOut };

    Platform::Status handleMouse(const Platform::Event& event);
    Platform::Status handleKey(const Platform::Event& event);
    void mouseDown(const Mouse& mouse);
    void mouseDragged(const Mouse& mouse);
    void mouseMoved(const Mouse& mouse);
    void mouseUp(const Mouse& mouse);
    bool turnWheel(Platform::Point where, int notches);
    Held effectiveMode(ToolMode& tool, std::uint32_t modifiers) const;
    void updateCursor(Held held, bool active);
    void letGoOfPicture(std::uint32_t modifiers);
    void zoomToFrame(const Zuv::Point<2>& from, const Mouse& mouse);
    bool cancelDrag();
    bool cancelStroke();
    void showPainted();  // in all of the document's windows

    // What the mouse does until its button goes up. Nothing: or it picks a point (Views().pick).
    struct PullsPicture {
        Platform::Point last;  // where the mouse was
    };
    struct FramesPart {  // with the zoom tool's rectangle, from that pixel
        Zuv::Point<2> start;
    };
    struct StrokeToCome {  // once the mouse moves
        Platform::Point pressed;
        StrokePoint first;
    };
    struct Paints {};
    using Drag = std::variant<std::monostate, PullsPicture, FramesPart, StrokeToCome, Paints>;
    Drag drag;
    // By hand or with the zoom tool. Whatever keys are pressed meanwhile, it goes on.
    bool movesPicture() const {
        return std::holds_alternative<PullsPicture>(drag) || std::holds_alternative<FramesPart>(drag);
    }
    bool comesToFront = false;  // by the press that follows

    // ---- Windows and commands (viewevents.cpp, viewcommands.cpp)

    Platform::Status handleContent(const Platform::Event& event);
    Platform::Status handleWindow(const Platform::Event& event);
    void watchEraser(const Platform::Event& event);
    Platform::Status processCommand(const Platform::Event& event);
    Platform::Status updateCommand(const Platform::Event& event);
    void nameUndo(Platform::Menu menu) const;
    void mouseEntered();
    static bool takeTextBeingTyped();  // of a cutout: its outline follows. False when nobody types one
    void windowClosed();
    void forgetWindow();  // so that nobody finds the view there any more

    // ---- Status bar and context menus

    enum class StatusField { None, Elsewhere, Channel, Material };
    StatusField statusFieldAt(Platform::Point where) const;
    void showContextMenu(Platform::Point where);
    void preparePictureMenu(Platform::Menu menu, Platform::Point where) const;
    std::wstring describePosition(PixelPoint pixel) const;
    void showMaterial(const PixelPoint* pixel);
    std::wstring materialShown;

    // ---- Overlay

    void findLocks(double mostSeconds);
    void findLocksAtRest();  // of the mouse: for a long search, and after the picture has changed
    Platform::Timer restTimer{[this] { findLocks(std::numeric_limits<double>::infinity()); }};

    void coverContent();  // brings the overlay to the content view's size
    void drawOverlayPart(Platform::Context& context, const Platform::Area& part);
    void drawOverlay(Platform::Context& context);
    void drawOutlines(Platform::Context& context);
    bool drawsHalo = false, onlyMeasures = false;
    bool markerPlace(Platform::Context& context, PixelPoint pixel, PixelPoint& place);
    template <class Draw>
    void drawApart(Platform::Context& context, Draw draw);

    const Zuv::Handle<MacVumoDocument> shownDocument;
    const Platform::Window ownWindow;
    Platform::Window overlay;
    Platform::View content;
    Platform::Control positionField, channelField, channelArrow, zoomField, materialArrow, materialField;
    bool menuIsOpen = false;
    ZoomHistory history;
    int channel = 1;
    ScreenMode mode = Normal;
    Platform::Bounds normalBounds;  // before it left the normal mode
};

// With ProgramEvent::ViewChanged: the view of the document that is in front now, or null.
inline constexpr Platform::Param<VumoView*> ViewParam{Platform::operator""_code("View", 4)};

// Tells every window which document is in front now. They look at it anew, and at the unit for lengths.
void BroadcastFrontView(VumoView* view);

// The view of a document window; null for any other window.
VumoView* GetWindowView(Platform::Window window);

// A view of the kind that the document's projection needs, in a window of its own. Null when it can't be
// made.
Zuv::Handle<VumoView> CreateDocumentView(MacVumoDocument& document);

std::wstring ZoomText(ZoomRatio zoom);  // for people to read

// Has all document windows show what the user wants to see in the status bar now.
void BroadcastStatusChange();
