/*
 * Carries out the drag that places a shape, and paints the shape when the drag ends. Beginning a
 * stroke fixes its place, moving only replaces the last point, and letting go paints and ends the
 * run. A repeated stroke takes the same way in one call, from its first and last points. Painting
 * turns place and last point into a figure, finds the area of it on each face, and computes
 * coverage row by row with the hole taken out. The place is cleared when the run ends, so painting
 * has to come before that.
 */
#include "tvlmain/shape/shape.h"

#include <cstdlib>
#include <vector>

#include "platform/input.h"
#include "toolkit/progress.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/shape/shapeboundary.h"
#include "tvlmain/shape/shapepc.h"
#include "tvlmain/stages/coverage.h"
#include "zuvvumo/strokepoint.h"

namespace {

constexpr std::uint32_t ShiftKeys = Platform::ShiftKey | Platform::RightShiftKey;
constexpr std::uint32_t ClickToEnd = 90228;
constexpr int ShortestDrag = 10;  // in pixels, both directions together

class ShapeImp final : public Shape {
public:
    explicit ShapeImp(const ShapeSettings& itsSettings) : settings(itsSettings) {}

    void beginStroke(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    bool addPoint(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    void endStroke(VumoDocument&, VumoViewBase&) override;
    void stop() override;
    void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>&) override;

    void turnTo(Zuv::Angle angle);

private:
    bool isLongEnough() const;
    void endRun(VumoDocument&, VumoViewBase&);
    void paint(VumoDocument&, VumoViewBase&);
    void paintFace(VumoDocument&, const ShapeFigure&, int face, const Zuv::IntExtent& area,
                   FaceRects& changed);

    ShapeSettings settings;
    ShapePlace place;
    StrokePoint last;
};

}  // namespace

Zuv::Handle<Shape> Shape::create(const ShapeSettings& settings) {
    return Zuv::MakeHandle<ShapeImp>(settings);
}

// A null handle gives false as well, since a dynamic_cast of null is null.
bool Shape::updateSettings(const ShapeSettings& settings, const Zuv::Handle<Applicator>& applicator) {
    auto* const shape = dynamic_cast<ShapeImp*>(applicator.get());
    if (shape) shape->turnTo(settings.angle);
    return shape;
}

// ---- The run

void ShapeImp::beginStroke(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    Applicator::beginStroke(document, view, point);
    if (stopped) return endRun(document, view);  // the user has cancelled what it takes to begin
    last = point;
    place = ShapePlace(document, settings, {point.x, point.y});
    SetPseudoCursor(Zuv::MakeHandle<ShapePC>(document, place, settings));
}

bool ShapeImp::addPoint(VumoDocument&, VumoViewBase&, const StrokePoint& point) {
    last = point;
    return false;
}

void ShapeImp::turnTo(Zuv::Angle angle) {
    // The angle is kept even when no drag is under way. The place need not be made again, as the
    // angle enters only when the figure is computed; just the outline is replaced.
    settings.angle = angle;
    if (VumoViewBase* const view = this->view(); view && !hasStopped() && !hasStrokeEnded())
        SetPseudoCursor(Zuv::MakeHandle<ShapePC>(view->document(), place, settings));
}

bool ShapeImp::isLongEnough() const {
    const PixelPoint start = place.start();
    // The distance has to be more than ShortestDrag: 6 across and 4 down make 10 and still count
    // as a click, 7 and 4 do not.
    return std::abs(double(last.x) - start.x) + std::abs(double(last.y) - start.y) > ShortestDrag;
}

// What counts is whether Shift is held now, not when the mouse last moved.
void ShapeImp::endStroke(VumoDocument& document, VumoViewBase& view) {
    // Either Shift key ends up as the one ShiftKey bit, and a Shift that was let go is removed.
    // The point is recorded with these flags, so a repeated stroke gets the same sides.
    last.flags =
        (last.flags & ~ShiftKeys) | (Platform::currentModifiers() & ShiftKeys ? Platform::ShiftKey : 0);
    // Returns without ending the run, which is why the outline goes on following the mouse and a
    // later release can finish the shape.
    if (!stopped && !isLongEnough()) return ShowStatusMessage(ClickToEnd);
    if (!stopped) {
        document.paintingState.recordStrokePoint(last);
        paint(document, view);
    }
    endRun(document, view);
}

void ShapeImp::endRun(VumoDocument& document, VumoViewBase& view) {
    Applicator::endStroke(document, view);
    HideProgressWindow();
    place = {};
}

void ShapeImp::stop() {
    VumoViewBase* const view = this->view();
    // Asked before the base class stops, as that may change these flags. A run that has already
    // ended must not be ended twice.
    const bool isRunning = view && !stopped && !strokeEnded;
    Applicator::stop();
    if (!isRunning) return;
    endRun(view->document(), *view);
    // Comes last and uses only the local view, because this object may be gone afterwards.
    EndApplicatorRun(view->document().paintingState, true);  // may let go of the shape
}

void ShapeImp::applyStroke(VumoDocument& document, VumoViewBase& view,
                           const std::vector<StrokePoint>& points) {
    if (points.empty()) return;
    beginStroke(document, view, points.front());
    if (stopped) return;
    last = points.back();
    // A stroke that is too short paints nothing here, but its run is still ended, since no later
    // mouse release will do it.
    if (isLongEnough()) paint(document, view);
    endRun(document, view);
}

// ---- Its pixels

void ShapeImp::paint(VumoDocument& document, VumoViewBase& view) {
    const ShapeFigure figure = place.figureTo({last.x, last.y}, settings, last.flags & ShiftKeys);
    if (figure.isEmpty()) return;
    FaceRects area(document), changed(document);
    const double filter = settings.antiAlias ? SoftFilter : HardFilter;
    area.addPolygon(ShapeBoundary::cornersOf(figure, document), document.isCubeMap() ? 1 + filter : filter);
    for (int face = 0; face < area.count(); ++face)
        if (!area[face].isEmpty()) paintFace(document, figure, face, area[face], changed);
    // The view is told once, after all faces, and only of what the rows really changed.
    if (!changed.isEmpty()) view.invalidate(changed, false);
}

void ShapeImp::paintFace(VumoDocument& document, const ShapeFigure& figure, int face,
                         const Zuv::IntExtent& area, FaceRects& changed) {
    const double filter = settings.antiAlias ? SoftFilter : HardFilter;
    // Both ends of the area belong to it: from 10 to 12 is a width of 3.
    const int left = area.min.x, width = area.max.x - left + 1;
    // False when nothing of it lies in the row between start and end.
    const auto cover = [&](ShapeBoundary& boundary, int y, float* row, int& start, int& end) {
        const auto edges = boundary.edgesInRow(y, filter);
        if (edges.empty()) return false;
        // Starts from full coverage, which each edge then multiplies down while it narrows start
        // and end. The loop leaves the other edges alone once nothing is left between them.
        FillCoverageSpan(row, start, end, 1.0f);
        for (const EdgeLine& edge : edges)
            if (start < end)
                ClipCoverageRowByEdge(edge, CoverageMode::Multiply, filter, left, y, row, start, end);
        return start < end;
    };

    ShapeBoundary outline(figure, document, face);
    std::optional<ShapeBoundary> hole;
    if (const auto inside = figure.hole()) hole.emplace(*inside, document, face);
    std::vector<float> row(width), inHole(width);
    for (int y = area.min.y; y <= area.max.y; ++y) {
        int start = 0, end = width;
        if (!cover(outline, y, row.data(), start, end)) continue;
        // The hole starts from the range left by the outline, so only pixels that the outline has
        // filled are reduced. Where the outline covers 1 and the hole 0.25, 0.75 remains.
        int holeStart = start, holeEnd = end;
        if (hole && cover(*hole, y, inHole.data(), holeStart, holeEnd))
            for (int i = holeStart; i < holeEnd; ++i) row[i] *= 1 - inHole[i];
        // Without smooth edges a pixel is painted wholly or not at all, and 0.5 still counts as
        // wholly. This comes after the hole is taken out, so its edge is hard too.
        if (!settings.antiAlias)
            for (int i = start; i < end; ++i) row[i] = row[i] < 0.5f ? 0.0f : 1.0f;
        paintRow(document, left, y, start, end, row.data(), changed);
    }
}
