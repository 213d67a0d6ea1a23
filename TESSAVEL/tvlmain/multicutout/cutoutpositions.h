#pragma once

#include <optional>
#include <vector>

#include "tvlmain/multicutout/multicutoutsettings.h"
#include "zuvcore/random.h"

// Where the cutouts of a drag stand: the first where it ended, the last where it began.

// The steps of a grid, to the next column and the next row. None when the drag has no length.
struct GridSteps {
    Zuv::Vector<3> column, row;
};
std::optional<GridSteps> GridStepsOf(const MultiCutoutSettings& settings, const Zuv::Point<3>& anchor,
                                     const Zuv::Point<3>& end, const Zuv::Vector<3>& normal);

// With chance, cutouts are shaken if the settings say so.
std::vector<Zuv::Point<3>> CutoutPositions(const MultiCutoutSettings& settings, const Zuv::Point<3>& anchor,
                                           const Zuv::Point<3>& end, const Zuv::Vector<3>& normal,
                                           Zuv::QuickRandom* chance);
