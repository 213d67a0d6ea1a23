#pragma once

#include <exception>
#include <string>
#include <utility>
#include <vector>

#include "platform/runloop.h"
#include "zuvvumo/strokepoint.h"

class FaceRects;
class VumoView;

// The stroke that the hand does in a document window, on its way to the engine. Points that come while the
// program is busy are painted in a row, and drawn together.
class ViewStroke {
public:
    explicit ViewStroke(VumoView& ofView) : view(ofView) {}

    bool isUnderWay() const;  // also between the clicks of a polygon
    void begin(const StrokePoint& first);
    void moveTo(const StrokePoint& point);
    void repeatPoint(int milliseconds);  // see VumoViewBase
    void rest();                         // no more of that
    // These end it, and say whether there was one. What was painted so far can be undone.
    bool finish();
    bool cancel();
    void reportFailure();  // of a point that couldn't be painted: throws once the mouse is let go

    // While several points are painted: takes note of what they change, for one drawing at the end. True
    // then, and the view draws nothing yet.
    bool gathersChange(const FaceRects& changed);

    // In the status bar, until the next stroke: why nothing shows of this one.
    void warnWhenLost();
    void endOutdatedWarning();
    void endWarning();  // the stroke has been taken back

private:
    void addPoint(const StrokePoint& point);
    void paintWaitingPoints();
    void end();

    VumoView& view;
    std::vector<StrokePoint> waitingPoints;  // of moves that came in a row
    Platform::Timer paintTimer{[this] { paintWaitingPoints(); }};
    FaceRects* gathersChanges = nullptr;
    double lastShown = 0;
    std::exception_ptr failure;
    StrokePoint lastPoint;
    bool repeats = false;  // the last point will come again
    Platform::Timer repeatTimer{[this] {
        if (std::exchange(repeats, false)) addPoint(lastPoint);
    }};
    std::wstring warning;
};
