#pragma once

#include "platform/internal/window.h"

// Which view of a window gets its keys. The view that loses the focus hears of it first, and commits what the
// user typed, before another gains it.
namespace Platform::Internal {

// The part is 0, FocusNext or FocusPrevious of Window, or a positive one at a click. No view: nothing has the
// focus then.
Status moveFocus(WindowBody& window, View to, int part);

// Puts it into the first field of a dialog that appears, unless another field has it already.
void startInFirstField(WindowBody& window);

// A push button that has the focus takes the Return key, else it is the default button's. Only that one looks
// so.
void showReturnButton(WindowBody& window);

// Takes the focus from the view or whatever lies in it.
void leaveFocus(WindowBody& window, std::uint64_t view);
// The same for a view that is gone and can't hear of it.
void forgetFocus(WindowBody& window, std::uint64_t view);

// Gives Qt's own focus to the focused view of the window, which has just become the user focus.
void showFocus(const WindowBody& window);
// Fields of Qt's own dialogs get the keys from Qt: they are to have them exactly while their window has.
void showGuestFocus();

// Tab comes to the widget right after the other one.
void placeInTabOrder(QWidget& other, QWidget& widget);

// Keys that nobody else has taken: Command-F6 goes into the palettes, one after the other, and back to the
// document; Escape goes back at once. False for all others.
bool changePalette(const Event& key);

}  // namespace Platform::Internal
