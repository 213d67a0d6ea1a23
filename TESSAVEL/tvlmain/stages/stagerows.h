#pragma once

#include <functional>

#include "tvlmain/stages/stagerow.h"
#include "zuvcore/extent.h"

// Neighbouring rows of the picture that are painted together, where they are covered so far.
class StageRows {
public:
    // Gets each run of covered pixels, [first, end) of its row.
    using Work = std::function<void(StageRow&, int first, int end)>;

    virtual ~StageRows() = default;
    virtual const Zuv::IntExtent& area() const = 0;
    // Row by row, each from the left, on this thread.
    virtual void inOrder(const Work& work) const = 0;
    // On all cores: each row on one thread, from the left.
    virtual void onAllCores(const Work& work) const = 0;
};
