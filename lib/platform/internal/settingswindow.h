#pragma once

#include <functional>
#include <memory>

#include "platform/window.h"

namespace Platform::Internal {

// A window that asks for a few settings: room for controls, and under it the buttons OK and Cancel. Copies
// mean the same window; it lasts without them.
class SettingsWindow {
public:
    // As a sheet of the parent, or without one as a window that blocks the program. The check, if any, has a
    // say when the user agrees: the window stays when it answers false.
    SettingsWindow(const std::wstring& title, Size room, Window parent, const std::wstring& agree,
                   std::function<bool()> check = {});

    // Where to put the controls: from (0, 0) to the room's size.
    View room() const { return ownRoom; }
    void resizeRoom(Size size) const;
    void answer(bool accepted) const;  // what the buttons do, unchecked

    // Calls the function once, when the user has answered or the window has gone without. After an answer the
    // controls can still be read. Without a parent it waits for that. Not called when there is an error.
    Status ask(std::function<void(bool accepted)> answered) const;

private:
    struct Question;
    Window window;
    View ownRoom;
    std::weak_ptr<Question> question;  // held by the window
};

}  // namespace Platform::Internal
