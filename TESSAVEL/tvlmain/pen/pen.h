#pragma once

#include "tvlmain/brush/applicator.h"
#include "tvlmain/brush/constraint.h"

// What the user sets up for the pen.
struct PenSettings {
    bool antiAlias = true;
    int thickness = 3;     // in pixels, of lines drawn on the picture
    bool threed = false;   // lines run through the scene, from surface to surface
    float width = 10;      // in millimetres, of lines in the scene
    bool polyline = true;  // goes on from click to click; else each drag draws one line
    bool filledPoly = false;
    Constraint::Type constraintType = Constraint::HorizontalVertical;  // of lines drawn with Shift
    Zuv::Vector<3> constraintAxis{0, 0, 1};
};

// Draws straight lines between the points at which the mouse button goes up. A polyline goes on until Return
// closes it, another tool is chosen or its document closes; one that ends where it began can be filled.
//
// Shapes (shape/shape.h) are pens, too: they show the same cursor and have the same name in the Edit menu.
class Pen : public Applicator {
public:
    static Zuv::Handle<Pen> create(const PenSettings& settings);

    bool stopsOnReselect() const override { return true; }
    void activate() override;
    int undoMessage() const override;
    Zuv::Handle<Thumb> makeMark(ThumbInfo&) override;

protected:
    VumoViewBase* view() const;  // in which its run is under way; null when there is none
    // applyCoverageRow, also for the copies that pixels on a panorama's edges have. It changes the row.
    void paintRow(VumoDocument&, int x0, int y, int start, int end, float* row, FaceRects& changed);
};
