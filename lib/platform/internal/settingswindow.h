#pragma once

#include <functional>
#include <memory>

#include "platform/window.h"

namespace Platform::Internal {

// A window that asks for a few settings: room for controls, and under it the buttons OK and Cancel.
class SettingsWindow {
public:
    // As a sheet of the parent, or without one as a window that blocks the program.
    SettingsWindow(const std::wstring& title, Size room, Window itsParent);

    // Where to put the controls: from (0, 0) to the room's size.
    View room() const { return ownRoom; }
    void addButtons(const std::wstring& agree);  // for content without its own
    void answer(bool accepted) const;            // what the buttons do

    // Calls the function once, when the user has answered or the window has gone without. After an answer the
    // controls can still be read. For a sheet that is later, and this object needn't last. Not called when
    // there is an error.
    Status ask(std::function<void(bool accepted)> answered);

private:
    struct Question;
    const Window parent, window;
    View ownRoom;
    std::shared_ptr<Question> question;
};

}  // namespace Platform::Internal
