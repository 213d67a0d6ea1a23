#pragma once

#include "tessavel/navigator/overviewview.h"
#include "toolkit/controltable.h"
#include "toolkit/draggablewindow.h"

// The palette with the overview of the front document, and what zooms its view.
class Navigator final : public DraggableWindow {
public:
    Navigator();
    ~Navigator() override;
    void place();
    void saveState();

    void invalidate();      // the document or the view shows something else
    void updateControls();  // what can be zoomed now

    static std::span<const ControlRow<Navigator>> controlRows();
    static std::vector<int> controlIds();  // of its interface file
    static void registerViews();

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    OverviewView* overview() const;

    BoundControls<Navigator> controls{*this};
    Platform::View picture;
};
