#pragma once

#include <QMenu>
#include <QPointer>

#include "platform/eventkinds.h"
#include "platform/helptag.h"
#include "platform/image.h"
#include "platform/internal/object.h"

namespace Platform::Internal {

struct MenuEntry {
    std::wstring text;
    Code command = 0;
    bool separator = false, enabled = true, checked = false, hidden = false;
    std::uint64_t submenu = 0;
    char32_t key = 0;
    std::uint8_t modifiers = 0;
    Image icon;
    HelpContent help;
};

// The body of a menu: what is in it. Qt's menu is filled from that whenever it opens.
class MenuBody final : public ObjectBody {
public:
    MenuBody(int itsMenuId, std::wstring itsTitle);
    ~MenuBody() override;

    Menu reference() const { return Menu(id()); }
    ObjectBody* container() const override { return findObject(owner); }
    void vanish() override;

    MenuEntry* entry(int index);  // null when there is none
    QMenu& widget();              // made on first use
    void changed();               // an entry: shown at once when the menu is

    // Lets handlers fill the menu, then asks for the status of its items.
    void populate(std::uint32_t context);
    void prepare(std::uint32_t context);
    bool updateStatus(int index, std::uint32_t context);  // true when the item can be chosen now
    // Where its commands begin their way: at its control, else where the user types.
    EventTarget origin() const;
    void choose(int index, std::uint32_t context, EventTarget from);  // sends the item's command
    int popUp(QPoint where, int over);                                // see Menu::popUp and popUpOver

    const int menuId;
    std::wstring title;
    std::vector<MenuEntry> entries;
    std::uint64_t owner = 0;  // the control that the menu belongs to
    bool small = false;

private:
    void fill();
    void endTracking(bool hasChosen);

    QPointer<QMenu> ownWidget;
    bool populating = false, tracking = false;
};

MenuBody* menuBarBody();  // null when there is none
void setMenuBar(MenuBody& body);

}  // namespace Platform::Internal
