#pragma once

#include "platform/event.h"
#include "tessavel/documentwindow/pointpick.h"

class VumoView;

// What the mouse last pointed at in a document, and the pick that is under way. One for the program, owned by
// DocumentViews.
class PointPick {
public:
    // The front document counts as picked until the mouse says more. False when another pick is under way.
    bool begin(PointPicker& picker);
    void end(bool withClick);
    bool isActive() const { return asking != nullptr; }
    bool isFor(const PointPicker& picker) const { return asking == &picker; }

    // The mouse was pressed on the picture: wherever it is let go, the pixel there counts.
    bool isDragFromPicture() const;

    // Every movement of the mouse over a view.
    void note(Platform::Point where, PixelPoint pixel);
    // What a view that is pointed at or clicked means for the pick.
    void take(VumoView& view, bool isHit);
    void sendDown();
    void sendMove();
    void sendLeave(PixelPoint pixel);
    Platform::Status sendKey(const Platform::Event& key);
    // From a window that lets the user sample the whole screen.
    void pickFromScreenPoint(Platform::Point where);

    // They are going.
    void forget(const VumoView& view);
    void forget(const VumoDocument& document);

    bool hit = false;
    int displayMode = 1;
    VumoView* view = nullptr;          // of the pick; null until there was one
    VumoDocument* document = nullptr;  // likewise
    ZoomRatio zoom;
    Platform::Point viewPoint;  // of that view; without one, of the workspace
    PixelPoint pixel;

private:
    PointPicker* asking = nullptr;
    Platform::Handler cancelKey;
};
