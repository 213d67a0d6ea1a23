#pragma once

#include "tvlmain/brush/markdynamics.h"
#include "tvlmain/styles/settingstable.h"

// How preferences and styles hold what makes marks differ, and the limits.
inline constexpr Setting<MarkDynamics> MarkDynamicsTable[] = {
    {L"UseDynamics", &MarkDynamics::useDynamics},
    {L"SpreadPercent", &MarkDynamics::spreadPercent, 0, 10000},
    {L"Twist", &MarkDynamics::twist, 0, 180},
    {L"ColourSpread", &MarkDynamics::colourSpread, 0, 255},
    Setting<MarkDynamics>{L"ColourSpreadType", &MarkDynamics::colourSpreadType}.oneOf(int(JitterMode::Count)),
    {L"DynamicOpacity", &MarkDynamics::dynamicOpacity, 0, 100},
    {L"Fade", &MarkDynamics::fade, -10000, 10000},
    Setting<MarkDynamics>{L"FadeType", &MarkDynamics::fadeType}.oneOf(MarkDynamics::FadeTypeCount),
    {L"Opacity", &MarkDynamics::opacity},
};

// What the painter's marks don't do.
inline constexpr Setting<MarkDynamics> BrushDynamicsTable[] = {
    {L"SizeSpread", &MarkDynamics::sizeSpread, 0, 1000},
    {L"Shrink", &MarkDynamics::shrink},
    {L"Soften", &MarkDynamics::soften},
};
