#pragma once

#include "platform/helptag.h"
#include "tessavel/stylebrowser/iconcells.h"
#include "toolkit/anycontrol.h"

// The same as StyleDataBrowserControl, as icons: large ones with their names in the browser, small ones in
// selector and recorder. Its control is the scroll view around them.
class StyleCatTableControl : public AnyControl {
public:
    StyleCatTableControl(StyleListMode itsMode, StyleListOwner& itsOwner);
    ~StyleCatTableControl() override;

    Platform::Status attach(Platform::Window window, int controlId) override;  // in the placeholder's place

    void show(StyleItem* container);  // a library or category: from the top, when it is another one
    StyleItem* shown() const { return container.get(); }
    void refresh();  // after any change of what it shows, and of the selection
    void setFilter(int tool);

    Platform::View iconView() const { return view; }
    Platform::Rect iconFrame(int index);  // in that view: the picture of the item at that place
    StyleItems selection() const;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    Platform::Status click(const Platform::Event& event);
    Platform::Status contextClick(const Platform::Event& event);
    Platform::Status keyDown(const Platform::Event& event);
    void trackMarquee(Platform::Point from, std::uint32_t modifiers);
    void selectInside(const Platform::Rect& area, const std::vector<bool>& before, std::uint32_t modifiers);
    void selectOnly(int index);  // -1: none
    void open(int index);
    void tellSelection();
    Platform::HelpContent helpAt(Platform::Point where, Platform::Rect& about);

    void scrollTo(double y);
    void showIcon(int index);
    double width() const { return view.bounds().width; }
    void draw(Platform::Context& context, const Platform::Area& part);

    const StyleListMode mode;
    StyleListOwner& owner;
    Platform::View view;
    IconCells icons;
    Zuv::Handle<StyleItem> container;
    int filter = 0;
    double origin = 0;    // how far it is scrolled down
    StyleItems selected;  // as the window last heard
    std::optional<Platform::Rect> marquee;
};
