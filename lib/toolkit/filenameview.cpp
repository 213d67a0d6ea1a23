/*
 * Draws the icon and name of a file or an address, and opens a menu on a click. The text comes
 * with ControlSetData: setData hands it to show, which works out name and icon once and keeps them
 * for draw. A click goes back to the text itself, and for a file showPathMenu builds the chain of
 * folders anew from it. Without an icon there is nothing to draw or to click.
 */
#include "toolkit/filenameview.h"

#include <cmath>
#include <filesystem>
#include <vector>

#include "platform/context.h"
#include "platform/desktop.h"
#include "platform/files.h"
#include "platform/icon.h"
#include "platform/menu.h"
#include "platform/text.h"
#include "toolkit/viewcontrols.h"
#include "toolkit/zuvhiobject.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"

using namespace Platform;
using std::filesystem::path;

namespace {

constexpr int menuId = 42, iconSize = 16;
constexpr std::size_t mostComponents = 10;

// An address as people read it.
std::wstring withoutEscapes(const std::wstring& address) {
    // An escape stands for a byte, not a character, so the work is done on bytes and the text made
    // at the end. In "a%20b" it gives 2 * 16 + 0 = 32, a space. What comes out isn't read again:
    // "%2541" becomes "%41".
    const std::string bytes = Zuv::PathFromText(address).string();
    // Past the end it reads an x, which is no digit; so a % without two hexadecimal digits after
    // it stays as it is.
    const auto digit = [&](std::size_t at) {
        const char c = at < bytes.size() ? bytes[at] : 'x';
        return c >= '0' && c <= '9' ? c - '0' : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10 : -1;
    };
    std::string plain;
    for (std::size_t i = 0; i < bytes.size(); i++) {
        const int high = bytes[i] == '%' ? digit(i + 1) : -1, low = high >= 0 ? digit(i + 2) : -1;
        plain += low < 0 ? bytes[i] : char(high * 16 + low);
        if (low >= 0) i += 2;
    }
    return Zuv::TextFromPath(plain);
}

std::wstring lastComponent(std::wstring address) {
    address.erase(std::min(address.size(), address.find_first_of(L"?#")));
    address.erase(0, address.find(L"://") + 3);
    while (address.ends_with(L'/')) address.pop_back();
    const std::size_t slash = address.rfind(L'/');
    return slash == address.npos ? std::wstring() : withoutEscapes(address.substr(slash + 1));
}

// One item of the menu.
struct PathComponent {
    explicit PathComponent(const path& itsFile)
        : file(itsFile),
          exists(Zuv::IsThere(file)),
          name(exists ? displayName(file) : Zuv::TextFromPath(file.filename())),
          icon(exists ? Icon::ofFile(file) : Icon::stock("nfil"_code)) {}

    // Set up in the order they stand here: exists needs file, and name and icon need exists.
    path file;
    bool exists;
    std::wstring name;
    Icon icon;
};

// From the file upwards: "/a/b" gives b, a and the root, or stops earlier at the root of a mounted
// volume. Of a path deeper than mostComponents the uppermost folders are left out.
std::vector<PathComponent> componentsOf(const path& file) {
    std::vector<PathComponent> chain;
    path at = file.lexically_normal();
    while (chain.size() < mostComponents) {
        const PathComponent& component = chain.emplace_back(at);
        const bool isRoot = component.exists && at == volumeRoot(at);
        if (isRoot || !at.has_relative_path()) break;
        at = at.parent_path();
    }
    return chain;
}

class FilenameView final : public ZuvHIObject {
public:
    explicit FilenameView(Object made) : ZuvHIObject(made) {
        const EventKind kinds[] = {Events::ControlSetData, Events::ControlClick, Events::ControlDraw};
        addEventTypes(kinds);
    }

private:
    // Whatever is neither data nor drawing counts as a click. One that doesn't tell its count or
    // button passes for a single click of the first button.
    Status handleEvent(HandlerCall&, const Event& event) override {
        if (event.is(Events::ControlSetData)) return setData(event);
        if (event.is(Events::ControlDraw)) return draw(event);
        if (event.valueOr(Params::ClickCount, 1) != 1 || event.valueOr(Params::MouseButton, 1) != 1 || !icon)
            return EventNotHandled;
        isFile ? showPathMenu() : showAddress();
        return NoError;
    }

    Status setData(const Event& event) {
        const Code tag = event.valueOr(Params::DataTag, 0);
        const std::any data = event.valueOr(Params::Data, {});
        if (tag == FilenameControl::Path) {
            // Null when the data hold another type, or nothing.
            const auto* text = std::any_cast<std::wstring>(&data);
            if (!text) return WrongDataSize;
            show(*text);
        } else if (tag == ControlProperty::Size) {
            const int* size = std::any_cast<int>(&data);
            if (!size) return WrongDataSize;
            if (*size != 0 && *size != 1) return BadParameter;
            font = *size ? SystemFont::SmallSystem : SystemFont::System;
        } else {
            return EventNotHandled;
        }
        view().invalidate();
        return NoError;
    }

    void show(const std::wstring& text) {
        shown = text;
        isFile = text.find(L"://") == text.npos;
        if (text.empty()) {
            name.clear();
            icon = {};
        } else if (isFile) {
            const PathComponent file(Zuv::PathFromText(text));
            name = file.name;
            icon = file.icon;
        } else {
            name = lastComponent(text);
            icon = Icon::stock("ilge"_code);
        }
    }

    Status draw(const Event& event) {
        Context* context = nullptr;
        if (const Status status = event.get(Params::DrawContext, context)) return status;
        if (!icon) return NoError;
        const Rect all = view().bounds();
        icon.draw(*context, {0, 0, all.height, all.height});
        // The icon takes a square as high as the view: at 120 by 16 the text starts at 20 and has
        // 100 to fit into.
        const double left = all.height + 4, height = measureText(name, font).height;
        context->setFillColour(view().isActive() ? Colour::fromBGR(0x2D, 0x26, 0x22)
                                                 : Colour::fromBGR(0x8C, 0x83, 0x7D));
        drawText(*context, cutInMiddle(name, font, all.width - left), font,
                 {left, std::floor((all.height - height) / 2), all.width - left, height});
        return NoError;
    }

    // Disposes of the menu as well, so the caller can't use it afterwards.
    int popUp(const Menu& menu) const {
        menu.setSmallType(font == SystemFont::SmallSystem);
        const int chosen = menu.popUp(
            view().convert(Point{0, view().bounds().height}, Coordinates::View, Coordinates::Workspace));
        menu.dispose();
        return chosen;
    }

    // The menu is there to show the whole address; what is chosen from it doesn't matter.
    void showAddress() const {
        const Menu menu = Menu::create(menuId);
        menu.append(withoutEscapes(shown));
        popUp(menu);
    }

    void showPathMenu() const {
        const Menu menu = Menu::create(menuId);
        const std::vector<PathComponent> chain = componentsOf(Zuv::PathFromText(shown));
        for (const PathComponent& component : chain) {
            const MenuItem item = menu.append(component.name);
            item.setIcon(component.icon.image(iconSize));
            item.setEnabled(component.exists);
        }
        const int chosen = popUp(menu);
        // Items count from 1, the chain from 0. For "/a/b/c" item 3 is a: b, the one below, is
        // revealed in it, and only if b is missing is a itself opened. Item 1, the file, does
        // nothing.
        if (chosen < 2 || !chain[chosen - 1].exists) return;
        const PathComponent& below = chain[chosen - 2];
        below.exists ? revealFile(below.file) : openFolder(chain[chosen - 1].file);
    }

    std::wstring shown, name;
    Icon icon;
    SystemFont font = SystemFont::System;
    bool isFile = true;
};

}  // namespace

Status RegisterFilenameView() { return ZuvHIObject::registerSubclass<FilenameView>("toolkit.filenameview"); }
