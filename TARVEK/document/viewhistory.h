#pragma once

#include <deque>

#include "tarvek/view/viewparameters.h"

// The views that a model was shown in, so that the user can return to them.
class ViewHistory {
public:
    void record(const ViewParameters& view);  // unless it looks like the last one

    bool hasPrevious() const { return past.size() > 1; }
    bool hasNext() const { return !future.empty(); }
    const ViewParameters& previous();
    const ViewParameters& next();

private:
    std::deque<ViewParameters> past;  // the last is the current view
    std::deque<ViewParameters> future;
};
