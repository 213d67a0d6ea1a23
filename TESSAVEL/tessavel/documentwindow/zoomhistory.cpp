/*
 * Works out the next zoom ratio and walks through recorded zooms. Both step functions go by the
 * quotient alone, so 2:6 steps as 1:3 does. back() and forward() only move index, while record()
 * sets it to the newest entry.
 */
#include "tessavel/documentwindow/zoomhistory.h"

#include "zuvcore/rounding.h"

using Zuv::RoundToPixel;

ZoomRatio ZoomedIn(ZoomRatio zoom, bool twice) {
    const double size = double(zoom.num) / zoom.den;
    if (twice)
        return size * 2 > 1 ? ZoomRatio{RoundToPixel(size * 2), 1}
                            : ZoomRatio{1, RoundToPixel(1 / (size * 2))};
    if (size >= 1) return {RoundToPixel(size + 1), 1};
    return 1 / size >= 1.5 ? ZoomRatio{1, RoundToPixel(1 / size - 1)} : ZoomRatio{2, 1};
}

ZoomRatio ZoomedOut(ZoomRatio zoom, bool halve) {
    const double size = double(zoom.num) / zoom.den;
    if (halve)
        return size / 2 > 1 ? ZoomRatio{RoundToPixel(size / 2), 1} : ZoomRatio{1, RoundToPixel(2 / size)};
    if (size < 1) return {1, RoundToPixel(1 / size + 1)};
    return size < 1.5 ? ZoomRatio{1, 2} : ZoomRatio{RoundToPixel(size - 1), 1};
}

void ZoomHistory::record(const Entry& entry) {
    constexpr std::size_t most = 100;
    // An empty list is left alone, since index + 1 would give it a blank entry.
    if (!entries.empty()) entries.resize(index + 1);
    // Checked before the push, so up to 101 entries stay: the current one and 100 to go back to.
    if (entries.size() > most) entries.pop_front();
    entries.push_back(entry);
    index = entries.size() - 1;
}

const ZoomHistory::Entry* ZoomHistory::back() { return canGoBack() ? &entries[--index] : nullptr; }
const ZoomHistory::Entry* ZoomHistory::forward() { return canGoForward() ? &entries[++index] : nullptr; }
