#pragma once

#include "platform/internal/view.h"
#include "platform/window.h"

namespace Platform::Internal {

// The body of a window. Its root view is the whole frame, with the title bar; its content view lies in that.
class WindowBody : public ObjectBody {
public:
    static WindowBody* around(const QWidget* widget);  // the window that the widget lies in, or null
    static const std::vector<WindowBody*>& all();      // from front to back

    Window reference() const { return Window(id()); }
    virtual WindowClass windowClass() const = 0;
    virtual ViewBody& root() const = 0;
    virtual ViewBody& content() const = 0;
    virtual bool takesInput() const = 0;  // no modal window or sheet stands before it

    // The view that gets the window's keys, by id: 0 for none.
    std::uint64_t focus = 0;
    std::uint64_t defaultButton = 0, cancelButton = 0;

protected:
    using ObjectBody::ObjectBody;
};

// The workspace's widget under the menu bar, the parent of all windows' frames.
QWidget& workspaceArea();

}  // namespace Platform::Internal
