#pragma once

#include <QKeyEvent>
#include <QMouseEvent>

#include "platform/eventkinds.h"
#include "platform/internal/window.h"

// How the user's input becomes events.
//
// A mouse event of Qt's first goes to the window as one of MouseClass. Unless a handler takes it, a press in
// a window that isn't active then activates it, as its click activation says. What is left goes on to the
// widget under the mouse, whose view makes clicks, tracking and hits of it.
//
// A key first goes to the user focus as KeyDown or KeyRepeat, then to the menus; what is left goes there
// again as TextInput. The standard behaviour of the focused view types it: the event carries Qt's own in
// QtKey.
namespace Platform::Internal {

inline constexpr Param<QKeyEvent*> QtKey{"qkey"_code};

std::uint32_t modifiersOf(Qt::KeyboardModifiers modifiers);
std::uint32_t buttonOf(Qt::MouseButton button);
int clickCount();  // of the press that came last: 1, 2, …

// Sends a command as its menu item or button would: to the focused view, its window, the front document
// window and the application.
Status sendCommand(const Command& command, std::uint32_t menuContext = 0);

}  // namespace Platform::Internal
