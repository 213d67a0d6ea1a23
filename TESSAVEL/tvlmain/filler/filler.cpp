#include "tvlmain/filler/filler.h"

#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/toolboxstate.h"
#include "zuvvumo/thumb.h"

namespace {

constexpr int FillMessage = 1247, FillAllMessage = 10174;
constexpr int FillCursor = 511, ConfinedFillCursor = 527;

}  // namespace

Filler::Filler(bool inFloodMode) : flood(inFloodMode) {}

void Filler::applyStroke(VumoDocument& document, VumoViewBase& view, const std::vector<StrokePoint>& points) {
    if (points.empty()) return;
    beginStroke(document, view, points.front());
    endStroke(document, view);
}

void Filler::beginStroke(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    Applicator::beginStroke(document, view, point);
    seed = point;
}

void Filler::endStroke(VumoDocument& document, VumoViewBase& view) {
    if (!hasStopped()) fill(document, view);
    Applicator::endStroke(document, view);
}

void Filler::fill(VumoDocument& document, VumoViewBase& view) {
    const WaitCursorShown waiting;
    ShowStatusMessage(FillMessage);
    coverageRow.assign(document.width(), 1.0f);
    if (flood && matte)
        fillRegion(document, view);
    else
        fillAll(document, view);
    coverageRow = {};
    HideProgressWindow();
}

void Filler::fillRegion(VumoDocument& document, VumoViewBase& view) {
    changedRects = FaceRects(document);
    if (!LocalFill::fill({seed.x, seed.y}, document, *matte, *this)) stop();
    if (!changedRects.isEmpty()) view.invalidate(changedRects, false);
}

bool Filler::process(int first, int end, int y, VumoDocument& document) {
    changedRects.unite(applyCoverageRow(document, 0, y, first, end, coverageRow.data()));
    return !PollUserCancel();
}

void Filler::fillAll(VumoDocument& document, VumoViewBase& view) {
    const ProgressLevel progress(FillAllMessage);
    const int height = document.height();
    const int rowsAtATime = document.tiles.tilesDown > 1 ? document.tiles.tileHeight : height;
    FaceRects pending(document);
    for (int y = 0; y < height && !hasStopped(); ++y) {
        pending.unite(applyCoverageRow(document, 0, y, 0, document.width(), coverageRow.data()));
        if ((y + 1) % rowsAtATime == 0 && !pending.isEmpty()) {
            view.invalidate(pending, true);
            pending = FaceRects(document);
        }
        if (!SetProgress(double(y) / height)) stop();
    }
    if (!pending.isEmpty()) view.invalidate(pending, false);
}

// In flood mode the matte has chosen the pixels already.
void Filler::runMatte(StageRow& row, int first, int end) {
    if (!flood) Applicator::runMatte(row, first, end);
}

Zuv::Handle<Thumb> Filler::makeMark(ThumbInfo&) { return {}; }

int Filler::undoMessage() const {
    const int own = effect ? effect->undoMessage() : 0;
    return own != 0 ? own : FillMessage;
}

void Filler::activate() {
    SetToolCursor(Toolbox().lockMask ? ConfinedFillCursor : FillCursor);
    SetPseudoCursor(nullptr);
}
