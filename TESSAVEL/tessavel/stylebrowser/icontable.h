#pragma once

#include "tessavel/stylebrowser/stylelistowner.h"
#include "toolkit/anycontrol.h"

// The same as StyleDataBrowserControl, as icons: large ones with their names in the browser, small ones in
// selector and recorder.
class StyleCatTableControl : public AnyControl {
public:
    StyleCatTableControl(StyleListMode itsMode, StyleListOwner& itsOwner);

    Platform::Status attach(Platform::Window window, int controlId) override;  // in the placeholder's place

    void show(StyleItem* container);  // a library or category, from the top; null: nothing
    StyleItem* shown() const { return container.get(); }
    void refresh();  // after any change of what it shows, and of the selection
    void setFilter(int tool);

private:
    const StyleListMode mode;
    StyleListOwner& window;
    Zuv::Handle<StyleItem> container;
    int filter = 0;
};
