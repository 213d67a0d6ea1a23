#pragma once

#include "platform/interfacefile.h"
#include "tessavel/navigator/overviewview.h"
#include "toolkit/controltable.h"
#include "toolkit/draggablewindow.h"

// The palette with the overview of the front document, and what zooms its view. The toolbar of the tools that
// only look at the picture is its, too.
class Navigator final : public DraggableWindow {
public:
    Navigator();
    ~Navigator() override;
    void place();
    void saveState();

    void invalidate();      // the document or the view shows something else
    void updateControls();  // what can be zoomed now

    Platform::Window toolbarWindow() const { return toolbar; }  // until somebody has taken in what it holds

    static std::span<const ControlRow<Navigator>> controlRows();
    static std::vector<int> controlIds();  // of its interface file
    static constexpr int toolbarIds[] = {4, 5, 6, 7, 8, 9, 10, 11};
    static void registerViews();

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    OverviewView* overview() const;
    void makeToolbar(const Platform::InterfaceFile& file);
    void fillZooms(Platform::Menu menu) const;
    void chooseZoom(int item);

    BoundControls<Navigator> controls{*this};
    Platform::Window toolbar;
    DropListControl zooms{[this](Platform::Menu menu) { fillZooms(menu); }};
    bool listsZooms = true;  // else only the present one, which the closed list shows
    Platform::View picture;
};

void ShowNavigator();
