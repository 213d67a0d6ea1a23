#include "tvlmain/brush/brushstroke.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/input.h"
#include "tvlmain/brush/brushrecolour.h"
#include "tvlmain/brush/coverage.h"
#include "tvlmain/brush/strokeway.h"
#include "tvlmain/document/cubemap.h"
#include "tvlmain/document/document.h"
#include "tvlmain/penmask/facingplane.h"
#include "tvlmain/program.h"
#include "zuvcore/random.h"
#include "zuvcore/rounding.h"

using Zuv::Handle;

namespace {

Zuv::QuickRandom chance(0);

double eitherWay() { return 2 * chance.unit() - 1; }  // from -1 to 1

PixelPoint pixelOf(const StrokePoint& point) { return {point.x, point.y}; }
void moveTo(StrokePoint& point, PixelPoint pixel) { point.x = pixel.x, point.y = pixel.y; }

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
    if (!s.useDynamics) {
        s.opacity = s.soften = s.shrink = false;
        s.spreadPercent = s.twist = s.colourSpread = s.sizeSpread = s.fadeType = 0;
    }
    if (s.type != ImageBrush && s.type != MultiImageBrush) s.follows = false;
    return s;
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

    reprocessDabs = mixesMarks = tip.isColoured() || settings.colourSpread > 0;
    usesCache = !reprocessDabs && !(effect && effect->producesColour());
    constraint = Zuv::MakeHandle<Constraint>(Constraint::Type(settings.constraintType),
                                             settings.constraintAxis, document, strokePlane, true);
    stroke = {};
    stroke.due = settings.spacing;
    stroke.fadedAt = point;
}

bool BrushStroke::addPoint(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    if (hasStopped()) return false;
    const FaceRects changed = processPoint(document, point);
    if (!changed.isEmpty()) view.invalidate(changed, false);
    return true;
}

void BrushStroke::endStroke(VumoDocument& document, VumoViewBase& view) {
    if (stroke.lastIsDue && !hasStopped()) {
        addDab(document, *stroke.last);
        const FaceRects changed = layDabs(document);
        if (!changed.isEmpty()) view.invalidate(changed, false);
    }
    tip.endStroke();
    constraint = nullptr;
    Applicator::endStroke(document, view);
}

FaceRects BrushStroke::processPoint(VumoDocument& document, StrokePoint point) {
    constrain(point);
    // A mark that follows the stroke waits until that has a direction.
    const bool undirected = settings.follows && (!stroke.last || pixelOf(*stroke.last) == pixelOf(point));
    if (stroke.last && undirected) return FaceRects(document);
    varyNextMark(document, point);

    if (stroke.lastIsDue) addDab(document, *stroke.last);
    stroke.lastIsDue = false;
    if (point.flags & Platform::CommandKey) {  // lifts the brush
        stroke.last.reset();
        if (constraint->isUndecidedAt(pixelOf(point))) constraint->reset();
    } else if (stroke.last && (settings.spaced || settings.continuous)) {
        addDabsUpTo(document, point);
    } else {
        const bool isThere = canPaintAt(document, pixelOf(point));
        if (!isThere && settings.constraintType != 0 && constraint->isUndecidedAt(pixelOf(point)))
            constraint->reset();
        if (isThere || !IsSurfaceBrush(settings.type))
            stroke.last = point;
        else
            stroke.last.reset();
        stroke.due = settings.spacing;
        stroke.lastIsDue = undirected;
        if (!undirected) addDab(document, point);
    }
    const FaceRects changed = layDabs(document);
    if (GetPseudoCursor() != tip.mask()->outline()) SetPseudoCursor(tip.mask()->outline());
    return changed;
}

void BrushStroke::constrain(StrokePoint& point) {
    if (point.flags & (Platform::ShiftKey | Platform::RightShiftKey))
        moveTo(point, constraint->apply(pixelOf(point), true));
    else
        constraint->reset();
}

// ---- What marks are like ----

void BrushStroke::varyNextMark(const VumoDocument& document, const StrokePoint& towards) {
    MarkVariation by;
    by.pressure = tip.variation().pressure;
    if (settings.sizeSpread > 0) by.scale = std::max(1 + eitherWay() * settings.sizeSpread / 100, 0.01);
    if (settings.follows) {
        if (stroke.last && pixelOf(*stroke.last) != pixelOf(towards))
            stroke.direction = directionOf(document, pixelOf(*stroke.last), pixelOf(towards));
        by.turn = stroke.direction;
    }
    if (settings.twist != 0) by.turn += eitherWay() * settings.twist * std::numbers::pi / 180;
    tip.vary(by);
}

void BrushStroke::scatter(VumoDocument& document, StrokePoint& point) {
    if (settings.spreadPercent == 0) return;
    const Zuv::IntExtent extent = tip.mask()->outlineExtent(document, pixelOf(point));
    const double size = extent.isEmpty() ? 1
                                         : std::hypot(double(extent.max.x) - extent.min.x,
                                                      double(extent.max.y) - extent.min.y);
    const double distance = settings.spreadPercent / 100.0 * size * chance.unit();
    const double towards = 2 * std::numbers::pi * chance.unit();
    const int dx = Zuv::RoundToPixel(std::cos(towards) * distance);
    const int dy = Zuv::RoundToPixel(std::sin(towards) * distance);
    if (document.isCubeMap()) {
        StepCubePixel(document.projection()->faceSize(), point.x, point.y, dx, dy);
    } else {
        point.x += dx;
        point.y += dy;
    }
}

float BrushStroke::opacityAt(const VumoDocument& document, const StrokePoint& point) {
    const float pressure = settings.opacity ? point.pressure : 1;
    if (settings.fadeType == 1) return pressure * float(1 - settings.dynamicOpacity / 100.0 * chance.unit());
    if (settings.fadeType != 2 || settings.fade == 0) return pressure;
    stroke.travelled += StrokeWay(document, pixelOf(stroke.fadedAt), pixelOf(point)).length();
    stroke.fadedAt = point;
    const double part = std::min(stroke.travelled / std::abs(settings.fade), 1.0);
    return pressure * float(settings.fade > 0 ? 1 - part : part);
}

// ---- Where they fall ----

bool BrushStroke::canPaintAt(const VumoDocument& document, PixelPoint pixel) const {
    if (!IsSurfaceBrush(settings.type) || !strokePlane) return document.tiles.contains(pixel.x, pixel.y);
    return strokePlane->classifyDepth(pixel.x, pixel.y, NoDepth) != PlaneSide::Invisible;
}

// Surfaces end at the picture's edge, or where the stroke's plane goes out of sight. True when that cut the
// way short.
bool BrushStroke::clipToSurface(const VumoDocument& document, StrokePoint& point) const {
    if (!IsSurfaceBrush(settings.type) || canPaintAt(document, pixelOf(point))) return false;
    if (strokePlane) {
        PlanePixel target{point.x, point.y};
        strokePlane->clippedDepthAt({stroke.last->x, stroke.last->y}, target);
        moveTo(point, {target.x, target.y});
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

void BrushStroke::addDab(VumoDocument& document, StrokePoint at) {
    if (shrinksOrSoftens) {
        constexpr float Steps = 64;  // each takes a mask of its own
        MarkVariation by = tip.variation();
        by.pressure = std::round(at.pressure * Steps) / Steps;
        tip.vary(by);
    }
    const float opacity = opacityAt(document, at);
    if (!settings.follows) scatter(document, at);
    stroke.lastMask = tip.mask();
    dabs.push_back({at, stroke.lastMask, opacity, {}});
    tip.advance();
}

// In sizes of a mark: of the last one and the next one together.
double BrushStroke::distanceInMarks(VumoDocument& document, PixelPoint from, PixelPoint to) {
    const double next = tip.mask()->stepLength(from, to, document);
    if (!stroke.lastMask || stroke.lastMask == tip.mask()) return next;
    const double before = stroke.lastMask->stepLength(from, to, document);
    return next + before > 0 ? 2 * next * before / (next + before) : 0;
}

// Lays marks along the way from the last one: at every pixel or, spaced, at the pixels nearest to where they
// are due. What is left of the way counts for the next point.
void BrushStroke::addDabsUpTo(VumoDocument& document, const StrokePoint& target) {
    StrokePoint to = target;
    const bool clipped = clipToSurface(document, to);
    const StrokePoint from = *stroke.last;
    const StrokeWay way(document, pixelOf(from), pixelOf(to));
    double before = 0;  // how far the pixel before lies from the last mark
    for (int step = 1; step <= way.steps(); ++step) {
        if (settings.spaced) {
            double distance = distanceInMarks(document, pixelOf(*stroke.last), way.at(step));
            if (distance < stroke.due) {
                before = distance;
                continue;
            }
            if (stroke.due - before < distance - stroke.due && way.at(step - 1) != pixelOf(*stroke.last)) {
                distance = before;
                --step;
            }
            before = 0;
            // What rounding to pixels has added or taken, the next mark makes up for.
            stroke.due = std::max(settings.spacing - (distance - stroke.due), settings.spacing / 2);
        }
        stroke.last = to;
        moveTo(*stroke.last, way.at(step));
        stroke.last->pressure =
            from.pressure + (to.pressure - from.pressure) * float(step) / float(way.steps());
        addDab(document, *stroke.last);
        if (settings.spaced) varyNextMark(document, to);
    }
    if (clipped) stroke.last.reset();
}

// ---- Laying them ----

FaceRects BrushStroke::layDabs(VumoDocument& document) {
    FaceRects changed(document);
    const bool variesColour = settings.colourSpread > 0 && recolour;
    const bool eachByItself =
        tip.isColoured() || (effect && effect->producesColour()) || (variesColour && !settings.continuous);
    for (std::span<Dab> rest = dabs; !rest.empty();) {
        const std::size_t count = eachByItself ? 1 : rest.size();
        if (variesColour) recolour->jitterColour(settings.colourSpread, settings.colourSpreadType);
        if (eachByItself && effect) effect->beginMark(rest[0].at, *rest[0].mask, document);
        changed.unite(layTogether(document, rest.first(count)));
        rest = rest.subspan(count);
    }
    dabs.clear();
    return changed;
}

// Marks that don't bring their own colours are united first: then each pixel takes the way through the stages
// once.
FaceRects BrushStroke::layTogether(VumoDocument& document, std::span<Dab> together) {
    FaceRects changed(document), region(document);
    for (Dab& dab : together) {
        dab.region = dab.mask->dabRegion(pixelOf(dab.at), document);
        region.unite(dab.region);
    }
    layingMask = together.back().mask;

    constexpr int BandHeight = 32;  // rows that stay in the processor's cache while all marks are added
    for (int face = 0; face < region.count(); ++face) {
        const Zuv::IntExtent& area = region[face];
        if (area.isEmpty()) continue;
        const int left = area.min.x, width = area.max.x - left + 1;
        for (int top = area.min.y; top <= area.max.y; top += BandHeight) {
            const int bottom = std::min(top + BandHeight - 1, area.max.y);
            coverage.assign(std::size_t(width) * (bottom - top + 1), 0.0f);
            const auto rowAt = [&](int y) { return coverage.data() + std::size_t(y - top) * width; };
            for (const Dab& dab : together) {
                const Zuv::IntExtent part =
                    dab.region[face] & Zuv::IntExtent({left, top}, {area.max.x, bottom});
                if (part.isEmpty()) continue;
                const int count = part.max.x - part.min.x + 1;
                mark.resize(std::max(mark.size(), std::size_t(count)));
                dab.mask->placeAt(pixelOf(dab.at), document);
                for (int y = part.min.y; y <= part.max.y; ++y) {
                    FillCoverageSpan(mark.data(), 0, count, dab.opacity);
                    dab.mask->coverageRow(part.min.x, y, mark.data(), 0, count);
                    float* const row = rowAt(y) + part.min.x - left;
                    UnionCoverageSpan(row, 0, count, row, mark.data());
                }
            }
            for (int y = top; y <= bottom; ++y)
                changed.unite(applyCoverageRow(document, left, y, 0, width, rowAt(y)));
        }
    }
    return changed;
}
