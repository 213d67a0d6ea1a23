/*
 * Keeps the painter's settings and puts them into effect. Setters and steps end in apply, which
 * derives sizes from the document's width, refreshes the panel if there is one and hands a new
 * painter to the program. reset and load only change the values, so their callers have to apply
 * them.
 */
#include "tessavel/tools/painter/setpainter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "tessavel/tools/dynamics/brushdynamics.h"
#include "tvlmain/brush/marklist.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/painter/painterstorage.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/rounding.h"

void CSetPainter::reset(bool all) {
    PainterSettings before = std::exchange(painter, {});
    if (all) return;
    painter.shape = before.shape;
    painter.multiMarks = std::move(before.multiMarks);  // collected one by one
}

void CSetPainter::load() { LoadPainterSettings(GlobalSettingsStore(), L"Painter", painter); }
void CSetPainter::save() const { SavePainterSettings(GlobalSettingsStore(), L"Painter", painter); }

void CSetPainter::apply() {
    // Image files are read only when strokes can need them, and before the painter is created from
    // them below.
    if (Toolbox().toolMode == ToolMode::Painter && painter.shape == PainterSettings::Images)
        ReadUnreadMarks(painter.multiMarks);
    const VumoViewBase* front = FrontDocumentView();
    // 10% of a width of 300 is 30 pixels; a result of 0 becomes 1. Without a document, one percent
    // counts as one pixel.
    const double hundredth = front ? front->document().width() / 100.0 : 1;
    const auto derive = [&](int& size, double percent) {
        if (percent != 0) size = std::max(Zuv::RoundToPixel(percent * hundredth), 1);
    };
    derive(painter.length, painter.lengthDocPercent);
    for (MultiMarkSettings& mark : painter.multiMarks) derive(mark.size, mark.docPercent);
    if (SetPainter* panel = PainterPanel()) panel->updateControls();
    if (Toolbox().toolMode == ToolMode::Painter) SetCurrentApplicator(Painter::create(painter));
}

void CSetPainter::setLengthPercent(double percent) {
    // Never 0, which would mean that the length isn't in percent.
    change(&PainterSettings::lengthDocPercent, std::clamp(percent, 0.01, 100.0));
}

void CSetPainter::setReference(const Zuv::Vector<3>& direction) {
    const double length = direction.length();
    if (length > 0 && std::isfinite(length)) change(&PainterSettings::reference, direction.unit());
}

void CSetPainter::setUseDynamics(bool use) {
    painter.useDynamics = use;
    apply();
    if (use) ShowBrushDynamics(true);
}

int CSetPainter::angle() const {
    if (painter.shape != PainterSettings::Images) return painter.angle;
    return painter.multiMarks.empty() ? 0 : Zuv::RoundToPixel(painter.multiMarks[0].angle.degrees());
}

void CSetPainter::setAngle(int degrees) {
    const Zuv::Angle angle = Zuv::Angle::fromDegrees(degrees);
    if (painter.shape != PainterSettings::Images) {
        painter.angle = Zuv::RoundToPixel(angle.degrees());
    } else if (!painter.multiMarks.empty()) {
        // Worked out before the loop, which changes the first mark too. With marks at 0 and 20,
        // setting 30 gives 30 and 50.
        const double turn = angle.degrees() - painter.multiMarks[0].angle.degrees();
        for (MultiMarkSettings& mark : painter.multiMarks)
            mark.angle = Zuv::Angle::fromDegrees(mark.angle.degrees() + turn);
    }
    apply();
}

void CSetPainter::stepSize(bool larger) {
    const auto step = [larger](int& pixels, double* percent = nullptr) {
        // 50 goes up by 2 to 52, and 10 by the least step of 1.
        const int by = std::max(pixels / 20, 1);
        pixels += larger ? by : -by;
        // Scaled as well, or apply would derive the old size again.
        if (percent) *percent *= larger ? 1.05 : 1 / 1.05;
    };
    if (painter.shape == PainterSettings::Images) {
        for (MultiMarkSettings& mark : painter.multiMarks) step(mark.size, &mark.docPercent);
    } else {
        step(painter.length, &painter.lengthDocPercent);
        // Relative widths follow the length by themselves.
        if (!painter.relative)
            for (int* width : {&painter.start, &painter.end}) step(*width);
    }
    painter = painter.withinLimits();
    apply();
}
