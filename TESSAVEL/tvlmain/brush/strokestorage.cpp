#include "tvlmain/brush/strokestorage.h"

#include <cmath>

#include "tvlmain/styles/settingstable.h"

namespace {

using Row = Setting<BrushSettings>;

bool followsAxis(const BrushSettings& brush) { return brush.constraintType == 1; }

constexpr Row axis[] = {{L"ConstraintAxis", &BrushSettings::constraintAxis, followsAxis}};

constexpr Row dynamics[] = {
    {L"UseDynamics", &BrushSettings::useDynamics},
    {L"SpreadPercent", &BrushSettings::spreadPercent, 0, 10000},
    {L"Twist", &BrushSettings::twist, 0, 180},
    {L"ColourSpread", &BrushSettings::colourSpread, 0, 255},
    Row{L"ColourSpreadType", &BrushSettings::colourSpreadType, 0, 4}.orIgnored(),
    {L"SizeSpread", &BrushSettings::sizeSpread, 0, 1000},
    {L"DynamicOpacity", &BrushSettings::dynamicOpacity, 0, 100},
    {L"Fade", &BrushSettings::fade, -10000, 10000},
    Row{L"FadeType", &BrushSettings::fadeType, 0, 2}.orIgnored(),
};

// These two have changed places in files.
constexpr int exchanged(int constraint) { return constraint == 1 ? 2 : constraint == 2 ? 1 : constraint; }

}  // namespace

void LoadStrokeSettings(const SettingsStore& store, const std::wstring& tool, bool hasDynamics,
                        BrushSettings& brush) {
    int stored = store.getInt(tool, L"ConstraintType", -1);
    if (stored == -1) stored = store.getInt(tool, L"WorldConstraint", 0) ? 1 : 0;  // an older key
    if (stored >= 0 && stored <= 2) brush.constraintType = exchanged(stored);
    const Zuv::Vector<3> before = brush.constraintAxis;
    LoadSettings(store, tool, axis, brush);
    const double length = brush.constraintAxis.length();
    brush.constraintAxis = length > 0 && std::isfinite(length) ? brush.constraintAxis.unit() : before;

    if (hasDynamics) return LoadSettings(store, tool, dynamics, brush);
    brush.useDynamics = false;
    brush.spreadPercent = brush.twist = brush.colourSpread = brush.colourSpreadType = 0;
    brush.sizeSpread = brush.dynamicOpacity = brush.fade = brush.fadeType = 0;
}

void SaveStrokeSettings(const SettingsStore& store, const std::wstring& tool, const BrushSettings& brush) {
    store.putInt(tool, L"ConstraintType", exchanged(brush.constraintType));
    SaveSettings(store, tool, axis, brush);
    SaveSettings(store, tool, dynamics, brush);
}
