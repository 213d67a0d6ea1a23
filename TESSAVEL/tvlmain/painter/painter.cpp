/*
 * Places the marks of a stroke and shows them. The constructor reduces the settings to what is in
 * force, then each stroke runs from beginStroke through its points to endStroke and keeps its
 * state in stroke_. A point strays at random and becomes one mark. With splatter the points lay
 * nothing and endStroke fills the whole picture, cell by cell. Whoever shows paint must get the
 * area from takeChanged, since marks may still be waiting and are laid only there.
 */
#include "tvlmain/painter/painter.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <utility>

#include "platform/input.h"
#include "toolkit/progress.h"
#include "tvlmain/brush/strokeway.h"
#include "tvlmain/document/document.h"
#include "tvlmain/painter/painterimp.h"
#include "tvlmain/painter/painterpc.h"
#include "tvlmain/painter/splattercells.h"
#include "tvlmain/program.h"
#include "tvlmain/toolboxstate.h"

using Zuv::Handle;

namespace {

constexpr int PainterMessage = 1106, PaintingMarksMessage = 10481;
constexpr int PainterCursor = 523, ConfinedPainterCursor = 530;

// As they hold for the work: only images that are there, and nothing of the dynamics when they are off.
PainterSettings inForce(PainterSettings s) {
    s = s.withinLimits();
    // From here on Images means at least one image: beginStroke reads the first and addMark
    // divides by their number.
    std::erase_if(s.multiMarks, [](const MultiMarkSettings& mark) { return !mark.image; });
    if (s.shape != PainterSettings::Images) s.multiMarks.clear();
    if (s.shape == PainterSettings::Images && s.multiMarks.empty()) s.shape = PainterSettings::RoundPen;
    s.dropUnused();
    if (!s.useDynamics) s.spreadPercent = s.plainSpreadPercent;
    // splatter() calls addMark directly, so the travelled distance stays 0 and a fade by length
    // would have nothing to count.
    if (s.splatter && s.fadeType == MarkDynamics::FadeByLength) s.fadeType = MarkDynamics::NoFade;
    return s;
}

}  // namespace

// All painters draw from this one sequence. One draw more or less, or in another order, changes
// every later mark.
Zuv::QuickRandom Painter::random(1);

Handle<Painter> Painter::create(const PainterSettings& settings) {
    return Zuv::MakeHandle<PainterImp>(settings);
}

// settings_ is declared before masks_ and so is ready when masks_ takes it. The cursors stand in
// the order of the images, so that next_ serves for both; with a pen there is one and next_ stays
// 0.
PainterImp::PainterImp(const PainterSettings& settings) : settings_(inForce(settings)), masks_(settings_) {
    for (const MultiMarkSettings& mark : settings_.multiMarks)
        cursors_.push_back(RasterPainterPC::create(settings_, mark));
    if (!hasImages()) cursors_.push_back(PainterPC::create(settings_));
}

int PainterImp::undoMessage() const { return PainterMessage; }

void PainterImp::activate() {
    SetToolCursor(Toolbox().lockMask ? ConfinedPainterCursor : PainterCursor);
    SetPseudoCursor(cursors_[next_]);
}

void PainterImp::beginStroke(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    Applicator::beginStroke(document, view, point);
    replacesPaint = replacesPaint && keepsColoursOfEffect();
    stroke_ = {};
    stroke_.first = stroke_.last = point;
    stroke_.frame = {settings_.markFrame, settings_.reference.unit()};
    // Taken once, so that all marks of the stroke turn by the surface on which it began.
    if (settings_.markFrame == PainterSettings::FirstSurface)
        stroke_.frame.reference = -document.surfacePlaneAt(point.x, point.y).normal();

    stroke_.line = LineSizesIn(settings_, document.width());
    stroke_.changed = FaceRects(document);
    // Must follow stroke_.line, from which marksCanWait learns how long the lines are.
    stroke_.marksWait = marksCanWait(document);
    waiting_ = {};
    whole_ = nullptr;
    // A pen's line with widths of 20 and 10 and a length of 50 counts as 15 + 50 = 65 pixels, so a
    // spread of 80 percent lets marks stray up to 52. For several images the first one decides.
    const double size = hasImages()
                            ? ImageSizeIn(settings_.multiMarks[0], settings_.multiScale, document.width())
                            : (stroke_.line.start + stroke_.line.end) / 2 + stroke_.line.length;
    stroke_.spread = settings_.spreadPercent / 100.0 * size;
    SetPseudoCursor(nullptr);
}

// Points passed over here don't move stroke_.last either. The next mark adds the whole way from
// the last point that had one.
bool PainterImp::isBetweenMarks(const StrokePoint& point) const {
    return settings_.splatter || hasStopped() || (point.flags & Platform::CommandKey) != 0;
}

bool PainterImp::addPoint(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    if (!settings_.splatter) {
        if (PollUserCancel()) stop();
        if (!hasStopped()) view.repeatPoint(settings_.delay);
    }
    if (isBetweenMarks(point)) return false;
    addMarkNear(document, point);
    const FaceRects changed = takeChanged(document);
    // addMark has moved next_ on, so this is already the cursor of the image that comes next.
    if (hasImages()) SetPseudoCursor(cursors_[next_]);
    if (changed.isEmpty()) return false;
    view.invalidate(changed, false);
    return true;
}

void PainterImp::addMarkNear(VumoDocument& document, const StrokePoint& point) {
    stroke_.travelled += StrokeWay(document, stroke_.last, point).length();
    stroke_.last = point;

    // Only this copy strays. The travelled way and stroke_.last follow the mouse, and the depth is
    // that under the mouse, too.
    StrokePoint at = point;
    const double distance =
        stroke_.spread * DepthFactor(document, {at.x, at.y}, settings_.depthScale) * random.unit();
    Scatter(document, at, distance, random);
    addMark(document, at);
}

void PainterImp::endStroke(VumoDocument& document, VumoViewBase& view) {
    if (settings_.splatter && !hasStopped()) splatter(document, view);
    whole_ = nullptr;
    Applicator::endStroke(document, view);
}

void PainterImp::splatter(VumoDocument& document, VumoViewBase& view) {
    struct StatusShown {
        StatusShown() { ShowStatusMessage(PainterMessage); }
        ~StatusShown() { HideProgressWindow(); }  // after the progress, which keeps it open
    } const status;
    const ProgressLevel level(PaintingMarksMessage);
    const WaitCursorShown waiting;

    SplatterCells cells(document, {stroke_.first.x, stroke_.first.y},
                        {.cellWidth = settings_.cellSize,
                         .cellHeight = settings_.cellSizeY,
                         .jitterPercent = settings_.splatRandom ? settings_.spreadPercent : 0,
                         .farToNear = settings_.depthSort});
    // To show a mark takes longer than to lay it, so many are shown together. Most of the time is for
    // painting.
    using Clock = std::chrono::steady_clock;
    // At first the clock's epoch, which has passed, so the first mark is shown at once.
    Clock::time_point nextShow;
    const auto show = [&] {
        const FaceRects changed = takeChanged(document);
        const Clock::time_point start = Clock::now();
        if (!changed.isEmpty()) view.invalidate(changed, true);
        const Clock::time_point end = Clock::now();
        // Showing that took 200 ms puts the next off by 400 ms, and one of 50 ms by 250 ms.
        nextShow = end + std::max<Clock::duration>(std::chrono::milliseconds(250), 2 * (end - start));
    };
    for (std::uint32_t i = 0; i < cells.count() && !hasStopped(); ++i) {
        const PixelPoint cell = cells.next();
        addMark(document, {cell.x, cell.y});
        if (Clock::now() >= nextShow) show();
        if (!SetProgress(double(i) / cells.count())) stop();
    }
    // Also after a stop: marks laid or waiting since the last time would otherwise not appear.
    show();
}

// The first point only begins the stroke; marks start with the second. Without points nothing is
// begun, so nothing needs to be ended. After a cancel the marks so far are still shown and the
// stroke is ended.
void PainterImp::applyStroke(VumoDocument& document, VumoViewBase& view,
                             const std::vector<StrokePoint>& points) {
    if (points.empty()) return;
    beginStroke(document, view, points.front());
    for (std::size_t i = 1; i < points.size() && !PollUserCancel(); ++i)
        if (!isBetweenMarks(points[i])) addMarkNear(document, points[i]);
    if (const FaceRects changed = takeChanged(document); !changed.isEmpty()) view.invalidate(changed, false);
    endStroke(document, view);
}
