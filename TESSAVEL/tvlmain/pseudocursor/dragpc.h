#pragma once

#include "tvlmain/pseudocursor/pseudocursor.h"

// Rubber bands from the pixel at which the mouse was pressed.

class DragRectPC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(PixelPoint start);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;
    bool isDrag() const override { return true; }

private:
    PixelPoint start_;
};

class DragLinePC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(PixelPoint start);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;
    bool isDrag() const override { return true; }

private:
    PixelPoint start_;
};

// Ends behind the surface under the mouse, by an offset in world units.
class DragOffsetLinePC final : public PseudoCursor {
public:
    static Zuv::Handle<PseudoCursor> create(PixelPoint start, double offset);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;
    bool isDrag() const override { return true; }

private:
    PixelPoint start_;
    double offset_ = 0;
};
