#pragma once

#include <optional>
#include <vector>

#include "zuvcore/bulgesegment.h"

namespace Zuv {

// One segment of a line moved sideways and joined to its neighbours, which are moved alike: how a linestyle
// of several parallel strokes draws.
struct OffsetLine {
    enum Joins : unsigned {
        StartJoined = 1,
        StartOutside = 2,  // the corner at the start is an outside one: the moved segments leave a gap there
        EndJoined = 4,
        EndOutside = 8,
    };

    std::vector<LinePoint> points;  // one more than there are segments: a mitre adds one, so does a split arc
    unsigned joins = 0;
    BulgeSegment segment;  // as moved, before joining
    std::optional<BulgeSegment> previous, next;
};

// The distance counts to the left of the line's course, seen from the axis. A segment that runs along the
// axis takes another one from its neighbours, or else lastAxis, where the axis found for it is kept for the
// rest of the line. Nothing when there is no direction to move in. Without splitArcs an arc never becomes
// more than a half circle.
std::optional<OffsetLine> OffsetLineSegment(const BulgeSegment* previous, const BulgeSegment& segment,
                                            const BulgeSegment* next, double distance, const Vector<3>& axis,
                                            Vector<3>* lastAxis = nullptr, bool splitArcs = true);

}  // namespace Zuv
