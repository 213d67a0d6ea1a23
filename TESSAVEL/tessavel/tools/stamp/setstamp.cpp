/*
 * Keeps the stamp's brush record in the settings store and makes the current applicator from it in
 * apply().
 */
#include "tessavel/tools/stamp/setstamp.h"

#include <algorithm>
#include <utility>

#include "tessavel/tools/painter/marksdialog.h"
#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/brush/stampstorage.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/toolboxstate.h"

CSetStamp::CSetStamp() : CBrushStyle(L"Stamp") { reset(true); }

void CSetStamp::reset(bool all) {
    BrushSettings before = std::exchange(brush, {});
    // The exchange has put defaults everywhere, so what a partial reset spares is put back from
    // before.
    brush.type = all ? int(MultiImageBrush) : before.type;
    if (!all) brush.marks = std::move(before.marks);  // collected one by one
}

void CSetStamp::load() { LoadStampSettings(GlobalSettingsStore(), brush); }
void CSetStamp::save() const { SaveStampSettings(GlobalSettingsStore(), brush); }

void CSetStamp::apply() {
    // Images still unread stay so until the stamp is the tool in use.
    if (Toolbox().toolMode == ToolMode::Stamp) ReadUnreadMarks(brush.marks);
    UpdateBrushSizes(brush);
    if (SetStamp* panel = StampPanel()) panel->updateControls();
    if (Toolbox().toolMode == ToolMode::Stamp) SetCurrentApplicator(BrushApplicator::create(brush));
}

void CSetStamp::editMarks() {
    const MarksOf kind = IsSurfaceBrush(brush.type) ? MarksOf::SurfaceStamp : MarksOf::FlatStamp;
    if (EditMultipleMarks(brush.marks, kind)) apply();
}

void CSetStamp::setScale(double scale) {
    // At LargestMarkScale a further sizeUp(), which multiplies by 1.05, leaves the scale where it
    // is.
    change(&BrushSettings::multiScale, std::clamp(scale, LeastMarkScale, LargestMarkScale));
}
