#pragma once

#include <cstdint>
#include <vector>

#include "tvlmain/filters/blockfilter.h"

// Gives each pixel the colour that most pixels around it have. Its own wins a tie.
class MajorityFilter final : public BlockFilter {
public:
    MajorityFilter(int radius, bool restore) : BlockFilter(restore, {.reach = radius}) {}

protected:
    void filter(const Area& area, RgbaPixel* to) const override;
};

// The same by brightness: gives each pixel the mean of those that are as bright as most are.
class IMajorityFilter final : public BlockFilter {
public:
    IMajorityFilter(int radius, bool restore) : BlockFilter(restore, {.reach = radius}) {}

protected:
    void filter(const Area& area, RgbaPixel* to) const override;
};
