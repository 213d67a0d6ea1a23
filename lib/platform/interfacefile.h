#pragma once

#include <string>

#include "platform/menu.h"
#include "platform/window.h"

namespace Platform {

// Windows and menus drawn with Qt Designer: interface/<file>/<Name>.ui among the program's resources. The
// widgets' dynamic properties say what the layer wants to know:
//
//   controlId         the number by which the program finds the control
//   controlSignature  four characters; the program's own signature unless said
//   command           four characters, sent when the control is hit or the menu item chosen
//   commands          the same for each item of a pop-up button
//   helpTag           "short" or "short|explained at length"
//   keyOf             a command: the help tag names the key that the menus have for it. The control's own
//                     command unless said
//   iconNumber        of the program's icons, on a bevel button, an icon view or an image well
//   small             true for the small type, also of what lies inside
//   follows           the edges of the parent that it keeps its distance to: "left right bottom"
//   autoToggle        see Control::setAutoToggle
//   viewClass         a class registered with registerClass, whose view is to stand in the widget's place
//   menuId            of a menu
//
// and of the outermost widget: windowClass ("document", "floating", "modal", "sheet", …), closeBox,
// collapseBox, zoomBox, resizable, titleBar.
//
// Return presses the QPushButton that is the default one, Escape the one with the command "not!".
//
// A QToolButton becomes a bevel button, a QComboBox a pop-up button. Kinds that Designer doesn't have are
// promoted from QWidget: RadioGroup (around QRadioButtons), IconView, ImageWell, Placard, PopUpArrow; and
// from QComboBox: ComboBox.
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
