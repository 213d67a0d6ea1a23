/*
 * Keeps the brush tool's settings and puts changes into force. apply derives the sizes first, then
 * refreshes the panel and, while the brush is the tool in use, makes a new applicator, so that
 * both see the derived values. Steps by keys go through applyStep, which also reaches the active
 * applicator when the front document's view is the active one.
 */
#include "tessavel/tools/brush/setbrush.h"

#include <algorithm>

#include "tessavel/documentwindow/frontdocument.h"
#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/brush/brushimage.h"
#include "tvlmain/brush/brushstorage.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/rounding.h"
#include "zuvcore/units.h"

// Changes the record alone; apply has to follow before the panel and the applicator take it up.
void CSetBrush::reset(bool all) {
    const int type = brush.type;
    brush = FirstBrush();
    if (!all) brush.type = type;
}

void CSetBrush::load() { LoadBrushSettings(GlobalSettingsStore(), L"Brush", brush); }
void CSetBrush::save() const { SaveBrushSettings(GlobalSettingsStore(), L"Brush", brush); }

void CSetBrush::apply() {
    if (Toolbox().toolMode == ToolMode::Brush) ReadUnreadImage(brush);
    UpdateBrushSizes(brush);
    if (SetBrush* panel = BrushPanel()) panel->updateControls();
    if (Toolbox().toolMode == ToolMode::Brush) SetCurrentApplicator(BrushApplicator::create(brush));
}

void CSetBrush::applyStep() {
    apply();
    if (GetActiveApplicator() && GetActiveView() == FrontDocumentView())
        BrushApplicator::updateFromSettings(brush, GetActiveApplicator());
}

// A size in pixels grows by 5 percent but at least by 5: 30 goes to 35, 200 to 210.
void CSetBrush::increaseSize() {
    if (IsSurfaceBrush(brush.type))
        brush.modelSize = std::min(brush.modelSize * 1.05, LargestModelSize);
    else if (brush.sizeDocPercent != 0)
        brush.sizeDocPercent = std::min(brush.sizeDocPercent + 5, 100.0);
    else
        brush.size = std::min(brush.size + std::max(Zuv::RoundToPixel(brush.size * 0.05), 5), LargestMark);
    applyStep();
}

void CSetBrush::decreaseSize() {
    if (IsSurfaceBrush(brush.type)) {
        const double least = 1 / Zuv::MillimetresPerUnit(FrontDisplayUnit());
        if (brush.modelSize > least) brush.modelSize = std::max(brush.modelSize * 0.95, least);
    } else if (brush.sizeDocPercent != 0) {
        // Must not come to 0, which would mean a size in pixels: 4 goes to 1, while 0.5 stays.
        brush.sizeDocPercent = std::max(brush.sizeDocPercent - 5, std::min(brush.sizeDocPercent, 1.0));
    } else {
        brush.size = std::max(brush.size - std::max(Zuv::RoundToPixel(brush.size * 0.05), 5), 1);
    }
    applyStep();
}

void CSetBrush::turn(int degrees) {
    // Rounded first, so that steps land on whole degrees: 44.7 turned by 10 gives 55.
    brush.angle = Zuv::Angle::fromDegrees(Zuv::RoundToPixel(brush.angle.degrees()) + degrees);
    applyStep();
}
