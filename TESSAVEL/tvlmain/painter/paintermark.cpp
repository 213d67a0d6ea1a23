// How the painter lays one mark.
#include <algorithm>
#include <cmath>
#include <utility>

#include "tvlmain/brush/paint.h"
#include "tvlmain/brush/strokeway.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/painter/linemark.h"
#include "tvlmain/painter/painterimp.h"
#include "tvlmain/stages/coverage.h"
#include "tvlmain/stages/depthrow.h"
#include "zuvvumo/drawable.h"
#include "zuvvumo/paintspan.h"

using Zuv::Angle;
using Zuv::Handle;

namespace {

// Whether a line's dabs can be united on a flat sheet. In panoramas, long ones would bend otherwise.
bool fitsOnSheet(const VumoDocument& document, double length) {
    // In a cube map 1024 pixels high, lines of up to 128 pixels are laid flat.
    return !document.isCubeMap() || length <= document.height() / 8;
}

// What has been painted in the current layer must be composed again.
void outdate(VumoDocument& document, const FaceRects& painted) {
    for (int face = 0; face < painted.count(); ++face)
        ForEachBlock(document.tiles, painted[face], [&](const TileArea& part, int) {
            // The extent includes its last pixel: a part at 64 that is 64 wide goes from 64 to
            // 127.
            const Zuv::IntExtent pixels({part.x, part.y},
                                        {part.x + part.width - 1, part.y + part.height - 1});
            document.markTilePart(document.tiles.tileAt(part.x, part.y),
                                  {.pixels = pixels, .onlyColour = true});
            return true;
        });
}

}  // namespace

// Finds the mark's colour, then its shape, which collects in parts_ or dabs_, and lays it. Both
// are empty again at the end. A mark that is refused returns before next_ moves, so its image
// keeps its turn.
void PainterImp::addMark(VumoDocument& document, const StrokePoint& point) {
    const PixelPoint at = PixelOf(point);
    if (!document.tiles.contains(at.x, at.y)) return;
    // Settles the last mark's area before this one is laid, since marks cover each other while the
    // dabs of one are united. The exchange leaves an empty area, so none is settled twice.
    if (!stroke_.marksWait)
        SettlePaint(document.paintingState, std::exchange(stroke_.lastMark, FaceRects(document)));
    mark_ = {.colour = {}, .opacity = settings_.opacityAt(stroke_.travelled, point.pressure, random)};
    if (!takeColour(document, point)) return;
    if (effect) effect->restart(at.x, at.y, document);

    // From -twist to +twist: with a twist of 30, a draw of 0.75 gives 15 degrees. It is added
    // after the frame has turned the mark's own angle, and so counts in the picture.
    const double twist = settings_.twist * (2 * random.unit() - 1);
    const double size = DepthFactor(document, at, settings_.depthScale);
    const auto turned = [&](Angle own) {
        return stroke_.frame.turned(document, at, own) + Angle::fromDegrees(twist);
    };
    if (hasImages()) {
        const MultiMarkSettings& image = settings_.multiMarks[next_];
        const double pixels = ImageSizeIn(image, settings_.multiScale, document.width()) * size;
        const Handle<PenMask2d> mask = masks_.ofImage(next_, pixels, turned(image.angle));
        // An effect that makes its own colours needs a dab with its place in the document.
        // Otherwise the mask lies at offset 0 from the mark, wherever that is, and layMark can use
        // the same WholeMark again.
        if (keepsColoursOfEffect())
            addDab(document, at, mask);
        else
            parts_.push_back({mask, {}});
        next_ = (next_ + 1) % settings_.multiMarks.size();
    } else {
        addLine(document, at, turned(Angle::fromDegrees(settings_.angle)), size);
    }
    // This order matters: when marks don't wait, layMark turns the parts into a dab, which layDabs
    // then lays.
    if (!parts_.empty()) layMark(document, at);
    if (!dabs_.empty()) layDabs(document);
}

// ---- Its colour

bool PainterImp::takeColour(VumoDocument& document, const StrokePoint& point) {
    // With reset the matte starts from this very point, so there is nothing to ask it. Otherwise
    // it still compares with the stroke's first point and may refuse the mark.
    if (matte && settings_.reset)
        matte->beginStroke(point.x, point.y, document);
    else if (!matteAdmits(document, PixelOf(point)))
        return false;

    PaintSpan span;
    const int count = document.paintSpanPointers(point.x, point.y, span, false);
    StageRow row = stageRow(document, point.x, point.y, count, span);
    // The row writes straight into mark_, one pixel long. So the stages make the mark's colour and
    // can also lower its opacity; at 0 the mark is dropped.
    row.colour = &mark_.colour;
    row.coverage = &mark_.opacity;
    if (effect) effect->processRow(row, 0, 1);
    if (recolour) recolour->processRow(row, 0, 1);
    if (texture) texture->processRow(row, 0, 1);
    if (settings_.colourSpread > 0)
        mark_.colour = ColourJitter(mark_.colour, settings_.colourSpread, settings_.colourSpreadType);
    return mark_.opacity > 0;
}

// Sends one pixel with full coverage through the matte and looks at what is left. Only 0 refuses:
// a pixel of which 0.01 remains is admitted.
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
    // The hook divides the line at its point: with a length of 50 and a hook of 30 percent, 15
    // pixels lie before it and 35 after.
    const LineSizes& sizes = stroke_.line;
    const double length = sizes.length * size, hook = settings_.hook / 100.0;
    const double startWidth = std::max(sizes.start * size, 1.0), endWidth = std::max(sizes.end * size, 1.0);
    // Both ends are moved to one side, so that the line has a bend where its point lies.
    const double bend =
        2 * std::min(hook, 1 - hook) * (random.unit() - 0.5) * settings_.wobble / 100 * length;
    // A flat line is made of parts with offsets from its point, which are laid as a whole. Any
    // other consists of dabs at their own pixels.
    const bool isFlat = !keepsColoursOfEffect() && fitsOnSheet(document, sizes.longest() * size);
    const MarkSheet seen(document, at), sheet = isFlat ? MarkSheet(at) : seen;
    // At angle 0 this is (along, bend). With the hook at 0 or 100 percent the point is itself an
    // end and bend is 0; at 50 percent, full wobble and a length of 50 it reaches 25 pixels to
    // either side.
    const auto end = [&](double along) {
        return sheet.at(angle.cos() * along - angle.sin() * bend, angle.sin() * along + angle.cos() * bend);
    };
    const LineMark line{{end(-hook * length), startWidth},
                        {sheet.at(0, 0), startWidth + hook * (endWidth - startWidth)},
                        {end((1 - hook) * length), endWidth}};

    const Angle across = angle + Angle::fromDegrees(90 + settings_.skew);
    line.draw(sheet, settings_, [&](PixelPoint pixel, int width) {
        const PixelPoint offset{pixel.x - at.x, pixel.y - at.y};
        // Here the sheet's pixels are those of the document. On a flat sheet in a cube map they
        // aren't, so the matte is asked about the pixel that `seen` finds for the same offset.
        if (!isFlat || !document.isCubeMap()) {
            if (!document.tiles.contains(pixel.x, pixel.y) || !matteAdmits(document, pixel)) return false;
        } else if (matte && !matteAdmits(document, seen.pixelAt(seen.at(offset.x, offset.y)))) {
            return false;
        }
        // Twice in one place would harden soft edges.
        if (isFlat ? !parts_.empty() && parts_.back().at == offset
                   : !dabs_.empty() && PixelOf(dabs_.back().at) == pixel)
            return true;
        const Handle<PenMask2d> mask = masks_.ofPen(width, sizes.widest(), sheet.angleAt(pixel, across));
        if (isFlat)
            parts_.push_back({mask, offset});
        else
            addDab(document, pixel, mask);
        return true;
    });
}

// Opacity is given to the dab only if the effect keeps its colours. Otherwise layColour applies
// it, and doing both would make 0.25 of 0.5.
void PainterImp::addDab(VumoDocument& document, PixelPoint at, const Handle<PenMask2d>& mask) {
    mask->attachDocument({}, document);
    dabs_.push_back({.at = {at.x, at.y},
                     .mask = mask,
                     .opacity = keepsColoursOfEffect() ? mark_.opacity : 1,
                     .region = mask->dabRegion(at, document)});
}

bool PainterImp::marksCanWait(const VumoDocument& document) const {
    const auto canShare = [](const auto& stage) { return !stage || stage->sharesRows(); };
    if ((requirements & SeesPaint) || !canShare(fog) || !canShare(grain) || !canShare(blend)) return false;
    // A strict one begins anew with each mark. And paint may hide cutouts and their materials.
    if (matte && (settings_.strict || !document.floatingCutouts->isEmpty())) return false;
    // Tested at the largest depth scale: a line too long for the sheet becomes dabs, which are
    // laid at once and would come before marks that wait. A longest size of 50 with a depth scale
    // of 3 must fit as 150.
    return hasImages() || fitsOnSheet(document, stroke_.line.longest() * settings_.depthScale);
}

void PainterImp::layMark(VumoDocument& document, PixelPoint at) {
    // Marks of the same parts share one WholeMark. Waiting marks hold it, too, so replacing whole_
    // doesn't take it from them.
    if (!whole_ || !whole_->isMadeOf(parts_))
        whole_ = std::make_shared<WholeMark>(std::move(parts_), overlap(), document);
    parts_.clear();
    if (stroke_.marksWait) {
        waiting_.add(at, mark_, whole_);
        if (waiting_.areMany()) layWaitingMarks(document);
    } else {
        whole_->makeMask();
        addDab(document, at, whole_->mask());
    }
}

void PainterImp::layDabs(VumoDocument& document) {
    FaceRects changed(document);
    // One by one, because the effect must be told the place and mask of each before it is laid.
    if (keepsColoursOfEffect()) {
        for (const Dab& dab : dabs_) {
            effect->beginMark(dab.at, *dab.mask, document);
            changed.unite(applyDabs(document, {&dab, 1}));
        }
    } else {
        changed = applyDabs(document, dabs_, overlap());
    }
    dabs_.clear();
    stroke_.lastMark = changed;
    stroke_.changed.unite(changed);
}

void PainterImp::layWaitingMarks(VumoDocument& document) {
    // The colour comes with each waiting mark. mark_ won't do here: by now it holds the latest
    // one's. As runEffect isn't called, the depth is handed on directly.
    stroke_.changed.unite(
        waiting_.layAll(document, [this](StageRow& row, int first, int end, const MarkPaint& paint) {
            row.requirements = requirements;
            HandOnDepth(row, first, end);
            layColour(row, first, end, paint);
            runFog(row, first, end);
            runFogSecondPass(row, first, end);
            runGrain(row, first, end);
            runBlend(row, first, end);
        }));
}

FaceRects PainterImp::takeChanged(VumoDocument& document) {
    layWaitingMarks(document);
    // Not before: marks ask for depths, which are composed together with the colours.
    if (stroke_.marksWait) outdate(document, stroke_.changed);
    return std::exchange(stroke_.changed, FaceRects(document));
}

// ---- Its way through the stages

void PainterImp::runMatte(StageRow& row, int first, int end) {
    // When not strict, the matte has already judged the middles in takeColour and addLine, and
    // single pixels pass.
    if (settings_.strict) Applicator::runMatte(row, first, end);
}

void PainterImp::layColour(StageRow& row, int first, int end, const MarkPaint& paint) {
    std::fill(row.colour + first, row.colour + end, paint.colour);
    ScaleCoverageSpan(row.coverage, first, end, paint.opacity);
}

// Unless the effect keeps its colours, whatever colour it makes is overwritten by the mark's on
// the last line. That is mark_, so these rows must be laid before the next addMark sets it.
void PainterImp::runEffect(StageRow& row, int first, int end) {
    if (keepsColoursOfEffect()) return Applicator::runEffect(row, first, end);
    if (effect && effect->runUnderPainterColour())
        Applicator::runEffect(row, first, end);
    else
        HandOnDepth(row, first, end);
    layColour(row, first, end, mark_);
}
