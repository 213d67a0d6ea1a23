/*
 * Builds rows that tie a panel's controls to the stroke settings of its brush record. Each row
 * that holds a value reads it from the record and writes it through a setter or
 * CBrushStyle::change, so a change is applied at once. Lists count their items from 1 and the
 * record does not, so getter and setter have to shift by the same one. The panel also needs
 * isPicking, which switches off some fields while a direction is being picked.
 */
#pragma once

#include <algorithm>

#include "tessavel/tools/brush/brushsetters.h"
#include "tessavel/tools/recordrows.h"
#include "tvlmain/brush/brushtable.h"
#include "tvlmain/brush/constraint.h"
#include "tvlmain/program.h"
#include "zuvcore/rounding.h"

// The controls that the panels of brush and stamp have in common: how marks lie along a stroke. The panel's
// settings are a CBrushStyle.
template <class Panel>
struct StrokeRows : RecordRows<Panel> {
    using Row = ControlRow<Panel>;

    // Goes through the setter rather than change, so that ticking it also brings up the dynamics
    // window.
    static Row useDynamics(int id) {
        return Row::check(
            id, [](Panel& panel) { return panel.settings.brush.useDynamics; },
            [](Panel& panel, bool use) { SetBrushUseDynamics(panel.settings, use); });
    }

    static Row spacingMode(int id) {
        return Row::list(
            id,
            [](Panel& panel) {
                const BrushSettings& brush = panel.settings.brush;
                // The reverse of SetBrushSpacingMode, whose modes 0, 1 and 2 are items 1, 2 and 3.
                // Should both flags be set, spaced wins.
                return brush.spaced ? 2 : brush.continuous ? 3 : 1;
            },
            [](Panel& panel, int item) { SetBrushSpacingMode(panel.settings, item - 1); });
    }
    static Row spacing(int id) {
        return Row::integer(
                   id,
                   InPercent({RowOf<&BrushSettings::spacing>(BrushTable).least(), WidestSpacing, 0.01, 2}),
                   [](Panel& panel) {
                       // Spacing is kept in sizes of the mark and shown in percent: 1.25 reads
                       // 125. A wider value than the limit is shown as the limit.
                       return Zuv::RoundToPixel(std::min(panel.settings.brush.spacing, WidestSpacing) * 100);
                   },
                   [](Panel& panel, int percent) { SetBrushSpacing(panel.settings, percent / 100.0); })
            .enabledWhen([](Panel& panel) { return isSpaced(panel) && !panel.isPicking(); });
    }
    static Row spacingLabel(int id) { return Row::plain(id).enabledWhen(isSpaced); }

    // What straight strokes keep to.
    static Row constraint(int id) {
        // The items must stand in the order of ListedConstraints, which turns an item back into
        // its constraint.
        return Row::list(
            id, [](Panel& panel) { return PlaceOfConstraint(panel.settings.brush.constraintType) + 1; },
            [](Panel& panel, int item) {
                panel.settings.change(&BrushSettings::constraintType, int(ListedConstraints[item - 1]));
            });
    }
    static Row axis(int id) {
        return Row::vector(
                   id, true, [](Panel& panel) { return panel.settings.brush.constraintAxis; },
                   [](Panel& panel, const Zuv::Vector<3>& axis) {
                       SetBrushConstraintAxis(panel.settings, axis);
                   })
            .enabledWhen([](Panel& panel) { return hasAxis(panel) && !panel.isPicking(); });
    }
    // Stays enabled during a pick, unlike the axis fields, but needs a document view to pick in.
    static Row pickAxis(int id) {
        return Row::plain(id).enabledWhen([](Panel& panel) { return hasAxis(panel) && FrontDocumentView(); });
    }

private:
    static bool isSpaced(Panel& panel) { return panel.settings.brush.spaced; }
    static bool hasAxis(Panel& panel) { return panel.settings.brush.constraintType == Constraint::Axis; }
};
