#pragma once

#include "tvlmain/brush/brushsettings.h"
#include "tvlmain/styles/settingstable.h"

// How preferences and styles hold the brush, and the limits. A style has only what its kind of mark needs.

template <bool (*is)(int kind)>
bool OfKind(const BrushSettings& brush) {
    return is(brush.type);
}
constexpr bool IsFlatBrush(int kind) { return !IsSurfaceBrush(kind); }
constexpr bool IsDrawnBrush(int kind) { return !IsImageBrush(kind) && !IsMultiImageBrush(kind); }
constexpr bool IsBristleBrush(int kind) { return kind == BristleBrush; }

inline constexpr double WidestSpacing = 10;  // of what can be set. Styles may lay marks farther apart.

// Once the type is known.
inline constexpr Setting<BrushSettings> BrushTable[] = {
    Setting<BrushSettings>{L"ModelSize", &BrushSettings::modelSize, LeastModelSize, LargestModelSize,
                           OfKind<IsSurfaceBrush>}
        .orIgnored(),
    {L"Size", &BrushSettings::size, 1, LargestMark, OfKind<IsFlatBrush>},
    Setting<BrushSettings>{L"SizeDocPercent", &BrushSettings::sizeDocPercent, 0, 100, OfKind<IsFlatBrush>}
        .ifMissing(0),
    {L"Hardness", &BrushSettings::hardness, 0, 100, OfKind<IsDrawnBrush>},
    {L"Ramp", &BrushSettings::ramp, OfKind<IsDrawnBrush>},
    {L"Vertical", &BrushSettings::vertical, OfKind<IsSurfaceBrush>},
    {L"Rect2Way", &BrushSettings::rect2Way, OfKind<IsRectangularBrush>},
    {L"Bristles", &BrushSettings::bristles, 1, 1'000'000, OfKind<IsBristleBrush>},
    Setting<BrushSettings>{L"BristlesPercent", &BrushSettings::bristlesPercent, 0, 100,
                           OfKind<IsBristleBrush>}
        .ifMissing(0),
    {L"Angle", &BrushSettings::angle},
    {L"Spaced", &BrushSettings::spaced},
    {L"Spacing", &BrushSettings::spacing, 0.01, 1e9},
    Setting<BrushSettings>{L"Continuous", &BrushSettings::continuous}.ifMissing(0),
    Setting<BrushSettings>{L"Follows", &BrushSettings::follows}.ifMissing(0),
};

// After the image, whose middle they are at first.
inline constexpr Setting<BrushSettings> BrushImageTable[] = {
    {L"HookX", &BrushSettings::hookX, -FarthestHook, FarthestHook, OfKind<IsImageBrush>},
    {L"HookY", &BrushSettings::hookY, -FarthestHook, FarthestHook, OfKind<IsImageBrush>},
    {L"RasterAspect", &BrushSettings::rasterAspect, 0.1, 10, OfKind<IsImageBrush>},
};
