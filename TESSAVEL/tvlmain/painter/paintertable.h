#pragma once

#include "tvlmain/painter/painter.h"
#include "tvlmain/styles/settingstable.h"

// How preferences and styles hold the painter's settings, and the limits.
inline constexpr Setting<PainterSettings> PainterTable[] = {
    {L"Start", &PainterSettings::start, 1, 100},
    {L"End", &PainterSettings::end, 1, 100},
    {L"Length", &PainterSettings::length, 0, 1000},
    Setting<PainterSettings>{L"LengthDocPercent", &PainterSettings::lengthDocPercent, 0, 100}.ifMissing(0),
    {L"Angle", &PainterSettings::angle, -180, 180},
    {L"Wobble", &PainterSettings::wobble, 0, 100},
    {L"Softness", &PainterSettings::softness, 0, 100},
    {L"Relative", &PainterSettings::relative},
    {L"Reference", &PainterSettings::reference},
    {L"Reset", &PainterSettings::reset},
    {L"Delay", &PainterSettings::delay, 0, 1000},
    {L"Skew", &PainterSettings::skew, -90, 90},
    {L"Hook", &PainterSettings::hook, 0, 100},
    {L"CellSize", &PainterSettings::cellSize, 1, 256},
    {L"SplatRandom", &PainterSettings::splatRandom},
};

// Not in the first two versions.
inline constexpr Setting<PainterSettings> LaterPainterTable[] = {
    {L"DepthScale", &PainterSettings::depthScale, 1, 10},
    {L"Strict", &PainterSettings::strict},
    {L"Splatter", &PainterSettings::splatter},
    {L"DepthSort", &PainterSettings::depthSort},
};
