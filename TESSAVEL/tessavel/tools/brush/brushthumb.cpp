/*
 * Shows a picture of the brush's mark and lets the mouse change its angle, aspect and hook. update
 * asks for a redraw when the settings differ from those last drawn; draw makes the picture anew if
 * need be and places the handles while the mouse is over the view. hitTest goes by the handles as
 * last drawn, so drawing has to come before a press. beginTracking notes where a drag starts, then
 * track hands the mouse's offset from the centre to turn, stretch or moveHook, which write into
 * the settings and tell whether they changed.
 */
#include "tessavel/tools/brush/brushthumb.h"

#include <algorithm>
#include <cmath>

#include "platform/context.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tvlmain/brush/brushtable.h"
#include "zuvcore/rounding.h"

using namespace Platform;

BrushThumb::BrushThumb(Object made) : ThumbSettings(made) { watchMouse(); }

BrushSettings* BrushThumb::brushSettings() {
    SetBrush* panel = BrushPanel();
    return panel ? &panel->settings.brush : nullptr;
}

// The function returned puts back the settings as they are now. It looks the record up again when
// it runs, since there may be none by then.
std::function<void()> BrushThumb::keepSettings() {
    const BrushSettings* brush = brushSettings();
    return [this, before = brush ? *brush : BrushSettings()] {
        if (BrushSettings* now = brushSettings()) *now = before;
    };
}

Point BrushThumb::centre() const {
    const Rect bounds = view().bounds();
    return {bounds.width / 2, bounds.height / 2};
}

Point BrushThumb::fromCentre(Point where) const {
    const Point middle = centre();
    return {where.x - middle.x, where.y - middle.y};
}

void BrushThumb::hover(bool on) {
    hovered = on;
    view().invalidate();
}

// ---- Drawing

void BrushThumb::update() {
    const BrushSettings* brush = brushSettings();
    if (!brush) return;
    // A moved hook needs the view redrawn, though draw makes a new picture just for another size
    // or when LookAlike fails.
    const bool hookMoved = brush->hookX != drawn.hookX || brush->hookY != drawn.hookY;
    if (!picture.image || hookMoved || !LookAlike(*brush, drawn)) view().invalidate();
}

void BrushThumb::draw(Context& context) {
    const Rect bounds = view().bounds();
    const BrushSettings* brush = brushSettings();
    if (!brush) return;
    const int width = Zuv::RoundToPixel(bounds.width), height = Zuv::RoundToPixel(bounds.height);
    if (!picture.image || picture.image.width() != width || picture.image.height() != height ||
        !LookAlike(*brush, drawn))
        picture = MakeBrushPicture(*brush, width, height);
    drawn = *brush;
    if (picture.image) context.drawImage(bounds, picture.image);
    if (!hovered || IsMultiImageBrush(brush->type)) return;  // each of several images has its own angle
    context.save();
    context.clip(bounds);
    context.setStrokeColour(Colour(0.15, 0.45, 0.85));  // shows on white and on the mark
    drawHandles(context, *brush);
    context.restore();
}

void BrushThumb::drawHandles(Context& context, const BrushSettings& brush) {
    const Point middle = centre();
    if (IsImageBrush(brush.type)) {
        Mark mark;
        if (brush.image) mark.image = Size{double(brush.image->width()), double(brush.image->height())};
        mark.hook = {brush.hookX, brush.hookY};
        mark.angle = brush.angle;
        mark.aspect = brush.rasterAspect;
        // picture.scale counts image pixels to a point of the view, and the handles are given the
        // reverse: 4 becomes 0.25.
        const double scale = picture.scale > 0 ? 1 / picture.scale : 1;
        handleRadius = RasterAngleThumb::drawHandles(context, middle, mark, scale);
        return;
    }

    const bool isRound = !IsRectangularBrush(brush.type);
    // A rectangle's corner lies up to 1.41 times as far out as its edge, hence the smaller radius:
    // in a view 100 wide, an edge at 30 puts the corner at 42, within the 50 there are.
    const double radius = (isRound ? 0.8 : 0.6) * std::min(middle.x, middle.y), aspect = brush.aspect;
    const double c = brush.angle.cos(), s = brush.angle.sin();
    // Squeezes the second axis by the aspect, then turns both by the brush's angle.
    const auto place = [&](double x, double y) {  // of the mark, 1 at its edge
        return Point{middle.x + radius * (x * c - y * aspect * s),
                     middle.y + radius * (x * s + y * aspect * c)};
    };
    context.beginPath();
    if (isRound) {
        constexpr double bend = 0.55;  // four curves that look like a circle
        context.moveTo(place(1, 0));
        context.curveTo(place(1, bend), place(bend, 1), place(0, 1));
        context.curveTo(place(-bend, 1), place(-1, bend), place(-1, 0));
        context.curveTo(place(-1, -bend), place(-bend, -1), place(0, -1));
        context.curveTo(place(bend, -1), place(1, -bend), place(1, 0));
    } else {
        context.moveTo(place(-1, 1));
        for (const Point corner : {Point{-1, -1}, Point{1, -1}, Point{1, 1}})
            context.lineTo(place(corner.x, corner.y));
    }
    context.closePath();
    // The two lines of the cross are cut off by the clip that draw has set.
    const double reach = 10 * radius;  // beyond the view
    context.moveTo({middle.x - reach * c, middle.y - reach * s});
    context.lineTo({middle.x + reach * c, middle.y + reach * s});
    context.moveTo({middle.x - reach * s, middle.y + reach * c});
    context.lineTo({middle.x + reach * s, middle.y - reach * c});
    context.strokePath();

    rotationHandle = handleAt(place(1, 0));
    aspectHandles[0] = handleAt(place(0, 1));
    aspectHandles[1] = handleAt(place(0, -1));
    // stretch takes this length as an aspect of 1.
    handleRadius = radius;
    drawHandleMarks(context);
}

// ---- Dragging

int BrushThumb::hitTest(Point where) {
    const BrushSettings* brush = brushSettings();
    if (!brush || !view().bounds().contains(where) || !(handleRadius > 0)) return Nothing;
    if (rotationHandle.contains(where)) return Rotation;
    const bool isImage = IsImageBrush(brush->type);
    // Above 1 the drag is measured along the mark's axis, where pulling inwards raises the aspect;
    // otherwise across it, where pulling outwards does.
    if (aspectHandles[0].contains(where) || aspectHandles[1].contains(where))
        return (isImage ? brush->rasterAspect : brush->aspect) > 1 ? AspectAlong : AspectAcross;
    return isImage && brush->image ? Hook : Nothing;
}

void BrushThumb::beginTracking(Point where) {
    const BrushSettings* brush = brushSettings();
    // stretch works from the start of the drag, not from the step before, so rounding to tenths
    // doesn't add up.
    if (brush) pressed = {fromCentre(where), IsImageBrush(brush->type) ? brush->rasterAspect : brush->aspect};
}

bool BrushThumb::track(int part, Point where) {
    BrushSettings* brush = brushSettings();
    if (!brush) return false;
    const Point from = fromCentre(where);
    if (part == Rotation) return turn(*brush, from);
    return part == Hook ? moveHook(*brush, from) : stretch(*brush, part, from);
}

bool BrushThumb::turn(BrushSettings& brush, Point from) {
    constexpr int step = 5;
    // The centre itself gives no direction.
    if (from.x == 0 && from.y == 0) return false;
    // Turns in steps of 5 degrees: an offset of (10, 9) lies at about 42 and gives 40.
    const int degrees = Zuv::RoundToPixel(Zuv::Angle::fromXY(from.x, from.y).degrees() / step) * step;
    if (degrees == Zuv::RoundToPixel(brush.angle.degrees())) return false;
    brush.angle = Zuv::Angle::fromDegrees(degrees);
    return true;
}

bool BrushThumb::stretch(BrushSettings& brush, int part, Point from) const {
    const bool isImage = IsImageBrush(brush.type);
    constexpr const auto& ofImages = RowOf<&BrushSettings::rasterAspect>(BrushImageTable);
    const double least = isImage ? ofImages.least() : NarrowestMark, most = isImage ? ofImages.most() : 1;
    const double c = brush.angle.cos(), s = brush.angle.sin();
    const auto distanceOf = [&](Point p) {
        return std::abs(part == AspectAlong ? p.x * c + p.y * s : p.x * s - p.y * c);
    };
    const double distance = distanceOf(from), before = distanceOf(pressed.from);
    // This near the centre the division below would jump, or be by 0.
    if (distance <= 1) return false;
    double aspect = pressed.aspect;  // a mere click leaves it
    if (distance != before) {
        // An image's edge lies where its height has it, and moves with the mouse from there.
        const double unit = isImage ? std::max(before, 1.0) : handleRadius;
        // A drawn mark with a radius of 40 and the mouse 20 from the axis gets 0.5. An image
        // pressed at 10 and dragged to 20 doubles the aspect it had.
        const double ratio =
            (part == AspectAlong ? unit / distance : distance / unit) * (isImage ? pressed.aspect : 1);
        // Rounds to tenths, turning up slightly before the half: 0.46 makes 5.15 and so 0.5, 0.44
        // makes 4.95 and so 0.4. The second clamp is for limits that are no whole tenths.
        const double tenths = std::floor(std::clamp(ratio, least, most) * 10 + 0.55);
        aspect = std::clamp(tenths / 10, least, most);
    }
    return std::exchange(isImage ? brush.rasterAspect : brush.aspect, aspect) != aspect;
}

// On an upright image each coordinate is caught alone, near its line of the cross.
bool BrushThumb::moveHook(BrushSettings& brush, Point from) const {
    if (!brush.image || !(picture.scale > 0)) return false;
    constexpr double catches = 5;
    const double width = brush.image->width(), height = brush.image->height(), aspect = brush.rasterAspect;
    const double c = brush.angle.cos(), s = brush.angle.sin(), scale = picture.scale;
    // The hook as it lies now, in points of the view from the centre, before the angle is counted
    // in.
    const double x = (brush.hookX - width / 2) / scale, y = (brush.hookY - height / 2) * aspect / scale;
    const bool isTurned = Zuv::RoundToPixel(brush.angle.degrees()) != 0;
    const double before[] = {brush.hookX, brush.hookY};
    // Turns the mouse's offset back by the angle and scales it to image pixels. On an upright
    // image 80 wide at a scale of 2, an offset of 10 gives 40 + 20 = 60.
    if (isTurned || std::abs(x * c - y * s - from.x) < catches)
        brush.hookX = width / 2 + (c * from.x + s * from.y) * scale;
    // The view shows the height multiplied by the aspect, so that is divided out again.
    if (isTurned || std::abs(x * s + y * c - from.y) < catches)
        brush.hookY = height / 2 + (c * from.y - s * from.x) * scale / aspect;
    return brush.hookX != before[0] || brush.hookY != before[1];
}
