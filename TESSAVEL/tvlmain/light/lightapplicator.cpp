/*
 * Turns a stroke into a light and lights the picture with it. The stroke leaves two points, where
 * it began and where it was last inside the picture, and PlaceLight makes the new light from them
 * when it ends. That light goes into the shared effect, to the report and to the last light, and
 * then CoverPicture applies it. previewAt asks the same PlaceLight, so the cursor shows what the
 * end of the stroke would set.
 */
#include "tvlmain/light/lightapplicator.h"

#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/filler/coverpicture.h"
#include "tvlmain/light/lastlight.h"
#include "tvlmain/light/lightcursor.h"
#include "tvlmain/light/lightplacing.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/hiding.h"
#include "tvlmain/toolboxstate.h"
#include "zuvvumo/thumb.h"

namespace {

constexpr int LightMessage = 1124, LightingMessage = 10467;
constexpr int Cursor = 522, ConfinedCursor = 529;
constexpr std::uint32_t DragForRange = 10315, DragForDirection = 10316, DragForBoth = 10317,
                        DragForLine = 10318;

}  // namespace

LightApplicator::LightApplicator(const LightParameters& light, Report itsReport)
    : lighting(Zuv::MakeHandle<LightEffect>(light)), report(std::move(itsReport)) {}

Zuv::Handle<LightApplicator> LightApplicator::create(const LightParameters& light, Report report) {
    return Zuv::MakeHandle<LightApplicator>(light, std::move(report));
}

void LightApplicator::applyStroke(VumoDocument& document, VumoViewBase& view,
                                  const std::vector<StrokePoint>& points) {
    if (points.empty()) return;
    beginStroke(document, view, points.front());
    for (const StrokePoint& point : points) addPoint(document, view, point);
    endStroke(document, view);
}

void LightApplicator::beginStroke(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    // Both points start out equal, so a click without a drag places the light from one point
    // alone.
    first = last = {point.x, point.y};
    Applicator::beginStroke(document, view, point);
    isActive = true;
    explainDrag();
}

// The line with a dynamic position goes first, as it has a message of its own whatever else is
// free. When neither direction nor range can be dragged, no message is shown.
void LightApplicator::explainDrag() const {
    const LightParameters& light = lighting->light;
    const bool setsDirection = light.hasDirection() && !light.fixedDirection;
    const bool setsRange = light.hasPlace() && !light.fixedRange;
    if (light.dirMode == LightParameters::Line && light.dynamicPosition)
        ShowStatusMessage(DragForLine);
    else if (setsDirection && setsRange)
        ShowStatusMessage(DragForBoth);
    else if (setsDirection)
        ShowStatusMessage(DragForDirection);
    else if (setsRange)
        ShowStatusMessage(DragForRange);
}

bool LightApplicator::addPoint(VumoDocument& document, VumoViewBase&, const StrokePoint& point) {
    // A point outside leaves last as it was, so a stroke that runs off the picture ends where it
    // was last inside.
    if (!document.tiles.contains(point.x, point.y)) return false;
    last = {point.x, point.y};
    return true;
}

void LightApplicator::endStroke(VumoDocument& document, VumoViewBase& view) {
    if (!hasStopped()) {
        // The effect has to hold the placed light before CoverPicture runs, since its rows are lit
        // from there. The next stroke starts from this light too.
        lighting->light = PlaceLight(lighting->light, view, first, last);
        if (report) report(lighting->light);
        RememberLight(document, lighting->light);

        const PseudoCursorHidden hidden;
        const WaitCursorShown waiting;
        ShowStatusMessage(LightMessage);
        CoverPicture(*this, document, view, LightingMessage);
    }
    // Done after a stopped stroke as well, or previewAt would go on taking the stroke for active.
    HideProgressWindow();
    isActive = false;
    Applicator::endStroke(document, view);
}

std::optional<LightApplicator::Preview> LightApplicator::previewAt(const VumoViewBase& view,
                                                                   PixelPoint mouse) const {
    const bool isInside = view.document().tiles.contains(mouse.x, mouse.y);
    // During a stroke the mouse may leave the picture, but the view must be the active one;
    // otherwise the mouse must be inside. A stroke from 10, 10 that was last inside at 90, 40 is
    // previewed between these two while the mouse is outside.
    if (isActive ? GetActiveView() != &view : !isInside) return {};
    const PixelPoint to = isInside ? mouse : last, from = isActive ? first : to;
    return Preview{from, PlaceLight(lighting->light, view, from, to)};
}

void LightApplicator::activate() {
    SetToolCursor(Toolbox().lockMask ? ConfinedCursor : Cursor);
    SetPseudoCursor(Zuv::MakeHandle<LightCursor>(this));
}

int LightApplicator::undoMessage() const { return LightMessage; }
Zuv::Handle<Thumb> LightApplicator::makeMark(ThumbInfo&) { return {}; }
