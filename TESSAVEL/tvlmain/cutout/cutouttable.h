/*
 * Binds the keys of stored cutouts to members of CutoutSettings, along with the limits, defaults
 * and conditions for each value. Loading and saving run through the same rows, so a key or limit
 * changed here changes for both. A cutout uses either the picture or the text table, and the
 * shared one in addition.
 */
#pragma once

#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/cutout/modelstages.h"
#include "tvlmain/styles/settingstable.h"

// How preferences and styles hold cutouts, and the limits.

template <int style>
bool HasStyle(const CutoutSettings& settings) {
    // The style is a template argument so that an instance is a plain function, which table rows
    // can hold as their condition.
    return settings.cutoutStyle == style;
}

// Just below the valid types, so a range starting here admits it. FitCutoutSettings replaces it by
// a matching type.
inline constexpr int UnknownHook = -1;
inline constexpr double LeastCutout = 1e-10, LongestCutout = 1e12;  // millimetres
// The least scale is above 0 because drawing divides by scales.
inline constexpr double LeastCutoutScale = 1e-10, LargestCutoutScale = 1e9;
// With 1 as the least width, an outline's edge band is from 1 to 39 pixels wide.
inline constexpr int WidestOutline = 20, LongestBlur = 20;  // pixels

// Upper limits belong to the range, hence the counts less one, while oneOf takes the count itself.
// The HScale row also limits the single scale of version 1. The twist has no row, as it is stored
// apart in degrees.
inline constexpr Setting<CutoutSettings> PictureCutoutTable[] = {
    {L"HScale", &CutoutSettings::hScale, LeastCutoutScale, LargestCutoutScale},
    {L"DScale", &CutoutSettings::dScale, LeastCutoutScale, LargestCutoutScale},
    {L"VScale", &CutoutSettings::vScale, LeastCutoutScale, LargestCutoutScale},
    {L"LinkScales", &CutoutSettings::linkScales},
    {L"Frontal", &CutoutSettings::frontal},
    {L"Vertical", &CutoutSettings::vertical},
    {L"AxisAligned", &CutoutSettings::axisAligned},
    {L"ReflectX", &CutoutSettings::reflectX},
    {L"ReflectY", &CutoutSettings::reflectY},
    {L"Angle", &CutoutSettings::angle},
    Setting<CutoutSettings>{L"HookType", &CutoutSettings::hookType, UnknownHook, HookTypeCount - 1}.ifMissing(
        UnknownHook),
    {L"Size", &CutoutSettings::size, LeastCutout, LongestCutout},
    Setting<CutoutSettings>{L"Measure", &CutoutSettings::measure}.oneOf(CutoutSettings::MeasureCount),
    {L"RPCAlphaThreshold", &CutoutSettings::alphaThreshold, 0, 1},
    {L"Materials", &CutoutSettings::materials, 0, Cutout3dEffect::MaterialsCount - 1},
    {L"White", &CutoutSettings::white},
    {L"Smooth", &CutoutSettings::smooth},
};

// Keys of their own let one store keep a text and a picture side by side, though both fill the
// same members. A thickness of 0 means a flat text. Only Width and Height are allowed as measure,
// since the others ask for more than a text offers.
inline constexpr Setting<CutoutSettings> TextCutoutTable[] = {
    {L"TextThickness", &CutoutSettings::thickness, 0, LongestCutout},
    {L"TextHScale", &CutoutSettings::hScale, LeastCutoutScale, LargestCutoutScale},
    {L"TextVScale", &CutoutSettings::vScale, LeastCutoutScale, LargestCutoutScale},
    {L"TextDScale", &CutoutSettings::dScale, LeastCutoutScale, LargestCutoutScale},
    {L"TextTwist", &CutoutSettings::twist},
    {L"TextLinkScales", &CutoutSettings::linkScales},
    {L"TextFrontal", &CutoutSettings::frontal},
    {L"TextVertical", &CutoutSettings::vertical},
    {L"TextAxisAligned", &CutoutSettings::axisAligned},
    {L"TextReflectX", &CutoutSettings::reflectX},
    {L"TextReflectY", &CutoutSettings::reflectY},
    {L"TextAngle", &CutoutSettings::angle},
    {L"Text", &CutoutSettings::text},
    Setting<CutoutSettings>{L"TextSuitsScriptAndSize", &CutoutSettings::suitsScriptAndSize}.ifMissing(false),
    Setting<CutoutSettings>{L"TextHookType", &CutoutSettings::hookType, UnknownHook, HookTypeCount - 1}
        .ifMissing(UnknownHook),
    {L"TextSize", &CutoutSettings::size, LeastCutout, LongestCutout},
    Setting<CutoutSettings>{L"TextMeasure", &CutoutSettings::measure, CutoutSettings::Width,
                            CutoutSettings::Height}
        .orIgnored()
        .ifMissing(CutoutSettings::Width),
};

// Texts and pictures have these in common.
inline constexpr Setting<CutoutSettings> SharedCutoutTable[] = {
    {L"Shadows", &CutoutSettings::shadows},
    {L"Offset", &CutoutSettings::offset, -LongestCutout, LongestCutout},
    Setting<CutoutSettings>{L"CutoutStyle", &CutoutSettings::cutoutStyle}
        .oneOf(CutoutSettings::StyleCount)
        .ifMissing(CutoutSettings::Plain),
    {L"OutlineWidth", &CutoutSettings::outlineWidth, 1, WidestOutline, HasStyle<CutoutSettings::Outline>},
    {L"BlurAngle", &CutoutSettings::blurAngle, HasStyle<CutoutSettings::Blur>},
    {L"BlurDistance", &CutoutSettings::blurDistance, 1, LongestBlur, HasStyle<CutoutSettings::Blur>},
    Setting<CutoutSettings>{L"UseThumbBg", &CutoutSettings::useThumbBg}.ifMissing(false),
};
