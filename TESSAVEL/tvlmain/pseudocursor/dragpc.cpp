/*
 * A band keeps the pixel given to create and works out its far end again in draw. The rectangle
 * and the plain line end at the mouse, while the offset line goes by the picked point and plane.
 */
#include "tvlmain/pseudocursor/dragpc.h"

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvcore/rounding.h"

Zuv::Handle<PseudoCursor> DragRectPC::create(PixelPoint start) {
    auto cursor = Zuv::MakeHandle<DragRectPC>();
    cursor->start_ = start;
    return cursor;
}

void DragRectPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    view.drawRect(context, start_, mouse);
}

Zuv::Handle<PseudoCursor> DragLinePC::create(PixelPoint start) {
    auto cursor = Zuv::MakeHandle<DragLinePC>();
    cursor->start_ = start;
    return cursor;
}

void DragLinePC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    view.drawLine(context, start_, mouse);
}

Zuv::Handle<PseudoCursor> DragOffsetLinePC::create(PixelPoint start, double offset) {
    auto cursor = Zuv::MakeHandle<DragOffsetLinePC>();
    cursor->start_ = start;
    cursor->offset_ = offset;
    return cursor;
}

void DragOffsetLinePC::draw(Platform::Context& context, PixelPoint, VumoViewBase& view) {
    // Without a projection a world point has no pixel, so no line is drawn.
    const Zuv::Handle<ViewProj> projection = view.document().projection();
    if (!projection) return;
    // Going against the normal leads behind the surface: with a normal of (0, 0, 1) and an offset
    // of 20, a point at z = 0 ends at z = -20.
    const Zuv::Point<3> end =
        projection->worldToPixel(GetPickedPoint().world - GetPickedPlane().normal() * offset_);
    view.drawLine(context, start_, {Zuv::RoundToPixel(end.x), Zuv::RoundToPixel(end.y)});
}
