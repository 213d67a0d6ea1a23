#pragma once

#include <cstdint>
#include <functional>

#include "platform/event.h"
#include "platform/geometry.h"

// Keys, and the mouse outside of events.
namespace Platform {

// Bits of Params::KeyModifiers. Command is the Ctrl key of the keyboard, Option is Alt, Control is Meta. With
// the mouse AltGr is the right Option key; what is typed with it comes without.
inline constexpr std::uint32_t CommandKey = 0x100;
inline constexpr std::uint32_t ShiftKey = 0x200;
inline constexpr std::uint32_t CapsLock = 0x400;
inline constexpr std::uint32_t OptionKey = 0x800;
inline constexpr std::uint32_t ControlKey = 0x1000;
inline constexpr std::uint32_t RightShiftKey = 0x2000;
inline constexpr std::uint32_t RightOptionKey = 0x4000;
inline constexpr std::uint32_t RightControlKey = 0x8000;

// Characters of keys that don't write one, also in typed text.
namespace KeyChar {
inline constexpr char32_t Home = 1, Enter = 3, End = 4, Backspace = 8, Tab = 9, PageUp = 11, PageDown = 12,
                          Return = 13, Escape = 27, Left = 28, Right = 29, Up = 30, Down = 31, Space = 32,
                          Delete = 127, OptionSpace = 202, F1 = 0xF704;  // F2 and so on follow
}

// The character that the key writes under the current keyboard layout with these modifiers; 0 when none.
char32_t translateKey(std::uint32_t keyCode, std::uint32_t modifiers);
// A key event of Esc or Command-period.
bool isCancelKey(const Event& event);

std::uint32_t currentModifiers();
bool isButtonDown();

// The pointer, in the workspace's coordinates.
Point mouseLocation();
Status setMouseLocation(Point where);

// For the handler of a press that wants all of the mouse's way until the button is up, also what it went
// while the program was busy. Others get only the last of the moves that wait.
void takeEveryMove();

// What the mouse did next, while the program itself follows it. Between Down and Up there is one button:
// others count for nobody. A key only comes while none is down.
enum class MouseStep { Down, Up, Moved, Dragged, Cancelled, Key };
struct TrackedMouse {
    MouseStep step = MouseStep::Cancelled;
    Point where;  // in the workspace
    std::uint32_t modifiers = 0;
};

// Waits for the next step of the mouse, wherever it is. Its events go to no window meanwhile; windows redraw
// and timers fire. The cancel key ends it with Cancelled, as does the end of the program.
TrackedMouse trackMouse();
// The same with a limit: NoError, or LoopTimedOut when nothing happened for so many seconds.
Status trackMouse(double seconds, TrackedMouse& mouse);
// For a press or key that has only ended the tracking: it goes on to what lies under it or has the focus, as
// if nobody had taken it, before all that comes after it.
void passOnInput();

// Takes the mouse wherever on the screen it goes, for as long as it lives: each step goes to the function and
// to no window. Desktops that keep other programs' windows to themselves tell nothing of what happens over
// those.
class MouseCapture {
public:
    using Function = std::function<void(const TrackedMouse&)>;  // may end the capture
    explicit MouseCapture(Function each);
    ~MouseCapture();
    MouseCapture(const MouseCapture&) = delete;
    MouseCapture& operator=(const MouseCapture&) = delete;
};

}  // namespace Platform
