#pragma once

#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"

namespace Platform {
class Context;
}
class VumoViewBase;

// An outline that follows the mouse over a document: a rubber band, the rim of a mark, a cutout to be placed.
class PseudoCursor : public Zuv::Handlable {
public:
    virtual void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) = 0;
    virtual bool isDrag() const { return false; }  // shows a drag from a point that was pressed
};
