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

// Without dynamics, whatever else they hold.
BrushSettings inForce(BrushSettings s) {
    s.dropUnused();
    if (s.type != ImageBrush && s.type != MultiImageBrush) s.follows = false;
    return s;
}

// How far a stroke must go before its direction is that of a mark: the ends of one that lies askew by a pixel
// on this way stray by no more than 2.
double headingReach(VumoDocument& document, const PenMask& mask, PixelPoint at) {
    constexpr double Shortest = 8, Longest = 32;
    const Zuv::IntExtent extent = mask.outlineExtent(document, at);
    if (extent.isEmpty()) return Shortest;
    const double length =
        std::hypot(double(extent.max.x) - extent.min.x, double(extent.max.y) - extent.min.y);
    return std::clamp(length / 4, Shortest, Longest);
}

double shorterSide(const Zuv::IntExtent& extent) {
    if (extent.isEmpty()) return 0;
    return std::min(double(extent.max.x) - extent.min.x, double(extent.max.y) - extent.min.y);
}

// As a power of two, at least 1.
int pixelsWithin(double most) {
    int pixels = 1;
    while (2 * pixels <= most) pixels *= 2;
    return pixels;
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
                       !tip.hasImages()),
      varies(settings.sizeSpread > 0 || settings.twist != 0 || settings.colourSpread > 0 ||
             settings.fadeType == MarkDynamics::FadeAtRandom) {}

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
    stroke.fadedAt = point;
    if (settings.follows) stroke.heading = StrokeHeading(headingReach(document, *tip.mask(), PixelOf(point)));
    varyNextMark(document, PixelOf(point));
}

bool BrushStroke::addPoint(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    if (hasStopped()) return false;
    const FaceRects region = processPoint(document, point);
    if (!region.isEmpty()) view.invalidate(region, false);
    return true;
}

void BrushStroke::endStroke(VumoDocument& document, VumoViewBase& view) {
    if (!stroke.waiting.empty() && !hasStopped()) {
        followWaiting(document);
        layDabs(document);
        if (const FaceRects region = takeChanged(document); !region.isEmpty()) view.invalidate(region, false);
    }
    tip.endStroke();
    constraint = nullptr;
    Applicator::endStroke(document, view);
}

FaceRects BrushStroke::processPoint(VumoDocument& document, StrokePoint point) {
    constrain(document, point);
    const PixelPoint pixel = PixelOf(point);
    if (point.flags & Platform::CommandKey) {  // lifts the brush
        followWaiting(document);
        stroke.mouse.reset();
        stroke.heading.restart();
        if (constraint->isUndecidedAt(pixel)) constraint->reset();
    } else if (settings.follows) {
        if (!stroke.heading.moveTo(document, pixel)) return FaceRects(document);
        stroke.waiting.push_back(point);
        if (stroke.heading.isKnown()) {
            followWaiting(document);
            turnNextMark(document, pixel);  // the outline turns with the mouse
        }
    } else {
        followMouse(document, point);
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

void BrushStroke::varyNextMark(VumoDocument& document, PixelPoint at) {
    MarkVariation by = tip.variation();
    if (settings.sizeSpread > 0) by.scale = std::max(1 + eitherWay() * settings.sizeSpread / 100, 0.01);
    if (settings.twist != 0) stroke.twist = eitherWay() * settings.twist * std::numbers::pi / 180;
    by.turn = stroke.direction + stroke.twist;
    tip.vary(by);
    stroke.opacity = Zuv::QuickRandom(chance.next());
    stroke.isVaried = true;
    stroke.alike = pixelsAlike(document, at);
}

// Marks on every pixel of the way would take long if each were another one. Those that lie so close can
// hardly be told apart.
int BrushStroke::pixelsAlike(VumoDocument& document, PixelPoint at) {
    if (!varies) return std::numeric_limits<int>::max();
    if (settings.spaced || !settings.continuous) return 1;
    constexpr int Fineness = 50;  // marks along the size of one
    const double size = shorterSide(tip.mask()->outlineExtent(document, at)) / tip.variation().scale;
    return pixelsWithin(size / Fineness);
}

void BrushStroke::turnNextMark(const VumoDocument& document, PixelPoint at) {
    stroke.direction = stroke.heading.at(document, at);
    MarkVariation by = tip.variation();
    by.turn = stroke.direction + stroke.twist;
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
    Zuv::QuickRandom own = stroke.opacity;
    return settings.opacityAt(stroke.travelled, point.pressure, own);
}

// ---- Where they fall ----

void BrushStroke::followMouse(VumoDocument& document, const StrokePoint& point) {
    if (stroke.mouse && (settings.spaced || settings.continuous)) return addDabsUpTo(document, point);
    const bool isThere = canPaintAt(document, PixelOf(point));
    if (!isThere && settings.constraintType != 0 && constraint->isUndecidedAt(PixelOf(point)))
        constraint->reset();
    addDab(document, point);
    stroke.due = settings.spacing;
    stroke.mouse = point;
    if (!isThere && IsSurfaceBrush(settings.type)) stroke.mouse.reset();
}

// Marks that turn with the stroke wait until it has a direction.
void BrushStroke::followWaiting(VumoDocument& document) {
    stroke.heading.settle();
    for (const StrokePoint& point : std::exchange(stroke.waiting, {}))
        if (!hasStopped()) followMouse(document, point);
}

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
        strokePlane->clippedDepthAt(PixelOf(*stroke.mouse), target);
        MoveTo(point, target);
        return true;
    }
    const auto beyond = [](int to, int from, int size) {  // the part of the way that lies outside
        const int edge = std::clamp(to, 0, size - 1);
        return to == edge ? 0 : (double(to) - edge) / (double(to) - from);
    };
    const double part = std::max(beyond(point.x, stroke.mouse->x, document.width()),
                                 beyond(point.y, stroke.mouse->y, document.height()));
    point.x += Zuv::RoundToPixel((double(stroke.mouse->x) - point.x) * part);
    point.y += Zuv::RoundToPixel((double(stroke.mouse->y) - point.y) * part);
    return true;
}

void BrushStroke::addDab(VumoDocument& document, StrokePoint at, int times) {
    if (settings.follows) turnNextMark(document, PixelOf(at));
    if (shrinksOrSoftens) {
        constexpr float Steps = 64;  // each takes a mask of its own
        MarkVariation by = tip.variation();
        by.pressure = std::round(at.pressure * Steps) / Steps;
        tip.vary(by);
    }
    stroke.last = at;
    stroke.lastDirection = stroke.direction;
    const float opacity = opacityAt(document, at);
    if (!settings.follows) scatter(document, at);
    if (stroke.lastMask != tip.mask())
        stroke.work += WorkOfCell * areaOf(tip.mask()->outlineExtent(document, PixelOf(at)));
    stroke.lastMask = tip.mask();
    const FaceRects region = stroke.lastMask->dabRegion(PixelOf(at), document);
    for (int face = 0; face < region.count(); ++face)
        stroke.work += areaOf(region[face]) * (laysEachByItself() || variesColour() ? WorkOfCell : 1);
    if (!region.isEmpty())
        dabs.push_back({at, stroke.lastMask, opacity, times, region, std::exchange(stroke.isVaried, false)});
    tip.advance();
    stroke.alike -= times;
    if (stroke.alike <= 0) varyNextMark(document, PixelOf(stroke.last));
    if (stroke.work > WorkAtOnce) pauseAfterLongWork(document);
}

// In sizes of a mark: of the last one and the next one together.
double BrushStroke::distanceFromLast(VumoDocument& document, PixelPoint to) {
    const PixelPoint from = PixelOf(stroke.last);
    const double next = sizesBetween(document, *tip.mask(), stroke.direction, from, to);
    if (stroke.lastMask == tip.mask()) return next;
    const double before = sizesBetween(document, *stroke.lastMask, stroke.lastDirection, from, to);
    return next + before > 0 ? 2 * next * before / (next + before) : 0;
}

// A mark that turns with the stroke counts as long as it is along that, also where the stroke bends.
double BrushStroke::sizesBetween(VumoDocument& document, const PenMask& mask, double direction,
                                 PixelPoint from, PixelPoint to) const {
    if (!settings.follows || document.isCubeMap()) return mask.stepLength(from, to, document);
    constexpr double Far = 1 << 16;  // a way without rounding
    const PixelPoint ahead{Zuv::RoundToPixel(std::cos(direction) * Far),
                           Zuv::RoundToPixel(std::sin(direction) * Far)};
    return mask.stepLength({}, ahead, document) / Far *
           std::hypot(double(to.x) - from.x, double(to.y) - from.y);
}

void BrushStroke::addDabsUpTo(VumoDocument& document, StrokePoint to) {
    const bool clipped = clipToSurface(document, to);
    const StrokeWay way(document, *stroke.mouse, to);
    if (settings.spaced)
        addSpacedDabs(document, way);
    else
        addDabsEverywhere(document, way);
    stroke.mouse = to;
    if (clipped) stroke.mouse.reset();
}

// At the pixels nearest to where marks are due. What is left of the way counts for the next point.
void BrushStroke::addSpacedDabs(VumoDocument& document, const StrokeWay& way) {
    double before = distanceFromLast(document, PixelOf(way.at(0)));
    for (int step = 1; step <= way.steps() && !hasStopped(); ++step) {
        double distance = distanceFromLast(document, PixelOf(way.at(step)));
        if (distance < stroke.due) {
            before = distance;
            continue;
        }
        if (stroke.due - before < distance - stroke.due &&
            PixelOf(way.at(step - 1)) != PixelOf(stroke.last)) {
            distance = before;
            --step;
        }
        before = 0;
        // What rounding to pixels has added or taken, the next mark makes up for.
        stroke.due = std::max(settings.spacing - (distance - stroke.due), settings.spacing / 2);
        addDab(document, way.at(step));
    }
}

void BrushStroke::addDabsEverywhere(VumoDocument& document, const StrokeWay& way) {
    const StrokePoint next = way.at(1);
    const bool isThere = PixelOf(next) == PixelOf(stroke.last);  // a slow mouse is seen there again
    if (isThere && next.pressure <= stroke.last.pressure) return;
    for (int step = 0, times = 0; step < way.steps() && !hasStopped();) {
        if (step == 0 || stroke.isVaried) times = pixelsForOneMark(document, way, step);
        while (times > std::min(way.steps() - step, stroke.alike)) times /= 2;
        step += times;
        addDab(document, way.at(step), times);
    }
}

// Large round marks on neighbouring pixels hardly differ: a few of them, each laid several times, look the
// same. Tells how many pixels one can stand for.
int BrushStroke::pixelsForOneMark(VumoDocument& document, const StrokeWay& way, int step) {
    constexpr int Fineness = 24;  // marks along the size of one
    if ((settings.type != RoundBrush && settings.type != RoundBrush3d) || settings.spreadPercent > 0)
        return 1;
    const PixelPoint from = PixelOf(way.at(step));
    const double marks = tip.mask()->stepLength(from, PixelOf(way.at(way.steps())), document);
    const double along = (way.steps() - step) / std::max(marks, 1e-9);
    return pixelsWithin(std::min(shorterSide(tip.mask()->outlineExtent(document, from)), along) / Fineness);
}

// ---- Laying them ----

bool BrushStroke::laysEachByItself() const {
    return tip.isColoured() || (effect && effect->producesColour());
}

void BrushStroke::layDabs(VumoDocument& document) {
    const bool eachByItself = laysEachByItself();
    for (std::span<const Dab> rest = dabs; !rest.empty();) {
        const auto next = std::find_if(rest.begin() + 1, rest.end(), [&](const Dab& dab) {
            return eachByItself || (variesColour() && dab.isVaried);
        });
        const std::size_t count = std::size_t(next - rest.begin());
        if (variesColour() && rest[0].isVaried)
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
