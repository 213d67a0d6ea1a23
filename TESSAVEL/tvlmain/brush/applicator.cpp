/*
 * Starts and ends a stroke for up to seven optional stages and hands them the rows of its marks.
 * beginStroke starts the stages that are set, unites their requirements, learns from the effect
 * how marks combine, and passes on the stroke's plane if effect or matte names one. For each row,
 * runColourStages calls the stages from effect to grain, and runBlend notes whether paint strong
 * enough to be seen has come through. endStroke ends the stages before it marks the stroke as
 * ended.
 */
#include "tvlmain/brush/applicator.h"

#include <algorithm>
#include <tuple>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/program.h"
#include "zuvvumo/worldplane.h"

namespace {

bool samePlane(const Zuv::Plane& a, const Zuv::Plane& b) {
    return a.normal() == b.normal() && a.offset() == b.offset();
}

// Calls the function from left to right for each handle that isn't empty.
template <class Stages, class Function>
void forEachStage(const Stages& stages, Function function) {
    std::apply([&](const auto&... stage) { ((stage ? function(*stage) : void()), ...); }, stages);
}

}  // namespace

Applicator::~Applicator() = default;

void Applicator::beginStroke(VumoDocument& document, VumoViewBase&, const StrokePoint& point) {
    requirements = 0;
    stopped = strokeEnded = false;
    laidPaint = false;
    const auto stages = std::tie(matte, effect, fog, texture, recolour, grain, blend);
    forEachStage(stages, [&](PipelineTool& stage) {
        stage.beginStroke(point.x, point.y, document);
        // Asked after the stage's own beginStroke, and united, so that one stage's need holds for
        // the whole stroke.
        requirements |= static_cast<std::uint8_t>(stage.requirements());
    });
    reprocessDabs = mixesMarks = effect && effect->reprocessDabs();
    // Textures are paint. And what isn't seen of a layer isn't known to the effect: it must stay.
    const DocumentLayer* const layer = document.currentLayerRecord();
    replacesPaint =
        effect && effect->replacesPaint() && !texture && layer && layer->visible && layer->opacity > 0;

    Zuv::Plane plane;
    // The effect's plane goes before the matte's. If neither has one, the stages are given none.
    if (!(effect && effect->strokePlane(plane)) && !(matte && matte->strokePlane(plane))) return;
    const WorldPlane worldPlane(plane, document, 0.0);
    // The applicator hears of the plane only if it differs from the document's at the first point;
    // the stages get it in either case.
    if (!samePlane(plane, document.backgroundPlaneAt(point.x))) setStrokePlane(worldPlane);
    forEachStage(stages, [&](PipelineTool& stage) { stage.setPlane(worldPlane); });
}

void Applicator::endStroke(VumoDocument&, VumoViewBase&) {
    forEachStage(std::tie(matte, effect, fog, texture, recolour, grain, blend),
                 [](PipelineTool& stage) { stage.endStroke(); });
    rowsInWork = nullptr;
    activate();
    strokeEnded = true;
}

void Applicator::stop() {
    stopped = true;
    VumoViewBase* view = GetActiveView();
    // Without an active view, or for a document that is no cube map, setting the flag is all.
    if (!view || !view->document().isCubeMap()) return;
    VumoDocument& document = view->document();
    const Zuv::SharedInterlock reading(document.layerInterlock);
    for (const DocumentLayer& layer : document.layers)
        layer.forEachPlane([&](TileBitmap& plane) { MatchLayerSeams(document, plane); });
}

// The order counts, as all stages work on the same row: recolour runs before texture, so it
// doesn't get to see what the texture adds, and fog has its second pass after both.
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
    constexpr float faint = 0.05f;
    // Once set, the flag spares the scan. Coverage is looked at before the blend stage gets the
    // row, and must exceed the limit: 0.05 doesn't count, 0.06 does.
    if (!laidPaint &&
        std::any_of(row.coverage + first, row.coverage + end, [](float c) { return c > faint; }))
        laidPaint = true;
    if (blend) blend->processRow(row, first, end);
}
void Applicator::runEffectFinish(StageRow& row, int first, int end) {
    if (effect) effect->finishRow(row, first, end);
}
void Applicator::runFogSecondPass(StageRow& row, int first, int end) {
    if (fog) fog->secondPass(row, first, end);
}
