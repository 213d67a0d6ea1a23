#pragma once

#include <string>

#include "platform/menu.h"
#include "platform/window.h"

namespace Platform {

// Windows and menus drawn with Qt Designer: interface/<file>/<Name>.ui among the program's resources. The
// widgets' dynamic properties say what the layer wants to know:
//
//   controlId         the number by which the program finds the control, and its help tag's control
//   controlSignature  four characters; the program's own signature unless said
//   command           four characters, sent when the control is hit or the menu item chosen
//   helpTag           "short" or "short|explained at length"
//   viewClass         a class registered with registerClass, which is to stand in the widget's place
//   controlKind       four characters of control.h, where the widget alone doesn't tell: a QPushButton can be
//   a
//                     'bevl', a QLabel an 'icon'
//   windowClass       of the outermost widget: "floating", "document", "modal", …
class InterfaceFile {
public:
    InterfaceFile() = default;  // none: everything in it is missing

    // InterfaceNotFound when the program has no such folder.
    static Status open(const std::string& name, InterfaceFile& file);

    // Hidden, in the middle of the workspace. InterfaceObjectNotFound when the file has no such window, or it
    // can't be read; ClassNotFound when a view's class isn't registered.
    Status createWindow(const std::string& name, Window& window) const;
    Status createMenu(const std::string& name, Menu& menu) const;
    Status createMenuBar(const std::string& name) const;  // and makes it the workspace's

    explicit operator bool() const { return !folder.empty(); }

private:
    std::string folder;
};

}  // namespace Platform
