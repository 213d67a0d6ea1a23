#pragma once

#include <deque>

#include "tarvek/view/viewparameters.h"

// The views that a model was shown in, so that the user can return to them.
class ViewHistory {
public:
    void record(const ViewParameters& view);  // unless it looks like the last one

    // What shows now may not be recorded yet: a slider has just moved.
    bool hasPrevious(const ViewParameters& now) const {
        return past.size() > 1 || (!past.empty() && !past.back().looksLike(now));
    }
    bool hasNext() const { return !future.empty(); }
    const ViewParameters& previous(const ViewParameters& now);
    const ViewParameters& next();

private:
    std::deque<ViewParameters> past;  // the last is the current view
    std::deque<ViewParameters> future;
};
