/*
 * Draws the preview of a mark and lets the mouse turn it or set the widths of its ends. Each draw
 * with a picture stores the geometry in layout, and drawing under the mouse also places the
 * handles. hitTest and track work from these stored values, so they refer to what was drawn last.
 * Dragging writes straight into the panel's settings, which keepSettings can put back.
 */
#include "tessavel/tools/painter/painterthumb.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/context.h"
#include "tessavel/tools/painter/setpainter.h"
#include "tvlmain/painter/paintertable.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/thumb.h"

using namespace Platform;

namespace {

// Lines can be drawn from their numbers alone. For images the first one's picture must be there;
// without it the thumbnail stays white and hitTest finds no part.
bool hasPicture(const PainterSettings& painter) {
    return painter.shape != PainterSettings::Images ||
           (!painter.multiMarks.empty() && painter.multiMarks[0].image);
}

}  // namespace

// The closure owns a copy of the settings as they are now. It looks the panel up again when
// called, since the panel may be gone by then, and it restores the values without applying them.
std::function<void()> PainterThumb::keepSettings() {
    const SetPainter* panel = PainterPanel();
    return [before = panel ? panel->settings.painter : PainterSettings()] {
        if (SetPainter* now = PainterPanel()) now->settings.painter = before;
    };
}

void PainterThumb::hover(bool on) {
    hovered = on;
    view().invalidate();
}

void PainterThumb::draw(Context& context) {
    const Rect bounds = view().bounds();
    context.setFillColour(Colour(1, 1, 1));
    context.fillRect(bounds);
    const SetPainter* panel = PainterPanel();
    if (!panel || !hasPicture(panel->settings.painter)) return;

    // Lines wobble the same way each time, and strokes don't go on differently for it.
    const Zuv::QuickRandom before = std::exchange(Painter::random, Zuv::QuickRandom(1));
    const auto painter = Painter::create(panel->settings.painter);
    const int width = Zuv::RoundToPixel(bounds.width), height = Zuv::RoundToPixel(bounds.height);
    const auto mark = painter->renderPreview(width, height);
    const int degrees = panel->settings.angle();
    // Kept even when no handles are drawn, as track measures widths from it.
    layout = painter->previewGeometry(width, height, Zuv::Angle::fromDegrees(degrees));
    Painter::random = before;
    context.setFillColour(Colour(0, 0, 0));  // of the mark, whose picture is a mask
    if (const Image image = mark ? mark->image() : Image()) context.drawImage(bounds, image);
    if (!hovered) return;
    context.save();
    context.clip(bounds);
    drawHandles(context, degrees);
    context.restore();
}

void PainterThumb::drawHandles(Context& context, int degrees) {
    const Zuv::Angle angle = Zuv::Angle::fromDegrees(degrees);
    const double c = angle.cos(), s = angle.sin();
    const auto& [scale, start, hook, end, startRadius, endRadius] = layout;
    const Rect bounds = view().bounds();
    const Point middle{bounds.width / 2, bounds.height / 2};
    // Width plus height exceeds the diagonal, so the line crosses the whole view at any angle; the
    // clip set by draw cuts off the rest.
    const double reach = bounds.width + bounds.height;

    context.setStrokeColour(Colour(0.15, 0.45, 0.85));  // shows on white and on the mark
    context.beginPath();
    context.moveTo({middle.x - reach * c, middle.y - reach * s});
    context.lineTo({middle.x + reach * c, middle.y + reach * s});
    context.strokePath();

    // A square of 5 around a point at right angles to the line. At angle 0, p (40, 20) and
    // distance 6 give the middle (40, 26) and the corner (37.5, 23.5).
    const auto beside = [&](const Zuv::Point<2>& p, double distance) {
        return Rect{p.x - distance * s - 2.5, p.y + distance * c - 2.5, 5, 5};
    };
    // The round handle lies 4 beyond the end's radius but is held inside the view, where it can be
    // grabbed: at angle 0, an end at 50 with radius 8 asks for 62, which a view 60 wide brings
    // back to 56.
    const double beyond = endRadius + 4;
    rotationHandle = handleAt({std::clamp(end.x + beyond * c, 4.0, bounds.width - 4),
                               std::clamp(end.y + beyond * s, 4.0, bounds.height - 4)});
    startHandles[0] = beside(start, startRadius);
    startHandles[1] = beside(start, -startRadius);
    endHandles[0] = beside(end, endRadius);
    endHandles[1] = beside(end, -endRadius);

    if (PainterPanel()->settings.painter.shape != PainterSettings::Images) {
        context.setFillColour(Colour(1, 0, 0));
        for (const Rect& handle : {startHandles[0], startHandles[1], endHandles[0], endHandles[1]})
            context.fillRect(handle);
    }
    drawRoundHandle(context, rotationHandle);
}

// ---- Dragging

int PainterThumb::hitTest(Point where) {
    const SetPainter* panel = PainterPanel();
    if (!panel || !view().bounds().contains(where) || !hasPicture(panel->settings.painter)) return Nothing;
    // Tested first because it is drawn last and may cover a square one.
    if (rotationHandle.contains(where)) return Rotation;
    if (panel->settings.painter.shape == PainterSettings::Images) return Nothing;
    const auto isAt = [&](const Rect& handle) { return handle.contains(where); };
    if (std::ranges::any_of(startHandles, isAt)) return StartWidth;
    return std::ranges::any_of(endHandles, isAt) ? EndWidth : Nothing;
}

// Tells whether the drag changed a setting.
bool PainterThumb::track(int part, Point where) {
    SetPainter* panel = PainterPanel();
    if (!panel) return false;
    PainterSettings& painter = panel->settings.painter;
    if (part == Rotation) {
        constexpr int step = 5;
        const Rect bounds = view().bounds();
        const double x = where.x - bounds.width / 2, y = where.y - bounds.height / 2;
        if (x == 0 && y == 0) return false;
        // Snaps to steps of 5 degrees: 33 / 5 = 6.6 rounds to 7, which gives 35. The middle itself
        // was ruled out above, having no direction.
        const int degrees = Zuv::RoundToPixel(Zuv::Angle::fromXY(x, y).degrees() / step) * step;
        if (degrees == panel->settings.angle()) return false;
        panel->settings.setAngle(degrees);
        return true;
    }
    const Zuv::Point<2>& middle = part == StartWidth ? layout.start : layout.end;
    // The pointer is at half the width, and the scale leads from the preview to real pixels: 10
    // away at scale 2 is 40. If widths are relative, a length of 50 makes that 80 percent.
    double width = 2 * std::hypot(where.x - middle.x, where.y - middle.y) * layout.scale;
    if (painter.relative) width = width / std::max(painter.length, 1) * 100;
    const int now = int(RowOf<&PainterSettings::start>(PainterTable).nearest(Zuv::RoundToPixel(width)));
    // exchange returns the old width, so a drag that rounds to the same value counts as no change.
    return std::exchange(part == StartWidth ? painter.start : painter.end, now) != now;
}
