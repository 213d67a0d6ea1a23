#pragma once

#include "tvlmain/matte/mattesettings.h"
#include "tvlmain/styles/settingstable.h"
#include "tvlmain/toolboxstate.h"

template <LockBits Lock>
bool IsLocked(const MatteSettings&) {
    return (Toolbox().lockMask & Lock) != 0;
}

// How preferences and styles hold what the locks take for alike, and the limits.
inline constexpr Setting<MatteSettings> MatteTable[] = {
    {L"PlaneTolerance", &MatteSettings::planeTolerance, 1, 100, IsLocked<PlaneLock>},
    {L"Angle", &MatteSettings::angle, 1, 90, IsLocked<OrientationLock>},
};

// Those of colours are stored in one text: only the limits hold.
inline constexpr Setting<MatteSettings> MatteColourTable[] = {
    {L"", &MatteSettings::hueTolerance, 0, 359},
    {L"", &MatteSettings::lightnessTolerance, 0, 100},
    {L"", &MatteSettings::saturationTolerance, 0, 100},
};
