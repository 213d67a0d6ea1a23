/*
 * Runs the pen's strokes, from the first press to the end of a line or polyline. The anchor is
 * where the next segment starts: addPoint() moves the other end, takeVertex() draws the segment
 * when the button goes up and moves the anchor on, and endRun() clears what the run has gathered.
 * Points that drew something are recorded, and applyStroke() draws them again by the same steps
 * without the mouse.
 */
#include "tvlmain/pen/pen.h"

#include <cmath>

#include "toolkit/progress.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/pen/penimp.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/constraintpc.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/toolboxstate.h"

namespace {

constexpr std::uint32_t ShiftKeys = 0x2200;
// A click that ends this close to where it began, in the view, draws nothing.
constexpr double NearAnchor = 10;

constexpr std::uint32_t NextVertexMessage = 10313, FirstSegmentMessage = 10314;
constexpr int PenMessage = 1219;
constexpr int PenCursor = 520, ConfinedPenCursor = 526;

}  // namespace

Zuv::Handle<Pen> Pen::create(const PenSettings& settings) { return Zuv::MakeHandle<PenImp>(settings); }

// handleEnterKey() and stop() take null as a sign that there is no run to close.
VumoViewBase* Pen::view() const { return GetActiveApplicator() == this ? GetActiveView() : nullptr; }

void PenImp::beginStroke(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    plane_.reset();
    Applicator::beginStroke(document, view, point);
    if (stopped) return endRun(document, view);  // the user has cancelled what it takes to begin
    projection_ = document.projection();
    vertices_.clear();
    anchor_ = {point.x, point.y};
    // received_ stays as it came and is what gets recorded; current_ may be moved by the
    // constraint and is what gets drawn.
    received_ = current_ = point;
    isHeld_ = false;
    constraint_ = Zuv::MakeHandle<Constraint>(settings_.constraintType, settings_.constraintAxis, document,
                                              plane_, false);
    // Comes after the anchor and the constraint are set, as it starts the one from the other.
    holdFromLastVertex(document);
    showRubberBand();
}

bool PenImp::addPoint(VumoDocument&, VumoViewBase&, const StrokePoint& point) {
    received_ = current_ = point;
    // Either of the two bits is enough.
    isHeld_ = (point.flags & ShiftKeys) != 0;
    if (isHeld_) {
        const PixelPoint held = constraint_->apply({point.x, point.y}, settings_.threed);
        current_.x = held.x;
        current_.y = held.y;
    }
    return false;
}

void PenImp::endStroke(VumoDocument& document, VumoViewBase& view) { takeVertex(document, view, false); }

// Ends a segment at the current point. Only Return passes mayBeNear, as the side that closes a
// polygon may be short.
void PenImp::takeVertex(VumoDocument& document, VumoViewBase& view, bool mayBeNear) {
    if (stopped) return endRun(document, view);

    const auto inView = [&](int x, int y) { return view.pixelToView({double(x), double(y)}); };
    const Zuv::Vector<2> way = inView(current_.x, current_.y) - inView(anchor_.x, anchor_.y);
    // Measured in the view, so the zoom matters, and along each axis by itself: 10 across and 10
    // down is still near, 11 across is not.
    const bool isNear = std::abs(way.x) <= NearAnchor && std::abs(way.y) <= NearAnchor;

    FaceRects changed(document);
    bool drawn = (mayBeNear || !isNear) && drawSegment(document, changed);
    if (!changed.isEmpty()) view.invalidate(changed, false);

    if (!settings_.polyline) {
        // A single line counts as drawn only if it changed pixels. If not, the run goes on and the
        // next try starts from the same anchor.
        drawn = !changed.isEmpty();
        if (!drawn) vertices_.clear();  // the line is still to come, from the same start
    }
    // What can be done again are the points that drew something: how near they lay in the view won't matter
    // then.
    if (drawn) document.paintingState.recordStrokePoint(received_);
    if (drawn && !settings_.polyline) return endRun(document, view);

    if (drawn) anchor_ = vertices_.back();
    holdFromLastVertex(document);
    showRubberBand();
    ShowStatusMessage(vertices_.empty() ? FirstSegmentMessage : NextVertexMessage);
}

// On a flat picture the constraint starts from the anchor's pixel. Otherwise it needs a point in
// the scene: the surface under the anchor for the first segment, then the middle of the last one's
// end.
void PenImp::holdFromLastVertex(VumoDocument& document) {
    constraint_->reset();
    if (isOnFlatPicture())
        constraint_->start(anchor_);
    else
        constraint_->startAtPoint(vertices_.empty() ? surfacePoint(document, anchor_) : last_.end.middle);
}

void PenImp::showRubberBand() { SetPseudoCursor(ConstraintPC::create(*constraint_, anchor_)); }

// Closes a polyline by drawing a segment back to its first vertex, as if the button went up there,
// and then stops the run. Without a vertex there is nothing to close.
bool PenImp::handleEnterKey() {
    VumoViewBase* const view = this->view();
    if (!view || stopped || strokeEnded || !settings_.polyline || vertices_.empty()) return false;
    VumoDocument& document = view->document();
    addPoint(document, *view, {vertices_.front().x, vertices_.front().y});
    takeVertex(document, *view, true);
    RecordStyle(document);  // with the side that closes it
    stop();
    return true;
}

// With no run under way, only the flag is set. Otherwise the polygon is closed first, since
// endRun() forgets the vertices.
void PenImp::stop() {
    VumoViewBase* const view = this->view();
    if (!view || stopped || strokeEnded) {
        stopped = true;
        return;
    }
    VumoDocument& document = view->document();
    FaceRects changed(document);
    closePolygon(document, view, changed);
    if (!changed.isEmpty()) view->invalidate(changed, false);
    Applicator::stop();
    endRun(document, *view);
    // Has to stay last: no member may be touched after it.
    EndApplicatorRun(document.paintingState, true);  // may let go of the pen
}

void PenImp::endRun(VumoDocument& document, VumoViewBase& view) {
    Applicator::endStroke(document, view);
    vertices_.clear();
    HideProgressWindow();
    projection_ = nullptr;
    plane_.reset();
}

void PenImp::applyStroke(VumoDocument& document, VumoViewBase& view, const std::vector<StrokePoint>& points) {
    if (points.empty()) return;
    beginStroke(document, view, points.front());
    // beginStroke() has already ended the run in this case.
    if (stopped) return;
    FaceRects changed(document);
    // A cancel takes effect between segments; what has been drawn until then is still closed and
    // shown.
    for (std::size_t i = 1; i < points.size() && !PollUserCancel(); ++i) {
        addPoint(document, view, points[i]);
        // Does without takeVertex(), so nothing is recorded again and no segment is left out for
        // being short in the view.
        if (drawSegment(document, changed)) anchor_ = vertices_.back();
        holdFromLastVertex(document);
    }
    closePolygon(document, nullptr, changed);
    if (!changed.isEmpty()) view.invalidate(changed, false);
    endRun(document, view);
}

void Pen::activate() {
    SetToolCursor(Toolbox().lockMask ? ConfinedPenCursor : PenCursor);
    SetPseudoCursor(nullptr);
}

Zuv::Handle<Thumb> Pen::makeMark(ThumbInfo&) { return {}; }

// An effect's own message goes first; 0 means that it has none.
int Pen::undoMessage() const {
    const int own = effect ? effect->undoMessage() : 0;
    return own != 0 ? own : PenMessage;
}
