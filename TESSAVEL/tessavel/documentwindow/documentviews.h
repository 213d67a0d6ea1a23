#pragma once

#include <string>

#include "tessavel/documentwindow/pickstate.h"
#include "tvlmain/program.h"

class VumoView;

// What all document windows share: the tool's cursor, the outline that follows the mouse, the pick of a
// point, and what the engine asks of them. The application object makes it.
class DocumentViews final : public DocumentWindows {
public:
    DocumentViews() { install(); }

    PointPick pick;
    bool statusBarShows = true;  // in windows that are laid out from now on

    // ---- The tool's cursor, a number of toolkit/cursors.h

    int toolCursor() const { return cursor; }
    void setToolCursor(int number) override;
    void refreshCursorUnderMouse() override;

    // ---- The outline under the mouse

    Zuv::Handle<PseudoCursor> pseudoCursor() override { return outline; }
    void setPseudoCursor(const Zuv::Handle<PseudoCursor>& cursor) override;
    void drawPseudoCursorAt(VumoView& view);
    void erasePseudoCursor();
    bool showsPseudoCursor(const VumoView& view) const { return outlineView == &view; }

    // ---- Outlines of floating cutouts

    void requestCutoutOverlay(VumoViewBase& view) override;
    void flushCutoutOverlay() override;
    bool showsCutouts(const VumoView& view) const { return cutoutView == &view && cutoutsShow; }
    void showCutoutsAgain();  // after the picture was moved by hand

    // ---- A text in the status bar of the front document; an empty one takes it away

    void showStatusMessage(const std::wstring& text);
    void hideStatusMessage();  // while long work is under way, at its end
    void workEnded();
    void takeBackMessage(const std::wstring& text);  // unless another one has followed
    bool showsMessage(const VumoView& view) const { return messageView == &view && !message.empty(); }
    void layersChanged();  // of any document, or another one is current: a message may be out of date

    // ---- For the engine

    VumoViewBase* frontView() override;
    void endPointPick(int reason) override { pick.end(reason != 0); }
    PickedPoint pickedPoint() override;
    Zuv::Plane pickedPlane() override;

    void forget(const VumoView& view);  // it is going

private:
    int cursor = 0;
    Zuv::Handle<PseudoCursor> outline;
    VumoView* outlineView = nullptr;  // where it is drawn
    VumoView* cutoutView = nullptr;
    bool cutoutsShow = false;
    VumoView* messageView = nullptr;
    std::wstring message;
    bool hidesAfterWork = false;
};

DocumentViews& Views();
