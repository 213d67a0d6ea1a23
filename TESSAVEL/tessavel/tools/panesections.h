#pragma once

#include <span>
#include <vector>

#include "toolkit/anycontrol.h"

// Parts of a settings pane that lie below each other. What doesn't show leaves no gap.
template <class Panel>
struct PaneSection {
    int id;
    double height;
    bool (*isShown)(Panel&);
};

template <class Panel>
class PaneSections {
public:
    void attach(Platform::Window window, std::span<const PaneSection<Panel>> itsRows) {
        rows = itsRows;
        views = std::vector<AnyControl>(rows.size());
        for (std::size_t i = 0; i < rows.size(); ++i) views[i].attach(window, rows[i].id);
    }
    bool areAttached() const { return !views.empty(); }

    // From there downwards. Returns where they end.
    double arrange(Panel& panel, double top) {
        for (std::size_t i = 0; i < rows.size(); ++i) {
            const bool isShown = rows[i].isShown(panel);
            views[i].setVisible(isShown);
            if (!isShown) continue;
            Platform::View view = views[i].control();
            Platform::Rect frame = view.frame();
            frame.y = top;
            view.setFrame(frame);
            top += rows[i].height;
        }
        return top;
    }

private:
    std::span<const PaneSection<Panel>> rows;  // of a table that lasts
    std::vector<AnyControl> views;
};
