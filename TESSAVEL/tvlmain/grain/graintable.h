/*
 * Keeps for the grain settings their stored names, the members behind them, their limits or
 * fallbacks, and for many rows the grain type that they belong to. Code can find a row by its
 * member, as the image grain does to bring its scale within the row's limits.
 */
#pragma once

#include "tvlmain/grain/grainsettings.h"
#include "tvlmain/styles/settingstable.h"

// Gives the rows a condition for one type as a plain function without state, so that it can stand
// in a constexpr table.
template <int type>
bool IsGrain(const GrainSettings& settings) {
    return settings.type == type;
}

// How preferences and styles hold the grain, and the limits.
inline constexpr Setting<GrainSettings> GrainTable[] = {
    Setting<GrainSettings>(L"Type", &GrainSettings::type).oneOf(GrainSettings::TypeCount),
    {L"Scale", &GrainSettings::scale, 1e-10, 1e9},
    {L"Invert", &GrainSettings::invert},
    {L"Angle", &GrainSettings::angle, IsGrain<GrainSettings::Raster>},
    Setting<GrainSettings>(L"RepeatX", &GrainSettings::repeatX, IsGrain<GrainSettings::Raster>).ifMissing(1),
    Setting<GrainSettings>(L"RepeatY", &GrainSettings::repeatY, IsGrain<GrainSettings::Raster>).ifMissing(1),
    {L"HookX", &GrainSettings::hookX, -1e8, 1e8, IsGrain<GrainSettings::Raster>},
    {L"HookY", &GrainSettings::hookY, -1e8, 1e8, IsGrain<GrainSettings::Raster>},
    {L"HookFloat", &GrainSettings::hookFloat, IsGrain<GrainSettings::Raster>},
    {L"Fractality", &GrainSettings::fractality, 0, 10, IsGrain<GrainSettings::Noise>},
    {L"Restore", &GrainSettings::restore, IsGrain<GrainSettings::Rgb>},
    {L"Library", &GrainSettings::library, IsGrain<GrainSettings::Style>},
    {L"Category", &GrainSettings::category, IsGrain<GrainSettings::Style>},
    {L"Bias", &GrainSettings::bias, 0, 1},
};
