#pragma once

#include <string>
#include <vector>

#include "platform/icon.h"
#include "platform/object.h"
#include "platform/window.h"

namespace Platform {

// Identifiers of the items that every toolbar knows.
namespace ToolbarItems {
inline constexpr const char* Separator = "platform.toolbar.separator";
inline constexpr const char* Space = "platform.toolbar.space";
inline constexpr const char* FlexibleSpace = "platform.toolbar.flexiblespace";
inline constexpr const char* Customize = "platform.toolbar.customize";
}  // namespace ToolbarItems

class ToolbarItem : public Object {
public:
    constexpr ToolbarItem() = default;
    constexpr explicit ToolbarItem(std::uint64_t id) : Object(id) {}

    static ToolbarItem create(const std::string& identifier);
    std::string identifier() const;
    std::wstring label() const;
    Status setLabel(const std::wstring& label) const;
    Status setHelp(const std::wstring& text) const;  // its help tag ends with the key that the menus have
    Status setIcon(const Icon& icon) const;
    Code command() const;
    Status setCommand(Code command) const;
    bool isEnabled() const;
    Status setEnabled(bool enabled) const;
};

// A row of buttons between a window's title bar and its content. Its delegate says what it can hold and makes
// the items: see Events::ToolbarClass. The user chooses among them. A click sends the item's command to the
// window.
class Toolbar : public Object {
public:
    constexpr Toolbar() = default;
    constexpr explicit Toolbar(std::uint64_t id) : Object(id) {}

    // What the user chose is kept in the preferences under the identifier.
    static Toolbar create(const std::string& identifier);
    Status setDelegate(Object delegate) const;
    Status attachTo(Window window) const;  // asks the delegate and shows the items
    std::vector<ToolbarItem> items() const;

    // The title bar stays where it is, and the content keeps its size and follows.
    bool isVisible() const;
    Status setVisible(bool visible) const;
};

}  // namespace Platform
