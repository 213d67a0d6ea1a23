#include "tvlmain/brush/brushstroke.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "platform/clock.h"
#include "platform/input.h"
#include "toolkit/progress.h"
#include "tvlmain/brush/brushrecolour.h"
#include "tvlmain/brush/strokeway.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/penmask/facingplane.h"
#include "tvlmain/program.h"
#include "zuvcore/random.h"
#include "zuvcore/rounding.h"

using Zuv::Handle;

namespace {

Zuv::QuickRandom chance(0);

double eitherWay() { return 2 * chance.unit() - 1; }  // from -1 to 1

// The direction from one pixel to another, as masks are turned.
double directionOf(const VumoDocument& document, PixelPoint from, PixelPoint to) {
    Zuv::Vector<2> way{double(to.x) - from.x, double(to.y) - from.y};
    if (document.isCubeMap()) {
        const int faceSize = document.projection()->faceSize();
        way = FacingPlane(faceSize, from).towards(faceSize, to);
    }
    return std::atan2(way.y, way.x);
}

// Without dynamics, whatever else they hold.
BrushSettings inForce(BrushSettings s) {
    s.dropUnused();
    if (s.type != ImageBrush && s.type != MultiImageBrush) s.follows = false;
    return s;
}

// In pixels of a mark that is united with others.
constexpr double WorkAtOnce = 1 << 27;
constexpr double WorkOfCell = 16;  // to draw it in a mask, or to take a pixel through the stages

double areaOf(const Zuv::IntExtent& extent) {
    if (extent.isEmpty()) return 0;
    return (double(extent.max.x) - extent.min.x + 1) * (double(extent.max.y) - extent.min.y + 1);
}

}  // namespace

BrushStroke::BrushStroke(const BrushSettings& from)
    : tip(from),
      settings(inForce(from)),
      shrinksOrSoftens((settings.shrink || settings.soften) && !IsSurfaceBrush(settings.type) &&
                       !tip.hasImages()) {}

void BrushStroke::setRecolourTool(const Handle<RecolourTool>& tool) {
    if (tool && tip.isColoured())
        recolour = Zuv::MakeHandle<BrushRecolour>(layingMask, tool);
    else
        recolour = tool;
}

// ---- The run ----

void BrushStroke::beginStroke(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    strokePlane.reset();
    Applicator::beginStroke(document, view, point);
    Zuv::Vector<3> normal;
    if (IsSurfaceBrush(settings.type))
        normal =
            strokePlane ? strokePlane->plane().normal() : document.surfacePlaneAt(point.x, point.y).normal();
    tip.beginStroke(document, normal, strokePlane);

    if (tip.isColoured() || settings.colourSpread > 0) reprocessDabs = mixesMarks = true;
    if (tip.isColoured()) replacesPaint = false;
    usesCache = !reprocessDabs && !(effect && effect->producesColour());
    constraint = Zuv::MakeHandle<Constraint>(Constraint::Type(settings.constraintType),
                                             settings.constraintAxis, document, strokePlane, true);
    changed = FaceRects(document);
    stroke = {};
    stroke.due = settings.spacing;
    stroke.fadedAt = point;
}

bool BrushStroke::addPoint(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    if (hasStopped()) return false;
    const FaceRects region = processPoint(document, point);
    if (!region.isEmpty()) view.invalidate(region, false);
    return true;
}

void BrushStroke::endStroke(VumoDocument& document, VumoViewBase& view) {
    if (stroke.lastIsDue && !hasStopped()) {
        addDab(document, *stroke.last);
        layDabs(document);
        if (const FaceRects region = takeChanged(document); !region.isEmpty()) view.invalidate(region, false);
    }
    tip.endStroke();
    constraint = nullptr;
    Applicator::endStroke(document, view);
}

FaceRects BrushStroke::processPoint(VumoDocument& document, StrokePoint point) {
    constrain(document, point);
    // A mark that follows the stroke waits until that has a direction.
    const bool undirected = settings.follows && (!stroke.last || PixelOf(*stroke.last) == PixelOf(point));
    if (stroke.last && undirected) return FaceRects(document);
    varyNextMark(document, point);

    if (stroke.lastIsDue) addDab(document, *stroke.last);
    stroke.lastIsDue = false;
    if (point.flags & Platform::CommandKey) {  // lifts the brush
        stroke.last.reset();
        if (constraint->isUndecidedAt(PixelOf(point))) constraint->reset();
    } else if (stroke.last && (settings.spaced || settings.continuous)) {
        addDabsUpTo(document, point);
    } else {
        const bool isThere = canPaintAt(document, PixelOf(point));
        if (!isThere && settings.constraintType != 0 && constraint->isUndecidedAt(PixelOf(point)))
            constraint->reset();
        if (isThere || !IsSurfaceBrush(settings.type))
            stroke.last = point;
        else
            stroke.last.reset();
        stroke.due = settings.spacing;
        stroke.lastIsDue = undirected;
        if (!undirected) addDab(document, point);
    }
    layDabs(document);
    if (GetPseudoCursor() != tip.mask()->outline()) SetPseudoCursor(tip.mask()->outline());
    return takeChanged(document);
}

void BrushStroke::constrain(const VumoDocument& document, StrokePoint& point) {
    if (point.flags & (Platform::ShiftKey | Platform::RightShiftKey))
        MoveTo(point, constraint->apply(PixelOf(point), true));
    else
        constraint->reset();
    // Lines in perspective may lead endlessly far away.
    constexpr int Beyond = 1 << 16;
    point.x = std::clamp(point.x, -Beyond, document.width() + Beyond);
    point.y = std::clamp(point.y, -Beyond, document.height() + Beyond);
}

// ---- What marks are like ----

void BrushStroke::varyNextMark(const VumoDocument& document, const StrokePoint& towards) {
    MarkVariation by;
    by.pressure = tip.variation().pressure;
    if (settings.sizeSpread > 0) by.scale = std::max(1 + eitherWay() * settings.sizeSpread / 100, 0.01);
    if (settings.follows) {
        if (stroke.last && PixelOf(*stroke.last) != PixelOf(towards))
            stroke.direction = directionOf(document, PixelOf(*stroke.last), PixelOf(towards));
        by.turn = stroke.direction;
    }
    if (settings.twist != 0) by.turn += eitherWay() * settings.twist * std::numbers::pi / 180;
    tip.vary(by);
}

void BrushStroke::scatter(VumoDocument& document, StrokePoint& point) {
    if (settings.spreadPercent == 0) return;
    const Zuv::IntExtent extent = tip.mask()->outlineExtent(document, PixelOf(point));
    const double size = extent.isEmpty() ? 1
                                         : std::hypot(double(extent.max.x) - extent.min.x,
                                                      double(extent.max.y) - extent.min.y);
    const double distance = settings.spreadPercent / 100.0 * size * chance.unit();
    Scatter(document, point, distance, chance);
}

float BrushStroke::opacityAt(const VumoDocument& document, const StrokePoint& point) {
    if (settings.fadeType == MarkDynamics::FadeByLength) {
        stroke.travelled += StrokeWay(document, stroke.fadedAt, point).length();
        stroke.fadedAt = point;
    }
    return settings.opacityAt(stroke.travelled, point.pressure, chance);
}

// ---- Where they fall ----

bool BrushStroke::canPaintAt(const VumoDocument& document, PixelPoint pixel) const {
    if (!IsSurfaceBrush(settings.type) || !strokePlane) return document.tiles.contains(pixel.x, pixel.y);
    return strokePlane->classifyDepth(pixel.x, pixel.y, NoDepth) != PlaneSide::Invisible;
}

// Surfaces end at the picture's edge, or where the stroke's plane goes out of sight. True when that cut the
// way short.
bool BrushStroke::clipToSurface(const VumoDocument& document, StrokePoint& point) const {
    if (!IsSurfaceBrush(settings.type) || canPaintAt(document, PixelOf(point))) return false;
    if (strokePlane) {
        PixelPoint target = PixelOf(point);
        strokePlane->clippedDepthAt(PixelOf(*stroke.last), target);
        MoveTo(point, target);
        return true;
    }
    const auto beyond = [](int to, int from, int size) {  // the part of the way that lies outside
        const int edge = std::clamp(to, 0, size - 1);
        return to == edge ? 0 : (double(to) - edge) / (double(to) - from);
    };
    const double part = std::max(beyond(point.x, stroke.last->x, document.width()),
                                 beyond(point.y, stroke.last->y, document.height()));
    point.x += Zuv::RoundToPixel((double(stroke.last->x) - point.x) * part);
    point.y += Zuv::RoundToPixel((double(stroke.last->y) - point.y) * part);
    return true;
}

void BrushStroke::addDab(VumoDocument& document, StrokePoint at, int times) {
    if (shrinksOrSoftens) {
        constexpr float Steps = 64;  // each takes a mask of its own
        MarkVariation by = tip.variation();
        by.pressure = std::round(at.pressure * Steps) / Steps;
        tip.vary(by);
    }
    const float opacity = opacityAt(document, at);
    if (!settings.follows) scatter(document, at);
    if (stroke.lastMask != tip.mask())
        stroke.work += WorkOfCell * areaOf(tip.mask()->outlineExtent(document, PixelOf(at)));
    stroke.lastMask = tip.mask();
    const FaceRects region = stroke.lastMask->dabRegion(PixelOf(at), document);
    for (int face = 0; face < region.count(); ++face)
        stroke.work += areaOf(region[face]) * (laysEachByItself() ? WorkOfCell : 1);
    if (!region.isEmpty()) dabs.push_back({at, stroke.lastMask, opacity, times, region});
    tip.advance();
    if (stroke.work > WorkAtOnce) pauseAfterLongWork(document);
}

// In sizes of a mark: of the last one and the next one together.
double BrushStroke::distanceInMarks(VumoDocument& document, const StrokePoint& from, const StrokePoint& to) {
    const double next = tip.mask()->stepLength(PixelOf(from), PixelOf(to), document);
    if (!stroke.lastMask || stroke.lastMask == tip.mask()) return next;
    const double before = stroke.lastMask->stepLength(PixelOf(from), PixelOf(to), document);
    return next + before > 0 ? 2 * next * before / (next + before) : 0;
}

void BrushStroke::addDabsUpTo(VumoDocument& document, StrokePoint to) {
    const bool clipped = clipToSurface(document, to);
    const StrokeWay way(document, *stroke.last, to);
    if (settings.spaced)
        addSpacedDabs(document, way);
    else
        addDabsEverywhere(document, way);
    if (clipped) stroke.last.reset();
}

// At the pixels nearest to where marks are due. What is left of the way counts for the next point.
void BrushStroke::addSpacedDabs(VumoDocument& document, const StrokeWay& way) {
    double before = 0;  // how far the pixel before lies from the last mark
    for (int step = 1; step <= way.steps() && !hasStopped(); ++step) {
        double distance = distanceInMarks(document, *stroke.last, way.at(step));
        if (distance < stroke.due) {
            before = distance;
            continue;
        }
        if (stroke.due - before < distance - stroke.due &&
            PixelOf(way.at(step - 1)) != PixelOf(*stroke.last)) {
            distance = before;
            --step;
        }
        before = 0;
        // What rounding to pixels has added or taken, the next mark makes up for.
        stroke.due = std::max(settings.spacing - (distance - stroke.due), settings.spacing / 2);
        stroke.last = way.at(step);
        addDab(document, *stroke.last);
        varyNextMark(document, way.at(way.steps()));
    }
}

void BrushStroke::addDabsEverywhere(VumoDocument& document, const StrokeWay& way) {
    int times = pixelsForOneMark(document, way);
    for (int step = 0; step < way.steps() && !hasStopped();) {
        while (times > way.steps() - step) times /= 2;
        step += times;
        stroke.last = way.at(step);
        addDab(document, *stroke.last, times);
    }
}

// Large round marks on neighbouring pixels hardly differ: a few of them, each laid several times, look the
// same. Tells how many pixels one can stand for.
int BrushStroke::pixelsForOneMark(VumoDocument& document, const StrokeWay& way) {
    constexpr int Fineness = 24;  // marks along the size of one
    if ((settings.type != RoundBrush && settings.type != RoundBrush3d) || settings.spreadPercent > 0)
        return 1;
    const Zuv::IntExtent extent = tip.mask()->outlineExtent(document, PixelOf(way.at(0)));
    if (extent.isEmpty()) return 1;
    const double marks = distanceInMarks(document, way.at(0), way.at(way.steps()));
    const double most = std::min({double(extent.max.x) - extent.min.x, double(extent.max.y) - extent.min.y,
                                  way.steps() / std::max(marks, 1e-9)}) /
                        Fineness;
    int pixels = 1;
    while (2 * pixels <= most) pixels *= 2;
    return pixels;
}

// ---- Laying them ----

bool BrushStroke::laysEachByItself() const {
    const bool variesColour = settings.colourSpread > 0 && recolour && !settings.continuous;
    return tip.isColoured() || (effect && effect->producesColour()) || variesColour;
}

void BrushStroke::layDabs(VumoDocument& document) {
    const bool eachByItself = laysEachByItself();
    for (std::span<const Dab> rest = dabs; !rest.empty();) {
        const std::size_t count = eachByItself ? 1 : rest.size();
        if (settings.colourSpread > 0 && recolour)
            recolour->jitterColour(settings.colourSpread, settings.colourSpreadType);
        if (eachByItself && effect) effect->beginMark(rest[0].at, *rest[0].mask, document);
        layingMask = rest[count - 1].mask;
        changed.unite(applyDabs(document, rest.first(count)));
        rest = rest.subspan(count);
    }
    dabs.clear();
}

// Large marks may take long: meanwhile the picture shows them, and Escape ends the stroke. Nor do their masks
// gather.
void BrushStroke::pauseAfterLongWork(VumoDocument& document) {
    stroke.work = 0;
    layDabs(document);
    const double now = Platform::eventTime();
    if (VumoViewBase* const view = GetActiveView(); view && now >= stroke.nextView) {
        view->invalidate(takeChanged(document), false);
        const double after = Platform::eventTime();
        stroke.nextView = after + std::max(0.2, 2 * (after - now));  // most of the time is for painting
    }
    if (PollUserCancel()) stop();
}

FaceRects BrushStroke::takeChanged(VumoDocument& document) {
    return std::exchange(changed, FaceRects(document));
}
