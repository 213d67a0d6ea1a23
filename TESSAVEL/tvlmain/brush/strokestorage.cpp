/*
 * Loads and saves the stroke settings that brush and stamp share, under the tool name that the
 * caller gives. The constraint is read before its axis, whose row in the table asks for the
 * constraint's type; the tables of dynamics follow.
 */
#include "tvlmain/brush/strokestorage.h"

#include <cmath>

#include "tvlmain/brush/constraint.h"
#include "tvlmain/brush/markdynamicstable.h"

namespace {

bool followsAxis(const BrushSettings& brush) { return brush.constraintType == Constraint::Axis; }

constexpr Setting<BrushSettings> axis[] = {{L"ConstraintAxis", &BrushSettings::constraintAxis, followsAxis}};

}  // namespace

void LoadStrokeSettings(const SettingsStore& store, const std::wstring& tool, bool hasDynamics,
                        BrushSettings& brush) {
    int stored = store.getInt(tool, L"ConstraintType", -1);
    // With neither key this gives 0, the first of ListedConstraints. A number outside the list
    // leaves the constraint as it was.
    if (stored == -1) stored = store.getInt(tool, L"WorldConstraint", 0) ? 1 : 0;  // an older key
    if (stored >= 0 && stored < int(std::size(ListedConstraints)))
        brush.constraintType = ListedConstraints[stored];
    const Zuv::Vector<3> before = brush.constraintAxis;
    LoadSettings(store, tool, axis, brush);
    const double length = brush.constraintAxis.length();
    // An axis is kept at length 1: (0, 0, 5) becomes (0, 0, 1). One without length or with an
    // infinite part has no direction, so the former one stays.
    brush.constraintAxis = length > 0 && std::isfinite(length) ? brush.constraintAxis.unit() : before;

    LoadSettings(store, tool, MarkDynamicsTable, brush);
    LoadSettings(store, tool, BrushDynamicsTable, brush);
    if (hasDynamics) return;
    // Has to follow the tables, which may just have filled these in.
    brush.useDynamics = false;
    brush.spreadPercent = brush.twist = brush.colourSpread = brush.colourSpreadType = 0;
    brush.sizeSpread = brush.dynamicOpacity = brush.fade = brush.fadeType = 0;
}

void SaveStrokeSettings(const SettingsStore& store, const std::wstring& tool, const BrushSettings& brush) {
    store.putInt(tool, L"ConstraintType", PlaceOfConstraint(brush.constraintType));
    SaveSettings(store, tool, axis, brush);
    SaveSettings(store, tool, MarkDynamicsTable, brush);
    SaveSettings(store, tool, BrushDynamicsTable, brush);
}
