#pragma once

#include <vector>

#include "zuvvumo/strokepoint.h"

// A stroke that a style remembers, to be done again.
struct StrokeRecord {
    std::vector<StrokePoint> points;
    int width = 1, height = 1;  // of the document that it was painted in
    bool undone = false;        // not saved then

    std::vector<StrokePoint> pointsIn(int otherWidth, int otherHeight) const;  // scaled to another document
};
