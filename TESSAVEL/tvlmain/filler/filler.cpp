/*
 * Nothing is painted until the stroke ends: beginStroke() only notes the seed, and endStroke()
 * fills unless the applicator has been stopped by then. The fill either covers the document
 * through CoverPicture() or, in flood mode with a matte, hands this object to LocalFill, which
 * calls process() for each run it finds.
 */
#include "tvlmain/filler/filler.h"

#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/filler/coverpicture.h"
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
    // Called after a stop as well, so that a stroke once begun is also ended in the base class.
    Applicator::endStroke(document, view);
}

void Filler::fill(VumoDocument& document, VumoViewBase& view) {
    const WaitCursorShown waiting;
    ShowStatusMessage(FillMessage);
    if (flood && matte)
        fillRegion(document, view);
    else
        CoverPicture(*this, document, view, FillAllMessage);
    HideProgressWindow();
}

void Filler::fillRegion(VumoDocument& document, VumoViewBase& view) {
    changedRects = FaceRects(document);
    // As wide as the document, because process() passes it with column 0 as its start and then
    // picks first to end by document columns. It has to be filled before the search calls
    // process() for the first time.
    coverageRow.assign(document.width(), 1.0f);
    if (!LocalFill::fill({seed.x, seed.y}, document, *matte, *this)) stop();
    coverageRow = {};
    if (!changedRects.isEmpty()) view.invalidate(changedRects, false);
}

bool Filler::process(int first, int end, int y, VumoDocument& document) {
    changedRects.unite(applyCoverageRow(document, 0, y, first, end, coverageRow.data()));
    return !PollUserCancel();
}

// In flood mode the matte has chosen the pixels already.
void Filler::runMatte(StageRow& row, int first, int end) {
    if (!flood) Applicator::runMatte(row, first, end);
}

Zuv::Handle<Thumb> Filler::makeMark(ThumbInfo&) { return {}; }

int Filler::undoMessage() const {
    // An effect that returns 0 has no message of its own, and the fill's is used.
    const int own = effect ? effect->undoMessage() : 0;
    return own != 0 ? own : FillMessage;
}

void Filler::activate() {
    SetToolCursor(Toolbox().lockMask ? ConfinedFillCursor : FillCursor);
    SetPseudoCursor(nullptr);
}
