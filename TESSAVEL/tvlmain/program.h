#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "toolkit/alerts.h"
#include "tvlmain/programpart.h"
#include "tvlmain/pseudocursor/pseudocursor.h"
#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvcore/transform.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/pixel.h"

// The engine's only way up: what it needs of the program around it. Each class below does nothing until the
// program installs its own, so that the engine also runs without any window.

namespace Platform {
class Context;
class Image;
}  // namespace Platform
class SettingsStore;
class TextureTool;
class VumoDocument;
struct CanvasMargins;

// View points for each image pixel: numerator / denominator.
struct ZoomRatio {
    int num = 1, den = 1;

    friend bool operator==(const ZoomRatio&, const ZoomRatio&) = default;
};

// A view of a document, in which tools draw outlines. Positions are pixels of the document or points of its
// world. Drawing adds to the context's current path, unless it says otherwise.
class VumoViewBase {
public:
    virtual ~VumoViewBase();  // ends a run that is under way in it

    virtual VumoDocument& document() const = 0;

    virtual Zuv::Point<2> viewToPixel(const Zuv::Point<2>& point) const { return point; }
    virtual Zuv::Point<2> pixelToView(const Zuv::Point<2>& pixel) const { return pixel; }
    virtual ZoomRatio zoom() const { return {}; }
    virtual int displayMode() const { return 1; }  // the Channel that it shows
    virtual Zuv::IntExtent visibleRect() const { return {}; }
    virtual FaceRects visibleFaceRects() const { return {}; }
    virtual Zuv::IntExtent contentBounds() const { return {}; }
    // Of a panorama: ahead in the cube map's camera frame, and how far from there it is to the view's left
    // edge.
    virtual Zuv::Vector<3> viewDirection(Zuv::Angle& toEdge) const {
        toEdge = Zuv::Angle::fromDegrees(45);
        return {0, 0, 1};
    }

    // Shows a changed part of the document: at once or, deferred, when there is time.
    virtual void invalidate(const FaceRects&, bool /*deferred*/) {}
    virtual void redrawContent() {}
    virtual void redrawOverlay() {}  // where the pseudo-cursor is drawn
    // For an applicator that gets a stroke point: the same one is to come again after so many milliseconds,
    // unless the mouse moves or is let go before.
    virtual void repeatPoint(int /*milliseconds*/) {}

    virtual void drawLine(Platform::Context&, PixelPoint, PixelPoint) {}
    virtual void drawLine3d(Platform::Context&, const Zuv::Point<3>&, const Zuv::Point<3>&) {}
    virtual void drawBox3d(Platform::Context&, const std::array<Zuv::Point<3>, 8>&) {}  // hidden edges dashed
    virtual void drawBezier3d(Platform::Context&, const std::array<Zuv::Point<3>, 4>&) {}
    virtual void drawPolylines(Platform::Context&, PixelPoint /*offset*/,
                               const std::vector<std::vector<PixelPoint>>&) {}
    // Curves through points 0 to 3, 3 to 6 and so on.
    virtual void drawBezierChain(Platform::Context&, PixelPoint /*offset*/, std::span<const PixelPoint>) {}
    virtual void drawRect(Platform::Context&, PixelPoint, PixelPoint) {}

    // These draw at once, after what the path held.
    virtual void drawSquareMarker(Platform::Context&, PixelPoint) {}
    virtual void drawDiamondMarker(Platform::Context&, PixelPoint) {}
    virtual void drawColouredLine(Platform::Context&, RgbPixel, PixelPoint, PixelPoint) {}
    virtual void drawInColour(Platform::Context&, RgbPixel, const std::function<void()>& draw) { draw(); }
    virtual void drawDashedLine(Platform::Context&, PixelPoint, PixelPoint) {}
    virtual void drawDashedLine3d(Platform::Context&, const Zuv::Point<3>&, const Zuv::Point<3>&) {}
    virtual void drawDashedBezier3d(Platform::Context&, const std::array<Zuv::Point<3>, 4>&) {}

    // An image over a part of the view, in its points. It is asked for when it is really needed.
    virtual void drawPicture(Platform::Context&, const Zuv::IntExtent& /*part*/,
                             const std::function<Platform::Image()>& /*picture*/) {}

    // For drawing solid things over the view: from the world to the eye, from there to the window (in
    // perspective after the division that PerspectiveTransform<3>() does), and how many times as deep as the
    // nearest point the farthest lies. The window's content spans -1 to 1 with y up; its depth is 0 at the
    // nearest and 1 at the farthest point.
    struct Camera {
        Zuv::UniformTransform<3> worldToEye;
        Zuv::NonUniformTransform<3> eyeToWindow;
        bool perspective = false;
        double depthRatio = 1;
    };
    virtual Camera cameraTransform() const { return {}; }
};

// What the mouse last pointed at.
struct PickedPoint {
    PixelPoint pixel;
    std::uint32_t depth = NoDepth;
    Zuv::Point<3> world;
};

// The mouse over documents, and their windows.
class DocumentWindows : public ProgramPart<DocumentWindows> {
public:
    virtual VumoViewBase* frontView() { return nullptr; }
    virtual void endPointPick(int /*reason*/) {}
    virtual PickedPoint pickedPoint() { return {}; }
    virtual Zuv::Plane pickedPlane() { return {}; }  // the surface there, or that of a floating cutout

    virtual void setToolCursor(int /*number*/) {}
    virtual void refreshCursorUnderMouse() {}
    virtual Zuv::Handle<PseudoCursor> pseudoCursor() { return {}; }
    // Drawn in the view under the mouse, except while IsPseudoCursorHidden (pseudocursor/hiding.h).
    virtual void setPseudoCursor(const Zuv::Handle<PseudoCursor>&) {}

    // Outlines of floating cutouts (CFloatingCutout::drawOutlines): in this view from now on, anew at each
    // call.
    virtual void requestCutoutOverlay(VumoViewBase&) {}
    virtual void flushCutoutOverlay() {}  // takes them off the screen
};

// Tools that keep something of a document after the user has turned to another one.
class DocumentUsers : public ProgramPart<DocumentUsers> {
public:
    virtual void releaseTextureDocument(const VumoDocument*) {}  // null: whichever it is
    virtual void dropFilterPreview(const VumoDocument&) {}
};

// The windows in which tools are set up, and the toolbox.
class ToolboxHost : public ProgramPart<ToolboxHost> {
public:
    // The state of the toolbox, and the settings of the panels that the store's fields select.
    virtual void loadToolboxState(const SettingsStore&) {}
    virtual void saveToolboxState(const SettingsStore&) {}
    virtual void loadToolPanels(const SettingsStore&) {}
    virtual void saveToolPanels(const SettingsStore&) {}
    virtual void applyToolPanels() {}  // has the tools take on what the panels hold
    virtual void loadCutoutPanel(const SettingsStore&) {}
    virtual void saveCutoutPanel(const SettingsStore&) {}

    virtual std::uint32_t styleFields() { return 0xFF; }          // that the present tool works with
    virtual TextureTool* texture() { return nullptr; }            // of the texture panel
    virtual std::wstring texturePath(const std::wstring& text) {  // "<<17>>" names a texture by its number
        return text;
    }
};

// Questions to the user, and what is shown while an operation runs. Texts are known by their numbers.
class UserDialogue : public ProgramPart<UserDialogue> {
public:
    virtual bool isQuiet() { return false; }  // for now nothing is to be reported
    // True when the user agrees.
    virtual bool alertText(const std::wstring& /*message*/, const std::wstring& /*explanation*/, AlertKind) {
        return false;
    }
    virtual bool askImageExtent(VumoDocument&, CanvasMargins&) { return false; }
    bool alertMessage(std::uint32_t message, AlertKind kind);

    // The line that tells what long work is at. (toolkit/progress.h tells how far it is.)
    virtual void showStatusMessage(std::uint32_t /*message*/) {}
    virtual void showStatusText(const std::wstring&) {}
    virtual void hideProgressWindow() {}
    virtual void showWaitCursor(bool) {}
};

// The wait cursor, for as long as it lives.
class WaitCursorShown {
public:
    WaitCursorShown() { UserDialogue::current().showWaitCursor(true); }
    ~WaitCursorShown() { UserDialogue::current().showWaitCursor(false); }
    WaitCursorShown(const WaitCursorShown&) = delete;
    WaitCursorShown& operator=(const WaitCursorShown&) = delete;
};
// The same under the names that tools call them by.
inline void ShowStatusMessage(std::uint32_t message) { UserDialogue::current().showStatusMessage(message); }
inline void HideProgressWindow() { UserDialogue::current().hideProgressWindow(); }

inline VumoViewBase* FrontDocumentView() { return DocumentWindows::current().frontView(); }
inline void EndPointPick(int reason) { DocumentWindows::current().endPointPick(reason); }
inline PickedPoint GetPickedPoint() { return DocumentWindows::current().pickedPoint(); }
inline Zuv::Plane GetPickedPlane() { return DocumentWindows::current().pickedPlane(); }
inline void SetToolCursor(int number) { DocumentWindows::current().setToolCursor(number); }
inline void RefreshCursorUnderMouse() { DocumentWindows::current().refreshCursorUnderMouse(); }
inline Zuv::Handle<PseudoCursor> GetPseudoCursor() { return DocumentWindows::current().pseudoCursor(); }
inline void SetPseudoCursor(const Zuv::Handle<PseudoCursor>& cursor) {
    DocumentWindows::current().setPseudoCursor(cursor);
}

inline void ReleaseTextureDocument(const VumoDocument* document) {
    DocumentUsers::current().releaseTextureDocument(document);
}
inline void DropFilterPreview(const VumoDocument& document) {
    DocumentUsers::current().dropFilterPreview(document);
}
