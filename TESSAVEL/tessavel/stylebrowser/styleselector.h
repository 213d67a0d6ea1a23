#pragma once

#include "platform/code.h"
#include "platform/view.h"
#include "tessavel/controls/libcatlist.h"
#include "tessavel/stylebrowser/icontable.h"
#include "tessavel/stylebrowser/selectormemory.h"
#include "tessavel/stylebrowser/stylelist.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/iconcontrols.h"

// A style button drops down a choice of the styles that pass its filter (CollectItems).
void BindStyleButton(Platform::View button, int filter);
void SetStyleButtonFilter(Platform::View button, int filter);

// Drops it down under such a button, until the user has chosen a style or clicks elsewhere.
void ShowStyleSelector(Platform::View button);

// The window that drops down: one library and category at a time, as list or icons.
class StyleSelector final : public EventHandler, private StyleListOwner {
public:
    static std::vector<int> controlIds();  // of its interface file

    StyleSelector();
    ~StyleSelector() override;

    void run(Platform::View under);

private:
    bool isItemSelected(const StyleItem& item) const override { return &item == current.get(); }
    void selectionChanged(const StyleItems& selected, StyleItem* latest) override;
    void openItem(StyleItem& item) override;
    Platform::Menu buildContextMenu(StyleListMode list, const StyleItems& selected) override;
    void doContextCommand(const StyleItems& selected, Platform::MenuItem chosen) override;

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    bool doCommand(Platform::Code command);
    bool pressedOutside(Platform::Point where);
    void controlChanged(const AnyControl* control);

    void selectContext(int itsContext);
    void updateControls();
    void showView(bool asIcons);
    void askToReset();
    bool canUse() const;
    void use();
    void close();

    const Platform::Window window;
    LibCatList libraries{LibCatList::Libraries, false, true}, categories{LibCatList::Categories, false, true};
    StyleDataBrowserControl list{StyleListMode::Selector, *this};
    StyleCatTableControl icons{StyleListMode::Selector, *this};
    IconButtonControl toIcons, toList;
    CheckControl shared, filtered;
    AnyControl useButton;

    SelectorMemory memory;
    bool iconView = false;
    Zuv::Handle<StyleItem> library, category;
    Zuv::Handle<TsvStyle> current;  // selected
    int context = 0;
    Platform::View anchor;  // none while it is closed
};
