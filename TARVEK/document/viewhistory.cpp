#include "tarvek/document/viewhistory.h"

void ViewHistory::record(const ViewParameters& view) {
    constexpr std::size_t most = 100;
    if (!past.empty() && past.back().looksLike(view)) return;
    past.push_back(view);
    future.clear();
    if (past.size() > most) past.pop_front();
}

const ViewParameters& ViewHistory::previous(const ViewParameters& now) {
    record(now);
    future.push_back(past.back());
    past.pop_back();
    return past.back();
}

const ViewParameters& ViewHistory::next() {
    past.push_back(future.back());
    future.pop_back();
    return past.back();
}
