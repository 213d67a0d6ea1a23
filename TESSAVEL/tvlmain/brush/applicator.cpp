#include "tvlmain/brush/applicator.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "tvlmain/brush/dab.h"
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/program.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/stages/coverage.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/paintspan.h"
#include "zuvvumo/worldplane.h"

namespace {

// The rows that stages work on. One mark is laid at a time, and none is wider than the widest tile.
constexpr int WidestTile = 256;
struct ScratchRows {
    std::array<RgbPixel, WidestTile> colour;
    std::array<float, WidestTile> united, mark;
    std::array<std::uint32_t, WidestTile> depth;
} scratch;

bool samePlane(const Zuv::Plane& a, const Zuv::Plane& b) {
    return a.normal() == b.normal() && a.offset() == b.offset();
}

template <class Stages, class Function>
void forEachStage(const Stages& stages, Function function) {
    std::apply([&](const auto&... stage) { ((stage ? function(*stage) : void()), ...); }, stages);
}

}  // namespace

Applicator::~Applicator() = default;

void Applicator::beginStroke(VumoDocument& document, VumoViewBase&, const StrokePoint& point) {
    requirements = 0;
    stopped = strokeEnded = false;
    const auto stages = std::tie(matte, effect, fog, texture, recolour, grain, blend);
    forEachStage(stages, [&](PipelineTool& stage) {
        stage.beginStroke(point.x, point.y, document);
        requirements |= static_cast<std::uint8_t>(stage.requirements());
    });
    reprocessDabs = mixesMarks = effect && effect->reprocessDabs();

    Zuv::Plane plane;
    if (!(effect && effect->strokePlane(plane)) && !(matte && matte->strokePlane(plane))) return;
    const WorldPlane worldPlane(plane, document, 0.0);
    if (!samePlane(plane, document.backgroundPlaneAt(point.x))) setStrokePlane(worldPlane);
    forEachStage(stages, [&](PipelineTool& stage) { stage.setPlane(worldPlane); });
}

void Applicator::endStroke(VumoDocument&, VumoViewBase&) {
    forEachStage(std::tie(matte, effect, fog, texture, recolour, grain, blend),
                 [](PipelineTool& stage) { stage.endStroke(); });
    activate();
    strokeEnded = true;
}

void Applicator::stop() {
    stopped = true;
    VumoViewBase* view = GetActiveView();
    if (!view || !view->document().isCubeMap()) return;
    VumoDocument& document = view->document();
    const Zuv::SharedInterlock reading(document.layerInterlock);
    for (const DocumentLayer& layer : document.layers)
        layer.forEachPlane([&](TileBitmap& plane) { MatchLayerSeams(document, plane); });
}

FaceRects Applicator::applyCoverageRow(VumoDocument& document, int x0, int y, int first, int end,
                                       const float* coverage) {
    FaceRects changed(document);
    if (y < 0 || y >= document.height()) return changed;
    first = std::max(first, -x0);
    end = std::min(end, document.width() - x0);
    if (!TrimCoverageSpan(coverage, first, end)) return changed;

    PaintSpan span;
    for (int at = first, count = 0; at < end; at += count) {
        const int x = x0 + at;
        count = document.paintSpanPointers(x, y, span, usesCache || mixesMarks);
        if (count <= 0) break;
        float* const united = scratch.united.data();
        float* const mark = scratch.mark.data();

        StageRow row = stageRow(document, x, y, count, span);
        row.colour = scratch.colour.data();
        row.coverage = united;
        StageRow matteRow = row, cacheRow = row;
        matteRow.coverage = mark;
        cacheRow.colour = span.colourCache;
        cacheRow.coverage = span.cacheAlpha;

        // What the mark can change here: nothing that is fully covered already, unless marks work on it
        // again.
        const float* const given = coverage + at;
        float* const covered = span.coverage;
        const auto untouched = [&](int i) { return given[i] == 0 || (!reprocessDabs && covered[i] == 1.0f); };
        int low = 0, high = std::min(count, end - at);
        while (low < high && untouched(low)) ++low;
        while (low < high && untouched(high - 1)) --high;
        if (low == high) continue;

        CopyCoverageSpan(mark, low, high, given);
        runMatte(matteRow, low, high);
        if (!TrimCoverageSpan(mark, low, high)) continue;
        UnionCoverageSpan(united, low, high, covered, mark);

        for (int from = low;;) {
            const auto grows = [&](int i) { return united[i] > covered[i]; };
            int to;
            if (reprocessDabs) {
                while (from < high && mark[from] == 0) ++from;
                to = from + 1;
                while (to < high && mark[to] != 0) ++to;
            } else {
                while (from < high && !grows(from)) ++from;
                to = from + 1;
            }
            if (from >= high) break;
            while (to < high && grows(to)) ++to;

            if (usesCache) {
                for (int fresh = from; fresh < to;) {
                    while (fresh < to && covered[fresh] != 0) ++fresh;
                    int last = fresh;
                    while (last < to && covered[last] == 0) ++last;
                    if (fresh == last) break;
                    FillCoverageSpan(span.cacheAlpha, fresh, last, 1.0f);
                    runColourStages(cacheRow, fresh, last);
                    fresh = last;
                }
                CopyCoverageSpan(covered, from, to, united);
                std::copy(span.colourCache + from, span.colourCache + to, row.colour + from);
                MultiplyCoverageSpan(united, from, to, span.cacheAlpha);
            } else {
                CopyCoverageSpan(covered, from, to, united);
                runColourStages(row, from, to);
                if (mixesMarks) {
                    MixMarkRow(span.colourCache + from, row.colour + from, mark + from, covered + from,
                               to - from);
                    std::copy(span.colourCache + from, span.colourCache + to, row.colour + from);
                }
            }
            runEffectFinish(row, from, to);
            runBlend(row, from, to);

            document.markTileDirty(document.tiles.tileAt(x + from, y));
            changed.addRect({{x + from, y}, {x + to - 1, y}});
            from = to;
        }
    }
    return changed;
}

StageRow Applicator::stageRow(VumoDocument& document, int x, int y, int count, const PaintSpan& span) const {
    StageRow row;
    row.document = &document;
    row.x = x, row.y = y, row.count = count;
    row.base = span.base, row.composite = span.composite, row.layer = span.layer, row.depth = span.depth;
    row.depthRow = scratch.depth.data();
    row.requirements = requirements;
    return row;
}

FaceRects Applicator::applyDabs(VumoDocument& document, std::span<const Dab> dabs, DabOverlap overlap) {
    FaceRects changed(document), region(document);
    for (const Dab& dab : dabs) region.unite(dab.region);

    constexpr int BandHeight = 32;  // rows that stay in the processor's cache while all dabs are added
    std::vector<float> coverage, own;
    for (int face = 0; face < region.count(); ++face) {
        const Zuv::IntExtent& area = region[face];
        if (area.isEmpty()) continue;
        const int left = area.min.x, width = area.max.x - left + 1;
        own.resize(std::max(own.size(), std::size_t(width)));
        for (int top = area.min.y; top <= area.max.y; top += BandHeight) {
            const int bottom = std::min(top + BandHeight - 1, area.max.y);
            coverage.assign(std::size_t(width) * (bottom - top + 1), 0.0f);
            const auto rowAt = [&](int y) { return coverage.data() + std::size_t(y - top) * width; };
            for (const Dab& dab : dabs) {
                const Zuv::IntExtent part =
                    dab.region[face] & Zuv::IntExtent({left, top}, {area.max.x, bottom});
                if (part.isEmpty()) continue;
                const int count = part.max.x - part.min.x + 1;
                dab.mask->placeAt({dab.at.x, dab.at.y}, document);
                for (int y = part.min.y; y <= part.max.y; ++y) {
                    FillCoverageSpan(own.data(), 0, count, dab.opacity);
                    dab.mask->coverageRow(part.min.x, y, own.data(), 0, count);
                    for (int times = dab.times; times > 1; times /= 2)
                        UnionCoverageSpan(own.data(), 0, count, own.data(), own.data());
                    float* const row = rowAt(y) + part.min.x - left;
                    if (overlap == DabOverlap::Unite)
                        UnionCoverageSpan(row, 0, count, row, own.data());
                    else
                        HighestCoverageSpan(row, 0, count, own.data());
                }
            }
            for (int y = top; y <= bottom; ++y)
                changed.unite(applyCoverageRow(document, left, y, 0, width, rowAt(y)));
        }
    }
    return changed;
}

void Applicator::runColourStages(StageRow& row, int first, int end) {
    runEffect(row, first, end);
    runFog(row, first, end);
    runRecolour(row, first, end);
    runTexture(row, first, end);
    runFogSecondPass(row, first, end);
    runGrain(row, first, end);
}

void Applicator::runMatte(StageRow& row, int first, int end) {
    if (matte) matte->processRow(row, first, end);
}
void Applicator::runEffect(StageRow& row, int first, int end) {
    if (effect) effect->processRow(row, first, end);
}
void Applicator::runFog(StageRow& row, int first, int end) {
    if (fog) fog->processRow(row, first, end);
}
void Applicator::runTexture(StageRow& row, int first, int end) {
    if (texture) texture->processRow(row, first, end);
}
void Applicator::runRecolour(StageRow& row, int first, int end) {
    if (recolour) recolour->processRow(row, first, end);
}
void Applicator::runGrain(StageRow& row, int first, int end) {
    if (grain) grain->processRow(row, first, end);
}
void Applicator::runBlend(StageRow& row, int first, int end) {
    if (blend) blend->processRow(row, first, end);
}
void Applicator::runEffectFinish(StageRow& row, int first, int end) {
    if (effect) effect->finishRow(row, first, end);
}
void Applicator::runFogSecondPass(StageRow& row, int first, int end) {
    if (fog) fog->secondPass(row, first, end);
}
