#pragma once

#include <vector>

#include "tvlmain/pseudocursor/pseudocursor.h"
#include "zuvcore/geometry.h"

// Fixed outlines around the mouse. Their points are counted from the mouse's pixel: in pixels or, in the Frac
// kinds, in parts of the document's width, in both directions. An outline that is to be closed ends where it
// began.

// Bézier curves through points 0 to 3, 3 to 6 and so on.
class BezierPC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(std::vector<PixelPoint> points);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    std::vector<PixelPoint> points_;
};

class BezierFracPC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(std::vector<Zuv::Point<2>> points);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    std::vector<Zuv::Point<2>> points_;
};

class PolyPC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(std::vector<std::vector<PixelPoint>> polylines);
    static Zuv::Handle<PseudoCursor> create(const std::vector<PixelPoint>& polyline) {
        return create(std::vector<std::vector<PixelPoint>>{polyline});
    }
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    std::vector<std::vector<PixelPoint>> polylines_;
};

class PolyFracPC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(std::vector<std::vector<Zuv::Point<2>>> polylines);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    std::vector<std::vector<Zuv::Point<2>>> polylines_;
};
