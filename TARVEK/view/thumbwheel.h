#pragma once

#include "platform/context.h"
#include "platform/view.h"

// A ribbed wheel along an edge of the model's picture that turns the view: 45 shows the rib of 45 degrees in
// the middle. It stands as a finger on the wheel would move it, so values grow towards the left and the top.
class Thumbwheel {
public:
    enum class Edge { Bottom, Right };
    Thumbwheel(Edge itsEdge, double itsValue) : edge(itsEdge), value(itsValue), dragValue(itsValue) {}

    static constexpr int thickness = 15;  // of both bands; their common corner stays free

    Platform::Rect rect(const Platform::Rect& picture) const;  // in the view that it shares with the picture
    double angleAt(Platform::Point pointer, const Platform::Rect& picture) const;  // under the pointer

    double shownValue() const;  // from -180 to 180
    void draw(Platform::Context& context, const Platform::Rect& picture) const;

    void press(Platform::Point pointer, const Platform::Rect& picture);
    bool drag(Platform::Point pointer, const Platform::Rect& picture);  // true when the value is another one
    double release(Platform::Point pointer, const Platform::Rect& picture);  // the new value
    void letGo() { dragging = false; }                                       // as if it hadn't been touched

    const Edge edge;
    double value;  // in degrees
    bool dragging = false;

private:
    double limited(double angle) const;

    double dragValue, anchor = 0;
    bool moved = false;
};
