// How the painter lays one mark.
#include <algorithm>
#include <cmath>

#include "tvlmain/brush/paint.h"
#include "tvlmain/brush/strokeway.h"
#include "tvlmain/document/document.h"
#include "tvlmain/painter/linemark.h"
#include "tvlmain/painter/painterimp.h"
#include "tvlmain/stages/coverage.h"
#include "zuvvumo/paintspan.h"

using Zuv::Angle;
using Zuv::Handle;

FaceRects PainterImp::placeMark(VumoDocument& document, const StrokePoint& point) {
    const PixelPoint at = PixelOf(point);
    FaceRects changed(document);
    if (!document.tiles.contains(at.x, at.y)) return changed;
    SettlePaint(document.paintingState, stroke_.lastMark);
    stroke_.lastMark = changed;
    mark_ = {.colour = {}, .opacity = opacityFor(point)};
    if (!takeColour(document, point)) return changed;
    if (effect) effect->restart(at.x, at.y, document);

    const double twist = settings_.twist * (2 * random.unit() - 1);
    const double size = DepthFactor(document, at, settings_.depthScale);
    const auto turned = [&](Angle own) {
        return stroke_.frame.turned(document, at, own) + Angle::fromDegrees(twist);
    };
    if (hasImages()) {
        const MultiMarkSettings& image = settings_.multiMarks[next_];
        const double pixels = ImageSizeIn(image, settings_.multiScale, document.width()) * size;
        addDab(document, at, masks_.ofImage(next_, pixels, turned(image.angle)));
        next_ = (next_ + 1) % settings_.multiMarks.size();
    } else {
        addLine(document, at, turned(Angle::fromDegrees(settings_.angle)), size);
    }
    return stroke_.lastMark = layDabs(document);
}

float PainterImp::opacityFor(const StrokePoint& point) const {
    const float pressure = settings_.opacity ? point.pressure : 1;
    if (settings_.fadeType == 1)
        return pressure * float(1 - settings_.dynamicOpacity / 100.0 * random.unit());
    if (settings_.fadeType != 2 || settings_.fade == 0) return pressure;
    const double part = std::min(stroke_.travelled / std::abs(settings_.fade), 1.0);
    return pressure * float(settings_.fade > 0 ? 1 - part : part);
}

// ---- Its colour

bool PainterImp::takeColour(VumoDocument& document, const StrokePoint& point) {
    if (matte && settings_.reset)
        matte->beginStroke(point.x, point.y, document);
    else if (!matteAdmits(document, PixelOf(point)))
        return false;

    PaintSpan span;
    const int count = document.paintSpanPointers(point.x, point.y, span, false);
    StageRow row = stageRow(document, point.x, point.y, count, span);
    row.colour = &mark_.colour;
    row.coverage = &mark_.opacity;
    if (effect) effect->processRow(row, 0, 1);
    if (recolour) recolour->processRow(row, 0, 1);
    if (texture) texture->processRow(row, 0, 1);
    if (settings_.colourSpread > 0)
        mark_.colour = ColourJitter(mark_.colour, settings_.colourSpread, settings_.colourSpreadType);
    return mark_.opacity > 0;
}

bool PainterImp::matteAdmits(VumoDocument& document, PixelPoint pixel) {
    if (!matte) return true;
    PaintSpan span;
    const int count = document.paintSpanPointers(pixel.x, pixel.y, span, false);
    StageRow row = stageRow(document, pixel.x, pixel.y, count, span);
    RgbPixel colour;
    float coverage = 1;
    row.colour = &colour;
    row.coverage = &coverage;
    matte->processRow(row, 0, 1);
    return coverage != 0;
}

// ---- Its shape

void PainterImp::addLine(VumoDocument& document, PixelPoint at, Angle angle, double size) {
    const LineSizes& sizes = stroke_.line;
    const double length = sizes.length * size, hook = settings_.hook / 100.0;
    const double startWidth = std::max(sizes.start * size, 1.0), endWidth = std::max(sizes.end * size, 1.0);
    // Both ends are moved to one side, so that the line has a bend where its point lies.
    const double bend =
        2 * std::min(hook, 1 - hook) * (random.unit() - 0.5) * settings_.wobble / 100 * length;
    const MarkSheet sheet(document, at);
    const auto end = [&](double along) {
        return sheet.at(angle.cos() * along - angle.sin() * bend, angle.sin() * along + angle.cos() * bend);
    };
    const LineMark line{{end(-hook * length), startWidth},
                        {sheet.at(0, 0), startWidth + hook * (endWidth - startWidth)},
                        {end((1 - hook) * length), endWidth}};

    const Angle across = angle + Angle::fromDegrees(90 + settings_.skew);
    line.draw(sheet, settings_, [&](PixelPoint pixel, int width) {
        if (!document.tiles.contains(pixel.x, pixel.y) || !matteAdmits(document, pixel)) return false;
        // Twice in one place would harden soft edges.
        if (dabs_.empty() || PixelOf(dabs_.back().at) != pixel)
            addDab(document, pixel, masks_.ofPen(width, sizes.widest(), sheet.angleAt(pixel, across)));
        return true;
    });
}

void PainterImp::addDab(VumoDocument& document, PixelPoint at, const Handle<PenMask>& mask) {
    mask->attachDocument({}, document);
    const bool isEffects = effect && effect->producesColour();
    dabs_.push_back({.at = {at.x, at.y},
                     .mask = mask,
                     .opacity = isEffects ? mark_.opacity : 1,
                     .region = mask->dabRegion(at, document),
                     .isAlikeEverywhere = !document.isCubeMap()});
}

FaceRects PainterImp::layDabs(VumoDocument& document) {
    FaceRects changed(document);
    if (effect && effect->producesColour()) {
        for (const Dab& dab : dabs_) {
            effect->beginMark(dab.at, *dab.mask, document);
            changed.unite(applyDabs(document, {&dab, 1}));
        }
    } else {
        changed = applyDabs(document, dabs_, overlap());
    }
    dabs_.clear();
    return changed;
}

// ---- Its way through the stages

void PainterImp::runMatte(StageRow& row, int first, int end) {
    if (settings_.strict) Applicator::runMatte(row, first, end);
}

void PainterImp::runEffect(StageRow& row, int first, int end) {
    const bool isEffects = effect && effect->producesColour();
    if (isEffects || (effect && effect->runUnderPainterColour()))
        Applicator::runEffect(row, first, end);
    else if (row.requirements & NeedsDepthRow)
        std::copy(row.depth + first, row.depth + end, row.depthRow + first);
    if (isEffects) return;
    std::fill(row.colour + first, row.colour + end, mark_.colour);
    ScaleCoverageSpan(row.coverage, first, end, mark_.opacity);
}
