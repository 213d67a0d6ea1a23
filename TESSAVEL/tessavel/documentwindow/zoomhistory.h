#pragma once

#include <cstddef>
#include <deque>

#include "tvlmain/program.h"
#include "zuvcore/geometry.h"

// The next ratio when zooming in or out: to twice or half the size, or by one step (1:3, 1:2, 1:1, 2:1, 3:1).
ZoomRatio ZoomedIn(ZoomRatio zoom, bool twice);
ZoomRatio ZoomedOut(ZoomRatio zoom, bool halve);

// Shown larger than with the other ratio.
inline bool IsLarger(ZoomRatio a, ZoomRatio b) {
    return static_cast<long long>(a.num) * b.den > static_cast<long long>(b.num) * a.den;
}

// How a view was zoomed, oldest first. Recording after going back drops what lay ahead.
class ZoomHistory {
public:
    struct Entry {
        ZoomRatio zoom;
        Zuv::Point<2> centre;  // in pixels of the picture
    };

    void record(const Entry& entry);
    const Entry* back();     // null at the end, and nothing changes
    const Entry* forward();  // likewise
    bool canGoBack() const { return index > 0; }
    bool canGoForward() const { return index + 1 < entries.size(); }
    bool empty() const { return entries.empty(); }
    std::size_t size() const { return entries.size(); }

private:
    std::deque<Entry> entries;
    std::size_t index = 0;
};
