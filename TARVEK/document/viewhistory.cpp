/*
 * Keeps two stacks of views, the past with the current one at its end and the future with those
 * stepped back from. Stepping moves one entry across, so hasPrevious or hasNext must have said yes
 * before.
 */
#include "tarvek/document/viewhistory.h"

void ViewHistory::record(const ViewParameters& view, std::optional<PictureSize> size) {
    constexpr std::size_t most = 100;
    if (!past.empty() && past.back().view.looksLike(view)) {
        if (size) past.back().size = size;
        return;
    }
    past.push_back({view, size});
    future.clear();
    if (past.size() > most) past.pop_front();
}

void ViewHistory::changeAll(const std::function<void(ViewParameters&)>& change) {
    for (auto* const views : {&past, &future})
        for (ShownView& shown : *views) change(shown.view);
}

// The user may have typed another one since.
void ViewHistory::noteSize(PictureSize size) {
    if (past.back().size) past.back().size = size;
}

const ShownView& ViewHistory::previous(const ViewParameters& now, PictureSize size) {
    // With A and B recorded and C showing, C is added, moves to the future, and B is returned.
    record(now);
    noteSize(size);
    future.push_back(past.back());
    past.pop_back();
    return past.back();
}

const ShownView& ViewHistory::next(PictureSize size) {
    noteSize(size);
    past.push_back(future.back());
    future.pop_back();
    return past.back();
}
