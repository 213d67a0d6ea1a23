#pragma once

#include <QKeyEvent>
#include <QMouseEvent>
#include <memory>
#include <optional>

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/internal/window.h"

// How the user's input becomes events.
//
// A press of the mouse first brings its window to the front and makes it active, as the window's click
// activation says. Each mouse event then goes to the window as one of MouseClass, and unless a handler takes
// it, on to the widget under the mouse, whose view makes clicks, tracking and hits of it.
//
// A key goes to the user focus as KeyDown or KeyRepeat, then to the menus; what is left goes there again as
// TextInput. The standard behaviour of the focused view types it: the event carries Qt's own in QtKey.
namespace Platform::Internal {

inline constexpr Param<QKeyEvent*> QtKey{"qkey"_code};

char32_t specialCharacter(int qtKey);  // of KeyChar; 0 for a key with a sign of its own
std::uint32_t modifiersOf(Qt::KeyboardModifiers modifiers);
std::uint32_t buttonOf(Qt::MouseButton button);
void noteModifiers(Qt::KeyboardModifiers now);  // as an event tells them, which may be news
// With the mouse, AltGr counts as Option: some window managers keep Alt for themselves. Qt doesn't tell of
// it.
std::uint32_t mouseModifiersOf(Qt::KeyboardModifiers modifiers);
void noteAltGr(bool held);
int clickCount();  // of the press that came last: 1, 2, …

// Where the pointer is, for Qt and for a test's own pointer.
QPoint globalMouse();
// Moves the pointer of the tests, which needs no screen; none: the real one counts again.
void setTestMouse(std::optional<QPoint> global);

// Sends a command as its menu item would: to the focused view, its window, the front document window and the
// application. A control's own command starts at the control.
Status sendCommand(const Command& command, std::uint32_t menuContext = 0,
                   EventTarget from = EventTarget::userFocus());

// Chooses the item of a menu whose key it is.
bool chooseByKey(char32_t character, std::uint32_t modifiers, std::uint32_t keyCode);
// Alt and the first letter of its title open a menu of the menu bar.
bool openMenuByKey(char32_t character, std::uint32_t modifiers);
int qtKeyOf(char32_t character);

// For QtApplication: true when the event needs no more of Qt.
bool takesInput(QWidget& widget, QEvent& event);
bool takesMouse(QWidget& widget, QMouseEvent& event);
bool takesWheel(QWidget& widget, QWheelEvent& event);
bool takesKey(QWidget& widget, QKeyEvent& event);
// The press of a key that is held, as what it is: X11 doesn't tell it from a new one. Null for all else.
std::unique_ptr<QKeyEvent> asRepeat(const QObject& receiver, const QEvent& event);
bool takesComposedText(QWidget& widget, QInputMethodEvent& event);  // of dead keys and the like
void tellProximity(const QTabletEvent& event);  // a pen comes near the tablet or leaves it
// Wakes the main loop for an event that was posted.
inline constexpr auto PostedEventType = QEvent::Type(QEvent::User + 1);

// For an event that is sent later: it stays where the mouse was.
void keepPlace(QPointerEvent& event);
// While the program only looks for the cancel key, events wait.
bool holdsBack(QObject* receiver, QEvent* event);
// Whether some that waited are on their way now.
bool releasesEvents();

// True while the program follows the mouse itself. Each step that is noted ends a wait of trackMouse.
bool isTracking();
void noteMouse(const TrackedMouse& mouse);
void keepInput(const QInputEvent& event);  // the press or key of that step, for passOnInput
// Has the event arrive once more, from the desktop's window on, before those that wait.
void sendAgain(QWindow& receiver, std::unique_ptr<QEvent> event);

// A press outside of all that takes input, in the workspace's coordinates: true when it only ended what had
// dropped down (dropdown.h).
bool endsDropDown(Point press);

// The user has done something: idle timers start anew.
void noteActivity();

}  // namespace Platform::Internal
