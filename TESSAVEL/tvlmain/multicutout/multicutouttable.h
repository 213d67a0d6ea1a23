/*
 * Says for each setting under which key it is stored, in which member it lives and, where needed,
 * its limits and the condition under which it counts. LoadSettings and SaveSettings both go
 * through this one table, so a new line here serves both ways. The grid's angle and the colours
 * are not in it; multicutoutsettings.cpp stores them itself.
 */
#pragma once

#include "tvlmain/cutout/cutouttable.h"
#include "tvlmain/multicutout/multicutoutsettings.h"

// The style is a template argument so that each instance is a function of the settings alone, as
// the table's conditions need. With overrideStyle on and Blur chosen, the one for Blur is true and
// the one for Outline false; with overrideStyle off, both are false.
template <int style>
bool OverridesStyle(const MultiCutoutSettings& settings) {
    return settings.overrideStyle && settings.cutoutStyle == style;
}

// How preferences and styles hold the settings of the tool, and the limits.
inline constexpr Setting<MultiCutoutSettings> MultiCutoutTable[] = {
    Setting<MultiCutoutSettings>{L"Source", &MultiCutoutSettings::source}.oneOf(
        MultiCutoutSettings::SourceCount),
    Setting<MultiCutoutSettings>{L"ManagerType", &MultiCutoutSettings::managerType}.oneOf(
        MultiCutoutSettings::ManagerTypeCount),
    Setting<MultiCutoutSettings>{L"Mode", &MultiCutoutSettings::mode}.oneOf(MultiCutoutSettings::ModeCount),
    {L"Random", &MultiCutoutSettings::random},
    {L"Group", &MultiCutoutSettings::group},
    {L"NewGroup", &MultiCutoutSettings::newGroup},
    {L"RepeatX", &MultiCutoutSettings::repeatX, 2, 100},
    {L"RepeatY", &MultiCutoutSettings::repeatY, 2, 100},
    {L"GroupPath", &MultiCutoutSettings::groupPath},
    {L"TargetGroup", &MultiCutoutSettings::targetGroup},
    {L"Library", &MultiCutoutSettings::library},
    {L"Category", &MultiCutoutSettings::category},
    {L"Style", &MultiCutoutSettings::style},
    {L"OverrideColour", &MultiCutoutSettings::overrideColour},
    {L"OverrideStyle", &MultiCutoutSettings::overrideStyle},
    Setting<MultiCutoutSettings>{L"CutoutStyle", &MultiCutoutSettings::cutoutStyle,
                                 [](const MultiCutoutSettings& s) { return s.overrideStyle; }}
        .oneOf(CutoutSettings::StyleCount),
    {L"OutlineWidth", &MultiCutoutSettings::outlineWidth, 1, WidestOutline,
     OverridesStyle<CutoutSettings::Outline>},
    {L"BlurAngle", &MultiCutoutSettings::blurAngle, OverridesStyle<CutoutSettings::Blur>},
    {L"BlurDistance", &MultiCutoutSettings::blurDistance, 1, LongestBlur,
     OverridesStyle<CutoutSettings::Blur>},
};
