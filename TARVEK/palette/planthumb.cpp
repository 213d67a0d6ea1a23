/*
 * Draws a small plan or elevation of the model with marks for eye and target, and turns mouse
 * drags into changes of the view. The picture comes from the document and may arrive in rows,
 * which events report while it is being drawn. A press chooses a grip, tracking records the
 * pointer and redraws the feedback, and the release changes the view or the thumbnail. The
 * document's view stays untouched during the drag. A waiting plan tool takes precedence over the
 * grips and is used up by the next release.
 */
#include "tarvek/palette/planthumb.h"

#include <algorithm>
#include <cmath>

#include "platform/input.h"
#include "tarvek/palette/settingspalette.h"
#include "tarvek/palette/viewmarkers.h"
#include "toolkit/cursors.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

// Shared by the plan and the elevation, so a tool chosen once works in whichever picture is
// clicked next.
PlanTool planTool = PlanTool::None;

constexpr double reach = 10;  // of the mouse, in pixels

// A parallel view has no eye: a place near the target stands for the direction.
Zuv::Point<3> eyeHandle(const ViewParameters& view) {
    // The handle lies 1.7 model units from the target, against the direction of view. Drawing, hit
    // testing and dragging all start from it, so the mark and the place to grab agree.
    return view.parallel ? view.target - view.direction().unit() * 1.7 : view.eye;
}

bool shiftIsHeld() { return currentModifiers() & (ShiftKey | RightShiftKey); }

void strokeLine(Context& context, Point from, Point to) {
    context.moveTo(from);
    context.lineTo(to);
    context.strokePath();
}

}  // namespace

PlanTool CurrentPlanTool() { return planTool; }

void SetPlanTool(PlanTool tool) { planTool = tool; }

PEThumb::PEThumb(Object made, ThumbnailKind itsKind) : ThumbSettings(made), kind(itsKind) {
    const EventKind kinds[] = {Events::ControlClick, Events::MouseWheelMoved, ImageRows::kind()};
    addEventTypes(kinds);
    watchMouse();
}

void PEThumb::mouseEntered() {
    // Indexed by PlanTool, so the order must follow that enum: None, Eye, Target, Centre.
    constexpr CursorId cursors[] = {0, 703, 704, 764};
    LoadCursorTable(cursors[int(planTool)]);
}
void PEThumb::mouseExited() { LoadCursorTable({}); }

Status PEThumb::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(ImageRows::kind())) return handleRows(event);
    if (event.is(Events::MouseWheelMoved)) {
        if (CTarvekDoc* document = ActiveDocument()) {
            document->thumbnails.zoom(event.valueOr(Params::WheelDelta, 0) > 0);
            RefreshViewSections();
        }
        // The wheel counts as handled even without a document, so the base class doesn't see it.
        return NoError;
    }
    return ThumbSettings::handleEvent(call, event);
}

// ---- Drawing

Status PEThumb::handleRows(const Event& event) {
    const auto buffer = event.valueOr(ImageRows::Buffer, {});
    CTarvekDoc* document = ActiveDocument();
    // Rows may still come in for a drawing that has since been replaced. Only the buffer now
    // pending for this kind of picture is accepted.
    if (!document || !buffer || document->thumbnails.of(kind).pending.get() != buffer.get()) return NoError;
    const bool ended = event.valueOr(ImageRows::Ended, false);
    const bool finished = event.valueOr(ImageRows::Finished, false);
    arriving = ended ? nullptr : buffer;
    // LastRow counts from 0: a last row of 31 means that 32 rows are there.
    arrivedRows = event.valueOr(ImageRows::LastRow, 0) + 1;
    if (ended) document->thumbnails.drawingEnded(kind, *buffer, finished);
    if (!ended || finished) view().invalidate();  // to draw an abandoned one would begin it again
    return NoError;
}

void PEThumb::drawPicture(Context& context, CTarvekDoc& document) {
    const Rect bounds = view().bounds();
    const ::PictureSize size{Zuv::RoundToPixel(bounds.width), Zuv::RoundToPixel(bounds.height)};
    const auto picture = kind == ThumbnailKind::Plan ? document.planPicture(size, view())
                                                     : document.elevationPicture(size, view());
    // The ground is filled before the early returns, so it shows where the picture is missing or
    // still has no rows.
    context.setFillColour(Colour());
    context.fillRect(bounds);
    if (!picture) return;
    // A shown picture is drawn whole, the arriving one as far as its rows go, and another buffer
    // not at all, since nothing is known of its rows.
    const int rows = picture == document.thumbnails.of(kind).shown ? picture->height
                     : picture.get() == arriving.get()             ? arrivedRows
                                                                   : 0;
    if (rows == 0) return;
    // While the picture is dragged it is drawn shifted by the mouse's way. The marks are left out
    // meanwhile, because toPixel knows nothing of the shift until the release recentres the
    // picture.
    const Zuv::Vector<2> shift = grip == Grip::Picture ? current - start : Zuv::Vector<2>{};
    // The height shrinks with the rows, so a part isn't stretched: 50 of 200 rows in a view 100
    // high fill 25.
    context.drawImage({shift.x, shift.y, bounds.width, bounds.height * rows / picture->height},
                      picture->image(rows));
}

void PEThumb::draw(Context& context) {
    CTarvekDoc* document = ActiveDocument();
    if (!document) return;
    context.save();
    context.clip(view().bounds());
    drawPicture(context, *document);
    if (grip != Grip::Picture) {
        const Point eye = document->thumbnails.toPixel(kind, eyeHandle(document->view));
        const Point target = document->thumbnails.toPixel(kind, document->view.target);
        DrawTargetMark(context, target);
        DrawEyeMark(context, eye, target);
        // The line stops 6 pixels short of either mark, so at a distance of 12 or less nothing
        // would be left of it.
        if (const Zuv::Vector<2> sight = target - eye; sight.length() > 12) {
            const Zuv::Vector<2> along = sight.unit(), across{-along.y, along.x};
            context.setStrokeColour(Colour(0.5, 0.5, 0.5));
            context.setLineWidth(1);
            const bool isParallel = document->view.parallel;
            // A parallel view gets two lines, 2 pixels to either side of the axis; otherwise the
            // offset is 0 and the loop ends after one line.
            for (const double side : {-2.0, 2.0}) {
                const Zuv::Vector<2> beside = across * (isParallel ? side : 0);
                strokeLine(context, eye + along * 6 + beside, target - along * 6 + beside);
                if (!isParallel) break;
            }
        }
        drawFeedback(context, *document);
    }
    context.restore();
}

void PEThumb::drawFeedback(Context& context, const CTarvekDoc& document) const {
    if (grip == Grip::None) return;
    const Point eye = document.thumbnails.toPixel(kind, eyeHandle(document.view));
    const Point target = document.thumbnails.toPixel(kind, document.view.target);
    context.setStrokeColour(Colour(1, 1, 1));
    context.setLineWidth(1);
    if (grip == Grip::Square) {
        const Point corner = squareCorner(current);
        context.strokeRect({std::min(start.x, corner.x), std::min(start.y, corner.y),
                            std::abs(corner.x - start.x), std::abs(corner.y - start.y)});
        return;
    }
    if (shiftIsHeld()) {
        // The shift is measured from the mark that was grabbed, or from the start of the drag if
        // it was the line. Eye and target move by the same amount, as they will in moveView.
        const Zuv::Vector<2> moved = current - (grip == Grip::Eye      ? eye
                                                : grip == Grip::Target ? target
                                                                       : start);
        strokeLine(context, eye + moved, target + moved);
    } else if (grip == Grip::Line) {
        // The eye's end is kept at its old distance in pixels on the ray from the target to the
        // pointer. With the pointer right on the target there is no ray, and the eye's present
        // place is used.
        const Zuv::Vector<2> away = current - target;
        strokeLine(context, target, away.length() > 0 ? target + away.unit() * (target - eye).length() : eye);
    } else {
        strokeLine(context, grip == Grip::Eye ? target : eye, current);
    }
}

// ---- The mouse

PEThumb::Grip PEThumb::gripAt(const CTarvekDoc& document, Point where) const {
    const Point eye = document.thumbnails.toPixel(kind, eyeHandle(document.view));
    const Point target = document.thumbnails.toPixel(kind, document.view.target);
    // The order decides where reaches overlap: the eye wins over the target, and both win over the
    // line.
    if ((where - eye).length() < reach) return Grip::Eye;
    if ((where - target).length() < reach) return Grip::Target;
    const Zuv::Vector<2> sight = target - eye, toPointer = where - eye;
    const double length = sight.length();
    if (length == 0) return Grip::None;
    // The projection tells how far along the line the pointer is, and the cross product how far
    // beside it. With the eye at (0, 0) and the target at (100, 0), the pointer at (40, 6) gives
    // 40 and 6 and grips the line; at (40, 12) it misses.
    const double along = dot(toPointer, sight) / length;
    const double beside = std::abs(sight.x * toPointer.y - sight.y * toPointer.x) / length;
    return beside <= reach && along > 0 && along < length ? Grip::Line : Grip::None;
}

int PEThumb::hitTest(Point) { return ActiveDocument() ? 1 : 0; }

Point PEThumb::squareCorner(Point where) const {
    // The longer way sets the side, and copysign keeps the direction of the drag. From (10, 10) to
    // (40, -5) the side is 30 and the corner (40, -20).
    const double side = std::max(std::abs(where.x - start.x), std::abs(where.y - start.y));
    return {start.x + std::copysign(side, where.x - start.x),
            start.y + std::copysign(side, where.y - start.y)};
}

void PEThumb::beginTracking(Point where) {
    const CTarvekDoc* document = ActiveDocument();
    start = current = where;
    // With a tool waiting the grip stays None, so no feedback is drawn and the release goes to the
    // tool.
    if (!document || planTool != PlanTool::None) return;
    grip = mouseButton() == 2 ? Grip::Square : mouseButton() == 3 ? Grip::Picture : gripAt(*document, where);
}

bool PEThumb::track(int, Point where) {
    current = where;
    view().invalidate();
    return false;
}

void PEThumb::endTracking(Point where, bool cancelled) {
    CTarvekDoc* document = ActiveDocument();
    // Copied before it is cleared, as the release still needs it. A cancelled click uses up the
    // tool too.
    const PlanTool tool = planTool;
    SetPlanTool(PlanTool::None);
    if (tool != PlanTool::None) LoadCursorTable({});
    if (document && !cancelled) {
        // Tools work on a plain click. The grips need the pointer to have moved, so a click on a
        // mark doesn't change the view.
        if (tool != PlanTool::None)
            useTool(*document, tool, where);
        else if (grip == Grip::Square && where != start)
            document->thumbnails.zoomToSquare(kind, start, squareCorner(where), view().bounds().width);
        else if (grip == Grip::Picture && where != start) {
            const Rect bounds = view().bounds();
            // The point to centre lies opposite to the drag: in a view 200 wide, dragging 30 to
            // the right makes the pixel at 70 the new middle.
            document->thumbnails.centre(
                kind, {bounds.width / 2 + start.x - where.x, bounds.height / 2 + start.y - where.y});
        } else if (grip != Grip::None && where != start)
            moveView(*document, where);
    }
    // Cleared before the refresh, so the sections aren't redrawn with the feedback of a finished
    // drag.
    grip = Grip::None;
    RefreshViewSections();
}

void PEThumb::useTool(CTarvekDoc& document, PlanTool tool, Point where) const {
    if (tool == PlanTool::Centre) return document.thumbnails.centre(kind, where);
    Zuv::Point<3>& placed = tool == PlanTool::Eye ? document.view.eye : document.view.target;
    // A pixel settles two coordinates at most, so the old place is passed along with it. The
    // reference is read before it is overwritten.
    placed = document.thumbnails.toModel(kind, where, placed);
    document.showNewView();
}

void PEThumb::moveView(CTarvekDoc& document, Point where) const {
    ViewParameters& settings = document.view;
    const Thumbnails& thumbnails = document.thumbnails;
    // Copies, because the settings they come from are changed below.
    const Zuv::Point<3> eye = eyeHandle(settings), target = settings.target;
    if (grip == Grip::Line && !shiftIsHeld()) {  // the eye swings around the target
        const Point middle = thumbnails.toPixel(kind, target);
        const Zuv::Vector<2> away = where - middle;
        // So close to the target the direction is meaningless, and the view is left alone.
        if (away.length() < 0.5) return;
        const double distance = (thumbnails.toPixel(kind, eye) - middle).length();
        settings.eye = thumbnails.toModel(kind, middle + away.unit() * distance, eye);
    } else if (shiftIsHeld()) {
        const Zuv::Point<3>& held = grip == Grip::Eye ? eye : target;
        // Both ends of the move are reckoned from the same held point. Gripped by the line, the
        // move starts where the mouse went down; gripped by a mark, it starts at the mark itself.
        const Zuv::Point<3> from = grip == Grip::Line ? thumbnails.toModel(kind, start, target) : held;
        const Zuv::Vector<3> moved = thumbnails.toModel(kind, where, held) - from;
        // One vector for both keeps the direction and the distance between them.
        settings.eye = settings.eye + moved;
        settings.target = settings.target + moved;
    } else if (grip == Grip::Eye) {
        settings.eye = thumbnails.toModel(kind, where, eye);
    } else {
        settings.target = thumbnails.toModel(kind, where, target);
    }
    document.showNewView();
}
