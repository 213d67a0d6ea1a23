#pragma once

#include <deque>
#include <functional>
#include <optional>

#include "tarvek/view/scene.h"

struct ShownView {
    ViewParameters view;
    std::optional<PictureSize> size{};  // that the picture gets with it; none leaves that as it is
};

// The views that a model was shown in, so that the user can return to them.
class ViewHistory {
public:
    // Unless it looks like the last one, which then takes on the size.
    void record(const ViewParameters& view, std::optional<PictureSize> size = {});

    // For what has become of the model: each view that one can return to.
    void changeAll(const std::function<void(ViewParameters&)>& change);

    bool isEmpty() const { return past.empty(); }
    // What shows now may not be recorded yet: a slider has just moved.
    bool hasPrevious(const ViewParameters& now) const {
        return past.size() > 1 || (!past.empty() && !past.back().view.looksLike(now));
    }
    bool hasNext() const { return !future.empty(); }
    // The size is what the picture has until then.
    const ShownView& previous(const ViewParameters& now, PictureSize size);
    const ShownView& next(PictureSize size);

private:
    void noteSize(PictureSize size);

    std::deque<ShownView> past;  // the last is the current view
    std::deque<ShownView> future;
};
