/*
 * Ties fields of the pen's records to the names they are stored under, with limits and conditions
 * for some; CSetPen loads and saves through these tables.
 */
#pragma once

#include "tvlmain/pen/pen.h"
#include "tvlmain/shape/shapesettings.h"
#include "tvlmain/styles/settingstable.h"

// How preferences and styles hold the pen and its shapes, and the limits.
inline constexpr Setting<PenSettings> PenLineTable[] = {
    {L"AntiAlias", &PenSettings::antiAlias},
    {L"Threed", &PenSettings::threed},
    {L"Thickness", &PenSettings::thickness, 1, 100, [](const PenSettings& pen) { return !pen.threed; }},
    {L"Width", &PenSettings::width, 0.001, 999999986991104.0,
     [](const PenSettings& pen) { return pen.threed; }},
};
// Thickness, width, depth and smoothing have no rows here, because shareWithShape copies them from
// the pen.
inline constexpr Setting<ShapeSettings> PenShapeTable[] = {
    {L"Filled", &ShapeSettings::filled},
    {L"Angle", &ShapeSettings::angle},
};
inline constexpr Setting<PenSettings> PenPolygonTable[] = {
    {L"FilledPoly", &PenSettings::filledPoly, [](const PenSettings& pen) { return pen.polyline; }},
};
